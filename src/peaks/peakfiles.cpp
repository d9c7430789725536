/*
 * Writes peaks as tab-delimited text, as a structure file of atoms or as raw floats. A peak list
 * is first turned into a peak array, and both end in WriteToFile, which completes the suffix,
 * builds the whole content in memory and writes it in one go. The save commands only ask for a
 * path before that. Structure and raw files depend on a region, taken from the selection or else
 * the image of the view, and turn y upwards. Peaks of a volume take their cell from the volume and
 * share only the path dialog, the common structure text and the writing.
 */
#include "core/filereader.h"
#include "core/format.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "fileformats/imagefiles.h"
#include "peaks/fitresults.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

#include <vector>

namespace {

// The values are the type numbers that callers pass to WriteToFile, and they index kSuffixes, so
// both must keep the same order.
enum TPeakFileType { kTextFile, kStructureFile, kRawFile };

constexpr const char *kSuffixes[] = {"txt", "at", "smp"};

// A different suffix is kept and the right one added: "peaks.dat" becomes "peaks.dat.txt", while
// "peaks.TXT" stays. A completed name passes through unchanged, so it does no harm that
// WriteToFile completes the path of a dialog again.
QString WithSuffix(const QString &name, int type)
{
    const QFileInfo file(name);
    const QString suffix = kSuffixes[type];
    if (file.suffix().compare(suffix, Qt::CaseInsensitive) == 0)
        return name;
    return file.absolutePath() + '/' + file.fileName() + '.' + suffix;
}

// A failure is shown to the user here, so callers need only pass on the result.
bool Write(const QString &path, const QByteArray &bytes)
{
    QString error;
    if (WriteWholeFile(path, bytes, &error))
        return true;
    ShowOpenFailure(path, error);
    return false;
}

/// The file dialog has asked about the name that was chosen, not about one that
/// another suffix makes of it.
bool AskForPath(const QString &title, const QString &name, int type, QString &path)
{
    if (!GetSaveFileName(title, name, path, type == kTextFile ? Code("TEXT") : Code("STRC")))
        return false;
    const QString complete = WithSuffix(path, type);
    if (complete != path && !MayReplaceFiles({complete}))
        return false;
    path = complete;
    return true;
}

bool AskForStructurePath(QString &path)
{
    // The folder comes from a setting shared with the simulation; the home folder stands in until
    // there is one.
    QString folder = QSettings().value("simulation/opendirectory").toString();
    if (folder.isEmpty())
        folder = QDir::homePath();
    return AskForPath("Save File As", folder + "/untitled.at", kStructureFile, path);
}

/// A structure file of copper atoms with a fixed set of imaging parameters. Its y points up, so that the
/// axes of an image form the other angle there, which the log tells.
QByteArray StructureFile(const char *heading, const QString &cell, float axisAngle, int count, const QString &atoms)
{
    static constexpr char kImaging[] =
        "CM300 0.6 30.0 0.2\n800.0\n0.0 0.0\n10.0\nNO\n-400.0\n1.25\n 0.0 0.0 0.0 0.0\nx,y,z\n1\n0.0";
    // Turning y around turns an angle into its supplement: axes at 60 degrees give a cell of 120.
    // A right angle stays as it is, and nothing is logged for it.
    const QString angle = DecimalText(180 - axisAngle, axisAngle == 90 ? 1 : 4);
    if (axisAngle != 90)
        PrintToLog(QString("In the structure file y points up: its cell has %1 degrees where the axes of the image "
                           "form %2, and the atoms lie as in the image")
                       .arg(QString::number(180 - axisAngle), QString::number(axisAngle)));
    // The arguments are filled in by one call, so a percent sign in one of them isn't taken for a
    // placeholder. Each atom line must end with a line break, because the imaging parameters
    // follow directly.
    return QString("%1\n1\n%2 90.0 90.0 %3\n2.0\n0 0 1\n1 1\n%4 1\n%5%6")
        .arg(heading, cell, angle, QString::number(count), atoms, kImaging)
        .toUtf8();
}

/// The part of the image that a file describes, and its pixels in Angstrom.
struct TRegion {
    // These defaults hold for peaks without a view or without an image.
    IRect rect{0, 0, 512, 512};
    DPoint sampling{1, 1};
    float axisAngle = 90;

