#pragma once

#include "core/array.h"
#include "core/document.h"
#include "core/messages.h"
#include "core/object.h"
#include "core/pixeltypes.h"
#include "core/statistics.h"
#include "documents/curvelengths.h"
#include "documents/imagepalette.h"
#include "documents/imagescale.h"

#include <QImage>

#include <array>
#include <atomic>
#include <complex>
#include <memory>
#include <optional>

class Matrix;
class TLineTrace;
class Vector;
struct KernelMatrix;
struct ScriptArray;
struct TWaveRun;

/// What became of a request to save.
enum class TSaveResult { kWritten, kCancelled, kFailed };

/// Files that are in the way and that the user has not chosen himself: he is asked about
/// them, while scripts replace them.
enum class TExistingFiles { kAsk, kReplace };

/// How an image is shown. 2 shows nothing.
enum TDisplayType {
    kPicture = 1,
    kSurface = 3,
    kLines = 4,
    kTable = 5,
    kArgand = 6,
    kComplexLines = 7,
};

enum TSaveType {
    kSaveText = 1,
    kSaveRawFloat = 2,
    kSaveTIFF8 = 3,
    kSaveTIFF16 = 4,
    kSaveTIFFFloat = 5,
    kSaveMAL = 6,
    kSaveMRC = 7,
    kSaveEBN = 8,
};

enum TSourceFormat {
    kFromNowhere = 0,
    kFromTIFF = 1,
    kFromDM3 = 2,
    kFromDM4 = 3,
    kFromEBN = 4,
    kFromMRC = 5,
    kFromSER = 7,
};

enum TComplexDisplayMode {
    kShowModulus = 1,
    kShowPhase = 2,
    kShowModulusSquared = 3,
    kShowReal = 4,
    kShowImaginary = 5,
};

/// How soon the view of an image tells them to those who follow it there.
enum class TNews { kNone, kWhenIdle, kSoon };

/// What of its values an image shows. A range that was found on it says nothing about
/// another part or scale.
struct TShownQuantity {
    int part = kShowModulus; ///< of complex values
    bool isLogarithmic = false;
    std::complex<float> turn = 1; ///< see TImage::shownTurn

    bool operator==(const TShownQuantity &) const = default;
};

/// Black and white that someone has chosen.
struct TChosenRange {
    std::array<float, 2> range{};
    TShownQuantity of;
};

/// What a refresh finds for both survey modes.
struct TSurvey {
    std::array<float, 2> entireImage{}, crossHair{};
    TShownQuantity of;
};

/// What a refresh keeps of a display range. A choice ends when the image shows another
/// quantity, and all of it when the values get another scale.
struct TKeptRanges {
    std::optional<TChosenRange> levels; ///< of the user; before limits, but not in 16-bit files
    std::optional<TChosenRange> limits; ///< of a script, or of a file with a colour for each value
    /// Of a turned image, whose empty corners shall not change what was shown.
    std::optional<TSurvey> beforeTurn;
};

enum TPaletteKind { kGreyPalette = 1, kIndexedPalette = 2, kBlackBodyPalette = 5, kRainbowPalette = 6 };

