/*
 * The dialog edits the areas and focus values of a reconstruction on working copies: the areas
 * live in the view, focus values and locks in TFoci. The series browser decides which image the
 * focus fields stand for, and ShowArea and ShowFocus fill the fields from the copies after
 * changes. The set-up is read at the start and by Customize, and accept writes the copies back to
 * it. CustomizeReconstruction runs all this, provided that the series has images and the browser
 * could show one.
 */
#include "reconstruction/customizedialog.h"

#include "core/host.h"
#include "core/tabletext.h"
#include "displayobjects/frame.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/imagefiles.h"
#include "fileformats/series.h"
#include "frame/controls.h"
#include "frame/recordform.h"
#include "reconstruction/areaswidget.h"
#include "reconstruction/seriesbrowser.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFile>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>

namespace {

/// What the user decides about each image.
struct TFoci {
    explicit TFoci(const TReconstructionSetup &setup);

    // One entry per image of the series, as in locked, so that the browser's index fits both.
    std::vector<float> foci;
    std::vector<char> locked;
    bool areCustom;
};

QString TextOf(float focus)
{
    // Six significant digits: 1234.5678 shows as 1234.57. TakeFocus compares with this text to
    // find out whether the user typed something else.
    return QString::number(double(focus), 'g', 6);
}

class TCustomizeDialog : public QDialog {
public:
    TCustomizeDialog(TReconstructionSetup &setup, QWidget *parent);
    bool IsEmpty() const { return mBrowser->IsEmpty(); }
    void accept() override;

private:
    QWidget *AreaControls();
    QLayout *FocusControls();
    void ShowArea();
    void ShowFocus();
    void TakeFocus();
    void Customize(bool custom);
    void ReadFociiFile();

    // Held by reference, so the set-up must outlive the dialog.
    TReconstructionSetup &mSetup;
    TFoci mFoci;
    TAreasWidget *mView;
    // Has to stay below mView: members are initialised in this order, and the browser is given the
    // view.
    TSeriesBrowser *mBrowser;
    QComboBox *mArea;
    TFrame *mColor;
    QLineEdit *mWidth, *mHeight, *mFocus;
    QCheckBox *mEntireImage, *mCustomize, *mLock;
};

TFoci::TFoci(const TReconstructionSetup &setup) : areCustom(setup.useCustomFocii)
{
    // The found values count if the user has customized them before, else the starting ones.
    // Either table may be shorter than the series: with 3 entries for 5 images, the last two get
    // their nominal focus. Images without an entry in the lock table start unlocked.
    const std::vector<float> &table = areCustom ? setup.foundFocusTable : setup.startingFocusTable;
    for (int i = 0; i < CountSeriesImages(setup); ++i) {
        const std::size_t place = std::size_t(i);
        foci.push_back(place < table.size() ? table[place] : setup.NominalFocus(i));
        locked.push_back(place < setup.focusLockedTable.size() && setup.focusLockedTable[place]);
    }
}

TCustomizeDialog::TCustomizeDialog(TReconstructionSetup &setup, QWidget *parent)
    : QDialog(parent), mSetup(setup), mFoci(setup), mView(Named(new TAreasWidget(this), "imageView")),
      mBrowser(new TSeriesBrowser(setup, *mView))
{
    setObjectName("TCustomizeExitWaveReconstructionDialog");
    setWindowTitle("Customize Exit Wave Reconstruction");
    // Without an image the controls are never made and their pointers stay unset, so a caller has
    // to ask IsEmpty before running the dialog.
    if (IsEmpty())
        return;
    mView->setMinimumSize(480, 480);
    mView->TakeAreas(setup);

    auto *const readFocii = Named(new QPushButton("Read Focii From File..."), "readFocii");
    // Push buttons in a dialog are automatic defaults, so Enter in a number field could otherwise
    // open the file chooser.
    readFocii->setAutoDefault(false);
    connect(readFocii, &QPushButton::clicked, this, &TCustomizeDialog::ReadFociiFile);
    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &TCustomizeDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *const controls = new QVBoxLayout;
    controls->addWidget(AreaControls());
    controls->addWidget(mBrowser);
    controls->addWidget(new QLabel("First Image:"));
    controls->addWidget(Named(new QLabel(QFileInfo(setup.seriesPath).fileName()), "firstImageName"));
    controls->addLayout(FocusControls());
    controls->addWidget(readFocii);
    controls->addStretch();
    controls->addWidget(buttons);
    auto *const row = new QHBoxLayout(this);
    row->addWidget(mView, 1);
    row->addLayout(controls);
    resize(900, 665);

    // Both fill fields that AreaControls and FocusControls create, so they come last.
    ShowArea();
    ShowFocus();
}

// --- areas

QWidget *TCustomizeDialog::AreaControls()
{
    // The place of a name in this box is the number of its area, which also picks the colour in
    // ShowArea.
    mArea = Named(new QComboBox, "areaBox");
    for (const char *const name : TAreasWidget::kNames)
        mArea->addItem(name);
    mColor = Named(new TFrame, "color");
    mColor->setFixedHeight(16);
    mWidth = Named(new QLineEdit, "width");
    mHeight = Named(new QLineEdit, "height");
    mEntireImage = Named(new QCheckBox("Use Entire Image"), "useEntireImage");

    connect(mView, &TAreasWidget::areaChanged, this, &TCustomizeDialog::ShowArea);
    // Connected after the names are in, because the first name added to an empty box changes its
    // index and would already call this.
    connect(mArea, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int area) {
        mView->Choose(area);
        ShowArea();
    });
    // textEdited reports typing but not setText, so ShowArea can fill the fields without coming
    // back here. Text that is no whole number counts as 0.
    connect(mWidth, &QLineEdit::textEdited, this, [this](const QString &text) { mView->SetAreaWidth(text.toInt()); });
    connect(mHeight, &QLineEdit::textEdited, this, [this](const QString &text) { mView->SetAreaHeight(text.toInt()); });
    // Slots run in the order of their connection, so the view already has the new size when this
    // one asks it.
    for (const QLineEdit *const edit : {mWidth, mHeight})
        connect(edit, &QLineEdit::textEdited, this, [this] { mEntireImage->setChecked(mView->IsWholeImage()); });
    // Unticking changes no area by itself; ShowArea then ticks the box again if the area still
    // covers the image.
    connect(mEntireImage, &QCheckBox::clicked, this, [this](bool checked) {
        if (checked)
            mView->UseEntireImage();
        ShowArea();
    });

