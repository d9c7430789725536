#include "support/littlememory.h"

#include <atomic>
#include <cstdlib>
#include <new>

// Only sanitizers have these. The toolkit leaks what it had begun when its memory runs out.
extern "C" __attribute__((weak)) void __lsan_disable();
extern "C" __attribute__((weak)) void __lsan_enable();

namespace {

std::atomic<int> RequestsLeft = -1; ///< until one fails; below 0 none does

void *Checked(void *memory)
{
    if (!memory)
        throw std::bad_alloc();
    return memory;
}

void Count()
{
    if (RequestsLeft >= 0 && RequestsLeft-- == 0)
        throw std::bad_alloc();
}

} // namespace

TLittleMemory::TLittleMemory(int requests)
{
    if (__lsan_disable)
        __lsan_disable();
    RequestsLeft = requests;
}

TLittleMemory::~TLittleMemory()
{
    RequestsLeft = -1;
    if (__lsan_enable)
        __lsan_enable();
}

// The allocation of the test programs, and of the libraries that they load.

void *operator new(std::size_t bytes)
{
    Count();
    return Checked(std::malloc(bytes ? bytes : 1));
}

void *operator new(std::size_t bytes, std::align_val_t alignment)
{
    Count();
    const auto step = std::size_t(alignment);
    return Checked(std::aligned_alloc(step, (bytes + step - 1) / step * step));
}

// Sanitizers have one of their own else, whose memory isn't for free().
void *operator new(std::size_t bytes, const std::nothrow_t &) noexcept
try {
    return operator new(bytes);
} catch (const std::bad_alloc &) {
    return nullptr;
}

void operator delete(void *memory) noexcept { std::free(memory); }
void operator delete(void *memory, std::size_t) noexcept { std::free(memory); }
void operator delete(void *memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void *memory, std::size_t, std::align_val_t) noexcept { std::free(memory); }
