/*
 * Writes a set-up as text with one line for each parameter, shows it in a window from which it can
 * be saved, and reads such a text back. SetupText and the reading functions mirror each other: the
 * same lines in the same order, with some present only under conditions that both sides test
 * alike. TSetupReader remembers its first error and then reads nothing more, so ReadSetupFile can
 * call whole groups of reads and ask once. The result is built in a copy and reaches the caller's
 * set-up only at the end.
 */
#include "reconstruction/series.h"

#include "core/filenames.h"
#include "core/format.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "fileformats/peaktext.h"
#include "fileformats/series.h"
#include "frame/screen.h"
#include "frame/textwindow.h"
#include "reconstruction/linevalues.h"

#include <QFile>
#include <QFileInfo>
#include <QPlainTextEdit>
#include <QTextCodec>

// The set-up text has a line for each parameter: a label, a colon, and the values. Readers go
// by the order of the lines alone, so that neither that nor the number of values may change.

namespace {

// --- writing

const char *YesOrNo(bool value)
{
    return value ? "YES" : "NO";
}

QString RectText(const char *format, const DRect &rect)
{
    // The order left, top, right, bottom is the one in which the reader takes the four numbers
    // back.
    return QString::asprintf(format, rect.left, rect.top, rect.right, rect.bottom);
}

QString LinesOfImages(const TReconstructionSetup &setup, const std::vector<DPoint> &shifts)
{
    // A table may be empty or shorter than the series; the given value then stands in for the
    // missing entry.
    const auto valueAt = [](const auto &table, int index, auto otherwise) {
        return index < int(table.size()) ? table[size_t(index)] : otherwise;
    };
    const QString fileName = QFileInfo(setup.seriesPath).fileName();
    QString text;
    for (int i = 0; i < CountSeriesImages(setup); ++i) {
        // Counted from 1 for the reader of the text: first number 2 and increment 2 give image i =
        // 3 the number 2 + 3 * 2 + 1 = 9.
        const int number = setup.firstNumber + i * setup.increment + 1;
        const QString name = setup.multiImage ? fileName : SeriesImageName(setup, i);
        text += setup.multiImage ? QString("Image Name (# %1), ").arg(number) : "Image Name, ";
        // The quotes let TakeName find a name with spaces in it. The label itself must not contain
        // an earlier colon, because the values begin behind the first one.
        text += "Starting Focus and found Focus, Focus Locked,  ShiftX, ShiftY :\t\"" + name + '"';
        text += setup.multiImage ? "  " : "\t";
        const DPoint shift = valueAt(shifts, i, DPoint());
        text += QString::asprintf("%.1f\t%.1f\t%s  %.2f  %.2f\n",
                                  double(valueAt(setup.startingFocusTable, i, setup.NominalFocus(i))),
                                  double(valueAt(setup.foundFocusTable, i, setup.NominalFocus(i))),
                                  YesOrNo(valueAt(setup.focusLockedTable, i, char(0))), shift.x, shift.y);
    }
    return text;
}

QString SetupText(const TReconstructionSetup &setup, const std::vector<DPoint> &shifts)
{
    QString text;
    // The values pass through asprintf unchecked, so their types must match the format, such as
    // %lld for the data offset. Paths and names are appended without it, since a percent sign in
    // them would be taken as a format.
    const auto add = [&text](const char *format, auto... values) { text += QString::asprintf(format, values...); };
    const TShownMicroscope &microscope = setup.microscope;
    const int count = CountSeriesImages(setup);
    text += "Filepath:\t\t\"" + setup.seriesDirectory + "\"\n";
    add("Image File Format and Data Type:\t\t%d\t%d\n", setup.fileFormat, setup.dataType);
    add("Image Width:\t\t%d\n", setup.imageWidth);
    add("Image Height:\t\t%d\n", setup.imageHeight);
    add("Byte Swap and Data Offset:\t\t%s\t%lld\n", YesOrNo(setup.byteSwap), setup.dataOffset);
    // A 1 is more than a count: ReadSeries takes it as the sign of one file with all images, and
    // then expects the line with the four counts further down.
    add("Number of Files to use:\t\t%d\n", setup.multiImage ? 1 : count);
    add("Images are simulated:\t\t%s\n", YesOrNo(setup.imagesAreSimulated));
    add("Align Images:\t\t%s\n", YesOrNo(setup.alignImages));
    // These lines exist only with alignment switched on, and the cut-off only for phase
    // correlation. ReadSeries tests the same two conditions; a change on one side alone would
    // shift all lines that follow.
    if (setup.alignImages) {
        text += RectText("Alignment Rectangle (left,top,right,bottom):\t\t%.2f\t%.2f\t%.2f\t%.2f\n",
                         setup.alignmentRect);
        add("Alignment Method:\t\t%s\n", setup.alignmentMethod == 0 ? "CrossCorrelation" : "PhaseCorrelation");
        if (setup.alignmentMethod != 0)
            add("Maximum Alignment Frequency:\t\t%.2f\n", double(setup.phaseCorrelationCutoff));
    }
    add("Assigned Starting Focus and Focus Interval:\t\t%.1f\t%.1f\n", double(microscope.startFocus),
        double(microscope.focusStep));
    add("Use Custom Focii:\t\t%s\n", YesOrNo(setup.useCustomFocii));
    add("Search for focus:\t\t%s\n", YesOrNo(setup.searchForOptimumFocii));
    // Written as the opposite of the field, and turned round again on reading.
    add("Use Linear Imaging:\t\t%s\n", YesOrNo(!setup.nonLinearImaging));
    // The starting position counts from 1, while the field counts from 0.
    if (setup.multiImage)
        add("Number of Images in File, Actual Images to use, starting position and increment:\t\t%d  %d  %d  %d\n",
            setup.numImages, count, setup.firstNumber + 1, setup.increment);
    // One line for each image that takes part, not for each image in the file; ReadImages reads as
    // many as the counts before it tell.
    text += LinesOfImages(setup, shifts);
    add("Sampling [Angstrom]:\t\t%.4f\n", double(setup.sampling));
    add("Microscope Voltage [kV]:\t%.0f\n", double(microscope.voltage));
    add("Microscope Cs [mm]:\t\t%.4f\n", double(microscope.cs));
    add("Microscope Cs5 [mm]:\t\t%.4f\n", double(microscope.cs5));
    add("Microscope Spread of focus [Angstrom]:\t\t%.1f\n", double(microscope.focusSpread));
    add("Microscope Convergence angle [mrad]:\t\t%.4f\n", double(microscope.convergence));
    add("Microscope Aperture [1/Angstrom]:\t\t%.4f\n", double(microscope.aperture));
    add("Pre-processing 'Subtract Background' and 'Background Value':\t\t%s\t%.4f\n",
        YesOrNo(setup.subtractBackground), double(setup.backgroundValue));
    add("Pre-processing 'Apply Wiener Filter':\t\t%s\n", YesOrNo(setup.wienerFilter));
    add("Pre-processing 'Apply Low Frequency Cut Off' and 'Frequency cut-off [1/Angstrom]':\t\t%s\t%.4f\n",
        YesOrNo(setup.lowFrequencyFilter), double(setup.lowFrequencyFilterValue));
    add("Pre-processing 'Apply High Frequency Cut Off' and 'Frequency cut-off [1/Angstrom]':\t\t%s\t%.4f\n",
        YesOrNo(setup.highFrequencyFilter), double(setup.highFrequencyFilterValue));
    add("Post-processing 'Apply Low Frequency Cut Off' and 'Frequency cut-off [1/Angstrom]':\t\t%s\t%.4f\n",
        YesOrNo(setup.postLowFrequencyFilter), double(setup.postLowFrequencyFilterValue));
    add("Post-processing 'Apply Average CTF Frequency Transfer':\t\t%s\n", YesOrNo(setup.applyCTFDamping));
    // From here on the lines are those of ReadLaterOptions, which a text may lack. A new required
    // parameter can't be added behind this point without being treated as optional.
    text += RectText("Reconstruction Rectangle (left,top,right,bottom):\t\t%.4f\t%.4f\t%.4f\t%.4f\n",
                     setup.reconstructionRect);
    text += RectText("Normalization Rectangle (left,top,right,bottom):\t\t%.4f\t%.4f\t%.4f\t%.4f\n",
                     setup.normalizationRect);
    add("Fade to Mean at Image Edges ( Edge Width in Pixels):\t\t%s\t%d\n", YesOrNo(setup.fadeToMean),
        setup.fadeWidth);
    // Coma and astigmatism are written as whole numbers: 12.6 comes back as 13.
    add("Microscope Coma [Angstrom] and Angle [Degree]:\t\t%.0f    %.0f\n", double(microscope.coma),
        double(microscope.comaAngle));
    add("Microscope 2-Fold Astigmatism [Angstrom] and Angle [Degree]:\t\t%.0f    %.0f\n",
        double(microscope.astigmatism2), double(microscope.astigmatism2Angle));
    add("Microscope 3-Fold Astigmatism [Angstrom] and Angle [Degree]:\t\t%.0f    %.0f\n",
        double(microscope.astigmatism3), double(microscope.astigmatism3Angle));
    return text;
}

/// The text of a set-up, which Save writes as the user has left it.
class TReconstructionLogWindow : public TTextWindow {
public:
    // The path is set although nothing has been written there yet, so that ProposedPath can
    // suggest it.
    explicit TReconstructionLogWindow(const QString &path) : TTextWindow(path) { filePath = path; }

