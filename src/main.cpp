#include "app/application.h"
#include "frame/resources.h"

int main(int argc, char **argv)
{
    InitResources();
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    TTavroApplication application(argc, argv);
    application.Start();
    return TTavroApplication::exec();
}
