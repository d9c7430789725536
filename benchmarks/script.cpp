// How long scripts take, beside the same loops in Python when it is installed.

#include "timing.h"

#include "core/report.h"
#include "script/interpreter.h"

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <clocale>
#include <cstdio>

namespace {

// Times scripts of the built-in interpreter and sets two of them against the same loops in Python.
// main first runs this text in a separate process, which prints the best of five times for each
// loop, one to a line in the order add, write. The lambda beside then picks its line by index, so
// the order here and the indices there belong together. Three more scripts have only a fixed
// bound.
constexpr const char *kPython = R"(
import time

def add():
    s = 0.0
    for i in range(1000000):
        s = s + i*0.5
    return s

def write():
    image = [[0.0]*512 for _ in range(512)]
    for y in range(512):
        for x in range(512):
            image[y][x] = x*y
    return image

for run in (add, write):
    times = []
    for _ in range(5):
        start = time.perf_counter()
        run()
        times.append(time.perf_counter() - start)
    print(1000*min(times))
)";

double TimeScript(const char *text)
{
    // A script that fails ends the program with status 1, since one that stops early would pass
    // for a fast one.
    return Time([text] {
        if (!RunScript(text))
            std::exit(1);
    });
}

} // namespace

int main(int argc, char **argv)
{
    // Qt chooses its platform when the application is constructed, so this has to be set before.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    // On Unix the application object takes over the locale of the system; this comes after it so
    // that numbers keep a decimal point.
    std::setlocale(LC_NUMERIC, "C");

    QProcess python;
    python.start("python3", {"-c", kPython});
    python.waitForFinished();
    const QStringList times = QString(python.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);

    const auto beside = [&times](const char *name, int index, const char *script) {
        const double time = TimeScript(script), python = times.value(index).toDouble();
        std::printf("%-36s %7.1f ms", name, time);
        if (python > 0)
            std::printf("  %4.1f times Python's %.1f ms  (at most 5)", time / python, python);
        std::printf("\n");
    };
    beside("1,000,000 passes of s = s + i*0.5", 0,
           "int i; number s; for (i = 0; i < 1000000; i++) { s = s + i*0.5 }");
    beside("262,144 pixels", 1,
           "int x, y; image a(512, 512)\n"
           "for (y = 0; y < 512; y++) { for (x = 0; x < 512; x++) { a[x, y] = x*y } }");

    const auto report = [](const char *name, double most, const char *script) {
        std::printf("%-36s %7.1f ms  (at most %g)\n", name, TimeScript(script), most);
    };
    const QByteArray lines = "number x\n" + QByteArray("x = 1 + 2\n").repeated(20'000);
    report("20,000 lines without a function", 100, lines);
    // Copying the 16,777,216 pixels for each call would go far beyond the bound.
    report("100,000 calls with a large image", 100,
           "image a(4096, 4096); number s\n"
           "for (int i = 0; i < 100000; i++) { s = s + GetPixel(a, i % 4096, 7) }");
    report("a*b + c of 4096 x 4096 pixels", 100,
           "image a(4096, 4096, 1); image b(4096, 4096, 2); image c(4096, 4096, 3); a = a*b + c");
}
