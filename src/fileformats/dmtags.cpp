#include "fileformats/dmtags.h"

#include "core/filereader.h"

#include <QStringList>

#include <cmath>

namespace {

enum { kEnd = 0, kGroup = 20, kTag = 21 }; // kinds of entries

/// Types of values. The last three are made of others.
enum {
    kShort = 2,
    kLong = 3,
    kUShort = 4,
    kULong = 5,
    kFloat = 6,
    kDouble = 7,
    kBool = 8,
    kChar = 9,
    kOctet = 10,
    kLongLong = 11,
    kULongLong = 12,
    kStruct = 15,
    kString = 18,
    kArray = 20,
};

/// What a tag holds.
struct TValueType {
    int code = 0;
    int element = 0;   ///< of an array
    qint64 bytes = -1; ///< −1 unknown
};

/// Walks through the tree of tags once. A tag tells the length of its value by its type, and
/// in version 4 also by itself.
///
/// A data set is a group that looks like this:
///
///     Calibrations.Dimension.1.Scale, .Origin, .Units; Calibrations.Dimension.2 …
///     Data, DataType
///     Dimensions.1, .2 …
class TTagWalker {
public:
    TTagWalker(TFileReader &file, bool isLong, std::vector<TDMDataSet> &dataSets)
        : mFile(file), mIsLong(isLong), mDataSets(dataSets)
    {
    }

    bool ReadGroup();
    const QString &Error() const { return mError; }

private:
    static constexpr int kDeepest = 128; ///< nesting of groups and of types

    /// Lengths and type codes have 8 bytes in version 4.
    qint64 Word() { return mIsLong ? mFile.Value<qint64>() : qint64(mFile.Value<quint32>()); }
    bool ReadEntry(qint64 number);
    bool ReadTag(const QString &name, qint64 end);
    TValueType ReadType(int depth = 0);
    qint64 Times(qint64 count, qint64 bytes) const;
    void Record(const QString &name, const TValueType &type);
    TDMDataSet &DataSet(int levelsUp);
    double Number(int code);
    qint64 Integer(int code);
    QString Text(const TValueType &type);
    bool Fail(const QString &text)
    {
        mError = text;
        return false;
    }

