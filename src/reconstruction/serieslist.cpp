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
#include <vector>

namespace {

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
        double value = std::nan("");
        Read(number, value);
        if (std::isfinite(value))
            field = float(value * factor);
    }

private:
    std::vector<QByteArray> mLines;
};

} // namespace

TRef<TImage> ReadSeriesFileList(const QString &path, TReconstructionSetup &setup)
{
    if (!CanBeRead(path))
        return nullptr;
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    const TListLines list(DecodedText(file.readAll()).toUtf8());
    if (!list.AreComplete()) {
        ShowMessage(QString("The list %1 ends too early").arg(QFileInfo(path).fileName()));
        return nullptr;
    }

    TReconstructionSetup read = setup;
    TMicroscope &microscope = read.microscope;
    int offset = 0, size = 0, swap = 0, firstFile = 1;
    list.Read(4, offset, size, swap);
    list.ReadTimes(5, 10, read.sampling);
    list.ReadTimes(8, 10, microscope.vibrationX);
    microscope.vibrationY = microscope.vibrationX;
    list.Read(10, microscope.voltage);
    list.Read(11, microscope.cs);
    list.Read(12, microscope.convergence);
    list.ReadTimes(13, 10, microscope.focusSpread);
    list.ReadTimes(14, 0.1, microscope.aperture);
    list.Read(16, read.numImages);
    list.ReadTimes(17, 10, microscope.startFocus);
    list.ReadTimes(18, 10, microscope.focusStep);
    list.Read(19, firstFile);
    read.imagesAreSimulated = list.Word(26) == "OFF";
    read.alignImages = read.searchForOptimumFocii = !read.imagesAreSimulated;
    microscope.SetHighVoltage(microscope.voltage);
    if (!(read.sampling > 0 && microscope.voltage > 0 && microscope.aperture > 0 && size > 0 && read.numImages > 0
          && read.numImages <= kMostSeriesImages)) {
        ShowMessage("The list must tell a voltage, an aperture, a sampling, a size and a number of images above 0");
        return nullptr;
    }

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
    read.dataType = layout.dataType;
    read.fileFormat = kFromNowhere;
    const TRef<TImage> image = ReadRawImage(firstPath, layout);
    if (!image || !TakeSeriesName(firstPath, read))
        return nullptr;

    // The list tells the focus of image number 1.
    microscope.startFocus += float(firstFile - 1) * microscope.focusStep;
    read.useCustomFocii = read.multiImage = false;
    read.AllocateImageTables(read.numImages);
    read.imagesToUse = read.numImages;
    read.lastNumber = read.firstNumber + (read.numImages - 1) * read.increment;
    static_cast<TReconstructionValues &>(setup) = read;
    setup.seriesStack = nullptr;
    RawImportSettings = layout;
    return image;
}