/// The image document: pixels, their calibration, and how they are shown.
///
/// Reference-counted (see TDocument); it owns its array, palette, picture and
/// line trace. It knows no window class: methods that open one stand in the
/// folder of that window. Methods change the image in place unless they return
/// a new one; they tell the user what went wrong and then change nothing.
///
/// Further operations are free functions in the headers of their folders, such as
/// processing/correlation.h.
///
/// The order of its array is the space of an image: a transform begins with its zero
/// frequency, all else is stored as shown. "Display position" below means as shown,
/// with the zero frequency in the middle.
///
/// Whoever changes values calls ValuesChanged, ScaleChanged or ContentChanged, and that is all:
/// the view of the image and all who follow it there get them by themselves. What is shown is
/// measured when it is needed, and writes only what it works out; what the user or an operation
/// wishes lies in fields of its own.
class TImage : public TObject, public TCommander, public TDocument, public TImageScale {
public:
    // --- making and copying
    TImage(); ///< empty shell, the caller fills it
    TImage(int width, int height, const void *buffer = nullptr, float axisAngle = 90,
           int typeCode = kFloat32);
    explicit TImage(const TArray &array, const IRect *rect = nullptr); ///< rectangle clipped
    TImage(TArray array, float axisAngle);
    TImage(const TImage &real, const TImage &imaginary); ///< complex; sizes must match
    TImage(const TImage &source); ///< looks the same; unnamed, without a file
    TImage(const TImage &source, const IRect &rect); ///< the same of a part, clipped
    explicit TImage(const Matrix &matrix);
    explicit TImage(const Vector &vector);
    ~TImage() override;
    /// Values, calibration and display; not the name. An image that has pixels
    /// refuses another number of them, with a message.
    TImage &operator=(const TImage &source);
    TObject *Clone() override;
    void LetGo() override { Release(); }
    QString GetInfoText() override;

    // --- bookkeeping after changes
    /// Values changed, perhaps with another array: its size and kind, statistics unknown, modified.
    void ValuesChanged();
    /// They have another scale: also the limits are free, and colours of a file go.
    void ScaleChanged();
    /// The image shows another quantity: also contrast and brightness.
    void ContentChanged();
    /// The values are the same, and another part or range of them is shown.
    void UpdateDisplay();
    /// Its pixels measure something else, while their values stay: the view tells those who follow it there.
    void TakeScale(const TImageScale &source);
    /// Its view and those who follow it there get them now. For scripts, which may look at them next, and for jobs
    /// that show how they go on.
    void ShowNewValues();
    void ShowNews(); ///< the same for what is new, also for a scale alone
    void ShowSoon(); ///< the same with the next events, also for what a running job has changed

    bool InRealSpace() const { return !array.fourierOrder; }
    void SetRealSpace(bool inRealSpace); ///< moves the pixels, so that the picture stays

    /// Whether it asks to be saved. A stack in memory and a volume have one mark, which any
    /// change sets and a save takes from all.
    virtual bool IsModified() const { return modified; }
    virtual void SetModified(bool isModified) { modified = isModified; }

    // --- values
    void SetDataFromBuffer(const void *buffer, int typeCode, bool columnOrder);
    float GetModulusAt(int x, int y) const; ///< these four: display position
    float ValueAt(int x, int y) const;
    float ImagAt(int x, int y) const;
    float PhaseAt(int x, int y) const;
    float PixelValue(int x, int y) const; ///< real part as stored
    void SetPixel(int x, int y, float value);
    void SetPixelValue(int x, int y, std::complex<float> value);
    double Sum();
    std::complex<double> ComplexSum() const;
    double MaxInRect(const IRect &rect) const;
    double MinInRect(const IRect &rect) const;

    // --- units and names
    void ToggleReciprocalUnits() { ToggleReciprocal(width, height); }
    void SetName(const QString &text); ///< titles its window too
    void SetFileName(const QString &path, int saveType = 0); ///< of its own file, after which it is named
    void SetDisplayType(int code); ///< for the next showing
    /// 0 or infinite values leave the image
    /// uncalibrated.
    void SetCalibration(double x, double y, int unit);
    void SetCalibration(double x, double y, const TImageScale &unitOf); ///< in the unit of another one

    // --- arithmetic
    /// Two images in different spaces meet in reciprocal space: the one in real
    /// space, perhaps the other, is brought into transform order for good.
    TImage &operator+=(TImage &other);
    TImage &operator-=(TImage &other);
    TImage &operator*=(TImage &other);
    TImage &operator/=(TImage &other);
    TImage &operator+=(float value);
    TImage &operator-=(float value);
    TImage &operator*=(float value);
    TImage &operator/=(float value);
    void AssignComplexConstant(std::complex<float> value);
    void AssignFromMatrix(const Matrix &matrix);
    void AssignFromVector(const Vector &vector);
    void ApplyKernel(const KernelMatrix &kernel);

