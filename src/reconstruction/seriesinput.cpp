/*
 * Ties the controls of a dialog to one set-up: a chosen file or shown stack clears the set-up,
 * fills it anew and is then displayed in the controls. Files go through ReadFile, which tells
 * texts and lists from images, while a shown stack is copied from memory. Both ways end in
 * ShowSeries, which decides what can be edited and whether OK is enabled. Check must run before
 * the job: it stores the form, verifies the files or the range, and only then fits the tables,
 * whose size follows from the number of images.
 */
#include "reconstruction/seriesinput.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "fileformats/mrc.h"
#include "fileformats/series.h"
#include "frame/commands.h"
#include "frame/recordform.h"
#include "frame/window.h"
#include "frame/windowlist.h"
#include "reconstruction/inspectiondialog.h"
#include "reconstruction/series.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>
#include <utility>

namespace {

/// The name of a format that mostly holds whole series, or none.
QString SeriesFormat(const QString &path)
{
    // In capitals, since the result is both compared with "MRC" and printed in the log.
    const QString kind = KindToOpen(path).toUpper();
    return QStringList{"DM3", "DM4", "MRC", "SER"}.contains(kind) ? kind : QString();
}

void ShowFailure(const QString &text, TMessageCollector &reasons)
{
    // One message for the user: the text comes first, then each collected reason on a line of its
    // own.
    ShowMessage((QStringList(text) + reasons.Take()).join('\n'));
}

/// The text of a series that was moved or copied still names the old folder, where others may lie now.
bool IsMeant(const QFileInfo &besideText, const QFileInfo &named)
{
    // Both files have the same name, so the question names it once and tells them apart by their
    // folders.
    const QString question = QString("There are two files %1. Which one do you want to use?\n\n"
                                     "Beside the text: %2\nNamed in the text: %3")
                                 .arg(named.fileName(), besideText.path(), named.path());
    return AskTwoButtonQuestion(question, "Beside", "Named");
}

std::tuple<QString, int, int> ImagesOf(const TReconstructionSetup &setup)
{
    // Works as a key: when any of the three differs from what was remembered, the tables belong to
    // other images.
    return {SeriesImageName(setup, 0), CountSeriesImages(setup), setup.increment};
}

/// The whole document that the user sees, since jobs count in Å.
void TurnIntoAngstrom(TImage &image)
{
    // 1 nm is 10 Å, so a sampling of 0.02 becomes 0.2. The caller must make sure that the image is
    // still in nm, as a second pass would multiply again.
    const float x = 10 * image.samplingX, y = 10 * image.samplingY;
    const bool wasModified = image.IsModified();
    if (TImage3D *const volume = VolumeOf(image)) {
        volume->SetSampling(x, y, 10 * volume->samplingZ);
        volume->SetUnitCode(kAngstrom);
    } else {
        // Each member has its own calibration. An image that is no volume must belong to a stack
        // here, which OfferStacks ensures for the entries of its list.
        for (TObject *const member : *StackOf(image))
            static_cast<TStackImage *>(member)->SetCalibration(x, y, kAngstrom);
    }
    image.SetModified(wasModified); // the pixels are as large as before
}

} // namespace

template<typename T>
T *TSeriesInput::Control(const char *name) const
{
    // Null when the dialog has no control of this name and type; callers test for that to skip it.
    return mForm.Dialog()->findChild<T *>(name);
}

// The background values are copied before any choice can change the set-up, so that ForgetSeries
// can bring them back.
TSeriesInput::TSeriesInput(TReconstructionSetup &setup, TRecordForm &form, const TSeriesDialog &dialog)
    : mSetup(setup), mForm(form), mDialog(dialog), mBackground(setup.subtractBackground, setup.backgroundValue)
{
    // The input is the context of each connection, so Qt drops the connection when the input is
    // destroyed.
    const auto run = [this](const char *name, void (TSeriesInput::*action)()) {
        if (auto *const button = Control<QPushButton>(name))
            connect(button, &QPushButton::clicked, this, [=, this] { RunForUser([=, this] { (this->*action)(); }); });
    };
    run("selectImage", &TSeriesInput::ChooseSeriesFile);
    run("checkImageSeries", &TSeriesInput::InspectSeries);
    OfferStacks();
    ShowSeries();
}

