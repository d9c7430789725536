/*
 * Reads a list whose non-empty lines have fixed meanings by number, and makes a set-up of numbered
 * raw files from it. ReadSeriesFileList starts from the list alone and finds the first file
 * through it, while ReadCompanionList adds the conditions to a series already chosen. Both work on
 * a copy of the set-up, which TakeSeries hands over only after all checks have passed, so a bad
 * list changes nothing.
 */
#include "reconstruction/series.h"

#include "core/format.h"
#include "core/report.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "fileformats/peaktext.h"
#include "fileformats/rawimport.h"
#include "fileformats/series.h"
#include "reconstruction/linevalues.h"

#include <QFile>
#include <QFileInfo>

#include <cmath>
#include <optional>
#include <vector>

namespace {

// The highest line number asked for below. AreComplete has to be true before Word or Read is
// called, since they index the lines without a test.
constexpr int kLinesWithValues = 26;

/// The lines that aren't empty, by their numbers from 1.
class TListLines {
public:
    explicit TListLines(const QByteArray &text)
    {
        QByteArray line;
        for (int position = 0; ReadNextLine(text, position, line);)
            mLines.push_back(line);
    }
    bool AreComplete() const { return mLines.size() >= kLinesWithValues; }
    QString Word(int number) const { return QString::fromUtf8(TLineValues(mLines[size_t(number) - 1]).Word()); }
    template<typename... T>
    void Read(int number, T &...fields) const
    {
        TLineValues values(mLines[size_t(number) - 1]);
        (values.Read(fields), ...);
    }
    /// Lengths are in nm.
    void ReadTimes(int number, double factor, float &field) const
    {
        // NaN stands for no value: what isn't finite after the read leaves the field as it was.
        double value = std::nan("");
        Read(number, value);
        if (std::isfinite(value))
            field = float(value * factor);
    }

private:
    std::vector<QByteArray> mLines;
};

/// How the images were taken, and how many. False when that can't be.
bool ReadConditions(const TListLines &list, TReconstructionSetup &setup)
{
    TShownMicroscope &microscope = setup.microscope;
    // Factor 10 turns nm into Å: 0.02 becomes 0.2.
    list.ReadTimes(5, 10, setup.sampling);
    list.Read(10, microscope.voltage);
    list.Read(11, microscope.cs);
    list.Read(12, microscope.convergence);
    list.ReadTimes(13, 10, microscope.focusSpread);
    // The aperture is a reciprocal length, so its factor is the inverse: 7 per nm is 0.7 per Å.
    list.ReadTimes(14, 0.1, microscope.aperture);
    list.Read(16, setup.numImages);
    list.ReadTimes(17, 10, microscope.startFocus);
    list.ReadTimes(18, 10, microscope.focusStep);
    // Simulated images need neither alignment nor a search for the focus, so both are switched off
    // with "OFF" and on with any other word.
    setup.imagesAreSimulated = list.Word(26) == "OFF";
    setup.alignImages = setup.searchForOptimumFocii = !setup.imagesAreSimulated;
    // The line was read straight into the field, so the value is also passed through
    // SetHighVoltage.
    microscope.SetHighVoltage(microscope.voltage);
    // The upper limit on the count matters as well, because TakeSeries allocates tables of that
    // size.
    return setup.sampling > 0 && microscope.voltage > 0 && microscope.aperture > 0 && setup.numImages > 0
           && setup.numImages <= kMostSeriesImages;
}

/// The lines of a list; none after a message.
std::optional<TListLines> OpenList(const QString &path)
{
    if (!CanBeRead(path))
        return {};
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    const TListLines list(DecodedText(file.readAll()).toUtf8());
    if (list.AreComplete())
        return list;
    ShowMessage(QString("The list %1 ends too early").arg(QFileInfo(path).fileName()));
    return {};
}

/// The numbered files that were read become the series of the set-up. Its first image has
/// that number for the list, which tells the focus of number 1.
void TakeSeries(TReconstructionSetup &read, int first, TReconstructionSetup &setup)
{
    // The list's focus belongs to number 1. With start 100, step 20 and first number 3, the first
    // image gets 100 + 2 * 20 = 140.
    read.microscope.startFocus += float(first - 1) * read.microscope.focusStep;
    read.useCustomFocii = read.multiImage = false;
    read.AllocateImageTables(read.numImages);
    read.imagesToUse = read.numImages;
    // Needs the first number and increment that TakeSeriesName found, so that must have run
    // before.
    read.lastNumber = read.firstNumber + (read.numImages - 1) * read.increment;
    // Assigns only the TReconstructionValues part; what TReconstructionSetup adds to it isn't
    // touched.
    static_cast<TReconstructionValues &>(setup) = read;
    setup.seriesStack = nullptr;
}

} // namespace

bool ReadCompanionList(const QString &path, TReconstructionSetup &setup)
{
    const std::optional<TListLines> list = OpenList(path);
    if (!list)
        return false;
    TReconstructionSetup read = setup;
    if (!ReadConditions(*list, read)) {
        ShowMessage("The list must tell a voltage, an aperture, a sampling and a number of images above 0");
        return false;
    }
    // The first number comes from the name of the chosen file here, not from the list.
    TakeSeries(read, read.firstNumber, setup);
    return true;
}

TRef<TImage> ReadSeriesFileList(const QString &path, TReconstructionSetup &setup)
{
    const std::optional<TListLines> opened = OpenList(path);
    if (!opened)
        return nullptr;
    const TListLines &list = *opened;
    TReconstructionSetup read = setup;
    // An offset of 0 is valid, so -1 marks a missing one. A size that stays 0 is refused below,
    // and without a first file number the series begins at 1.
    int offset = -1, size = 0, swap = 0, firstFile = 1;
    list.Read(4, offset, size, swap);
    list.ReadTimes(8, 10, read.microscope.vibrationX);
    read.microscope.vibrationY = read.microscope.vibrationX;
    list.Read(19, firstFile);
    if (offset < 0) {
        ShowMessage("The list must tell where the data begin in each file");
        return nullptr;
    }
    if (!ReadConditions(list, read) || size <= 0) {
        ShowMessage("The list must tell a voltage, an aperture, a sampling, a size and a number of images above 0");
        return nullptr;
    }

    // With the words "gold" and "a" and first number 1 the file is "gold_a1.dat", looked for
    // beside the list.
    const QString first = list.Word(1) + '_' + list.Word(2) + QString::number(firstFile) + ".dat";
    const QString firstPath = QFileInfo(path).absolutePath() + '/' + first;
    if (!QFileInfo::exists(firstPath)) {
        ShowMessage(QString("The file %1 can not be found at this location").arg(first));
        return nullptr;
    }
    TRawImportSettings layout;
    layout.width = layout.height = read.imageWidth = read.imageHeight = size;
    layout.byteOffset = read.dataOffset = offset;
    layout.swapBytes = read.byteSwap = swap != 0;
    // The list gives no pixel type, so the one that a fresh layout starts with is used for reading
    // and noted in the set-up.
    read.dataType = layout.dataType;
    read.fileFormat = kFromNowhere;
    const TRef<TImage> image = ReadRawImage(firstPath, layout);
    if (!image || !TakeSeriesName(firstPath, read))
        return nullptr;

    TakeSeries(read, firstFile, setup);
    // The shared import settings change only once the image was read and the series accepted.
    RawImportSettings = layout;
    return image;
}
