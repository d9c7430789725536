/*
 * Lets the user edit one script in a window, load and save it, and run or stop it. The constructor
 * ties the editor to its highlighter, tool bar and completer; the tool bar has to exist before the
 * default font is applied, as that fills its boxes. A run hands the editor's text to RunScript and
 * lasts until that returns, while stopScript only raises StopFlag in between. What the run button
 * shows and does follows isRunning, and backgroundMode picks the colours of the text, the lock
 * icon and the print.
 */
#include "script/scriptwindow.h"

#include "core/filenames.h"
#include "core/format.h"
#include "core/host.h"
#include "core/programstate.h"
#include "frame/screen.h"
#include "frame/windowlist.h"
#include "script/completionwords.h"
#include "script/highlighter.h"
#include "script/interpreter.h"
#include "script/textedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCompleter>
#include <QFileInfo>
#include <QFontComboBox>
#include <QFontDatabase>
#include <QPushButton>
#include <QSettings>
#include <QTextDocumentFragment>
#include <QToolBar>

#include <algorithm>

namespace {
constexpr int kLargestText = 200; // points
}

TScriptWindow::TScriptWindow() : TTextWindow({}, new TTextEdit)
{
    kind = Code("prcs");
    // Holds because the base class was given a TTextEdit above.
    textEdit = static_cast<TTextEdit *>(editor);
    textEdit->ownerWindow = this;
    highlighter = new Highlighter(textEdit->document());
    BuildToolBar();
    ApplyDefaultFont();

    auto *completer = new QCompleter(CompletionWords(), this);
    // The words have to come sorted without regard to case, or the completer's search would miss
    // some.
    completer->setModelSorting(QCompleter::CaseInsensitivelySortedModel);
    completer->setWrapAround(false);
    textEdit->SetCompleter(completer);

    connect(textEdit->document(), &QTextDocument::modificationChanged, this, &QWidget::setWindowModified);
    ResizeCanvas(750, 620);
    MoveIntoRoom(this);
    // Comes after the highlighter and the tool bar, since a change of mode touches both.
    FollowPalette();
    SetScriptFileName({});
}

TScriptWindow::TScriptWindow(const QString &path) : TScriptWindow()
{
    // When loading fails the window stays, empty and untitled.
    if (!LoadScript(path))
        ShowMessage("Unable to open file\n" + path);
}

TScriptWindow::~TScriptWindow()
{
    // The number is free again for the next untitled window; a negative one means that none was
    // taken.
    if (untitledNumber >= 0)
        ScriptUntitledNumbers.reset(untitledNumber);
}

// ---- the file

void TScriptWindow::SetUntitledNumber()
{
    // Takes the lowest free number: with 0 and 1 in use it is 2, and the title ends in " 2".
    // Number 0 leaves the title as it is. When all are taken the window gets none.
    for (int number = 0; number < int(ScriptUntitledNumbers.size()); ++number) {
        if (ScriptUntitledNumbers.test(number))
            continue;
        ScriptUntitledNumbers.set(number);
        untitledNumber = number;
        if (number > 0)
            SetTitle(Title() + ' ' + QString::number(number));
        return;
    }
}

void TScriptWindow::SetScriptFileName(const QString &path)
{
    filePath = path;
    // The text counts as saved from here on, so call this only after it was loaded or written.
    SetModified(false);
    SetTitle(path.isEmpty() ? "untitled.txt" : QFileInfo(path).fileName());
}

/// Only a text that says so is HTML: a line of a script may begin like a tag.
static QString DecodedScript(const QByteArray &bytes)
{
    const QString text = DecodedText(bytes);
    // The 100 characters include leading blanks, so a tag that comes later doesn't count.
    const QString start = text.left(100).trimmed();
    const bool isHtml = start.startsWith("<!DOCTYPE", Qt::CaseInsensitive) || start.startsWith("<html", Qt::CaseInsensitive);
    return isHtml ? QTextDocumentFragment::fromHtml(text).toPlainText() : text;
}

bool TScriptWindow::LoadScript(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    // What is no text would not be one when it is saved again.
    const QByteArray bytes = file.readAll();
    // Text in UTF-16 is refused too, since its plain letters contain zero bytes. readAll returns
    // what it got even when reading broke off, so the error has to be asked for. Until here
    // nothing in the window has changed.
    if (bytes.contains('\0') || file.error() != QFileDevice::NoError)
        return false;
    textEdit->setPlainText(DecodedScript(bytes));
    BelongTo(path);
    SetScriptFileName(path);
    return true;
}

QString TScriptWindow::ProposedPath() const
{
    // The ending is compared without regard to case: "fit.TXT" gets no second one.
    const QString name = Title().endsWith(".txt", Qt::CaseInsensitive) ? Title() : Title() + ".txt";
    return StartFolder(filePath) + '/' + name;
}

bool TScriptWindow::fileSave()
{
    if (filePath.isEmpty())
        return fileSaveAs();
    // After a failure the title and the mark of unsaved changes stay as they are.
    if (!TTextWindow::fileSave())
        return false;
    SetScriptFileName(filePath);
    RememberOpenDirectory(filePath);
    return true;
}

