/*
 * Sets up the program, starts it and ends it. The constructor prepares the locale, the settings
 * and the lists; Start then installs the host, shows the splash screen, asks for a newer version
 * and opens the tool windows. Events pass through notify, which treats painting apart from the
 * rest. A quit command and a logout both go through MayQuit, which asks about unsaved documents.
 * The destructor deletes the windows that are left before it takes out the host.
 */
#include "app/application.h"

#include "app/version.h"
#include "app/windowopeners.h"
#include "core/clipboard.h"
#include "core/host.h"
#include "core/job.h"
#include "core/memory.h"
#include "core/programstate.h"
#include "documents/reconstructionsetup.h"
#include "frame/commands.h"
#include "frame/focuswatch.h"
#include "frame/imagecontrolwindow.h"
#include "frame/infowindow.h"
#include "frame/keywatch.h"
#include "frame/look.h"
#include "frame/mousewatch.h"
#include "frame/resources.h"
#include "frame/screen.h"
#include "frame/toolwindow.h"
#include "frame/window.h"
#include "frame/windowhost.h"
#include "frame/windowlist.h"

#include <QLocale>
#include <QSessionManager>
#include <QSettings>
#include <QTimer>

#include <algorithm>
#include <clocale>
#include <new>
#include <utility>

namespace {

constexpr char kOrganisationDomain[] = "";

// The log window is left out, so its text alone doesn't bring up the question.
bool AnyDocumentIsLost()
{
    return std::any_of(WindowList.begin(), WindowList.end(),
                       [](TWindow *window) { return window->kind != Code("logW") && window->LosesByExit(); });
}

} // namespace

TTavroApplication::TTavroApplication(int &argc, char **argv) : QApplication(argc, argv)
{
    // The toolkit has taken over the user's locale, but numbers are written in one way, with a
    // decimal point: in files, and in fields.
    std::setlocale(LC_NUMERIC, "C");
    QLocale::setDefault(QLocale::c());
    // QSettings finds its place by these names, so they must be set before the first QSettings
    // without arguments, which reads the open directory below.
    setOrganizationName("ostrevan");
    setOrganizationDomain(kOrganisationDomain);
    setApplicationName("Tavro");
    setQuitOnLastWindowClosed(false);
    ReadVersionFile();
    PhysicalMemorySize = InstalledMemory();
    DefaultOpenDirectory = QSettings().value("images/opendirectory").toString();
    FillWindowOpeners();
    ReadMicroscopeList();
    ReadDefaultMicroscope();
}

TTavroApplication::~TTavroApplication()
{
    // The windows go while the host is still installed. The host is then taken out before the
    // member that owns it is destroyed, so that no pointer to it is left behind. Without Start
    // there is none.
    CloseWindows();
    if (mHost)
        InstallHost(nullptr);
}

bool TTavroApplication::notify(QObject *receiver, QEvent *event)
{
    // A failed paint counts as handled and shows no message: a message box could make the window
    // paint, and fail, once more.
    if (event->type() == QEvent::Paint) {
        try {
            return QApplication::notify(receiver, event);
        } catch (const std::bad_alloc &) {
            return true;
        }
    }
    // If the call is broken off by an exception, the assignment doesn't happen and the event
    // counts as handled.
    bool handled = true;
    RunForUser([&] { handled = QApplication::notify(receiver, event); });
    return handled;
}

