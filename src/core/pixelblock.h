#pragma once

#include <QtGlobal>

#include <memory>

/// The floats of an array, shared by its copies until one of them writes.
///
/// Memory comes from one allocator that aligns the blocks on 128 bytes (large
/// ones on 2 MB, with huge pages advised) and keeps a few freed ones: fresh
/// pages cost more than most operations. A failed allocation throws
/// std::bad_alloc.
///
/// A view is a block that looks into another one, as the section image does into
/// its volume: writing to it writes there, and copies of either are real copies
/// as long as the view lives.
class TPixelBlock {
public:
    TPixelBlock() = default;
    /// Uninitialised; see Clear.
    explicit TPixelBlock(qint64 floats);

    qint64 Size() const { return mSize; } ///< floats
    bool IsEmpty() const { return mSize == 0; }
    const float *Read() const { return mStart; }
    /// Makes the block its own first. Nobody keeps the pointer across a copy.
    float *Write();
    void Clear(); ///< zeros, in a block of its own

    /// A view of a part. The block becomes its own first.
    TPixelBlock View(qint64 offset, qint64 floats);

    TPixelBlock(const TPixelBlock &other);
    TPixelBlock(TPixelBlock &&other) noexcept;
    TPixelBlock &operator=(TPixelBlock other) noexcept;
    ~TPixelBlock();

    /// Whether both look at the same memory.
    bool SharesWith(const TPixelBlock &other) const;

private:
    struct TStorage;

    std::shared_ptr<TStorage> mStorage;
    float *mStart = nullptr;
    qint64 mSize = 0;
    bool mIsView = false;
};