void TSeriesInput::OfferStacks()
{
    auto *const list = Control<QComboBox>("selectDisplayedImageStack");
    if (!list)
        return;
    // The entry for no stack. It shifts the others by one: entry 1 of the box is mShownStacks[0].
    list->addItem("- - - -");
    for (const TWindow *const window : WindowList) {
        TImage *const image = window->Kind() == Code("iwnd") ? window->ShownImage() : nullptr;
        // A window goes on showing the last image that was taken out of its stack.
        if (!image || !(StackOf(*image) || VolumeOf(*image)))
            continue;
        // Added together with the entry below, as the two lists must keep the same order. The
        // reference is held for as long as the input exists, whatever the window shows later.
        mShownStacks.emplace_back(image);
        list->addItem(window->windowTitle());
    }
    list->setEnabled(!mShownStacks.empty());
    for (QLabel *const label : list->window()->findChildren<QLabel *>())
        if (label->buddy() == list)
            label->setEnabled(list->isEnabled());
    // Qt sends activated only when the user picks an entry, so setCurrentIndex in ShowSeries
    // doesn't start another choice.
    connect(list, qOverload<int>(&QComboBox::activated), this,
            [this](int index) { RunForUser([=, this] { ChooseShownStack(index); }); });
}

// --- choosing

void TSeriesInput::ForgetSeries()
{
    mSetup.Reset();
    mHasFixedNames = false;
    // A set-up of an earlier job may have switched it on where no control shows it.
    if (!Control<QGroupBox>("subtractBackground"))
        std::tie(mSetup.subtractBackground, mSetup.backgroundValue) = mBackground;
}

void TSeriesInput::ChooseSeriesFile()
{
    // Nothing has been changed yet at this point, so a form that can't be stored leaves the
    // present series in place.
    if (!mForm.Store()) // what was typed before stays
        return;
    const QString folder = mSetup.seriesDirectory.isEmpty() ? StartFolder() : mSetup.seriesDirectory;
    const QString path = ChooseFile(mDialog.fileTitle, folder,
                                    ImageFilter(kForSeries, mDialog.isReconstruction ? "*.mal *.txt" : "*.mal"));
    if (path.isEmpty() || !CanBeRead(path))
        return;
    RememberOpenDirectory(path);
    // Only now, with a readable file at hand, is the old series given up; a cancelled file dialog
    // keeps it. It must come before ReadFile, which sets mHasFixedNames anew.
    ForgetSeries();
    // After a failed read the set-up stays without a ready series, and ShowSeries disables OK.
    mSetup.seriesReady = ReadFile(path);
    mChosenStack = 0;
    ShowSeries();
}

bool TSeriesInput::ReadFile(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    const bool isText = suffix.contains("txt", Qt::CaseInsensitive);
    const bool isList = suffix.contains("mal", Qt::CaseInsensitive);
    mHasFixedNames = isText || isList;
    // The word may stand anywhere in the path, folders included. A text without it isn't taken as
    // a set-up and goes on to be opened as an image.
    if (mDialog.isReconstruction && isText && path.contains("Reconstruction", Qt::CaseInsensitive))
        return ReadSetup(path);
    // The image that comes back only tells success here; the set-up has already been filled from
    // the list.
    if (isList)
        return bool(ReadSeriesFileList(path, mSetup));

    const QString format = SeriesFormat(path);
    if (!format.isEmpty())
        PrintToLog("Reading in " + format + " file...");
    // Which of stack and volume it is to be isn't asked of a series.
    const TRef<TImage> image = format == "MRC" ? TMRCFileLoader(path).image : OpenImageFile(path);
    if (!format.isEmpty())
        PrintToLog("Finished");
    if (!image)
        return false;
    TakeFormat(*image);
    // Without a stack the file holds a single image, and is taken as the first of a series of
    // numbered files.
    const TRef<TImageStack> stack = StackAround(*image);
    if (!stack)
        return TakeFirstFile(path);
    const QFileInfo file(path);
    mSetup.seriesPath = path;
    mSetup.seriesDirectory = file.absolutePath();
    // Only the last suffix is cut off: "a.b.mrc" gives the base name "a.b" and the extension
    // ".mrc".
    mSetup.baseName = file.completeBaseName();
    mSetup.seriesExtension = '.' + suffix;
    TakeStack(stack);
    return true;
}

