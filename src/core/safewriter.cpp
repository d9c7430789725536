#include "core/safewriter.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMutex>

#include <cerrno>
#include <cstdlib>
#include <map>

#include <unistd.h>

namespace {

struct TOwnWriting {
    qint64 time, ofOthers;
};
QMutex Guard;
std::map<QString, TOwnWriting> OwnWritings; // by path

qint64 TimeOf(const QFileInfo &file)
{
    return file.exists() ? file.lastModified().toMSecsSinceEpoch() : 0;
}

} // namespace

qint64 TimeOfOthers(const QString &path)
{
    constexpr qint64 kRounding = 2000; // of some disks, once they write down what they still remember
    const QFileInfo file(path);
    const qint64 time = TimeOf(file);
    const QMutexLocker lock(&Guard);
    const auto own = OwnWritings.find(file.canonicalFilePath());
    return own != OwnWritings.end() && std::abs(time - own->second.time) <= kRounding ? own->second.ofOthers : time;
}

TSafeWriter::TSafeWriter(const QString &path) : mFile(path)
{
    Check(mFile.open(QIODevice::WriteOnly));
}

bool TSafeWriter::Check(bool good)
{
    if (!good && mError.isEmpty())
        mError = mFile.errorString();
    return good && mError.isEmpty();
}

bool TSafeWriter::Write(const void *data, qint64 bytes)
{
    const char *next = static_cast<const char *>(data);
    while (bytes > 0 && mError.isEmpty()) {
        // Only the attempt after a short write tells what is wrong. It may have been that of
        // earlier bytes, which wait in a buffer.
        const qint64 written = mFile.write(next, bytes);
        if (written <= 0)
            mFile.flush();
        Check(written > 0);
        next += written;
        bytes -= written;
    }
    return mError.isEmpty();
}

bool TSafeWriter::Seek(qint64 offset)
{
    return mError.isEmpty() && Check(mFile.seek(offset));
}

/// A full disk may show only now, with the last bytes, and one on the network when the
/// system has sent them. QSaveFile::commit would replace the old file all the same.
bool TSafeWriter::ReachesDisk()
{
    if (!mError.isEmpty())
        return false;
    // As in Write, only the attempt after a short write tells what is wrong.
    if (!mFile.flush() && !Check(mFile.flush()))
        return false;
    const bool isLost = fdatasync(mFile.handle()) != 0 && errno != EINVAL && errno != ENOTSUP;
    if (isLost)
        mError = qt_error_string(errno);
    return !isLost;
}

bool TSafeWriter::Commit()
{
    if (!ReachesDisk()) {
        mFile.cancelWriting();
        return false;
    }
    const qint64 ofOthers = TimeOfOthers(Path());
    if (!Check(mFile.commit()))
        return false;
    const QFileInfo file(Path());
    const QMutexLocker lock(&Guard);
    OwnWritings[file.canonicalFilePath()] = {TimeOf(file), ofOthers};
    return true;
}

bool WriteWholeFile(const QString &path, const QByteArray &bytes, QString *error)
{
    TSafeWriter writer(path);
    const bool written = writer.Write(bytes) && writer.Commit();
    if (error)
        *error = writer.ErrorText();
    return written;
}