bool TScriptWindow::MaybeSave()
{
    // True means that the caller may go on and the text may be lost. Alt skips the question, but
    // not when the system closes the window.
    const bool isAltHeld = !IsClosedBySystem() && IsAltKeyDown();
    if (isAltHeld || !LosesChanges())
        return true;
    return OfferToSave("The script document '" + Title()
                       + "'\nhas been modified.\nDo you want to save your changes?");
}

/// The run of this script ends with its window.
void TScriptWindow::closeEvent(QCloseEvent *event)
{
    TTextWindow::closeEvent(event);
    // The base class may keep the window open, for instance after a cancelled question; the script
    // then runs on.
    if (isRunning && isHidden())
        stopScript();
}

/// With Alt all script windows close, without a question.
void TScriptWindow::doCommandClose()
{
    if (!IsAltKeyDown())
        return TTextWindow::doCommandClose();
    const QList<TWindow *> windows = WindowList; // closed ones leave the list
    for (TWindow *window : windows) {
        if (!qobject_cast<TScriptWindow *>(window))
            continue;
        // Cleared first, so that closing finds no changes to ask about.
        window->SetModified(false);
        window->CloseWindow();
    }
}

// ---- menus

void TScriptWindow::on_actionFileMenuAboutToShow()
{
    TTextWindow::on_actionFileMenuAboutToShow();
    // The base class has set up the menu before, so these texts win. The dots show that a script
    // without a path will ask for one.
    SetActionText("actionSave", "Save " + Title() + (filePath.isEmpty() ? "..." : ""));
    SetActionText("actionSave_As", "Save As...");
    EnableActions({"actionSave"}, IsModified());
}

void TScriptWindow::on_actionEditMenuAboutToShow()
{
    TTextWindow::on_actionEditMenuAboutToShow();
    EnableActions({"actionDelete"}, false);
    EnableActions({"actionSelect_All"}, true);
}

// ---- running

/// Word processors and web pages curl the quotation marks.
static QString WithPlainQuotes(QString text)
{
    // One character replaces one, so lines and columns stay those of the editor, whose own text
    // isn't touched.
    for (const ushort mark : {0x201C, 0x201D})
        text.replace(QChar(mark), '"');
    for (const ushort mark : {0x2018, 0x2019})
        text.replace(QChar(mark), '\'');
    return text;
}

void TScriptWindow::runScript()
{
    // This asks about a run of any script, while isRunning is about this window's own.
    if (IsScriptRunning())
        return ShowMessage("Script is currently running");
    isRunning = true;
    ShowRunState();
    {
        // The braces end this object before isRunning is cleared and the button changes back.
        const TShownCurves::TRun run(mShownCurves);
        RunScript(WithPlainQuotes(Text()));
    }
    isRunning = false;
    ShowRunState();
}

void TScriptWindow::startStop()
{
    if (isRunning)
        stopScript();
    else
        runScript();
}

void TScriptWindow::stopScript()
{
    // A script that runs from another window isn't stopped here.
    if (!isRunning)
        return PrintToLog("No Script is running\n");
    PrintToLog("\nAborting Script...");
    // This only asks for the end: isRunning stays true until RunScript has returned to runScript.
    StopFlag = true;
}

void TScriptWindow::ShowRunState()
{
    mRunAction->setIcon(QIcon(isRunning ? ":/Images/stopScript.png" : ":/Images/runScript.png"));
    mRunAction->setText(isRunning ? "&Stop" : "&Run");
    // While it runs, the shortcut works from all windows of the program. Ctrl+R is left to the
    // window itself, or several script windows would claim the same keys and Qt would run none.
    mRunAction->setShortcut(QKeySequence(isRunning ? "Ctrl+." : "Ctrl+R"));
    // A script that shows an image brings that to the front.
    mRunAction->setShortcutContext(isRunning ? Qt::ApplicationShortcut : Qt::WindowShortcut);
}

// ---- tool bar and font

void TScriptWindow::BuildToolBar()
{
    auto *bar = addToolBar("Control");
    bar->setToolButtonStyle(Qt::ToolButtonFollowStyle);
    mRunAction = bar->addAction("&Run", this, &TScriptWindow::startStop);
    mRunAction->setAutoRepeat(false); // a finger that stays on Ctrl+R means one run
    // Where the style puts text beside icons, an action of low priority shows its icon alone.
    mRunAction->setPriority(QAction::LowPriority);
    ShowRunState();

    mFontFamilyBox = new QFontComboBox;
    mFontFamilyBox->setObjectName("fontFamily");
    // textActivated comes only from the user, so filling the box in ApplyDefaultFont doesn't call
    // textFamily.
    connect(mFontFamilyBox, &QComboBox::textActivated, this, &TScriptWindow::textFamily);
    mFontLockBox = new QCheckBox;
    mFontLockBox->setObjectName("lockFonts");
    mFontLockBox->setChecked(true);
    connect(mFontLockBox, &QCheckBox::clicked, this, &TScriptWindow::setFontLockState);
    mFontSizeBox = new QComboBox;
    mFontSizeBox->setObjectName("comboSize");
    mFontSizeBox->setEditable(true);
    for (const int size : QFontDatabase::standardSizes())
        mFontSizeBox->addItem(QString::number(size));
    connect(mFontSizeBox, &QComboBox::textActivated, this, &TScriptWindow::textSize);
    auto *setDefaultButton = new QPushButton("Set as Default");
    setDefaultButton->setObjectName("setAsDefault");
    connect(setDefaultButton, &QPushButton::clicked, this, &TScriptWindow::setAsTextDefault);

    bar->addWidget(mFontFamilyBox);
    bar->addWidget(mFontLockBox);
    bar->addWidget(mFontSizeBox);
    bar->addWidget(setDefaultButton);
    // setChecked sends no clicked, so the first state has to be shown by hand.
    setFontLockState();
}

