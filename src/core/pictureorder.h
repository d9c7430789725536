#pragma once

#include "core/array.h"

#include <new>

// For those who go through an array by place. A transform begins with its zero frequency, which
// the picture has in the middle; all else lies as shown and costs nothing. Without the memory to
// move a transform, both throw std::bad_alloc.

/// The elements as the picture has them, to be read.
inline TArray Picture(TArray array)
{
    array.UnshiftQuadrants();
    if (array.fourierOrder)
        throw std::bad_alloc();
    return array;
}

/// Lets an array lie as its picture, to be written, until the guard ends. It may have another size
/// by then. An image counts as one in real space so long, so refresh its display afterwards.
class TPictureOrder {
public:
    explicit TPictureOrder(TArray &array) : mArray(array), mOrder(array.fourierOrder)
    {
        array.UnshiftQuadrants();
        if (array.fourierOrder)
            throw std::bad_alloc();
    }
    ~TPictureOrder() { mArray.BringIntoOrder(mOrder); }
    TPictureOrder(const TPictureOrder &) = delete;
    TPictureOrder &operator=(const TPictureOrder &) = delete;

private:
    TArray &mArray;
    const int mOrder;
};
