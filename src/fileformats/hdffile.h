#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QStringList>

#define H5_USE_110_API // later versions have other records under the same names
#include <hdf5.h>

#include <memory>
#include <utility>
#include <vector>

/// Something that the HDF5 library has opened, closed with its owner.
class THDFHandle {
public:
    using TClose = herr_t (*)(hid_t);

    THDFHandle() = default;
    THDFHandle(hid_t id, TClose close) : mId(id), mClose(close) {}
    THDFHandle(THDFHandle &&other) noexcept : mId(std::exchange(other.mId, -1)), mClose(other.mClose) {}
    THDFHandle &operator=(THDFHandle &&other) noexcept
    {
        std::swap(mId, other.mId);
        std::swap(mClose, other.mClose);
        return *this;
    }
    ~THDFHandle()
    {
        if (IsOpen())
            mClose(mId);
    }
    bool IsOpen() const { return mId >= 0; }
    operator hid_t() const { return mId; }

private:
    hid_t mId = -1;
    TClose mClose = nullptr;
};

/// The type of the values of a data set or attribute.
struct THDFType {
    H5T_class_t typeClass = H5T_NO_CLASS;
    int size = 0; ///< bytes; of a string that varies, of its pointer
    bool isSigned = false;
    bool isLittleEndian = false;

    bool IsNumber() const { return typeClass == H5T_INTEGER || typeClass == H5T_FLOAT; }
};

using THDFSizes = std::vector<hsize_t>;

/// What is attached to a group or data set. Values are read of lists only.
struct HDFAttribute {
    QString name;
    THDFType type;
    THDFSizes dimensions; ///< none for a single value
    QStringList values;

    /// The text, or the numbers with spaces between them.
    QString Text() const { return values.join("  "); }
};

/// An entry of the file's tree. Links are not followed.
struct HDFFileObject {
    enum TKind { kGroup, kDataset, kAttribute, kLink, kDatatype, kUnidentified };

    QByteArray path; ///< from the root, without a leading slash
    TKind kind = kUnidentified;
    QStringList attributes; ///< names

    QString Name() const { return QString::fromUtf8(path); }
    QByteArray GroupPath() const { return path.left(std::max(path.lastIndexOf('/'), 0)); }
};

/// An array of values in a file.
///
/// The first dimension runs along x, the second along y, although the last one changes first
/// in the file; or others, as a file may tell.
class HDFDataset {
public:
    /// Not open when the library can't open it.
    HDFDataset(hid_t file, const QByteArray &path);
    bool IsOpen() const { return mId.IsOpen(); }

    /// Reads the numbers of a part. The target has those along x at the given step, then
    /// those along y and so on. False when they can't be read.
    bool Read(const THDFSizes &start, const THDFSizes &count, float *target, int step = 1) const;
    /// Whether so many values can be in the file at all: its sizes may be damaged.
    bool Holds(qint64 values) const;
    /// These two in the order of the file; empty when they can't be read.
    std::vector<double> ReadNumbers(const THDFSizes &start, const THDFSizes &count) const;
    QStringList ReadStrings(const THDFSizes &start, const THDFSizes &count) const;
    std::vector<std::pair<QString, H5T_class_t>> Members() const; ///< of a compound type

    THDFType type;
    THDFSizes dimensions;
    size_t x = 0, y = 1; ///< dimensions that span the plane, set by those who know; the others lie in depth
    bool IsOfPlane(size_t dimension) const { return dimension == x || dimension == y; }

private:
    /// Into a buffer in the order of the file.
    bool ReadPart(const THDFSizes &start, const THDFSizes &count, hid_t memoryType, void *buffer) const;
    THDFSizes BlockSizes(const THDFSizes &count) const;
    std::vector<qint64> TargetSteps(const THDFSizes &count, int step) const;

    THDFHandle mId;
};

/// A file that was opened for reading, and all that is in it.
struct HDFFileContents {
    QString path;
    THDFHandle file;
    std::vector<HDFFileObject> objects; ///< each group before its members, by name
    QHash<QByteArray, int> places;      ///< of them, by path

    const HDFFileObject *Find(const QByteArray &objectPath) const;
    std::vector<HDFAttribute> Attributes(const HDFFileObject &object) const;
};

/// None after a message.
std::unique_ptr<HDFFileContents> ReadHDFFileContents(const QString &path);
