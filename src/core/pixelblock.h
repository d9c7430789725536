#pragma once

#include <QtGlobal>

#include <atomic>
#include <cstddef>
#include <utility>

/// The floats of an array, shared by its copies until one of them writes.
///
/// Memory comes from one allocator that aligns the blocks on 128 bytes (large
/// ones on 2 MB, with huge pages advised) and keeps a few freed ones: fresh
/// pages cost more than most operations. A failed allocation throws
/// std::bad_alloc.
///
/// A view is a block that looks into another one, as the section image does into
/// its volume: writing to it writes there, and copies of either are real copies
/// as long as the view lives. The memory lives as long as the last of them.
///
/// Any number of threads may copy and read one block at once, and each may change
/// and drop its own copy.
class TPixelBlock {
public:
    TPixelBlock() = default;
    /// Uninitialised; see Clear.
    explicit TPixelBlock(qint64 floats);

    qint64 Size() const { return mSize; } ///< floats
    bool IsEmpty() const { return mSize == 0; }
    bool IsView() const { return mIsView; }
    /// Whether writing would copy the floats first.
    bool IsShared() const
    {
        return mStorage && mStorage->blocks.load(std::memory_order_acquire) > 1
            && mStorage->views.load(std::memory_order_acquire) == 0;
    }

    const float *Read() const { return mStart; }
    /// Makes the block its own first. Nobody keeps the pointer across a copy.
    float *Write()
    {
        if (IsShared())
            BecomeOwn();
        return mStart;
    }
    /// The same for callers that set every float: the old ones may be lost.
    float *Overwrite();
    void Clear(); ///< zeros, in a block of its own

    /// A view of a part. The block becomes its own first.
    TPixelBlock View(qint64 offset, qint64 floats);

    TPixelBlock(const TPixelBlock &other);
    TPixelBlock(TPixelBlock &&other) noexcept { Swap(other); }
    TPixelBlock &operator=(TPixelBlock other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~TPixelBlock();

    /// Whether both look at the same memory.
    bool SharesWith(const TPixelBlock &other) const { return mStorage && mStorage == other.mStorage; }

private:
    struct TStorage {
        float *memory;
        std::size_t bytes;
        std::atomic<int> blocks = 1; ///< that use the memory, views too
        std::atomic<int> views = 0;
    };

    void BecomeOwn();
    void Swap(TPixelBlock &other) noexcept
    {
        std::swap(mStorage, other.mStorage);
        std::swap(mStart, other.mStart);
        std::swap(mSize, other.mSize);
        std::swap(mIsView, other.mIsView);
    }

    TStorage *mStorage = nullptr;
    float *mStart = nullptr;
    qint64 mSize = 0;
    bool mIsView = false;
};
