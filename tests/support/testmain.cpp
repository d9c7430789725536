#include "support/recordinghost.h"
#include "support/test.h"

#include "app/application.h"
#include "frame/resources.h"

#include <QLocale>
#include <QTemporaryDir>
#include <QTimer>

#include <vector>

namespace {

struct TEntry {
    const char *name;
    std::function<std::unique_ptr<QObject>()> make;
};

std::vector<TEntry> &Entries()
{
    static std::vector<TEntry> entries;
    return entries;
}

} // namespace

bool AddTest(const char *name, std::function<std::unique_ptr<QObject>()> make)
{
    Entries().push_back({name, std::move(make)});
    return true;
}

/// Arguments: names of test classes, then "--" and arguments of the test library,
/// such as the name of one function.
int main(int argc, char **argv)
{
    // Settings of their own, and no window on anybody's screen.
    QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_CACHE_HOME", home.path().toUtf8());
    if (qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    // Where numbers are written with commas, those of the program still have points.
    QLocale::setDefault(QLocale::German);

    InitResources();
    TTavroApplication application(argc, argv);

    QStringList wanted = application.arguments().mid(1), passedOn;
    if (const int separator = wanted.indexOf("--"); separator >= 0) {
        passedOn = wanted.mid(separator + 1);
        wanted = wanted.mid(0, separator);
    }
    passedOn.prepend(argv[0]);

    int failed = 0, run = 0;
    for (const TEntry &entry : Entries()) {
        if (!wanted.isEmpty() && !wanted.contains(entry.name))
            continue;
        TRecordingHost host;
        InstallHost(&host);
        // Where an earlier class has quit the program, only a main loop that ends makes
        // others run again.
        QTimer::singleShot(0, &application, &QCoreApplication::quit);
        QCoreApplication::exec();
        failed += QTest::qExec(entry.make().get(), passedOn) != 0;
        InstallHost(nullptr);
        ++run;
    }
    return run == 0 || failed > 0;
}