    bool MaybeSave() override
    {
        // True at once if nothing is unsaved; otherwise the answer to the offer decides.
        return !IsModified()
               || OfferToSave("This content can be saved and used as input for a new reconstruction\n"
                              "Do you want to save the content?");
    }
    bool fileSaveAs() override
    {
        const bool saved = TTextWindow::fileSaveAs();
        // The title follows the name under which the text was really saved, and stays after a save
        // that didn't happen.
        if (saved)
            SetTitle(QFileInfo(filePath).fileName());
        return saved;
    }

protected:
    QString ProposedPath() const override { return filePath; }
};

} // namespace

void ShowReconstructionLog(const QString &title, const TReconstructionSetup &setup,
                           const std::vector<DPoint> &shifts)
{
    auto *const window = new TReconstructionLogWindow(setup.seriesDirectory + '/' + title);
    window->editor->setPlainText(SetupText(setup, shifts));
    // Set by hand after the text was filled in, so that closing the window offers to save a text
    // that the user never edited.
    window->SetModified(true);
    window->SetWindowSize(800, 400);
    MoveIntoRoom(window);
    window->show();
}

void SaveShifts(const TReconstructionSetup &setup, const std::vector<DPoint> &shifts)
{
    const QString name = setup.baseName + "_ImageShifts.txt";
    WriteToLog("\nSaving Image Shifts to File: " + name + '\n');
    QByteArray text;
    // One line for each shift, x and y with a tab between them and four decimals, without names or
    // numbers of images.
    for (const DPoint &shift : shifts)
        text += QString::asprintf("%.4f\t%.4f\n", shift.x, shift.y).toLatin1();
    // A failed write only leads to a message; the caller isn't told.
    if (!WriteWholeFile(setup.seriesDirectory + '/' + name, text))
        ShowMessage("Unable to save the Image Shifts to the File: " + name);
}