void TScriptWindow::ApplyDefaultFont()
{
    QSettings settings;
    settings.beginGroup("Scripting");
    // Sizes outside 1 to 200 move to the nearer end, and what isn't a number counts as 0 and gives
    // 1.
    QFont font(settings.value("defaultFont", "Monaco").toString(),
               std::clamp(settings.value("defaultTextSize", 11).toInt(), 1, kLargestText));
    font.setFixedPitch(true);
    // The hint lets Qt choose another font of fixed width where the family isn't installed.
    font.setStyleHint(QFont::Monospace);
    textEdit->setFont(font);
    textEdit->updateLineNumberAreaWidth();
    // Shows the family that is really in use, which may differ from the one asked for.
    mFontFamilyBox->setCurrentFont(QFont(QFontInfo(font).family()));
    mFontSizeBox->setCurrentText(QString::number(font.pointSize()));
}

void TScriptWindow::textFamily(const QString &family)
{
    QFont font = textEdit->font();
    font.setFamily(family);
    textEdit->setFont(font);
    textEdit->updateLineNumberAreaWidth();
}

void TScriptWindow::textSize(const QString &size)
{
    QFont font = textEdit->font();
    // "12.5" gives 12.5 and "500" gives 200. Other text gives 0 and is ignored, as is NaN, for
    // which the comparison below is false too.
    const float points = std::min(size.toFloat(), float(kLargestText));
    if (!(points > 0))
        return;
    font.setPointSizeF(points);
    textEdit->setFont(font);
    textEdit->updateLineNumberAreaWidth();
}

/// The family can be chosen while it is unlocked.
void TScriptWindow::setFontLockState()
{
    const bool locked = mFontLockBox->isChecked();
    mFontFamilyBox->setEnabled(!locked);
    // The text names what a click will do, not the present state.
    mFontLockBox->setText(locked ? "unlock" : "lock");
    mFontLockBox->setIcon(QIcon(QString(":/Images/lockIcon%1%2.png")
                                    .arg(locked ? "Locked" : "Unlocked", backgroundMode ? "Black" : "White")));
}

void TScriptWindow::setAsTextDefault()
{
    QSettings settings;
    settings.beginGroup("Scripting");
    // ApplyDefaultFont reads the same group and keys. The boxes are stored, not the editor's font,
    // so a size typed but not yet confirmed counts.
    settings.setValue("defaultFont", mFontFamilyBox->currentText());
    settings.setValue("defaultTextSize", mFontSizeBox->currentText());
}

// ---- light and dark, and the title

void TScriptWindow::handleBackgroundChanged(int mode)
{
    // Stored before setFontLockState, which chooses the icon by it.
    backgroundMode = mode;
    if (mode)
        highlighter->SetDarkColors();
    else
        highlighter->SetLightColors();
    setFontLockState();
}

/// Paper is never dark.
void TScriptWindow::PrintText(QPrinter &printer)
{
    if (!backgroundMode)
        return TTextWindow::PrintText(printer);
    // The highlighter colours the document itself, so the screen's colours have to be put back
    // after printing.
    highlighter->SetLightColors();
    TTextWindow::PrintText(printer);
    highlighter->SetDarkColors();
}

void TScriptWindow::changeEvent(QEvent *event)
{
    TTextWindow::changeEvent(event);
    // Setting the title sends this event again; the test for the ending stops that at the second
    // round. Qt shows the modified state only where the title has this placeholder.
    if (event->type() == QEvent::WindowTitleChange && !windowTitle().endsWith("[*]"))
        setWindowTitle(windowTitle() + "[*]"); // a mark while there are unsaved changes
    if (event->type() == QEvent::PaletteChange)
        FollowPalette();
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        mShownCurves.ScriptActivated();
}

void TScriptWindow::FollowPalette()
{
    // The red part alone stands for brightness: 0.2 is dark, 0.9 is light. Colours are set anew
    // only when the mode changes.
    const int mode = palette().color(QPalette::Window).redF() < 0.5;
    if (mode != backgroundMode)
        handleBackgroundChanged(mode);
}
