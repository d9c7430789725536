#pragma once

#include <QSaveFile>
#include <QString>

#include <type_traits>

/// Writes a file that appears whole or not at all: the bytes go to a new file
/// beside the target, which takes its place with Commit. Without Commit, or
/// after any failed write, the old file stays as it was.
class TSafeWriter {
public:
    explicit TSafeWriter(const QString &path);

    bool IsOpen() const { return mFile.isOpen(); }
    QString Path() const { return mFile.fileName(); }
    bool Write(const void *data, qint64 bytes);
    bool Write(const QByteArray &bytes) { return Write(bytes.constData(), bytes.size()); }
    /// A number in the machine's byte order.
    template<typename T>
        requires std::is_arithmetic_v<T>
    bool WriteValue(T value)
    {
        return Write(&value, sizeof value);
    }
    qint64 Position() const { return mFile.pos(); }
    bool Seek(qint64 offset); ///< to mend a header; may go past the end

    /// True when every byte has reached the disk under the target's name.
    bool Commit();
    /// The system's words for what went wrong, or empty.
    QString ErrorText() const { return mError; }

private:
    bool Check(bool good);
    bool ReachesDisk();

    QSaveFile mFile;
    QString mError;
};

/// Another number each time that another program has put something else into the file. What this one
/// writes doesn't count, nor does another time alone. 0 for a file that isn't there.
int FileVersion(const QString &path);

/// The usual way to save a text or a small file in one piece; false with the
/// system's words.
bool WriteWholeFile(const QString &path, const QByteArray &bytes, QString *error = nullptr);