/// Size, numbers and sampling of the images.
void TSeriesInput::TakeFormat(const TImage &image)
{
    // An image without a usable sampling leaves the value alone if the dialog has a row for it,
    // where the user can correct it. Without that row the default of fresh values is taken. Only
    // the sampling along x counts.
    TakeSeriesFormat(image, mSetup);
    if (const std::optional<DPoint> sampling = SamplingInAngstrom(image))
        mSetup.sampling = float(sampling->x);
    else if (!Control<QLineEdit>("sampling")) // where the user can't tell it, that of the series before
        mSetup.sampling = TReconstructionValues().sampling;
}

bool TSeriesInput::TakeFirstFile(const QString &path)
{
    if (!TakeSeriesName(path, mSetup))
        return false;
    // It has the name of the series, behind which each file has an underscore.
    const QString &baseName = mSetup.baseName;
    // The list is named by what stands before the last underscore: "gold_a" leads to "gold.mal".
    // Without an underscore just the last character goes, so "golda" leads there too. An empty
    // base name gives an empty name, which the condition below rules out.
    const int underscore = baseName.lastIndexOf('_');
    const QString name = baseName.left(underscore < 0 ? baseName.size() - 1 : underscore);
    const QString list = mSetup.seriesDirectory + '/' + name + ".mal";
    const bool isRaw = mSetup.seriesExtension.startsWith(".dat", Qt::CaseInsensitive);
    // The series goes on without it.
    if (mDialog.isReconstruction && isRaw && !name.isEmpty() && QFileInfo::exists(list)
        && AskTwoButtonQuestion("Do you want to use existing MAL file ?", "Yes", "No"))
        ReadCompanionList(list, mSetup);
    return true;
}

void TSeriesInput::TakeStack(const TRef<TImageStack> &stack)
{
    mSetup.multiImage = true;
    mSetup.seriesStack = stack;
    mSetup.numImages = stack->Count();
    // Images of a stack are numbered from 0 inside the set-up and from 1 in the dialog: 20 images
    // have the numbers 0 to 19 here, shown as 1 to 20.
    mSetup.firstNumber = mSetup.numberFormat = 0;
    mSetup.lastNumber = mSetup.numImages - 1;
    mSetup.increment = 1;
}

bool TSeriesInput::ReadSetup(const QString &path)
{
    // Stands before the first read, as both failures of reading below hand it to ShowFailure for
    // their reasons.
    TMessageCollector reasons;
    if (!ReadSetupFile(path, mSetup)) {
        ShowFailure(QString("There was an error reading the file \"%1\"!").arg(path), reasons);
        return false;
    }
    // The same file name, but in the folder of the text instead of the one that the text names.
    const QFileInfo named(mSetup.seriesPath), beside(QFileInfo(path).absoluteDir(), named.fileName());
    // Canonical paths resolve links and different spellings of one folder, so that a file isn't
    // offered as an alternative to itself. For a named file that doesn't exist the path is empty,
    // and so differs.
    if (beside.isFile() && beside.canonicalFilePath() != named.canonicalFilePath()) {
        // The user is asked only if both files exist; otherwise the one beside the text is taken
        // at once.
        if (!named.isFile() || IsMeant(beside, named)) {
            mSetup.seriesPath = beside.filePath();
            mSetup.seriesDirectory = beside.path();
        }
        WriteToLog("The images of the series lie in " + mSetup.seriesDirectory + '\n');
    }
    // Of numbered files only the first is looked for here; FindFiles looks for others when Check
    // runs.
    if (!QFileInfo(mSetup.seriesPath).isFile()) {
        ShowMessage(QString("The file '%1' does not exist").arg(mSetup.seriesPath));
        return false;
    }
    if (mSetup.multiImage) {
        PrintToLog("Reading in the multi-image " + QFileInfo(mSetup.seriesPath).suffix().toUpper() + " file...");
        mSetup.seriesStack = ReadSeriesStack(mSetup);
        PrintToLog("Finished");
        if (!mSetup.seriesStack) {
            ShowFailure("Unable to set the ImageStack from the specified File", reasons);
            return false;
        }
        // The file itself has the last word on the count. If the text ends at number 19 but the
        // file holds 15 images, the last number becomes 14.
        mSetup.numImages = mSetup.seriesStack->Count();
        mSetup.lastNumber = std::min(mSetup.lastNumber, mSetup.numImages - 1);
    }
    // Makes the tables from the text count as belonging to these images. Otherwise the first Check
    // would find a difference and throw away the focus values that were just read.
    mImagesOfTables = ImagesOf(mSetup);
    return true;
}

