/*
 * Opens a file and hands out its bytes through one gate: Holds compares each request with the size
 * taken at opening, then ReadAt seeks only if the file stands elsewhere. Read and Bytes go through
 * ReadAt and advance the position, which Seek merely notes. A failure sets mFailed, and nothing
 * here clears it.
 */
#include "core/filereader.h"

#include "core/report.h"

#include <QFileInfo>

#include <utility>

#include <sys/stat.h>

void ShowOpenFailure(const QString &path, const QString &reason)
{
    ShowMessage("Unable to open file\n" + QFileInfo(path).fileName() + '\n' + reason);
}

TFileReader::TFileReader(const QString &path) : mFile(path)
{
    if (mFile.open(QIODevice::ReadOnly))
        mSize = mFile.size();
    WasWritten();
}

/// A file that took the place of this one doesn't count: the open one is still there.
bool TFileReader::WasWritten()
{
    constexpr qint64 kNanoseconds = 1'000'000'000;
    struct stat state = {};
    fstat(mFile.handle(), &state);
    const qint64 time = state.st_mtim.tv_sec * kNanoseconds + state.st_mtim.tv_nsec;
    return std::exchange(mTime, time) != time;
}

bool TFileReader::Holds(qint64 offset, qint64 count, qint64 itemSize) const
{
    // Dividing the room left, instead of multiplying the count, can't overflow: in 100 bytes,
    // offset 90 leaves 10 / 4 = 2 items of 4 bytes.
    return offset >= 0 && count >= 0 && itemSize > 0 && offset <= mSize
           && count <= (mSize - offset) / itemSize;
}

bool TFileReader::Seek(qint64 offset)
{
    if (!Holds(offset, 0)) {
        mFailed = true;
        return false;
    }
    mPosition = offset;
    return true;
}

bool TFileReader::Read(void *target, qint64 bytes)
{
    return ReadAt(mPosition, target, bytes);
}

bool TFileReader::ReadAt(qint64 offset, void *target, qint64 bytes)
{
    if (!Holds(offset, bytes) || (mFile.pos() != offset && !mFile.seek(offset))) {
        mFailed = true;
        return false;
    }
    char *next = static_cast<char *>(target);
    for (qint64 left = bytes; left > 0;) {
        const qint64 count = mFile.read(next, left);
        // A read may bring less than asked, so the loop goes on; 0 bytes mean that the file has
        // ended early.
        if (count <= 0) {
            mFailed = true;
            return false;
        }
        next += count;
        left -= count;
    }
    mPosition = offset + bytes;
    return true;
}

QByteArray TFileReader::Bytes(qint64 count)
{
    if (!Holds(mPosition, count) || count > std::numeric_limits<int>::max()) {
        mFailed = true;
        return {};
    }
    QByteArray bytes(int(count), Qt::Uninitialized);
    return Read(bytes.data(), count) ? bytes : QByteArray();
}