void TTavroApplication::Start()
{
    setWindowIcon(ProgramIcon());
    mHost = std::make_unique<TWindowHost>();
    InstallHost(mHost.get());

    showAboutScreen();
    QTimer::singleShot(3000, this, &TTavroApplication::hideAboutScreen);
    mVersionChecker = std::make_unique<VersionChecker>();
    // Connected before the request starts, so that no answer is missed. A failed request is
    // dropped without a word.
    connect(mVersionChecker.get(), &VersionChecker::finished, this, [](bool ok, const QByteArray &page) {
        if (ok)
            VersionChecker::Offer(page);
    });
    mVersionChecker->Start();
    connect(this, &QGuiApplication::applicationStateChanged, this,
            &TTavroApplication::applicationChangedStatus);

    // When the user logs out, the toolkit would close all windows one by one, and the
    // tool windows would refuse.
    setFallbackSessionManagementEnabled(false);
    // The connection is direct because the session can be cancelled only while the signal is being
    // sent. Where the system allows no interaction, nothing is asked and the logout goes on.
    connect(this, &QGuiApplication::commitDataRequest, this, [this](QSessionManager &session) {
        if (session.allowsInteraction() && !MayQuit())
            session.cancel();
    }, Qt::DirectConnection);

    new TMouseWatch(this);
    new TKeyWatch(this);
    new TFocusWatch(this);
    if (DarkThemeSupported() && SystemUsesDarkTheme())
        ApplyDarkLook();
    (new TToolWindow)->show();
    (new TInfoWindow)->show();
    (new TImageControlWindow)->show();
    OpenLogWindow();
    // The windows opened since it was shown could cover it.
    mSplashScreen->raise();
}

void TTavroApplication::CloseWindows()
{
    // The loops end only because a window leaves its list when it is deleted. The last one is
    // looked up anew each time, since deleting one window may take others with it.
    Quitting = true;
    while (!WindowList.isEmpty())
        delete WindowList.last();
    while (!TFloatingWindow::All().isEmpty())
        delete TFloatingWindow::All().last();
    // These hold images; let them go while there is an application.
    ResetClipboard();
    ReconstructionSetup().Reset();
}

void TTavroApplication::showAboutScreen()
{
    if (!mSplashScreen) {
        // An icon knows the picture for fine screens.
        const QPixmap picture = QIcon(":/Images/splash.png").pixmap(480, 280);
        mSplashScreen = std::make_unique<QSplashScreen>(
            picture, Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
        mSplashScreen->move(OnMainScreen(140, 130));
    }
    mSplashScreen->show();
}

void TTavroApplication::hideAboutScreen()
{
    if (mSplashScreen)
        mSplashScreen->hide();
}

void TTavroApplication::applicationChangedStatus(Qt::ApplicationState state)
{
    if (state == Qt::ApplicationHidden) {
        // Windows that are hidden already aren't noted, or they would turn up when the program
        // comes back.
        for (QWidget *window : topLevelWidgets()) {
            if (window->isHidden())
                continue;
            mHidden.append(window);
            window->hide();
        }
    } else if (state == Qt::ApplicationInactive) {
        if (!FileDialogOpenFlag)
            SetProgramInactive(true);
    } else if (state == Qt::ApplicationActive) {
        // The list is emptied before the first window is shown, so that a change of state on the
        // way finds nothing to show twice. A window deleted in the meantime has become null in its
        // QPointer.
        for (QWidget *window : std::exchange(mHidden, {}))
            if (window)
                window->show();
    }
}

/// One question, however many documents are modified.
bool TTavroApplication::MayQuit()
{
    // Shift and Alt held together skip the question, as does having nothing to lose. Cancel puts
    // Quitting back to false.
    Quitting = (IsShiftKeyDown() && IsAltKeyDown()) || !AnyDocumentIsLost()
               || AskTwoButtonQuestion("You have unsaved open documents!\n"
                                       "Do you want to quit without saving the documents?",
                                       "Quit", "Cancel", TDefaultButton::kSecond);
    return Quitting;
}

void TTavroApplication::quitApplication()
{
    if (TJobGuard::IsInterrupted()) {
        if (!AskTwoButtonQuestion("A calculation is still running.\nDo you want to stop it and quit?", "Quit", "Cancel",
                                  TDefaultButton::kSecond))
            return;
        // The calculation isn't cut off here: the flag is set, and this method runs again once the
        // job is idle. Only then does the question about unsaved documents come.
        StopFlag = true;
        TJobGuard::WhenIdle(this, [this] { quitApplication(); });
        return;
    }
    if (MayQuit())
        quit();
}