void TSeriesInput::ChooseShownStack(int index)
{
    // The box already shows the new entry, so it is set back to the one that still applies.
    if (!mForm.Store()) // what was typed before stays
        return Control<QComboBox>("selectDisplayedImageStack")->setCurrentIndex(mChosenStack);
    ForgetSeries();
    mChosenStack = index;
    // Entry 0 leaves the set-up as ForgetSeries left it, without a series.
    if (index > 0) {
        TImage &image = *mShownStacks[size_t(index - 1)];
        if (image.unitCode == kNanometre)
            TurnIntoAngstrom(image);
        // The job must not meet what becomes of the shown one.
        TakeStack(TRef<TImageStack>::Adopt(new TImageStack(*StackAround(image))));
        TakeFormat(image);
        // Must follow TakeFormat, so that these three stand whatever it found: the pixels come
        // from memory, not from the layout of a file.
        mSetup.dataType = kFloat32;
        mSetup.dataOffset = 0;
        mSetup.byteSwap = false;
        // What nothing but the user's answers could read again counts as if it had no file.
        const QString path = mSetup.fileFormat == kFromNowhere ? QString() : image.FilePath();
        // An image without a file still needs a name, for the label and the base name; its
        // extension then stays empty.
        mSetup.seriesPath = path.isEmpty() ? ShownName(image) : path;
        mSetup.seriesDirectory = FolderOf(image);
        mSetup.baseName = WithoutSuffix(ShownName(image));
        mSetup.seriesExtension = path.isEmpty() ? QString() : '.' + QFileInfo(path).suffix();
        // Tells that the file, if there is one, doesn't hold what the stack holds now.
        mSetup.stackIsUnsaved = image.IsModified() || path.isEmpty() || image.HasOtherFile();
        mSetup.seriesReady = true;
    }
    ShowSeries();
}

// --- the controls

void TSeriesInput::ShowSeries()
{
    // Comes first, because the lines below replace some of the texts that the form puts into its
    // fields.
    mForm.Refresh();
    const bool isStack = mSetup.multiImage;
    // A null text leaves the content alone, whereas "" isn't null and clears the field. That is
    // why some calls pass {} or QString() and others "".
    const auto show = [this](const char *name, const QString &text, bool isEnabled) {
        if (auto *const edit = Control<QLineEdit>(name)) {
            edit->setEnabled(isEnabled);
            if (!text.isNull())
                edit->setText(text);
        }
    };
    if (auto *const label = Control<QLabel>("fileName"))
        label->setText(mSetup.seriesPath.isEmpty() ? "-" : QFileInfo(mSetup.seriesPath).fileName());
    if (auto *const list = Control<QComboBox>("selectDisplayedImageStack"))
        list->setCurrentIndex(mChosenStack);
    const QString kindOfStack = mChosenStack > 0 ? "----  Image Stack ---" : "----  Multi Image ---";
    const bool tellsKind = mDialog.isReconstruction && isStack;
    // The field can be edited only for numbered files whose names weren't given by a text or list.
    show("baseName", tellsKind ? kindOfStack : QString(), !tellsKind && !mHasFixedNames);
    show(mDialog.count, {}, !isStack);
    show("startingNumber", isStack ? QString::number(mSetup.firstNumber + 1) : "", isStack);
    show("endingNumber", isStack ? QString::number(mSetup.lastNumber + 1) : "", isStack);
    // All images of a stack take part where nobody can tell which.
    show(mDialog.increment, {}, !isStack || Control<QLineEdit>("startingNumber"));

    // With custom values there is no constant step, so the first found focus is shown, the step
    // reads "N/A", and both fields are locked.
    const bool isCustom = mSetup.useCustomFocii && !mSetup.foundFocusTable.empty();
    show("startingFocus", isCustom ? QString::number(mSetup.foundFocusTable[0]) : QString(), !isCustom);
    show("focusStep", isCustom ? "N/A" : QString(), !isCustom);

    for (const char *const name : {"checkImageSeries", "customizeReconstruction"})
        if (auto *const button = Control<QPushButton>(name))
            button->setEnabled(mSetup.seriesReady);
    // Unlike the other controls, the button box with its OK button has to exist in every dialog.
    QPushButton *const ok = Control<QDialogButtonBox>("buttonBox")->button(QDialogButtonBox::Ok);
    ok->setEnabled(mSetup.seriesReady);
    ok->setDefault(mSetup.seriesReady);
    if (mSetup.seriesReady)
        ok->setFocus();
}