    TFileReader &mFile;
    const bool mIsLong;
    std::vector<TDMDataSet> &mDataSets;
    QStringList mGroups;    ///< that the walk stands in
    QStringList mDataGroup; ///< of the last data set
    bool mEnded = false;    ///< by an entry that says so
    QString mError;
};

bool TTagWalker::ReadGroup()
{
    if (mGroups.size() >= kDeepest)
        return false;
    mFile.Skip(2); // whether it is sorted and open
    const qint64 count = mIsLong ? mFile.Value<qint64>() : mFile.Value<qint32>();
    for (qint64 i = 1; i <= count && !mEnded; ++i) {
        if (!ReadEntry(i))
            return false;
    }
    return !mFile.Failed();
}

bool TTagWalker::ReadEntry(qint64 number)
{
    const int kind = mFile.Value<quint8>();
    if (mIsLong && kind == kEnd) {
        mEnded = true;
        return !mFile.Failed();
    }
    // Members of a list have no names but their position.
    const int nameLength = mFile.Value<quint16>();
    const QString name =
        nameLength > 0 ? QString::fromLatin1(mFile.Bytes(nameLength)) : QString::number(number);
    const qint64 length = mIsLong ? mFile.Value<qint64>() : 0;
    if (mFile.Failed())
        return false;
    if (mIsLong && length <= 0)
        return true;
    const qint64 end = mFile.Position() + length;
    if (kind == kTag)
        return ReadTag(name, end);
    if (mIsLong && kind != kGroup)
        return mFile.Seek(end);
    mGroups.append(name);
    const bool read = ReadGroup();
    mGroups.removeLast();
    return read;
}

bool TTagWalker::ReadTag(const QString &name, qint64 end)
{
    if (mFile.Bytes(4) != "%%%%")
        return !mFile.Failed() && Fail("Tag type delimiter is not '%%%%'");
    Word(); // how many words tell the type; they do so themselves
    const TValueType type = ReadType();
    if (type.bytes < 0)
        return mIsLong ? mFile.Seek(end) : false;
    const qint64 start = mFile.Position();
    if (!mFile.Holds(start, type.bytes))
        return false;
    Record(name, type);
    return mFile.Seek(start + type.bytes);
}

TValueType TTagWalker::ReadType(int depth)
{
    TValueType type;
    if (depth == kDeepest)
        return type;
    type.code = int(Word());
    switch (type.code) {
    case kBool:
    case kChar:
    case kOctet: type.bytes = 1; break;
    case kShort:
    case kUShort: type.bytes = 2; break;
    case kLong:
    case kULong:
    case kFloat: type.bytes = 4; break;
    case kDouble:
    case kLongLong:
    case kULongLong: type.bytes = 8; break;
    case kString: type.bytes = Times(Word(), 1); break;
    case kStruct: {
        Word(); // lengths of names that no file has
        const qint64 fields = Word();
        type.bytes = 0;
        for (qint64 i = 0; i < fields && type.bytes >= 0; ++i) {
            Word();
            const qint64 bytes = ReadType(depth + 1).bytes;
            type.bytes = bytes < 0 ? bytes : Times(1, type.bytes + bytes);
        }
        break;
    }
    case kArray: {
        const TValueType element = ReadType(depth + 1);
        type.element = element.code;
        type.bytes = Times(Word(), element.bytes);
        break;
    }
    }
    return mFile.Failed() ? TValueType() : type;
}

/// −1 for what can't lie in the file.
qint64 TTagWalker::Times(qint64 count, qint64 bytes) const
{
    return bytes >= 0 && mFile.Holds(0, count, std::max<qint64>(bytes, 1)) ? count * bytes : -1;
}

/// Keeps the value of a tag that describes a data set.
void TTagWalker::Record(const QString &name, const TValueType &type)
{
    if (name == "Data" && type.code == kArray) {
        TDMDataSet &set = DataSet(0);
        set.offset = mFile.Position();
        set.bytes = type.bytes;
        return;
    }
    if (name == "DataType") {
        DataSet(0).dataType = int(Integer(type.code));
        return;
    }
    const int depth = mGroups.size();
    if (depth >= 1 && mGroups[depth - 1] == "Dimensions") {
        TDMDataSet &set = DataSet(1);
        const auto value = Integer(type.code);
        // Four and more dimensions are a longer series of images.
        const int axis = name.toInt();
        qint64 &size = axis == 1 ? set.width : axis == 2 ? set.height : set.depth;
        size = axis <= 3 ? value : Times(value, size);
        set.isNested = set.isNested || (axis > 3 && value > 1);
        return;
    }
    if (depth < 3 || mGroups[depth - 2] != "Dimension" || mGroups[depth - 3] != "Calibrations")
        return;
    const int axis = mGroups[depth - 1].toInt();
    if (axis < 1 || axis > 3)
        return;
    TDMDataSet &set = DataSet(3);
    TDMDataSet::TAxis &calibration = axis == 1 ? set.x : axis == 2 ? set.y : set.z;
    if (name == "Scale")
        calibration.scale = Number(type.code);
    else if (name == "Origin")
        calibration.origin = Number(type.code);
    else if (name == "Units")
        calibration.unit = Text(type);
}

/// The data set of a group above the current one. Its tags stand together.
TDMDataSet &TTagWalker::DataSet(int levelsUp)
{
    const QStringList group = mGroups.mid(0, mGroups.size() - levelsUp);
    if (mDataSets.empty() || group != mDataGroup) {
        if (!mDataSets.empty() && mDataSets.back().bytes == 0)
            mDataSets.back() = {}; // no data set after all
        else
            mDataSets.emplace_back();
        mDataGroup = group;
    }
    return mDataSets.back();
}

/// Values are little-endian, unlike the structure around them.
double TTagWalker::Number(int code)
{
    mFile.bigEndian = false;
    double value = 0;
    switch (code) {
    case kShort: value = mFile.Value<qint16>(); break;
    case kLong: value = mFile.Value<qint32>(); break;
    case kUShort: value = mFile.Value<quint16>(); break;
    case kULong: value = mFile.Value<quint32>(); break;
    case kFloat: value = double(mFile.Value<float>()); break;
    case kDouble: value = mFile.Value<double>(); break;
    case kBool:
    case kChar:
    case kOctet: value = mFile.Value<quint8>(); break;
    case kLongLong: value = double(mFile.Value<qint64>()); break;
    case kULongLong: value = double(mFile.Value<quint64>()); break;
    }
    mFile.bigEndian = true;
    return value;
}

/// 0 for what is none.
qint64 TTagWalker::Integer(int code)
{
    constexpr double kLargest = 1e9;
    const double value = Number(code);
    return std::abs(value) < kLargest ? qint64(value) : 0;
}

/// A short one; long arrays are no texts.
QString TTagWalker::Text(const TValueType &type)
{
    const QByteArray bytes = mFile.Bytes(std::min<qint64>(type.bytes, 256));
    if (type.element != kUShort)
        return QString::fromUtf8(bytes);
    QString text;
    for (int i = 0; i + 1 < bytes.size(); i += 2)
        text += QChar(uchar(bytes[i]), uchar(bytes[i + 1]));
    return text;
}

} // namespace

bool ReadDMTags(TFileReader &file, int version, std::vector<TDMDataSet> &dataSets, bool &swapPixels,
                QString &error)
{
    constexpr int kLittleEndian = 1;
    file.bigEndian = true;
    const int found = file.Value<qint32>();
    file.Skip(version == 4 ? 8 : 4); // length of the rest
    swapPixels = file.Value<qint32>() != kLittleEndian;
    if (file.Failed() || found != version) {
        error = QString("File not a valid DM%1 format").arg(version);
        return false;
    }
    TTagWalker walker(file, version == 4, dataSets);
    if (walker.ReadGroup())
        return true;
    error = walker.Error();
    if (error.isEmpty())
        error = QString("The file %1 is damaged or incomplete").arg(file.Path());
    return false;
}
