#include "core/safewriter.h"

#include <QDateTime>
#include <QFileInfo>
#include <QMutex>

#include <algorithm>
#include <cerrno>
#include <map>

#include <unistd.h>

namespace {

struct TKnownFile {
    qint64 time = 0, bytes = 0;
    uint content = 0;
    int version = 0;

    bool IsOf(const QFileInfo &file) const
    {
        return bytes == file.size() && time == file.lastModified().toMSecsSinceEpoch();
    }
};
QMutex Guard;
std::map<QString, TKnownFile> KnownFiles; // by path
int LastVersion = 0;

/// A sum over all bytes, and over parts of a large file: another image differs in each of them.
uint ContentOf(const QString &path)
{
    constexpr qint64 kPieceBytes = 1'000'000, kPieces = 64;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return 0;
    const qint64 size = file.size(), step = std::max(kPieceBytes, size / kPieces);
    QByteArray piece(int(std::min(kPieceBytes, size)), Qt::Uninitialized);
    uint sum = 0;
    for (qint64 offset = 0; offset < size && file.seek(offset); offset += step) {
        const qint64 bytes = file.read(piece.data(), piece.size());
        sum = qHashBits(piece.constData(), size_t(std::max<qint64>(bytes, 0)), sum);
    }
    return sum;
}

TKnownFile Look(const QFileInfo &file, int version)
{
    return {file.lastModified().toMSecsSinceEpoch(), file.size(), ContentOf(file.filePath()), version};
}

} // namespace

int FileVersion(const QString &path)
{
    const QFileInfo file(path);
    if (!file.exists())
        return 0;
    const QMutexLocker lock(&Guard);
    TKnownFile &known = KnownFiles[file.canonicalFilePath()];
    if (known.version > 0 && known.IsOf(file))
        return known.version;
    // Copying and synchronising give a file another time alone.
    const TKnownFile now = Look(file, known.version);
    const bool isSame = known.version > 0 && now.bytes == known.bytes && now.content == known.content;
    known = now;
    if (!isSame)
        known.version = ++LastVersion;
    return known.version;
}

TSafeWriter::TSafeWriter(const QString &path) : mFile(path)
{
    const QString folder = QFileInfo(path).path();
    if (!QFileInfo(folder).isDir())
        mError = "There is no folder " + folder;
    else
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
    FileVersion(Path()); // which others may have changed
    if (!Check(mFile.commit()))
        return false;
    const QFileInfo file(Path());
    const QMutexLocker lock(&Guard);
    TKnownFile &known = KnownFiles[file.canonicalFilePath()];
    known = Look(file, known.version > 0 ? known.version : ++LastVersion);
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