    // --- transforms and parts
    void FFT();
    void IFFT(bool keepComplex);
    void MakeComplex();
    void Conjugate();
    void Real(bool quadrantsBack = false); ///< from here: becomes real
    void Imaginary(bool quadrantsBack = false);
    void Modulus();
    void Intensity();
    void Phase(bool fullCircle = false);

    // --- element by element
    void Abs();
    void Atan2();
    void Exp();
    float Log(); ///< gives what it has added before
    void Log10();
    void Log2();
    void Pow10();
    void Pow2();
    void Square();
    void Sqrt();
    void Round();
    void Truncate();
    void Factorial();
    void Acos();
    void Acosh();
    void Asin();
    void Asinh();
    void Atan();
    void Atanh();
    void Cos();
    void Cosh();
    void Sin();
    void Sinh();
    void Tan();
    void Tanh();
    void LogPolar();
    void LogRect();
    void Polar();
    void Rect();
    void Pow(float exponent);
    void Ceiling(float max);
    void Floor(float min);
    void Clip(float min, float max);

    // --- the picture
    QRect GetDisplayFrame() const; ///< size with a skewed axis
    /// The shape of so many pixels, which need not be square.
    QSizeF PhysicalShape(const QSizeF &pixels) const;
    /// Of the whole picture, at one screen pixel for the longer side of a pixel.
    QSizeF PictureSize() const { return PhysicalShape(GetDisplayFrame().size()); }
    TSkew Skew() const ///< of the picture
    {
        const QSizeF pixel = PhysicalShape({1, 1});
        return {axisAngle, height, !InRealSpace(), pixel.height() / pixel.width()};
    }
    // Of a picture with that corner and so many screen pixels for the longer side of a pixel.
    QRectF PlaceAt(const DPoint &corner, double zoom) const { return {corner.ToPointF(), zoom * PictureSize()}; }
    TMapping MappingAt(const DPoint &corner, double zoom) const;
    /// What the picture is made of: the pixels themselves or displayArray.
    const TArray &ShownValues() const { return displayArray.count ? displayArray : array; }
    /// Whether that is on a logarithmic scale: as wished, or else when the values span too
    /// much. Phase, real and imaginary part of a transform never are.
    bool IsLogarithmic() const;
    TShownQuantity ShownQuantity() const { return {complexDisplayMode, IsLogarithmic(), shownTurn}; }
    TStatistics ComputeModulusStatistics(); ///< gives those of the finite values
    void RefreshDisplayBuffer(); ///< shown values and ranges
    void BuildGreyMap();
    void MakeDisplayImage(bool refresh); ///< none when the memory for it is missing
    const QImage &ShownPicture(); ///< of the present values, with their ranges; none as above
    void SetDisplayRange(float newContrast, float newBrightness, float minimum, float maximum);
    void SetLimits(float black, float white);
    void SetLevels(float black, float white); ///< these two: see TKeptRanges
    void ChooseDisplayRange(); ///< what someone has chosen, or else that of the survey mode
    virtual void SetDisplayRangeMode(int mode);
    void ChooseSurvey(int mode); ///< ends levels and limits
    void ShowLike(const TImage &other); ///< as one takes the other's place in a window
    void DropPicture(); ///< to save memory, until the image is shown again
    void ApplyColorLUT();
    void ScaleToDisplayLevels(int levels); ///< values become 0 … levels
    void Draw(QPainter *painter) override; ///< picture, trace, selection frame
    virtual void DrawImage(QPainter *painter, const QRectF &source, const QRectF &target, bool fit);
    virtual void DrawImageAt(QPainter *painter, const QRectF &target, bool fit);
    void SetWidget(TView *view) override; ///< which shows it from now on