// --- reading

namespace {

/// Goes from line to line, and stops at the first one that isn't as it should be.
class TSetupReader {
public:
    explicit TSetupReader(const QByteArray &text) : mText(text) {}

    template<typename... T>
    void Read(T &...fields)
    {
        // Takes one line, whatever the number of fields, so values that share a line must be read
        // in one call. After an error the fields keep what they held.
        TLineValues values(NextValues());
        if (!mError)
            (values.Read(fields), ...);
    }
    /// What follows the colon of the next line.
    QByteArray NextValues()
    {
        QByteArray line;
        // Once there is an error, no further line is taken and the first message stays.
        if (!mError && !ReadNextLine(mText, mPosition, line))
            mError = "The set-up text ends too early";
        // The first colon ends the label, so later ones, as in "C:/images", belong to the value:
        // "Image Width:\t\t512" gives "\t\t512".
        const int colon = line.indexOf(':');
        if (!mError && colon < 0)
            mError = "Missing : at the end of descriptive text";
        return line.mid(colon + 1);
    }
    const char *Error() const { return mError; }

private:
    const QByteArray mText;
    int mPosition = 0;
    const char *mError = nullptr;
};

/// What stands between the first and the last quote; the values follow behind it. Without
/// quotes it is the first word.
QString TakeName(QByteArray &values)
{
    const int first = values.indexOf('"'), last = values.lastIndexOf('"');
    // Equal positions mean no quote at all, with -1 for both, or a single one. The first word is
    // then the name, and what stands up to its end is removed.
    if (first == last) {
        TLineValues words(values);
        const QByteArray name = words.Word();
        values.remove(0, values.indexOf(name) + name.size());
        return name;
    }
    // Going by the last quote keeps quotes inside a name: from "a"b.mrc" in quotes the whole
    // a"b.mrc is taken. What is left in values begins with the numbers.
    const QByteArray name = values.mid(first + 1, last - first - 1);
    values.remove(0, last + 1);
    return QString::fromUtf8(name);
}

/// Inside the image; a region without an extent means all of it.
DRect UsableRegion(const DRect &rect)
{
    // Regions are fractions of the image: -0.1 becomes 0 and 1.2 becomes 1. The constructor takes
    // top and left first, unlike the text, which has left before top.
    const DRect region(std::clamp(rect.top, 0.0, 1.0), std::clamp(rect.left, 0.0, 1.0),
                       std::clamp(rect.bottom, 0.0, 1.0), std::clamp(rect.right, 0.0, 1.0));
    return region.Width() > 0 && region.Height() > 0 ? region : DRect();
}

} // namespace