    auto *const group = new QGroupBox("Area Settings");
    auto *const sizes = new QHBoxLayout;
    sizes->addWidget(new QLabel("W:"));
    sizes->addWidget(mWidth);
    sizes->addWidget(new QLabel("H:"));
    sizes->addWidget(mHeight);
    auto *const column = new QVBoxLayout(group);
    column->addWidget(new QLabel("Specify:"));
    column->addWidget(mArea);
    column->addWidget(mColor);
    column->addLayout(sizes);
    column->addWidget(mEntireImage);
    return group;
}

void TCustomizeDialog::ShowArea()
{
    // Without the blocker, setting the index would call the slot of the box, which chooses the
    // area and calls ShowArea again.
    const QSignalBlocker blocker(mArea);
    mArea->setCurrentIndex(mView->Chosen());
    mColor->fillColor = TAreasWidget::kColors[mView->Chosen()];
    mColor->update();
    const QSize size = mView->AreaSize();
    mWidth->setText(QString::number(size.width()));
    mHeight->setText(QString::number(size.height()));
    mEntireImage->setChecked(mView->IsWholeImage());
}

// --- focus values

QLayout *TCustomizeDialog::FocusControls()
{
    mCustomize = Named(new QCheckBox("Customize Current Focus"), "customizeFocus");
    mFocus = Named(NumberField(), "currentFocus");
    mLock = Named(new QCheckBox("Lock Current Focus"), "lockFocus");
    auto *const lockAll = Named(new QCheckBox("Lock All"), "lockAllFocii");
    lockAll->setChecked(std::all_of(mFoci.locked.begin(), mFoci.locked.end(), [](char locked) { return locked; }));

    connect(mBrowser, &TSeriesBrowser::imageChanged, this, &TCustomizeDialog::ShowFocus);
    connect(mCustomize, &QCheckBox::clicked, this, &TCustomizeDialog::Customize);
    connect(mFocus, &QLineEdit::editingFinished, this, &TCustomizeDialog::TakeFocus);
    // clicked comes from the user alone, not from setChecked, so this box and the one for all can
    // set each other without a loop.
    connect(mLock, &QCheckBox::clicked, this, [this, lockAll](bool locked) {
        mFoci.locked[std::size_t(mBrowser->Index())] = locked;
        lockAll->setChecked(std::all_of(mFoci.locked.begin(), mFoci.locked.end(), [](char one) { return one; }));
    });
    connect(lockAll, &QCheckBox::clicked, this, [this](bool locked) {
        // Replaces the lock of every image; ShowFocus then brings the box of the shown one up to
        // date.
        mFoci.locked.assign(mFoci.locked.size(), locked);
        ShowFocus();
    });

    auto *const column = new QVBoxLayout;
    auto *const focus = new QFormLayout;
    focus->addRow("Image Focus [A]:", mFocus);
    auto *const locks = new QHBoxLayout;
    locks->addWidget(mLock);
    locks->addWidget(lockAll);
    column->addWidget(mCustomize);
    column->addLayout(focus);
    column->addLayout(locks);
    return column;
}

