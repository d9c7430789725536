#pragma once

#include "core/codes.h"
#include "core/messages.h"

#include <QApplication>
#include <QPointer>
#include <QSplashScreen>

#include <memory>

class TWindowHost;
class VersionChecker;

/// The one application object, made first and destroyed last. It starts and ends
/// the program. Without Start it opens nothing, as in tests.
class TTavroApplication : public QApplication, public TCommander {
    Q_OBJECT

public:
    TTavroApplication(int &argc, char **argv);
    ~TTavroApplication() override;

    /// Memory that runs out ends what an event has begun, and not the program. A window that
    /// paints leaves out what is missing; other events tell the user.
    bool notify(QObject *receiver, QEvent *event) override;

    /// Opens the tool windows and the log.
    void Start();
    /// Deletes every window; nothing is asked.
    void CloseWindows();

public slots:
    void openRecentFile(const QString &path);
    void doCommandPaste(); ///< while no document window is open

    void showAboutScreen();
    void hideAboutScreen();
    void applicationChangedStatus(Qt::ApplicationState state);
    void quitApplication();        ///< asks when changes would be lost
    void handleCommand(int code); ///< for callers from outside: the code of a row or of the front window

private:
    bool MayQuit();

    std::unique_ptr<TWindowHost> mHost;
    std::unique_ptr<VersionChecker> mVersionChecker;
    std::unique_ptr<QSplashScreen> mSplashScreen;
    QVector<QPointer<QWidget>> mHidden; ///< while the system hides the program
};
