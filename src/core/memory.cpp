#include "core/memory.h"

#include <QFile>

#include <atomic>
#include <new>
#include <unistd.h>

namespace {

/// What the system could give at this moment, without other programs having to go.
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

} // namespace

quint64 InstalledMemory()
{
    static const quint64 installed = [] {
        const long pages = sysconf(_SC_PHYS_PAGES), pageSize = sysconf(_SC_PAGESIZE);
        return pages > 0 && pageSize > 0 ? quint64(pages) * quint64(pageSize) : 4'000'000'000;
    }();
    return installed;
}

void ExpectMemory(quint64 bytes)
{
    constexpr qint64 kAlwaysThere = 64'000'000; // asking costs more than the risk
    static std::atomic<qint64> sinceLastLook = 0;
    const qint64 wanted = sinceLastLook += qint64(bytes);
    if (wanted <= kAlwaysThere)
        return;
    if (quint64(wanted) > AvailableMemory()) {
        sinceLastLook -= qint64(bytes);
        throw std::bad_alloc();
    }
    sinceLastLook = 0;
}