    explicit TRegion(const TView *view)
    {
        const TImage *image = view ? view->ShownImage() : nullptr;
        if (image) {
            rect = {0, 0, image->width, image->height};
            sampling = {InAngstrom(image->samplingX, image->unitCode), InAngstrom(image->samplingY, image->unitCode)};
            axisAngle = image->axisAngle;
        }
        // A selection replaces only the rectangle; sampling and angle remain those of the image.
        const TSelection *selection = view ? view->CurrentSelection() : nullptr;
        if (selection && !selection->IsEmpty())
            rect = selection->imageRect.ToIRect();
    }
};

/// On a graph x counts samples, as whoever reads the file again expects. Behind it stands
/// what its axis tells.
QByteArray TextFile(const TPeakArray &peaks)
{
    const TView *const graph = peaks.widget && peaks.widget->IsGraph() ? peaks.widget : nullptr;
    QByteArray text = "X\tY\tIntensity";
    if (graph)
        text += '\t' + TLineOnAxis::Titles(*graph).join('\t').toUtf8();
    text += '\n';
    for (int i = 0; i < peaks.count; ++i) {
        text += DecimalText(peaks.x[i]) + '\t' + DecimalText(peaks.y[i]) + '\t' + DecimalText(peaks.value[i]);
        if (graph) {
            // These two columns must match the titles that were added to the header for graphs.
            const TLineOnAxis line(*graph, peaks.x[i], peaks.width[i]);
            text += '\t' + DecimalText(line.place) + '\t';
            // The tab has been written already, so a missing width leaves an empty column and the
            // row keeps its shape.
            if (line.width > 0) // else none was fitted
                text += DecimalText(line.width);
        }
        text += '\n';
    }
    return text;
}

QByteArray StructureFile(const TPeakArray &peaks)
{
    const TRegion region(peaks.widget);
    const IRect &rect = region.rect;
    QString atoms;
    // Places are fractions of the region: with left 100 and width 200, x = 150 gives 0.25; with
    // top 0 and height 200, y = 50 gives 0.75. Peaks outside the region are written too, with
    // fractions outside 0 to 1, so the number of lines agrees with the count in the header.
    for (int i = 0; i < peaks.count; ++i)
        atoms += QString::asprintf("1 Cu %f %f 0.0 0.5 1.0\n", (peaks.x[i] - rect.left) / rect.Width(),
                                   1 - (peaks.y[i] - rect.top) / rect.Height());
    const QString cell =
        QString::asprintf("%f %f 1.0", rect.Width() * region.sampling.x, rect.Height() * region.sampling.y);
    return StructureFile("peaks.at", cell, region.axisAngle, peaks.count, atoms);
}

/// All x, all y and all values, from the middle of the region's size upwards.
QByteArray RawFile(const TPeakArray &peaks)
{
    // Only the size of the region matters here, not its corner. For 512 x 512 pixels a peak at
    // (300, 300) becomes (44, -44).
    const IRect rect = TRegion(peaks.widget).rect;
    std::vector<float> numbers;
    for (const float x : peaks.x)
        numbers.push_back(x - rect.Width() / 2);
    for (const float y : peaks.y)
        numbers.push_back(rect.Height() / 2 - y);
    numbers.insert(numbers.end(), peaks.value.begin(), peaks.value.end());
    // The byte array makes its own copy, so the vector may go. The floats are in the byte order of
    // the machine.
    return QByteArray(reinterpret_cast<const char *>(numbers.data()), int(numbers.size() * sizeof(float)));
}

} // namespace

bool TPeakArray::WriteToFile(const QString &name, int type) const
{
    // The type is used as an index for the suffix next, so others are refused before that.
    if (type < kTextFile || type > kRawFile)
        return false;
    const QString path = WithSuffix(name, type);
    switch (type) {
    case kTextFile:
        return Write(path, TextFile(*this));
    case kStructureFile:
        return Write(path, StructureFile(*this));
    default:
        return Write(path, RawFile(*this));
    }
}

void TPeakArray::SaveAsTextFile()
{
    QString path;
    if (AskForPath("Save Peaks as Tab-Delimited Text File:", FileBeside(widget, "Peaks.txt"), kTextFile, path))
        WriteToFile(path, kTextFile);
}

void TPeakArray::SaveAsStructureFile()
{
    QString path;
    if (AskForStructurePath(path))
        WriteToFile(path, kStructureFile);
}

std::unique_ptr<TPeakArray> TPeakList::ToArray() const
{
    auto peaks = std::make_unique<TPeakArray>(*this);
    // The writers find region, sampling and graph axes through the widget. Without it a structure
    // file would describe the default region of 512 x 512 pixels.
    peaks->widget = widget;
    return peaks;
}

void TPeakList::SaveAsTextFile()
{
    ToArray()->SaveAsTextFile();
}

void TPeakList::SaveAsStructureFile()
{
    ToArray()->SaveAsStructureFile();
}

// Saves without a file dialog, under the given name with the suffix of the type.
bool TPeakList::SaveToFile(const QString &name, int type)
{
    return ToArray()->WriteToFile(name, type);
}

void SaveAsStructureFile(const TListArray<TPeak3D> &peaks, const TImage3D &volume)
{
    QString path;
    if (!AskForStructurePath(path))
        return;
    QString atoms;
    for (const auto &peak : peaks.Items())
        atoms += QString::asprintf("1 Cu %.4f %.4f %.4f 0.5 1.0\n", peak->x / volume.nx,
                                   1 - (peak->y - volume.ny) / volume.ny, peak->z / volume.nz);
    // The edges of the cell in Angstrom: 64 voxels of 1.5 Angstrom give 96. The places above are
    // relative to the size in voxels, so sampling enters only here.
    const QString cell = QString::asprintf("%.4f %.4f %.4f", volume.nx * InAngstrom(volume.samplingX, volume.unitCode),
                                           volume.ny * InAngstrom(volume.samplingY, volume.unitCode),
                                           volume.nz * InAngstrom(volume.samplingZ, volume.unitCode));
    Write(path, StructureFile("Structure File", cell, volume.axisAngle, peaks.Count(), atoms));
}
