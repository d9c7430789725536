#include "core/pixelblock.h"

#include "core/memory.h"
#include "core/parallel.h"
#include "core/programstate.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <mutex>
#include <new>
#include <vector>

#ifdef Q_OS_LINUX
#include <sys/mman.h>
#endif

namespace {

constexpr std::size_t kHugePage = std::size_t(2) << 20;
constexpr std::size_t kLargeBlock = std::size_t(1) << 20;
constexpr std::align_val_t kSmallAlignment{128};
constexpr std::align_val_t kLargeAlignment{kHugePage};

/// Large blocks that were freed lately. Operations make and drop arrays of the
/// same few sizes, so most requests find one that fits exactly.
class TKeptBlocks {
public:
    void *Take(std::size_t bytes)
    {
        const std::lock_guard lock(mMutex);
        const auto fits = [bytes](const TKept &kept) { return kept.bytes == bytes; };
        const auto found = std::find_if(mBlocks.rbegin(), mBlocks.rend(), fits);
        if (found == mBlocks.rend())
            return nullptr;
        void *const memory = found->memory;
        mBytes -= bytes;
        mBlocks.erase(std::next(found).base());
        return memory;
    }

    void Keep(void *memory, std::size_t bytes)
    {
        const std::size_t most = MostBytes();
        if (bytes > most) {
            ::operator delete(memory, kLargeAlignment);
            return;
        }
#if defined(Q_OS_LINUX) && defined(MADV_FREE)
        // The system may take the pages back before they are used again.
        madvise(memory, bytes / kHugePage * kHugePage, MADV_FREE);
#endif
        const std::lock_guard lock(mMutex);
        mBlocks.push_back({memory, bytes});
        mBytes += bytes;
        while (mBytes > most || mBlocks.size() > kMostBlocks)
            FreeOldest();
    }

    void FreeAll()
    {
        const std::lock_guard lock(mMutex);
        while (!mBlocks.empty())
            FreeOldest();
    }

private:
    struct TKept {
        void *memory;
        std::size_t bytes;
    };

    static constexpr std::size_t kMostBlocks = 64;

    static std::size_t MostBytes()
    {
#ifdef __SANITIZE_ADDRESS__
        return 0; // the sanitizer must see every block freed
#else
        return std::max<std::size_t>(std::size_t(512) << 20, PhysicalMemorySize / 16);
#endif
    }

    void FreeOldest()
    {
        ::operator delete(mBlocks.front().memory, kLargeAlignment);
        mBytes -= mBlocks.front().bytes;
        mBlocks.erase(mBlocks.begin());
    }

    std::mutex mMutex;
    std::vector<TKept> mBlocks; ///< oldest first
    std::size_t mBytes = 0;
};

/// Never destroyed: arrays in program-wide objects are freed at the very end.
TKeptBlocks &KeptBlocks()
{
    static TKeptBlocks *const blocks = new TKeptBlocks;
    return *blocks;
}

std::size_t ByteCount(qint64 floats)
{
    constexpr qint64 kMost = std::numeric_limits<qint64>::max() / qint64(sizeof(float)) - qint64(kHugePage);
    if (floats < 0 || floats > kMost)
        throw std::bad_alloc();
    return std::size_t(floats) * sizeof(float);
}

/// The system counts a page as used from the first write on.
void UsePages(void *memory, std::size_t bytes)
{
    constexpr std::size_t kPage = 4096;
    auto *const start = static_cast<volatile char *>(memory);
    for (std::size_t i = 0; i < bytes; i += kPage)
        start[i] = 0;
}

/// Gives large blocks one after the other, so that no two threads are promised the same rest.
class TLargeBlocks {
public:
    void *Give(std::size_t bytes)
    {
        const std::lock_guard lock(mMutex);
        const quint64 left = ExpectMemory(bytes); // the system may have taken the pages of a kept block
        void *const kept = KeptBlocks().Take(bytes);
        void *const memory = kept ? kept : ::operator new(bytes, kLargeAlignment);
#ifdef Q_OS_LINUX
        madvise(memory, bytes / kHugePage * kHugePage, MADV_HUGEPAGE);
#endif
        if (left < 2 * PerhapsUnused()) // so that those are used before the end comes
            UsePages(memory, bytes);
        else
            mLatest[mCount++ % mLatest.size()] = bytes;
        return memory;
    }

private:
    /// What was given without being used at once, and still seems free to the system: two
    /// blocks for each thread that works now.
    quint64 PerhapsUnused() const
    {
        const std::size_t blocks = IsParallelWorker() ? mLatest.size() : 2;
        quint64 bytes = 0;
        for (std::size_t i = 1; i <= std::min(blocks, mCount); ++i)
            bytes += mLatest[(mCount - i) % mLatest.size()];
        return bytes;
    }

