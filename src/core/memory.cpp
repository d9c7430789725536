/*
 * Keeps large allocations within what Linux reports as available. ExpectMemory counts the
 * requested bytes of all threads in shared atomics and asks the system only when the count passes
 * a limit. AvailableMemory answers from /proc/meminfo and falls back on the installed memory.
 */
#include "core/memory.h"

#include <QFile>

#include <algorithm>
#include <atomic>
#include <new>
#include <unistd.h>

quint64 AvailableMemory()
{
    QFile file("/proc/meminfo");
    if (file.open(QIODevice::ReadOnly)) {
        for (const QByteArray &line : file.readAll().split('\n'))
            if (line.startsWith("MemAvailable:"))
                return line.simplified().split(' ').value(1).toULongLong() * 1024;
    }
    return InstalledMemory();
}

quint64 InstalledMemory()
{
    static const quint64 installed = [] {
        const long pages = sysconf(_SC_PHYS_PAGES), pageSize = sysconf(_SC_PAGESIZE);
        return pages > 0 && pageSize > 0 ? quint64(pages) * quint64(pageSize) : 4'000'000'000;
    }();
    return installed;
}

quint64 ExpectMemory(quint64 bytes)
{
    // Asking the system costs more than the risk, as long as there is much.
    constexpr quint64 kLeastUnasked = 1'000'000, kMostUnasked = 64'000'000;
    static std::atomic<quint64> sinceLastLook = 0, leftAtLastLook = 0;
    const quint64 left = leftAtLastLook, unasked = sinceLastLook += bytes;
    // With 320 MB left at the last look the limit is 20 MB. Before the first look left is 0, so
    // the limit is 1 MB.
    if (unasked <= std::clamp(left / 16, kLeastUnasked, kMostUnasked))
        return left - std::min(left, unasked);
    // Another thread may have looked meanwhile, and has counted these bytes too.
    const quint64 wanted = std::max(sinceLastLook.exchange(0), bytes), available = AvailableMemory();
    if (wanted > available) {
        // The refused bytes leave the count, while those counted by earlier calls go back into it.
        sinceLastLook += wanted - bytes;
        throw std::bad_alloc();
    }
    return leftAtLastLook = available - wanted;
}