/// Of the shown image.
void TCustomizeDialog::ShowFocus()
{
    // The index must lie within the series, as the tables are read unchecked.
    const std::size_t index = std::size_t(mBrowser->Index());
    mCustomize->setChecked(mFoci.areCustom);
    mFocus->setEnabled(mFoci.areCustom);
    mFocus->setText(TextOf(mFoci.foci[index]));
    mLock->setChecked(mFoci.locked[index]);
}

/// What isn't edited keeps the digits that don't show.
void TCustomizeDialog::TakeFocus()
{
    float &focus = mFoci.foci[std::size_t(mBrowser->Index())];
    bool isNumber = false;
    const QString text = mFocus->text().trimmed();
    const float typed = text.toFloat(&isNumber);
    // An untouched 1234.57 leaves the stored 1234.5678 alone. The check for finite numbers is
    // needed because toFloat also accepts words such as inf and nan. After rejected text,
    // ShowFocus puts the old value back.
    if (text != TextOf(focus) && isNumber && std::isfinite(typed))
        focus = typed;
    ShowFocus();
}

// Switching either way replaces the values of all images, so those typed or read from a file in
// this dialog are lost. Ticked, an image gets its found focus where the table has one; unticked,
// its nominal focus. Locks stay.
void TCustomizeDialog::Customize(bool custom)
{
    mFoci.areCustom = custom;
    for (std::size_t i = 0; i < mFoci.foci.size(); ++i) {
        const bool isFound = custom && i < mSetup.foundFocusTable.size();
        mFoci.foci[i] = isFound ? mSetup.foundFocusTable[i] : mSetup.NominalFocus(int(i));
    }
    ShowFocus();
}

/// A number for each image, as far as there are some.
void TCustomizeDialog::ReadFociiFile()
{
    QString path = mSetup.seriesPath;
    if (!ChooseFileToOpen(path) || !CanBeRead(path))
        return;
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    // Line ends, tabs and runs of blanks become single spaces, so the numbers may stand in rows or
    // columns. An empty file gives one empty word, which ends the loop below at once.
    const QList<QByteArray> numbers = WithPoints(file.readAll()).simplified().split(' ');
    const int images = int(mFoci.foci.size());
    int read = 0;
    // Stops at the first word that is no finite number, and read then counts the values taken.
    // From "100 200 x 400" the first two images get a focus and the others keep theirs. Numbers
    // beyond the last image are ignored.
    for (bool isNumber = true; read < std::min(images, numbers.size()); ++read) {
        const float focus = numbers[read].toFloat(&isNumber);
        if (!isNumber || !std::isfinite(focus))
            break;
        mFoci.foci[std::size_t(read)] = focus;
    }
    // Values from a file are custom ones, but a file without a number at its start leaves the
    // choice as it was.
    mFoci.areCustom = mFoci.areCustom || read > 0;
    ShowFocus();
    if (read == images)
        return;
    // value gives an empty word if the file ended too early, and the message then quotes nothing.
    // The cut keeps a file that isn't text from flooding it.
    const QString next = QString::fromUtf8(numbers.value(read).left(20));
    ShowMessage(QString("The file %1 tells the focus of %2 of %3 images%4. The others keep theirs")
                    .arg(QFileInfo(path).fileName(), QString::number(read), QString::number(images),
                         next.isEmpty() ? QString() : ": \"" + next + "\" is no number"));
}

void TCustomizeDialog::accept()
{
    // setText clears the modified mark, so just a side whose last change was typed is checked. If
    // it fails, the dialog stays open before anything is stored.
    for (QLineEdit *const side : {mWidth, mHeight})
        if (side->isModified() && !TypedNumber(side, true, TAreasWidget::kLeastSide))
            return;
    // The field may hold a focus that editingFinished hasn't reported yet.
    TakeFocus();
    mView->StoreAreas(mSetup);
    // Empty tables would make the count below 0, and the foci and locks would be dropped.
    if (mSetup.foundFocusTable.empty())
        mSetup.AllocateImageTables(mSetup.numImages);
    mSetup.useCustomFocii = mFoci.areCustom;
    // The tables of the set-up may differ in length from the series, so no more is copied than
    // both sides hold.
    const std::size_t count = std::min(mFoci.foci.size(), mSetup.foundFocusTable.size());
    std::copy_n(mFoci.foci.begin(), count, mSetup.foundFocusTable.begin());
    std::copy_n(mFoci.locked.begin(), std::min(count, mSetup.focusLockedTable.size()), mSetup.focusLockedTable.begin());
    QDialog::accept();
}

} // namespace

void CustomizeReconstruction(TReconstructionSetup &setup, QWidget *parent)
{
    // An empty series has no entry that ShowFocus could read.
    if (CountSeriesImages(setup) < 1)
        return ShowMessage("There are no images in the series");
    TCustomizeDialog dialog(setup, parent);
    if (!dialog.IsEmpty())
        RunDialog(dialog);
}
