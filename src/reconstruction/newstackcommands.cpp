/*
 * Lets the user name a series of numbered files in a dialog and reads them into a new image stack.
 * Choosing the first image fills in the base name, FindMissing then looks for files of the series
 * on disk, and the Create button is enabled once they are found or the user has edited a field.
 * Dialog and reader share one set-up: the form and the name functions write into it, and ReadStack
 * uses it after the dialog was accepted. A chosen file that is itself a stack ends the dialog and
 * is shown at once.
 */
#include "core/filenames.h"
#include "core/host.h"
#include "core/job.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "fileformats/series.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"
#include "frame/windowlist.h"
#include "reconstruction/inspectiondialog.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

// A stack from numbered files.

namespace {

// --- which files

class TRunCreateImageStackDialog : public QDialog {
public:
    explicit TRunCreateImageStackDialog(TReconstructionSetup &setup);

protected:
    void accept() override;

private:
    void ChooseFirstImage();
    bool OpenAsStack(TImage &image);
    void Inspect();
    QString FindMissing();
    void OfferStack();

    TReconstructionSetup &mSetup;
    TRecordForm mForm{this};
    QString mFirstPath;
    QLabel *mFileName = new QLabel("-");
    QLineEdit *mBaseName;
    QPushButton *mCheck = new QPushButton("Check Image Series..."), *mCreate;
};

// The form fields are bound to the members of the set-up. Both buttons start disabled, because the
// names are derived from a first image, and there is none yet.
TRunCreateImageStackDialog::TRunCreateImageStackDialog(TReconstructionSetup &setup) : mSetup(setup)
{
    setObjectName("TRunCreateImageStackDialog");
    setWindowTitle("Create Image Stack from Files");
    auto *const select = new QPushButton("Select First Image...");
    select->setObjectName("selectImage");
    mFileName->setObjectName("fileName");
    mCheck->setObjectName("checkImageSeries");
    mCheck->setEnabled(false);
    setup.baseName.clear();

    mForm.Row(select);
    mForm.Row("File Name", mFileName);
    mBaseName = mForm.Text("baseName", "Base Name", setup.baseName);
    const QLineEdit *const typed[] = {
        mBaseName, mForm.Number("numberOfImages", "# of Images", setup.numImages, 1, kMostSeriesImages),
        mForm.Number("numberIncrement", "Image number increment", setup.increment, 1, kMostSeriesImages)};
    mForm.Row(mCheck);
    mCreate = mForm.Buttons("Create Stack")->button(QDialogButtonBox::Ok);
    mCreate->setEnabled(false);

    // Work started by a button goes through RunForUser, as it opens files and further dialogs.
    connect(select, &QPushButton::clicked, this, [this] { RunForUser([this] { ChooseFirstImage(); }); });
    connect(mCheck, &QPushButton::clicked, this, [this] { RunForUser([this] { Inspect(); }); });
    // The focus stays where the next digit is typed.
    for (const QLineEdit *const edit : typed)
        connect(edit, &QLineEdit::textEdited, this, [this] { mCreate->setEnabled(!mFirstPath.isEmpty()); });
}

void TRunCreateImageStackDialog::ChooseFirstImage()
{
    const QString folder = mSetup.seriesDirectory.isEmpty() ? StartFolder() : mSetup.seriesDirectory;
    const QString path = ChooseFile("Open Image File", folder, ImageFilter(kForNewStack));
    if (path.isEmpty() || !CanBeRead(path))
        return;
    RememberOpenDirectory(path);
    const TRef<TImage> image = OpenImageFile(path);
    if (!image)
        return;
    // The stack is on the screen already. Rejecting makes RunDialog fail in CreateStackFromFiles,
    // so that no second one is read.
    if (OpenAsStack(*image))
        return reject();

    mFirstPath = path;
    // Names and format go into the set-up before the base name is copied to its field. Setting the
    // text from here emits no textEdited, so this alone doesn't enable Create.
    mSetup.seriesReady = TakeSeriesName(path, mSetup);
    TakeSeriesFormat(*image, mSetup);
    mFileName->setText(QFileInfo(path).fileName());
    mBaseName->setText(mSetup.baseName);
    mCheck->setEnabled(true);
    // Nobody has typed yet how many there are.
    if (mSetup.seriesReady && mForm.Store() && FindMissing().isEmpty())
        OfferStack();
}

/// A file that holds several images is no part of a series.
bool TRunCreateImageStackDialog::OpenAsStack(TImage &image)
{
    const TRef<TImageStack> stack = StackAround(image);
    if (!stack)
        return false;
    ShowNotice("This is a multi-image file. An ImageStack will be created automatically");
    stack->Show();
    stack->currentImage->SetModified(false);
    return true;
}

/// What is wrong with the series as it stands in the dialog; nothing when it is complete.
QString TRunCreateImageStackDialog::FindMissing()
{
    // Keeps the messages of TakeSeriesName from being shown, so that they can be returned as the
    // result. The names in the set-up are renewed here as well, which the index checks below rely
    // on.
    TMessageCollector messages;
    if (!TakeSeriesName(mFirstPath, mSetup, mSetup.baseName))
        return messages.Take().join('\n');
    const auto isMissing = [this](int index) {
        return !QFileInfo::exists(mSetup.seriesDirectory + '/' + SeriesImageName(mSetup, index));
    };
    // Looks at two files at most: for 10 images at index 1 and index 9. A missing second file
    // points to the base name, a missing last one to the count, so the order decides which message
    // comes. A gap between them isn't noticed before reading. With one image, index 0 is checked
    // alone.
    const int last = mSetup.numImages - 1;
    if (last > 0 && isMissing(1))
        return QString("The next file %1 does not exist! Error in the base name?").arg(SeriesImageName(mSetup, 1));
    if (isMissing(last))
        return QString("The last file %1 does not exist! Error in the number (%2) of images?")
            .arg(SeriesImageName(mSetup, last), QString::number(mSetup.numImages));
    return {};
}

void TRunCreateImageStackDialog::Inspect()
{
    // The inspection and FindMissing read the set-up, not the fields, so what was typed has to be
    // stored first.
    if (!mForm.Store())
        return;
    InspectImageSeries(mSetup, this);
    const QString missing = FindMissing();
    if (missing.isEmpty())
        OfferStack();
    else
        ShowMessage(missing);
}

void TRunCreateImageStackDialog::OfferStack()
{
    // Makes Enter create the stack. This takes the focus away from the fields, which is why mere
    // typing enables the button without coming here.
    mCreate->setEnabled(true);
    mCreate->setDefault(true);
    mCreate->setFocus();
}

void TRunCreateImageStackDialog::accept()
{
    // Checked again, since editing a field enables the button without any look at the files. On
    // failure the dialog stays open with its entries.
    const QString missing = FindMissing();
    if (missing.isEmpty())
        QDialog::accept();
    else
        ShowMessage(missing);
}

// --- the stack

/// None when an image can't be read, or the user stops it.
TRef<TImageStack> ReadStack(const TReconstructionSetup &setup)
{
    // Held until the function returns, so the job covers both the reading and the building of the
    // stack.
    const TJobGuard job;
    if (!job)
        return nullptr;
    const std::vector<TRef<TImage>> images =
        ReadWholeSeries(setup, {"Reading Image # %1", "Canceled. Could not create an Image from file: "});
    if (images.empty())
        return nullptr;
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (const TRef<TImage> &image : images) {
        auto *const member = new TStackImage(*image, stack.Get());
        // Set on each member before it is appended, so that a new stack doesn't begin with images
        // marked as changed.
        member->modified = false;
        stack->AppendImage(member);
    }
    stack->SetName(setup.baseName);
    return stack;
}

void CreateStackFromFiles()
{
    // Asked before the dialog opens, so that nobody fills it in while no job may start. ReadStack
    // takes the job itself later.
    if (!TJobGuard::MayStart())
        return;
    TReconstructionSetup setup;
    TRunCreateImageStackDialog dialog(setup);
    if (!RunDialog(dialog))
        return;
    if (const TRef<TImageStack> stack = ReadStack(setup))
        stack->Show();
}

} // namespace

TCommandTable NewStackCommands()
{
    static const TCommand rows[] = {
        {"doCommandNewImageStack", Code("stck"), 0, CreateStackFromFiles},
    };
    return rows;
}
