#include "app/application.h"
#include "frame/resources.h"

#include <csignal>

int main(int argc, char **argv)
{
    std::signal(SIGXFSZ, SIG_IGN); // a file that grows too large is an error like a full disk
    InitResources();
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    TTavroApplication application(argc, argv);
    application.Start();
    return TTavroApplication::exec();
}
