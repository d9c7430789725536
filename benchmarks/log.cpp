// How long the log takes for much text, as a multiple of the plain text editor that gets
// the same text at once.

#include "timing.h"

#include "core/report.h"
#include "frame/logwindow.h"
#include "frame/windowhost.h"

#include <QApplication>
#include <QPlainTextEdit>

#include <cstdio>

namespace {

// Yields the numbers from 0 to count - 1 as text, so that the lines are short and none equals
// another.
QStringList Lines(int count)
{
    QStringList lines;
    for (int i = 0; i < count; ++i)
        lines << QString::number(i);
    return lines;
}

// The text has to be what the function writes to the log, or the quotient compares different
// amounts. Both sides do the same three things: they clear, insert and grab. Clearing first keeps
// the text from growing when a side is run again.
void Report(const char *name, double most, const QString &text, const std::function<void()> &write)
{
    QPlainTextEdit editor;
    editor.show();
    const double plain = Time([&] {
        editor.clear();
        editor.insertPlainText(text);
        editor.grab();
    });
    const double time = Time([&] {
        ClearLogWindow(false);
        write();
        // Brings text that the log still holds back into the window before it is painted; without
        // it the picture might lack part of the lines.
        TLogWindow::Instance()->Flush();
        TLogWindow::Instance()->grab();
    });
    std::printf("%-24s %6.1f ms  %5.2f plain editors  (at most %g)\n", name, time, time / plain, most);
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    TWindowHost host;
    InstallHost(&host);
    OpenLogWindow();

    const QStringList few = Lines(5'000);
    // The editor's text gets a last line break as well, to match lines that are printed one by
    // one.
    Report("5,000 printed lines", 2, few.join('\n') + '\n', [&] {
        for (const QString &line : few)
            PrintToLog(line);
    });
    const QString many = Lines(200'000).join('\n');
    // Here the log has to be ten times as fast as the editor, where above it might take twice as
    // long.
    Report("200,000 lines at once", 0.1, many, [&] { WriteToLog(many); });
}
