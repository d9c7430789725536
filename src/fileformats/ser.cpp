/*
 * Checks the structure of a SER file before its pixels are read. TSERFile goes through the header,
 * the table of offsets and the small header of each element, moving the position of one shared
 * reader, and collects calibrations and pixel positions in mElements. These positions then go to
 * TImageSeries, and each image is described from the element with the same index. Damage found on
 * the way gives a message and no image.
 */
#include "fileformats/ser.h"

#include "core/filereader.h"
#include "core/programstate.h"
#include "core/report.h"

#include <QFileInfo>

#include <climits>
#include <cmath>

namespace {

// Spectra have one axis and no height in their element headers, images have two axes and both
// sizes.
enum { kSpectra = 0x4120, kImages = 0x4122 };
enum { kTime = 0x4152, kTimeAndPosition = 0x4142 };

/// Type codes of pixels by the file's own, which count from 1.
constexpr int kTypes[] = {kUInt8, kUInt16, kUInt32,  kInt8,      kInt16,
                          kInt32, kFloat32, kFloat64, kComplex64, kComplex128};

/// A spectrum or an image, with its own calibration.
struct TElement {
    struct TAxis {
        double value = 0, step = 0; ///< at the pixel, and from one to the next
        qint32 pixel = 0;
    };

    TAxis x, y;
    int width = 0, height = 1;
    int typeCode = 0;
    qint64 place = 0; ///< of the pixels

    qint64 Bytes() const { return qint64(width) * height * BytesPerPixel(typeCode); }
};

class TSERFile {
public:
    explicit TSERFile(const QString &path) : mFile(std::make_shared<TFileReader>(path)) {}

    /// None after a message.
    TRef<TImage> Read();

private:
    bool ReadHeader();
    bool ReadElements();
    bool ReadElement(qint64 offset, TElement &element);
    TElement::TAxis ReadAxis();
    void Describe(TImage &image, const TElement &element) const;
    // Gives false so that a caller can report and leave in one step, as in "condition ||
    // Fail(text)".
    bool Fail(const QString &text)
    {
        ShowMessage(text);
        return false;
    }
    // Tests nothing, despite its name: it reports the damage and gives false.
    bool IsDamaged() { return Fail(QString("The SER file %1 is damaged or incomplete").arg(mFile->Path())); }

