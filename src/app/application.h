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
/// the program, and its slots are the commands that belong to no window: menus and
/// command codes find them by name. Without Start it opens nothing, as in tests.
class TTavroApplication : public QApplication, public TCommander {
    Q_OBJECT

public:
    TTavroApplication(int &argc, char **argv);
    ~TTavroApplication() override;

    /// Opens the tool windows and the log.
    void Start();
    /// Deletes every window; nothing is asked.
    void CloseWindows();

public slots:
    // --- files (app/filecommands.cpp)
    void doCommandOpenImage();
    void openRecentFile(const QString &path);
    void doCommandNewImage();
    void doCommandNewScriptFile();
    void doCommandOpenScriptFile();
    void doCommandDumpCIFFile();
    void doCommandPlayMovie();
    void doCommandParseHDFFile(); ///< lists it in the log
    void doCommandOpenLogWindow();
    void doCommandViewLogWindow() { doCommandOpenLogWindow(); }
    void doCommandPaste(); ///< while no document window is open

    // --- another display of the front window's image (app/viewcommands.cpp).
    //     View As replaces the window, Create opens a second one.
    void doCommandViewAsRasterImage();
    void doCommandViewAsTable();
    void doCommandViewAsLinePlot();
    void doCommandViewAsArgandPlot();
    void doCommandViewAsSurfacePlot();
    void doCommandCreateTable();
    void doCommandCreateLinePlot();
    void doCommandCreateArgandPlot();
    void doCommandCreateSurfacePlot();

    void showAboutScreen();
    void hideAboutScreen();
    void applicationChangedStatus(Qt::ApplicationState state);
    void quitApplication();        ///< asks when changes would be lost
    void handleCommand(int code); ///< app/commands.cpp

private:
    bool MayQuit();

    std::unique_ptr<TWindowHost> mHost;
    std::unique_ptr<VersionChecker> mVersionChecker;
    std::unique_ptr<QSplashScreen> mSplashScreen;
    QVector<QPointer<QWidget>> mHidden; ///< while the system hides the program
};
