#pragma once

#include <QFile>
#include <QString>

#include <algorithm>
#include <bit>
#include <type_traits>

/// Tells the user which file did not open, and why.
void ShowOpenFailure(const QString &path, const QString &reason);

/// Reads a file of others with every offset, length and count checked in 64
/// bits against what the file holds. A read that does not fit changes nothing
/// but the failure mark, which stays set, so that a reader may ask once after a
/// group of values.
class TFileReader {
public:
    explicit TFileReader(const QString &path);

    bool IsOpen() const { return mFile.isOpen(); }
    QString ErrorText() const { return mFile.errorString(); } ///< why it did not open
    QString Path() const { return mFile.fileName(); }
    qint64 Size() const { return mSize; }
    bool Failed() const { return mFailed; }
    /// Whether another program has written into the open file since it was opened, or since the last call.
    bool WasWritten();

    /// Whether `count` items of `itemSize` bytes lie inside the file.
    bool Holds(qint64 offset, qint64 count, qint64 itemSize = 1) const;

    qint64 Position() const { return mPosition; }
    bool Seek(qint64 offset);
    bool Skip(qint64 bytes) { return Seek(mPosition + bytes); }
    bool Read(void *target, qint64 bytes);
    bool ReadAt(qint64 offset, void *target, qint64 bytes);
    QByteArray Bytes(qint64 count); ///< empty when they don't fit

    /// The next number, in the byte order set; 0 after a failure.
    template<typename T>
        requires std::is_arithmetic_v<T>
    T Value()
    {
        char bytes[sizeof(T)] = {};
        if (!Read(bytes, sizeof(T)))
            return T(0);
        if (bigEndian != (std::endian::native == std::endian::big))
            std::reverse(bytes, bytes + sizeof(T));
        return std::bit_cast<T>(bytes);
    }

    bool bigEndian = false;

private:
    QFile mFile;
    qint64 mSize = 0;
    qint64 mPosition = 0;
    qint64 mTime = 0; ///< of the last writing
    bool mFailed = false;
};
