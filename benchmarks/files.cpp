// Opening large files that the system has in its cache: each as a multiple of
// copying the pixels on one thread.

#include "timing.h"

#include "core/pixeltypes.h"
#include "core/programstate.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "fileformats/hdffile.h"
#include "fileformats/mrc.h"
#include "fileformats/tiff.h"

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>

#include <cstdio>
#include <cstring>

namespace {

constexpr int kSize = 4096;

// The caller has to pass a mode and a pixel size that belong together, as main does: mode 2 with 4
// bytes for floats, mode 1 with 2 bytes for 16-bit integers. Otherwise the length of the file
// wouldn't fit its header.
void WriteMRC(const QString &path, int sections, int mode, int bytesPerPixel)
{
    MRCHeader header;
    header.nx = header.ny = kSize;
    header.nz = sections;
    header.mode = mode;
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    // The header goes out as it lies in memory, so the structure has to have the layout of the
    // file, and its numbers are in the byte order of this machine.
    file.write(reinterpret_cast<const char *>(&header), kMRCHeaderSize);
    // One buffer serves all sections, so that even a long series needs memory for just one of
    // them.
    const QByteArray section(kSize * kSize * bytesPerPixel, 'a');
    for (int i = 0; i < sections; ++i)
        file.write(section);
}

// The order matters: the writer first gets what describes the image, then the pixels, and is
// committed when both are complete. As for MRC, layout and pixel size have to agree.
void WriteTIFF(const QString &path, int layout, int bytesPerPixel)
{
    TSafeWriter file(path);
    WriteTiffImage(file, layout, kSize, kSize, {});
    file.Write(QByteArray(kSize * kSize * bytesPerPixel, 'a'));
    file.Commit();
}

/// As many values as an image has, each section in a piece of its own.
constexpr hsize_t kVolume[] = {512, 512, 64}, kSection[] = {512, 512, 1};

// The vector has to hold at least 512 x 512 x 64 values, as H5S_ALL makes the library read the
// full extent from memory. The handles close in reverse order of their declaration, the file last.
void WriteHDF5(const QString &path, const std::vector<float> &values)
{
    const THDFHandle file(H5Fcreate(QFile::encodeName(path), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT), H5Fclose);
    const THDFHandle space(H5Screate_simple(3, kVolume, nullptr), H5Sclose);
    const THDFHandle properties(H5Pcreate(H5P_DATASET_CREATE), H5Pclose);
    // Makes 64 chunks of 512 x 512 values. The last index varies fastest in memory, so that a
    // chunk holds every 64th value, and a reader of the whole volume has to interleave the chunks.
    H5Pset_chunk(properties, 3, kSection);
    const THDFHandle data(H5Dcreate2(file, "data", H5T_IEEE_F32LE, space, H5P_DEFAULT, properties, H5P_DEFAULT),
                          H5Dclose);
    H5Dwrite(data, H5T_NATIVE_FLOAT, H5S_ALL, H5S_ALL, H5P_DEFAULT, values.data());
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QTemporaryDir folder;

    // The copy is also the target for the HDF5 volume below, which has just as many values: 512 x
    // 512 x 64 = 4096 x 4096.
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
    report("MRC, float", 3, [&] { OpenMRCImage(floats); });
    report("MRC, 16 bits", 4, [&] { OpenMRCImage(shorts); });

    const QString floatTiff = folder.filePath("float.tif"), shortTiff = folder.filePath("16bits.tif");
    WriteTIFF(floatTiff, kTiffFloat, 4);
    WriteTIFF(shortTiff, kTiffGrey16, 2);
    report("TIFF, float", 3, [&] { OpenTiffImage(floatTiff); });
    report("TIFF, 16 bits", 4, [&] { OpenTiffImage(shortTiff); });

    const QString volume = folder.filePath("volume.h5");
    WriteHDF5(volume, pixels);
    // Opened before the clock starts, so that the time below is that of reading values alone.
    const HDFDataset data(ReadHDFFileContents(volume)->file, "data");
    report("HDF5, volume of floats", 10, [&] { data.Read({0, 0, 0}, {512, 512, 64}, copy.data()); });

    const QString series = folder.filePath("series.mrc");
    // Eight sections of 64 MiB make a file of 512 MiB.
    WriteMRC(series, 8, 2, 4);
    // Has the program reckon with 1 GiB of memory, whatever the machine has, so that the series is
    // large in comparison and the test doesn't depend on the machine. It has to be set before the
    // stacks are opened.
    PhysicalMemorySize = 1 << 30;
    report("stack on disk", 4, [&] { TImageStack stack(series); });
    // The stack of the timed lambda is gone when the lambda returns, so the stepping needs one
    // that stays open.
    TImageStack stack(series);
    // Asks for the index one step on from the present one, so that each call goes to another
    // section.
    report("step through a stack on disk", 4, [&] { stack.SelectImage(stack.SteppedIndex(1)); });
}
