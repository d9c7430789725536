// Opening large files that the system has in its cache: each as a multiple of
// copying the pixels on one thread.

#include "timing.h"

#include "core/pixeltypes.h"
#include "core/programstate.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"
#include "fileformats/tiff.h"

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>

#include <cstdio>
#include <cstring>

namespace {

constexpr int kSize = 4096;

void WriteMRC(const QString &path, int sections, int mode, int bytesPerPixel)
{
    MRCHeader header;
    header.nx = header.ny = kSize;
    header.nz = sections;
    header.mode = mode;
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write(reinterpret_cast<const char *>(&header), kMRCHeaderSize);
    const QByteArray section(kSize * kSize * bytesPerPixel, 'a');
    for (int i = 0; i < sections; ++i)
        file.write(section);
}

void WriteTIFF(const QString &path, int layout, int bytesPerPixel)
{
    TSafeWriter file(path);
    WriteTiffImage(file, layout, kSize, kSize, {});
    file.Write(QByteArray(kSize * kSize * bytesPerPixel, 'a'));
    file.Commit();
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QTemporaryDir folder;

    std::vector<float> pixels(kSize * kSize, 1), copy(pixels.size());
    const double unit = Time([&] { std::memcpy(copy.data(), pixels.data(), copy.size() * sizeof(float)); });
    std::printf("copying %d x %d pixels: %.2f ms\n", kSize, kSize, unit);
    const auto report = [unit](const char *name, double most, const std::function<void()> &run) {
        const double time = Time(run);
        std::printf("%-28s %7.2f ms  %5.2f copies  (at most %g)\n", name, time, time / unit, most);
    };

    const QString floats = folder.filePath("float.mrc"), shorts = folder.filePath("int16.mrc");
    WriteMRC(floats, 1, 2, 4);
    WriteMRC(shorts, 1, 1, 2);
    report("MRC, float", 3, [&] { OpenMRCImage(floats)->Release(); });
    report("MRC, 16 bits", 4, [&] { OpenMRCImage(shorts)->Release(); });

    const QString floatTiff = folder.filePath("float.tif"), shortTiff = folder.filePath("16bits.tif");
    WriteTIFF(floatTiff, kTiffFloat, 4);
    WriteTIFF(shortTiff, kTiffGrey16, 2);
    report("TIFF, float", 3, [&] { OpenTiffImage(floatTiff)->Release(); });
    report("TIFF, 16 bits", 4, [&] { OpenTiffImage(shortTiff)->Release(); });

    const QString series = folder.filePath("series.mrc");
    WriteMRC(series, 8, 2, 4);
    PhysicalMemorySize = 1 << 30;
    report("stack on disk", 4, [&] { TImageStack stack(series); });
    TImageStack stack(series);
    report("step through a stack on disk", 4, [&] { stack.SelectImage(stack.SteppedIndex(1)); });
}