    // --- palettes; a stack image changes its whole stack
    void ResetGrayPalette();
    void SetBlackBodyPalette();
    void SetRainbowPalette();
    void ReapplyPalette();      ///< rebuilds the current kind
    void ApplyColorTable(const RGBColor16 *entries, int count);
    void SetColorTable(const QVector<QRgb> &colours);
    void SetPalette(const TImagePalette &newPalette); ///< no broadcast
    void InvertPalette();
    void InvertPictureColors(); ///< this picture only

    // --- geometry and input
    void MoveBy(int dx, int dy) override;
    bool HitTest(const QPoint &point) override;
    bool HitTestHandle(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    void MouseRelease(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    bool KeyPress(QKeyEvent *event) override;
    void Wheel(QWheelEvent *event) override;
    void EditProperties() override;
    void ScaleZoom(float factor) override; ///< about the centre of the bounds
    /// That of the view that shows it; of an image that floats over another, of its bounds.
    TMapping Mapping() const override;

    // --- showing
    /// Raises the window that shows the image, or opens the one that fits its
    /// display type; with an owner the image is placed into that view.
    virtual void Show(TView *owner = nullptr, const QRect *rect = nullptr);
    virtual void ShowAt(int x, int y, TView *owner = nullptr, const QRect *rect = nullptr);
    void InvalidateDisplay(); ///< closes its window

    // --- saving. All of these tell the user what went wrong; then, or when he cancels, image and
    //     old file are as before. Values never change. The first three make the written file the
    //     image's own and end its modified mark.
    /// Writes its own file again, or asks for one when that is none of the image's save
    /// type. With others in a stack or volume, the file of all of them.
    TSaveResult Save();
    TSaveResult SaveAs(); ///< asks for the file
    /// One of the save types, or 0 for the one that the suffix names; asks before it scales
    /// unless it may.
    /// As an MRC file the whole stack or volume; in another format a member is copied out
    /// and keeps its own file.
    virtual TSaveResult ExportScaled(const QString &path, int type, bool mayScale = false);
    /// Whether its file is one that Save would write, so that nothing else in it is lost.
    bool SavesUnasked() const;
    /// For series of files. Kind 2 writes raw numbers of the type code, others are save types.
    TSaveResult SaveAsType(const QString &path, int typeCode, bool swap, int kind) const;
    /// Numbers of the type code, scaled when they would not fit.
    bool ExportRaw(const QString &path, int typeCode, bool swap) const;
    bool WriteMRCFile(const QString &path);

    // --- pixels
    void Sharpen();
    void Smooth();
    void Sobel();
    void FeatherToMean(float percent);
    void Paste(const TImage &source, int x, int y); ///< clipped
    void ClearOutsideSelection(TObject *selection);
    void SetComplexParts(const TImage &real, const TImage &imaginary);
    void FillBesselJ(int order, float a, float b);
    void FillBesselY(int order, float a, float b);

    // --- measurements
    void CenterOfMass(float &x, float &y);
    float GetPixelReal(int x, int y, int radius) const; ///< mean over a disc
    float GetPixelImag(int x, int y, int radius) const;
    double DotProduct(const TImage &other, bool subtractMeans);

    // --- masks and transforms
    void Mask(int type, float radius, float edge); ///< 0 cosine, 1 Hanning, 2 circular
    void MakePowerSpectrum();

    // --- geometry of the pixels; more in processing/geometry.h
    void Shift(float dx, float dy); ///< periodic
    void Transpose();
    bool Resize(int newWidth, int newHeight); ///< the extent is kept
    virtual bool Repeat(int nx, int ny);
    TRef<TImage> ToPolar(int angles, bool halfPlane);

    // --- script arrays
    static TRef<TImage> FromScriptArray(const ScriptArray &array);
    void AssignFromScriptArray(const ScriptArray &array);

    int width = 0, height = 0;
    TArray array;
    bool isComplex = false;     ///< follows the array
    bool returnsToReal = false; ///< an inverse transform gives real data

    float ExtentX() const { return float(width) * samplingX; }
    float ExtentY() const { return float(height) * samplingY; }
    float xOrigin = 0; ///< first x value of a line plot
    int projectedSide = 0; ///< of the square that a sinogram is made of, or 0
    TCurveLengths curveLengths;
    std::shared_ptr<const TWaveRun> run; ///< that has found the wave, where one is known; see documents/waverun.h

    QString name;

    int displayType = kPicture;
    int complexDisplayMode = kShowModulus;
    /// By this factor, of modulus 1, pictures and searches see complex values turned. Copies have none.
    std::complex<float> shownTurn = 1;
    std::optional<bool> logScale; ///< wished or not wished; see IsLogarithmic
    int displayRangeMode = 1;   ///< 1 Entire Image, 0 Cross Hair
    std::array<float, 2> entireImageRange{}, crossHairRange{};
    float dataMin = 0, dataMax = 0;       ///< of the shown values
    float displayMin = 0, displayMax = 0; ///< shown black and white
    TKeptRanges kept;
    float contrast = 1, brightness = 0.5f;
    double mean = kStatNotComputed, sigma = kStatNotComputed;

    std::array<int, 32> histogram{}; ///< of the picture
    /// Shown values where they are not the pixels themselves; see ShownValues.
    /// Empty for a plain real image: a copy, though free, would make the next
    /// write after each repaint duplicate the image.
    TArray displayArray;
    /// The picture, null until it is needed. Its pixels are positions in the
    /// display range, 0 … 255; contrast, brightness and palette are in its colours.
    QImage displayImage;
    std::array<int, 256> outputLut{}; ///< position in the range → palette entry
    std::unique_ptr<TImagePalette> palette;
    int paletteKind = kGreyPalette;
    bool adjustSize = true;       ///< physical aspect ratio
    bool whiteBackground = false; ///< a constant image is white

    /// That profiles, a linked transform, Image Control and Info don't know yet.
    TNews newValues = TNews::kNone, newScale = TNews::kNone;
    bool modified = true;      ///< this image alone; see IsModified
    bool frameChanged = false; ///< its window must fit again

    std::unique_ptr<TLineTrace> lineTrace;
    int windowTag = -1;               ///< these three: for the next window
    QPoint windowPosition{-1, -1};
    float nextZoom = -1;              ///< −1 fits the window
    QPoint dragAnchor;

    // Program-wide, of all images alive.
    static std::atomic<int> imageCount;
    static std::atomic<qint64> imageMemory; ///< bytes of their pixels

private:
    void TakeShape();
    void TellLater(TNews &news);
    void KeepPart(void (TArray::*convert)(bool), bool flag);

    void Adopt(TArray values, float angle); ///< the rest of a constructor
    void CopyState(const TImage &source);
    void CopyRanges(const TImage &source);

    struct alignas(4) TSpan { // small enough for an atomic without a lock
        TSpan() = default;
        explicit TSpan(const TStatistics &ofFiniteValues);
        bool isKnown = false;
        bool isWide = false; ///< too much to be seen on a linear scale
        bool hasNegative = false;
    };
    TSpan Span() const;
    bool ShowsPartOfTransform() const;
    const std::optional<TChosenRange> &ChosenRange();
    TArray ConvertForDisplay() const;
    void ShearShownValues();
    double GreyLevel(double position, double top) const;
    bool MakePicture(bool refresh);
    void FillPicture();
    void ColourPicture();

    qint64 mAccountedBytes = 0; ///< this image's share of imageMemory
    /// Of the values, from when someone asks until they change. Several threads may ask at once.
    mutable std::atomic<TSpan> mSpan;
    bool mSheared = false;      ///< displayArray has the size of a skewed picture
    double mShear = 0;          ///< what a row of it is shifted by
    bool mInverted = false;     ///< the picture's colours, until the next palette
    bool mIsMeasured = false;   ///< what is shown of the present values, and its ranges
    bool mPictureCurrent = false; ///< made of that and the display range
};