namespace {

/// What a name tells of the series: of several ones, the number is where they differ, and the
/// increment by how much.
bool TakeNames(const QStringList &names, TReconstructionSetup &setup)
{
    const QString first = names[0], path = setup.seriesDirectory + '/' + first;
    if (names.size() < 2)
        return TakeSeriesName(path, setup);
    // Finds where the first two names part: "gold_08.dat" and "gold_10.dat" share "gold_".
    const auto differs = std::mismatch(first.begin(), first.end(), names[1].begin(), names[1].end());
    QString baseName = first.left(int(differs.first - first.begin()));
    // Digits that both names share belong to the number: "gold_10" and "gold_12" share "gold_1",
    // and the 1 must go to leave "gold_".
    while (!baseName.isEmpty() && baseName.back().isDigit())
        baseName.chop(1);
    // Serves only to get the number out of the second name, which is why that name needs no
    // folder.
    TReconstructionSetup second;
    if (!TakeSeriesName(path, setup, baseName) || !TakeSeriesName(names[1], second, baseName))
        return false;
    // For the numbers 10 and 12 the increment is 2. It replaces the 1 that ReadSeries assumed.
    setup.increment = second.firstNumber - setup.firstNumber;
    return true;
}

/// In the order of the lines. False when the numbers can't be those of a series.
bool ReadSeries(TSetupReader &reader, TReconstructionSetup &setup)
{
    // Numbered files have no line for these two, so they must not keep values of the earlier
    // set-up. TakeNames finds the real ones later.
    setup.firstNumber = 0;
    setup.increment = 1;
    QByteArray path = reader.NextValues();
    setup.seriesDirectory = TakeName(path);
    reader.Read(setup.fileFormat, setup.dataType);
    reader.Read(setup.imageWidth);
    reader.Read(setup.imageHeight);
    reader.Read(setup.byteSwap, setup.dataOffset);
    reader.Read(setup.numImages);
    setup.imagesToUse = setup.numImages;
    // The counterpart of the 1 that SetupText writes; the real number of images follows in a later
    // line.
    setup.multiImage = setup.numImages == 1;
    reader.Read(setup.imagesAreSimulated);
    reader.Read(setup.alignImages);
    if (setup.alignImages) {
        DRect &rect = setup.alignmentRect;
        reader.Read(rect.left, rect.top, rect.right, rect.bottom);
        // Any other word than "CrossCorrelation" counts as phase correlation, and the line with
        // the cut-off must then follow.
        setup.alignmentMethod = TLineValues(reader.NextValues()).Word() == "CrossCorrelation" ? 0 : 1;
        if (setup.alignmentMethod != 0)
            reader.Read(setup.phaseCorrelationCutoff);
    }
    reader.Read(setup.microscope.startFocus, setup.microscope.focusStep);
    reader.Read(setup.useCustomFocii);
    reader.Read(setup.searchForOptimumFocii);
    // Begins with the present setting, so that after an error in the reader the field comes out
    // unchanged.
    bool linear = !setup.nonLinearImaging;
    reader.Read(linear);
    setup.nonLinearImaging = !linear;
    if (setup.multiImage) {
        reader.Read(setup.numImages, setup.imagesToUse, setup.firstNumber, setup.increment);
        // The text counts from 1. A 0 is accepted too and means the first image, as does 1.
        setup.firstNumber = std::max(setup.firstNumber - 1, 0);
        // A 0 for the images to use stands for all of them.
        if (setup.imagesToUse == 0)
            setup.imagesToUse = setup.numImages;
    }
    const auto isCount = [](int value) { return value >= 1 && value <= kMostSeriesImages; };
    // These limits come before the product below and before the tables are allocated, so that both
    // work with bounded numbers. At least one image is left, on which names[0] in ReadSetupFile
    // relies.
    if (!isCount(setup.numImages) || !isCount(setup.increment) || !isCount(setup.imagesToUse)
        || setup.imagesToUse > setup.numImages || setup.firstNumber >= setup.numImages)
        return false;
    setup.lastNumber = setup.firstNumber + (setup.imagesToUse - 1) * setup.increment;
    // With 20 images, 10 to use and increment 2, start 1 gives the last number 0 + 9 * 2 = 18,
    // which fits. Start 3 gives 2 + 18 = 20 and is refused.
    return !setup.multiImage || setup.lastNumber < setup.numImages;
}

QStringList ReadImages(TSetupReader &reader, TReconstructionSetup &setup)
{
    // The tables get room for all images, while only those that take part have a line. ReadSeries
    // has made sure that these aren't more, which keeps the index in range.
    setup.AllocateImageTables(setup.numImages);
    setup.imageShiftTable.resize(size_t(setup.numImages));
    QStringList names;
    for (size_t i = 0; i < size_t(setup.imagesToUse); ++i) {
        QByteArray line = reader.NextValues();
        // Has to come first, as it cuts the name off the line and leaves only the numbers for
        // TLineValues.
        names << TakeName(line);
        TLineValues values(line);
        bool locked = false;
        values.Read(setup.startingFocusTable[i]);
        values.Read(setup.foundFocusTable[i]);
        values.Read(locked);
        values.Read(setup.imageShiftTable[i].x);
        values.Read(setup.imageShiftTable[i].y);
        setup.focusLockedTable[i] = locked;
    }
    return names;
}

void ReadOptions(TSetupReader &reader, TReconstructionSetup &setup)
{
    TShownMicroscope &microscope = setup.microscope;
    reader.Read(setup.sampling);
    reader.Read(microscope.voltage);
    reader.Read(microscope.cs);
    reader.Read(microscope.cs5);
    reader.Read(microscope.focusSpread);
    reader.Read(microscope.convergence);
    reader.Read(microscope.aperture);
    // Only after the line with the voltage was read; the value then also goes through
    // SetHighVoltage.
    microscope.SetHighVoltage(microscope.voltage);
    reader.Read(setup.subtractBackground, setup.backgroundValue);
    reader.Read(setup.wienerFilter);
    reader.Read(setup.lowFrequencyFilter, setup.lowFrequencyFilterValue);
    reader.Read(setup.highFrequencyFilter, setup.highFrequencyFilterValue);
    reader.Read(setup.postLowFrequencyFilter, setup.postLowFrequencyFilterValue);
    reader.Read(setup.applyCTFDamping);
}

/// Older texts end before them.
void ReadLaterOptions(TSetupReader &reader, TReconstructionSetup &setup)
{
    TShownMicroscope &microscope = setup.microscope;
    // Reconstruction first, then normalization, each on its own line as in SetupText.
    for (DRect *const rect : {&setup.reconstructionRect, &setup.normalizationRect})
        reader.Read(rect->left, rect->top, rect->right, rect->bottom);
    // Set before the read, so that a text without this line means no fading, not what the earlier
    // set-up had. The other values here simply stay as they were.
    setup.fadeToMean = false;
    setup.fadeWidth = 16;
    reader.Read(setup.fadeToMean, setup.fadeWidth);
    reader.Read(microscope.coma, microscope.comaAngle);
    reader.Read(microscope.astigmatism2, microscope.astigmatism2Angle);
    reader.Read(microscope.astigmatism3, microscope.astigmatism3Angle);
}

/// Files that hold whole series tell by their names what they are. Older texts have no format
/// for them.
void TakeFormat(const QString &name, TReconstructionSetup &setup)
{
    constexpr struct {
        const char *kind;
        int format;
    } kFormats[] = {{"dm3", kFromDM3}, {"dm4", kFromDM4}, {"mrc", kFromMRC}, {"ser", kFromSER}};
    // A name of another kind leaves the format that the text told.
    for (const auto &[kind, format] : kFormats)
        if (KindToOpen(name) == kind)
            setup.fileFormat = format;
}

} // namespace

