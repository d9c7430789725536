#pragma once

#include "core/array.h"
#include "core/document.h"
#include "core/lists.h"
#include "core/pixeltypes.h"
#include "documents/stackimage.h"

#include <QString>

#include <map>
#include <memory>
#include <optional>
#include <vector>

class TFileReader;
class TImage3D;
struct TMRCOutput;

/// The region and the images of a cut; the ends are included.
struct TStackRange {
    int left = 0, top = 0, first = 0, right = 0, bottom = 0, last = 0;
};

/// What the user declares images to be, whatever they were read as: pictures, or transforms that
/// are stored in an order.
struct TDeclaredSpace {
    bool isReal = true;
    int storage = 0; ///< TArray::fourierOrder

    void ApplyTo(TArray &pixels) const;
};

/// Ordered series of images of one size, in memory or, when its file is large, on disk: then
/// it holds only the image that is shown, and what was changed since the last save.
/// Reference-counted; the images are its parts, and join and leave it through the members
/// below alone. An operation on all of them is that of one image, given to RunOnStack
/// (volumes/stackmaps.h).
class TImageStack : public TObjectList, public TDocument {
public:
    // --- making and copying
    TImageStack();
    explicit TImageStack(const QString &path); ///< MRC file; empty on failure
    TImageStack(TImageStack &source, const TStackRange &range);
    TImageStack(TImageStack &source, const IRect *rect = nullptr);
    explicit TImageStack(const TImage3D &volume);
    ~TImageStack() override;

    int Count() const; ///< images, also those on disk
    bool IsUniform() const; ///< all have the size and kind of the first
    /// The stack's own image. On disk it is the shown one, or else one that lasts
    /// until the next call; none after a failed read, which the user has been told.
    TStackImage *GetImage(int index);
    /// Takes the caller's reference over, puts the image last and names it. An image of
    /// another stack stays there; this one gets a copy.
    void AddImage(TStackImage *image);
    void AppendImage(TStackImage *image); ///< the same without naming it
    /// When it is the shown image, another is shown first. Not on disk.
    void Remove(TObject *image) override;
    void AssignImageAt(const TImage &image, int index);
    /// For readers of large files: leaves the images where they are and makes the
    /// first one the current image, whose calibration all others get. False, after a
    /// message, when it can't be read.
    bool KeepOnDisk(std::shared_ptr<TFileReader> source, std::vector<qint64> places, int newWidth,
                    int newHeight, int typeCode, bool swapped);
    void SetName(const QString &text); ///< and title
    void SetFileName(const QString &path, int saveType = 0);

    // --- showing
    /// Makes an image the current one and refreshes its picture; the window is left
    /// to SetCurrentImage. None, and no change, when there is no such image.
    TStackImage *SelectImage(int index);
    int SteppedIndex(int step) const; ///< by the arrow keys: wraps around; −1 without images
    void SetCurrentImage(int index);  ///< refreshes the window
    void Show();

    // --- files
    //     The user is told when a file can't be written.
    /// These give the name the suffix of the format, in place of a foreign one, which may hit
    /// another file than the one named.
    TSaveResult SaveAsMRC(const QString &path, TExistingFiles existing = TExistingFiles::kAsk);
    /// Numbered series: name_001.suffix and so on.
    TSaveResult SaveAsRawFiles(const QString &path, TExistingFiles existing = TExistingFiles::kAsk);
    TSaveResult SaveAsTIFFFiles(const QString &path, TExistingFiles existing = TExistingFiles::kAsk);
    /// The same in the format that the suffix names: as raw files without one, and for "dat".
    TSaveResult SaveAsFiles(const QString &path, TExistingFiles existing = TExistingFiles::kAsk);
    bool SaveAsMovie(const QString &path, float duration);
    QString MakeOutputName(const QString &label) const;
    bool OpenOutputMRCFile(const QString &path);
    bool AddImageToMRCFile(TImage &image, int index);
    bool CloseOutputMRCFile(); ///< the file appears only now, and only when whole

    int width = 0, height = 0;
    QString title;
    int currentIndex = 0;
    TStackImage *currentImage = nullptr; ///< the one shown; none only without images
    TView *window = nullptr;             ///< that shows the stack, cleared when it closes
    int displayRangeMode = 0;
    float zStep = 1;
    int kind = 0; ///< 8: series over the scattering angle
    float wavelength = 0; ///< of such a series, or 0 for that of the default microscope
    bool noticeShown = false; ///< that images are read one by one

    // A stack on disk. Its file stays open, so that it can be replaced meanwhile.
    bool fileBacked = false;
    std::vector<qint64> offsets; ///< of its images
    int elementType = 0; ///< pixel type, 12 for pairs of int16
    bool swap = false;
    std::optional<int> transformOrder; ///< in the file, of images that are transforms
    std::vector<TDeclaredSpace> declared; ///< for the images of the file, one after the other
    std::shared_ptr<TFileReader> file;
    std::shared_ptr<TMRCOutput> output; ///< what an operation is writing
    /// What the user has changed since the last save, but in the shown image; in a copy also what was shown then.
    std::map<int, TArray> changed;
    bool losesChanges = false;     ///< of these images, which therefore count as modified

private:
    void Append(TObject *) = delete;
    bool TakeOut(TObject *) = delete;
    void DeleteAll() = delete;

    void LetLeave(TStackImage *image);
    void RemoveImages();
    void NotifyPosition(); ///< what the user is told of the shown image
    bool ReadImage(int index, TStackImage &image);
    void KeepChanges(); ///< of the shown image, before another takes its place

    TStackImage *mSpareImage = nullptr; ///< on disk: what GetImage reads others than the shown one into
};