void TSeriesInput::InspectSeries()
{
    // The inspection works on the set-up, so what was typed has to get there first.
    if (mForm.Store())
        InspectImageSeries(mSetup, mForm.Dialog());
}

// --- the check

bool TSeriesInput::Check()
{
    // The order matters: Store brings the typed base name, count and increment into the set-up,
    // and FindFiles works with them.
    if (!mSetup.seriesReady || !mForm.Store() || !(mSetup.multiImage ? ReadRange() : FindFiles()))
        return false;
    mSetup.imagesToUse = CountSeriesImages(mSetup);
    // If the increment goes from 1 to 2, say, entry 1 would stand for another image, so all tables
    // are freed and custom focus values given up. The controls need an update only if these were
    // in use, as their fields were locked.
    if (const auto images = ImagesOf(mSetup); images != mImagesOfTables) {
        mSetup.FreeImageTables();
        mImagesOfTables = images;
        if (std::exchange(mSetup.useCustomFocii, false))
            ShowSeries();
    }
    FitTables();
    return true;
}

bool TSeriesInput::FindFiles()
{
    if (!TakeSeriesName(mSetup.seriesPath, mSetup, mSetup.baseName))
        return false;
    const int count = mSetup.numImages;
    // Gives the name of a file that isn't there, and an empty text for one that is.
    const auto missing = [this](int index) {
        const QString name = SeriesImageName(mSetup, index);
        return QFileInfo::exists(mSetup.seriesDirectory + '/' + name) ? QString() : name;
    };
    // Index 0 is the chosen file itself, so index 1 is the first that puts the base name and the
    // increment to the test. A series of one image has no such file.
    if (const QString name = missing(1); count > 1 && !name.isEmpty()) {
        ShowMessage(QString("The first file %1 does not exist! Error in the base name?").arg(name));
        return false;
    }
    if (const QString name = missing(count - 1); !name.isEmpty()) {
        ShowMessage(QString("The last file %1 does not exist! Error in the number (%2) of images?")
                        .arg(name, QString::number(count)));
        return false;
    }
    // With first number 5, 10 images and increment 2 the last number is 5 + 9 * 2 = 23.
    mSetup.lastNumber = mSetup.firstNumber + (count - 1) * mSetup.increment;
    return true;
}

bool TSeriesInput::ReadRange()
{
    const auto *const from = Control<QLineEdit>("startingNumber"), *const to = Control<QLineEdit>("endingNumber");
    if (!from || !to)
        return true;
    // toInt gives 0 for an empty field or one that isn't a number, and the test for numbers below
    // 1 then refuses it.
    const int first = from->text().toInt(), last = to->text().toInt(), count = mSetup.seriesStack->Count();
    if (first < 1 || last < first || last > count) {
        ShowMessage(QString("Please choose a starting and an ending number from 1 to %1").arg(count));
        return false;
    }
    // From the user's count to the inner one: 3 to 8 becomes 2 to 7.
    mSetup.firstNumber = first - 1;
    mSetup.lastNumber = last - 1;
    return true;
}

/// One entry for each image that takes part.
void TSeriesInput::FitTables()
{
    const size_t count = size_t(mSetup.imagesToUse);
    for (std::vector<float> *const focus : {&mSetup.startingFocusTable, &mSetup.foundFocusTable}) {
        // Without custom values both tables are rebuilt from the nominal focus, so that a changed
        // start or step takes effect. With them the present entries stay; the loop only appends
        // missing ones, and resize cuts off extra ones.
        if (!mSetup.useCustomFocii)
            focus->clear();
        for (size_t i = focus->size(); i < count; ++i)
            focus->push_back(mSetup.NominalFocus(int(i)));
        focus->resize(count);
    }
    mSetup.focusLockedTable.resize(count);
    // An empty shift table stays empty; only one that has entries is fitted.
    if (!mSetup.imageShiftTable.empty())
        mSetup.imageShiftTable.resize(count);
}

float TwoDigits(float cutoff)
{
    // Two significant digits, not two decimals: 0.1234 becomes 0.12, and 12.6 becomes 13.
    return QString::number(cutoff, 'g', 2).toFloat();
}
