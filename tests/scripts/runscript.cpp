// Runs scripts without the editor: one file, or all scripts of a folder, whose log must
// be the text beside them ("fit.s" and "fit.txt").
//
//     tavro_script [FILE | FOLDER]
//
// The log goes to standard output, everything else that the program says to standard
// error. Questions answer themselves with their default, windows open on no screen.
// Files without a folder lie in the current one; scripts that are compared have a folder
// of their own, which goes with them.

#include "app/windowopeners.h"
#include "core/format.h"
#include "core/host.h"
#include "frame/windowlist.h"
#include "script/interpreter.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QSettings>
#include <QTemporaryDir>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <optional>

namespace {

/// Keeps the log of a script that is compared.
class TComparingHost : public Host {
public:
    void Log(const QString &text) override { log += text; }

    QString log;
};

std::optional<QString> ReadText(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    return DecodedText(file.readAll());
}

bool RunFile(const QString &path)
{
    const std::optional<QString> script = ReadText(path);
    if (!script)
        std::fprintf(stderr, "%s can't be read\n", qPrintable(path));
    return script && RunScript(*script);
}

/// The first line that differs, or nothing.
QString Difference(const QString &log, const QString &expected)
{
    const QStringList found = log.split('\n'), wanted = expected.split('\n');
    for (int i = 0; i < std::max(found.size(), wanted.size()); ++i) {
        if (found.value(i) != wanted.value(i) || i >= found.size() || i >= wanted.size())
            return QString("line %1\n   Actual:   %2\n   Expected: %3")
                .arg(i + 1)
                .arg(found.value(i), wanted.value(i));
    }
    return {};
}

bool Compare(const QFileInfo &script)
{
    const QString expected =
        ReadText(script.path() + '/' + script.completeBaseName() + ".txt").value_or(QString());
    TComparingHost host;
    InstallHost(&host);
    RunFile(script.filePath());
    InstallHost(nullptr);
    const QString difference = Difference(host.log, expected);
    if (difference.isEmpty())
        std::printf("PASS   : %s\n", qPrintable(script.fileName()));
    else
        std::printf("FAIL!  : %s %s\n", qPrintable(script.fileName()), qPrintable(difference));
    return difference.isEmpty();
}

bool CompareAll(const QDir &folder)
{
    int passed = 0, failed = 0;
    for (const QFileInfo &script : folder.entryInfoList({"*.s"}, QDir::Files, QDir::Name))
        ++(Compare(script) ? passed : failed);
    std::printf("Totals: %d passed, %d failed\n", passed, failed);
    return passed > 0 && failed == 0;
}

} // namespace

int main(int argc, char **argv)
{
    std::signal(SIGXFSZ, SIG_IGN); // as the program does
    QTemporaryDir home;
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    if (qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QApplication::setOrganizationName("tavro"); // without it settings are lost
    QApplication::setQuitOnLastWindowClosed(false);
    std::setlocale(LC_NUMERIC, "C");
    FillWindowOpeners();

    const QString path = application.arguments().value(1, TAVRO_SCRIPTS);
    const bool compares = QFileInfo(path).isDir();
    QSettings().setValue("images/opendirectory", compares ? home.path() : QDir::currentPath());
    LoadOpenDirectory();
    const bool succeeded = compares ? CompareAll(QDir(path)) : RunFile(path);
    return succeeded ? 0 : 1;
}