    std::mutex mMutex;
    std::array<quint64, 32> mLatest{}; ///< sizes of the last blocks
    std::size_t mCount = 0;
};

void *AllocateMemory(std::size_t bytes)
{
    if (bytes < kLargeBlock) {
        ExpectMemory(bytes);
        return ::operator new(bytes, kSmallAlignment);
    }
    static TLargeBlocks *const blocks = new TLargeBlocks; // never destroyed, as the kept ones
    try {
        return blocks->Give(bytes);
    } catch (const std::bad_alloc &) {
        KeptBlocks().FreeAll();
        return blocks->Give(bytes);
    }
}

void FreeMemory(void *memory, std::size_t bytes)
{
    if (bytes < kLargeBlock)
        ::operator delete(memory, kSmallAlignment);
    else
        KeptBlocks().Keep(memory, bytes);
}

constexpr qint64 kFloatsPerPiece = qint64(1) << 18;

void CopyFloats(const float *source, float *target, qint64 floats)
{
    ParallelRanges(floats, kFloatsPerPiece, [=](qint64 begin, qint64 end) {
        std::memcpy(target + begin, source + begin, std::size_t(end - begin) * sizeof(float));
    });
}

} // namespace

TPixelBlock::TPixelBlock(qint64 floats)
{
    if (floats == 0)
        return;
    const std::size_t bytes = ByteCount(floats);
    void *const memory = AllocateMemory(bytes);
    try {
        mStorage = new TStorage{static_cast<float *>(memory), bytes};
    } catch (...) {
        FreeMemory(memory, bytes);
        throw;
    }
    mStart = mStorage->memory;
    mSize = floats;
}

TPixelBlock::TPixelBlock(const TPixelBlock &other)
{
    if (!other.mStorage)
        return;
    if (other.mStorage->views.load(std::memory_order_acquire) > 0) {
        TPixelBlock copy(other.mSize);
        CopyFloats(other.mStart, copy.mStart, other.mSize);
        Swap(copy);
        return;
    }
    other.mStorage->blocks.fetch_add(1, std::memory_order_relaxed);
    mStorage = other.mStorage;
    mStart = other.mStart;
    mSize = other.mSize;
}

TPixelBlock::~TPixelBlock()
{
    if (!mStorage)
        return;
    // The count of views goes first, as the memory may be gone after the other.
    // In between, the block below may seem shared, which costs a copy at worst.
    if (mIsView)
        mStorage->views.fetch_sub(1, std::memory_order_release);
    if (mStorage->blocks.fetch_sub(1, std::memory_order_acq_rel) > 1)
        return;
    FreeMemory(mStorage->memory, mStorage->bytes);
    delete mStorage;
}

void TPixelBlock::BecomeOwn()
{
    TPixelBlock own(mSize);
    CopyFloats(mStart, own.mStart, mSize);
    Swap(own);
}

float *TPixelBlock::Overwrite()
{
    if (IsShared())
        *this = TPixelBlock(mSize);
    return mStart;
}

void TPixelBlock::Clear()
{
    float *const start = Overwrite();
    ParallelRanges(mSize, kFloatsPerPiece, [start](qint64 begin, qint64 end) {
        std::memset(start + begin, 0, std::size_t(end - begin) * sizeof(float));
    });
}

TPixelBlock TPixelBlock::View(qint64 offset, qint64 floats)
{
    Write();
    TPixelBlock view;
    if (!mStorage)
        return view;
    mStorage->views.fetch_add(1, std::memory_order_relaxed);
    mStorage->blocks.fetch_add(1, std::memory_order_relaxed);
    view.mStorage = mStorage;
    view.mStart = mStart + offset;
    view.mSize = floats;
    view.mIsView = true;
    return view;
}
