#include "app/application.h"
#include "frame/resources.h"

#include <csignal>

int main(int argc, char **argv)
{
    std::signal(SIGXFSZ, SIG_IGN); // a file that grows too large is an error like a full disk
    InitResources();
    // Windows can't place themselves under Wayland, nor stay above others. Its desktops have an X server, too.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    // The dialogs of GTK replace files unasked: they ask about the name before it gets its suffix.
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    TTavroApplication application(argc, argv);
    application.Start();
    return TTavroApplication::exec();
}