bool ReadSetupFile(const QString &path, TReconstructionSetup &setup)
{
    if (!CanBeRead(path))
        return false;
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    TSetupReader reader(DecodedText(file.readAll()).toUtf8());
    // All reading goes into this copy, so each early return leaves the caller's set-up as it was.
    TReconstructionSetup read = setup;
    const bool isSeries = ReadSeries(reader, read);
    // An error of the reader goes first: after it the counts may be old values, and their check
    // says nothing about the text.
    const char *error = reader.Error();
    if (!error && !isSeries)
        error = "The set-up text tells impossible numbers of images";
    QStringList names;
    // ReadImages allocates and indexes by the counts, so it may run only after they were accepted.
    if (!error) {
        names = ReadImages(reader, read);
        ReadOptions(reader, read);
        error = reader.Error();
    }
    // Written as a negated test, so that NaN is refused as well.
    if (!error && !(read.sampling > 0 && read.microscope.voltage > 0 && read.microscope.aperture > 0))
        error = "Sampling, voltage and aperture must be greater than 0";
    if (error) {
        ShowMessage(error);
        return false;
    }
    // Comes after the last look at the reader's error, so a text that ends before these lines
    // still counts as read.
    ReadLaterOptions(reader, read);
    // Covers the alignment region too, whether or not it was in the text. It has to follow
    // ReadLaterOptions, which reads the other two.
    for (DRect *const rect : {&read.alignmentRect, &read.reconstructionRect, &read.normalizationRect})
        *rect = UsableRegion(*rect);
    if (read.multiImage) {
        const QFileInfo series(read.seriesDirectory + '/' + names[0]);
        read.seriesPath = series.filePath();
        read.baseName = WithoutSuffix(series.fileName());
        // The rest of the name behind the base name, so the extension includes its dot.
        read.seriesExtension = series.fileName().mid(read.baseName.size());
    } else if (!TakeNames(names, read)) {
        return false;
    }
    TakeFormat(names[0], read);
    // The only point at which the caller's set-up changes. Just the TReconstructionValues part is
    // assigned.
    static_cast<TReconstructionValues &>(setup) = read;
    // A stack of an earlier series must not stay with the new names; for a multi-image file the
    // caller loads the new one itself.
    setup.seriesStack = nullptr;
    return true;
}