    std::shared_ptr<TFileReader> mFile;
    bool mIsLong = false; ///< offsets have 8 bytes
    quint32 mDataType = 0, mTagType = 0;
    quint32 mRoom = 0, mValid = 0; ///< elements that the table can hold, and that are there
    qint64 mTable = 0;             ///< of their offsets
    std::vector<TElement> mElements;
};

TRef<TImage> TSERFile::Read()
{
    if (!ReadHeader() || !ReadElements())
        return {};
    TImageSeries series;
    series.file = mFile;
    // ReadElements succeeds with at least one element, so front() is valid, and it has made sure
    // that the others have the same size and type.
    const TElement &first = mElements.front();
    series.width = first.width;
    series.height = first.height;
    series.typeCode = first.typeCode;
    series.swap = mFile->bigEndian;
    // Skipped elements are in neither list, so an index means the same in places and in mElements.
    for (const TElement &element : mElements)
        series.places.push_back(element.place);
    series.progressTitle = "Reading SER file";
    series.describe = [this](TImage &image, int i) { Describe(image, mElements[size_t(i)]); };

    const TRef<TImage> image = series.Read(PhysicalMemorySize / 2);
    const QString name = QFileInfo(mFile->Path()).completeBaseName();
    // An unknown tag type is noted in the log and doesn't stop the reading.
    if (mTagType != kTime && mTagType != kTimeAndPosition)
        WriteToLog(QString("Unknown time tag type %1 in %2\n").arg(mTagType).arg(name));
    if (image)
        WriteToLog(QString("Total elements read: %1 in %2\n").arg(mElements.size()).arg(name));
    return image;
}

bool TSERFile::ReadHeader()
{
    constexpr int kFirstLongVersion = 0x220;
    if (!mFile->IsOpen())
        return Fail("Unable to open file\n" + mFile->ErrorText());
    // Settles the byte order from the first two bytes, before the numbers that depend on it.
    mFile->bigEndian = mFile->Value<quint16>() != ProgramByteOrder;
    mFile->Skip(2); // what every series has
    mIsLong = mFile->Value<quint16>() >= kFirstLongVersion;
    mDataType = mFile->Value<quint32>();
    mTagType = mFile->Value<quint32>();
    mRoom = mFile->Value<quint32>();
    mValid = mFile->Value<quint32>();
    mTable = mIsLong ? mFile->Value<qint64>() : qint64(mFile->Value<quint32>());
    // The reads above aren't checked singly; a failure among them is looked for here.
    return !mFile->Failed() || IsDamaged();
}

bool TSERFile::ReadElements()
{
    if (mDataType != kSpectra && mDataType != kImages)
        return Fail(QString("The SER file %1 holds neither spectra nor images").arg(mFile->Path()));
    // The table may have room for more than is there: with room for 100 and 40 valid, 40 offsets
    // of 4 or 8 bytes must lie in the file.
    const qint64 count = std::min(mRoom, mValid), size = mIsLong ? 8 : 4;
    if (!mFile->Holds(mTable, count, size))
        return IsDamaged();
    qint64 bytes = 0;
    for (qint64 i = 0; i < count; ++i) {
        // ReadElement moves the position elsewhere, so the table entry has to be sought anew each
        // time.
        mFile->Seek(mTable + i * size);
        const qint64 offset = mIsLong ? mFile->Value<qint64>() : qint64(mFile->Value<quint32>());
        TElement element;
        if (offset == 0)
            continue; // the series ended early
        if (!ReadElement(offset, element))
            return false;
        if (element.width == 0 || element.height == 0)
            continue;
        const TElement &first = mElements.empty() ? element : mElements.front();
        // The sum catches offsets that point to the same pixels: two entries for one image of
        // 524288 bytes in a file of 600000 add up to 1048576 and are refused.
        bytes += element.Bytes();
        // Elements share neither their pixels nor differ in size.
        if (element.width != first.width || element.height != first.height
            || element.typeCode != first.typeCode || bytes > mFile->Size())
            return IsDamaged();
        mElements.push_back(element);
    }
    return !mElements.empty() || Fail(QString("The SER file %1 holds no images").arg(mFile->Path()));
}

bool TSERFile::ReadElement(qint64 offset, TElement &element)
{
    mFile->Seek(offset);
    element.x = ReadAxis();
    if (mDataType == kImages)
        element.y = ReadAxis();
    const int type = mFile->Value<quint16>();
    const qint64 width = mFile->Value<quint32>();
    const qint64 height = mDataType == kImages ? mFile->Value<quint32>() : 1;
    // Dividing tests the product without computing it: for height 65536 the largest width is
    // 32767. The divisor is at least 1 for the sake of images without rows, which ReadElements
    // skips later.
    if (mFile->Failed() || type < 1 || type > int(std::size(kTypes)) || width > INT_MAX / std::max<qint64>(height, 1))
        return IsDamaged();
    if (mDataType == kSpectra && width == 0)
        return Fail(QString::asprintf("Invalid Image Dimension - (%d,1)", 0));
    element.width = int(width);
    element.height = int(height);
    element.typeCode = kTypes[type - 1];
    element.place = mFile->Position();
    return mFile->Holds(element.place, element.Bytes()) || IsDamaged();
}

TElement::TAxis TSERFile::ReadAxis()
{
    TElement::TAxis axis;
    axis.value = mFile->Value<double>();
    axis.step = mFile->Value<double>();
    axis.pixel = mFile->Value<qint32>();
    return axis;
}

void TSERFile::Describe(TImage &image, const TElement &element) const
{
    constexpr double kNanometres = 1e9; // in a metre
    const TElement::TAxis &x = element.x;
    if (mDataType == kSpectra) {
        image.SetCalibration(x.step, 1, kElectronVolt);
        // Carries the calibration back to pixel 0: a value of 100 at pixel 10 with step 0.5 gives
        // 95. A result that isn't finite becomes 0.
        const float origin = float(x.value - x.pixel * x.step);
        image.xOrigin = std::isfinite(origin) ? origin : 0;
    } else {
        // No pixel is larger than a metre: those of diffraction patterns are told in 1/m.
        const bool isReciprocal = x.step > 1;
        // A step of 2e-10 m becomes 0.2 nm, and one of 5e7 1/m becomes 0.05 1/nm. The x axis
        // decides the unit for both axes, and a step of 0 is taken as 1.
        const double factor = isReciprocal ? 1 / kNanometres : kNanometres;
        const auto sampling = [=](double step) { return factor * (step == 0 ? 1 : step); };
        image.SetCalibration(sampling(x.step), sampling(element.y.step), isReciprocal ? kPerNanometre : kNanometre);
    }
    image.origin.sourceFormat = kFromSER;
}

} // namespace

TRef<TImage> OpenSERImage(const QString &path)
try {
    // The temporary lives until Read returns, which the describe function needs, as it refers to
    // the object.
    return TSERFile(path).Read();
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}
