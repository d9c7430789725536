#include "app/application.h"
#include "frame/resources.h"

int main(int argc, char **argv)
{
    InitResources();
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    TTavroApplication application(argc, argv);
    application.Start();
    return TTavroApplication::exec();
}
