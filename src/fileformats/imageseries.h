#pragma once

#include "documents/imagestack.h"

#include <functional>
#include <memory>
#include <vector>

class TArray;
class TFileReader;

/// What is in a file, for those who want the whole series. Whoever wants to keep it copies
/// the references. Both are none after a failure, which the user has been told.
struct TOpenedSeries {
    explicit TOpenedSeries(TRef<TImage> opened);

    TRef<TImage> image;      ///< or the first one of the stack
    TRef<TImageStack> stack; ///< of several images
};

/// Images of one size and type in a file, wherever they stand in it. Readers find them,
/// this makes the documents.
class TImageSeries {
public:
    /// The image itself, or the first one of a stack that holds them all; a large stack
    /// leaves the others in the file. None after a message, or when the user has stopped
    /// it.
    TRef<TImage> Read(quint64 largestInMemory) const;
    /// The same into an empty stack, also a single image.
    bool ReadInto(TImageStack &stack, quint64 largestInMemory) const;

    std::shared_ptr<TFileReader> file;
    std::vector<qint64> places; ///< of their first pixels, inside the file with all others
    int width = 0, height = 0;
    int typeCode = 0;
    bool swap = false;
    QString progressTitle;                     ///< for files that take a while
    /// Calibration and origin of image i, which has its name and file already and counts as
    /// unchanged afterwards; a reader may have nothing to tell.
    std::function<void(TImage &, int)> describe = [](TImage &, int) {};

private:
    void Describe(TImage &image, int index) const;
    bool ReadImage(int index, TArray &pixels) const;
    bool ReadAll(TImageStack &stack) const;
    bool KeepOnDisk(TImageStack &stack) const;
};
