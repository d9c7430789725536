/*
 * Reads the tree, attributes and values of HDF5 files through the C library. ReadHDFFileContents
 * first lets a child process walk the file and read its texts; when that ends well, the parent
 * walks it again and keeps the result. Numbers are not read with the tree: an HDFDataset is made
 * on the open file when they are wanted, and its Read fetches blocks in the order of the file and
 * sorts them into the order of an image. Counts that the file claims are checked for plausibility
 * before buffers are made for them.
 */
#include "fileformats/hdffile.h"

#include "core/parallel.h"
#include "core/report.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <csignal>
#include <functional>
#include <numeric>
#include <set>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// An empty list gives 1, as a single value has no dimensions. The product is taken in double
// first, because damaged sizes could overflow the integers and come out small; beyond 1e18 the
// limit itself is returned.
qint64 Product(const THDFSizes &sizes)
{
    constexpr double kLargest = 1e18;
    const double product = std::accumulate(sizes.begin(), sizes.end(), 1.0, std::multiplies<>());
    if (product > kLargest)
        return qint64(kLargest);
    return qint64(std::accumulate(sizes.begin(), sizes.end(), hsize_t(1), std::multiplies<>()));
}

THDFType Describe(hid_t type)
{
    THDFType result;
    result.typeClass = H5Tget_class(type);
    result.size = int(H5Tget_size(type));
    result.isSigned = result.typeClass == H5T_INTEGER && H5Tget_sign(type) == H5T_SGN_2;
    result.isLittleEndian = H5Tget_order(type) == H5T_ORDER_LE;
    return result;
}

// A null space holds nothing and becomes one dimension of 0, so that its product is 0. A scalar
// has rank 0, gives an empty list and counts as one value.
THDFSizes Dimensions(hid_t space)
{
    const int rank = H5Sget_simple_extent_ndims(space);
    if (H5Sget_simple_extent_type(space) == H5S_NULL)
        return {0};
    THDFSizes sizes(size_t(std::max(rank, 0)));
    H5Sget_simple_extent_dims(space, sizes.data(), nullptr);
    return sizes;
}

/// Fills a buffer of the memory type.
using TReader = std::function<bool(hid_t memoryType, void *buffer)>;

/// Texts of a fixed length or of any.
QStringList ReadTexts(hid_t fileType, qint64 count, const TReader &read)
{
    const THDFHandle type(H5Tcopy(H5T_C_S1), H5Tclose);
    // The memory type takes the character set of the file, as the library does not convert between
    // ASCII and UTF-8.
    H5Tset_cset(type, H5Tget_cset(fileType));
    QStringList texts;
    if (H5Tis_variable_str(fileType) > 0) {
        H5Tset_size(type, H5T_VARIABLE);
        // The library allocates each text and puts its pointer here. They are null at first, so
        // that after a failed read only what it has allocated is freed.
        std::vector<char *> pointers(size_t(count), nullptr);
        if (read(type, pointers.data())) {
            for (const char *text : pointers)
                texts << QString::fromUtf8(text);
        }
        for (char *text : pointers)
            H5free_memory(text);
        return texts;
    }
    // A fixed text may fill its size without a closing zero: four letters in four bytes need a
    // fifth.
    const size_t size = H5Tget_size(fileType) + 1; // with an end
    H5Tset_size(type, size);
    std::vector<char> buffer(size_t(count) * size);
    if (read(type, buffer.data())) {
        for (qint64 i = 0; i < count; ++i)
            texts << QString::fromUtf8(buffer.data() + size_t(i) * size);
    }
    return texts;
}

/// Small numbers would be zeros with the usual six decimals.
QString NumberText(double value)
{
    const bool isTiny = value != 0 && std::abs(value) < 1e-3;
    return QString::asprintf(isTiny ? "%g" : "%f", value);
}

// The library converts from the type in the file to memoryType, which has to be the one that
// matches T. After a failed read the list is empty, not full of zeros.
template<typename T>
QStringList ReadNumberTexts(hid_t memoryType, qint64 count, const TReader &read, QString (*text)(T))
{
    std::vector<T> numbers(size_t(count), T{});
    QStringList texts;
    if (read(memoryType, numbers.data())) {
        for (const T number : numbers)
            texts << text(number);
    }
    return texts;
}

QStringList ReadValues(hid_t attribute, hid_t fileType, const THDFType &type, qint64 count)
{
    const TReader read = [attribute](hid_t memoryType, void *buffer) {
        return H5Aread(attribute, memoryType, buffer) >= 0;
    };
    if (type.typeClass == H5T_STRING)
        return ReadTexts(fileType, count, read);
    if (type.typeClass == H5T_FLOAT)
        return ReadNumberTexts<double>(H5T_NATIVE_DOUBLE, count, read, NumberText);
    if (type.typeClass != H5T_INTEGER)
        return {};
    // Signed and unsigned numbers are read apart, as the upper half of the unsigned 64-bit range
    // has no place in qlonglong.
    if (type.isSigned)
        return ReadNumberTexts<qlonglong>(H5T_NATIVE_LLONG, count, read,
                                          [](qlonglong value) { return QString::number(value); });
    return ReadNumberTexts<qulonglong>(H5T_NATIVE_ULLONG, count, read,
                                       [](qulonglong value) { return QString::number(value); });
}

HDFAttribute ReadAttribute(hid_t attribute, const QString &name, qint64 fileSize)
{
    HDFAttribute result;
    result.name = name;
    const THDFHandle type(H5Aget_type(attribute), H5Tclose), space(H5Aget_space(attribute), H5Sclose);
    result.type = Describe(type);
    result.dimensions = Dimensions(space);
    const qint64 count = Product(result.dimensions);
    // A damaged count must not lead to a huge buffer: in a file of 1000 bytes, a list of 8-byte
    // values can have 125 at most. Type and dimensions are reported even when the values are left
    // out.
    if (result.dimensions.size() <= 1 && count <= fileSize / std::max(result.type.size, 1))
        result.values = ReadValues(attribute, type, result.type, count);
    return result;
}

// The library calls this for each attribute, and 0 tells it to go on.
herr_t AddAttributeName(hid_t, const char *name, const H5A_info_t *, void *names)
{
    static_cast<std::vector<QByteArray> *>(names)->emplace_back(name);
    return 0;
}

// Sorted by name, for the tree as well as for Attributes, so that both go through an object in the
// same order.
std::vector<QByteArray> AttributeNames(hid_t object)
{
    std::vector<QByteArray> names;
    H5Aiterate2(object, H5_INDEX_NAME, H5_ITER_INC, nullptr, AddAttributeName, &names);
    return names;
}

HDFFileObject::TKind KindOf(H5O_type_t type)
{
    switch (type) {
    case H5O_TYPE_GROUP: return HDFFileObject::kGroup;
    case H5O_TYPE_DATASET: return HDFFileObject::kDataset;
    case H5O_TYPE_NAMED_DATATYPE: return HDFFileObject::kDatatype;
    default: return HDFFileObject::kUnidentified;
    }
}

struct TLink {
    QByteArray name;
    bool isHard;
};

// Only notes the link, so that the walk into subgroups begins after the library has ended its
// iteration. The name is copied, as it belongs to the library.
herr_t AddLink(hid_t, const char *name, const H5L_info_t *link, void *links)
{
    static_cast<std::vector<TLink> *>(links)->push_back({name, link->type == H5L_TYPE_HARD});
    return 0;
}

/// Walks through the groups of a file. The library could do that too, but would never end in
/// a damaged file whose groups contain themselves.
class TTreeWalker {
public:
    explicit TTreeWalker(HDFFileContents &contents) : mContents(contents) {}

    // Adds what lies below a group, with paths that begin with the prefix. A false result ends the
    // whole walk and makes ReadTree reject the file. It comes when links can't be listed, or at
    // depth 200, which bounds the recursion.
    bool AddMembers(hid_t group, const QByteArray &prefix, int depth = 0)
    {
        constexpr int kDeepest = 200;
        std::vector<TLink> links;
        if (depth == kDeepest
            || H5Literate(group, H5_INDEX_NAME, H5_ITER_INC, nullptr, AddLink, &links) < 0)
            return false;
        return std::all_of(links.begin(), links.end(),
                           [&](const TLink &link) { return AddObject(group, prefix, link, depth); });
    }

private:
    bool AddObject(hid_t group, const QByteArray &prefix, const TLink &link, int depth)
    {
        HDFFileObject object;
        object.path = prefix + link.name;
        object.kind = HDFFileObject::kLink;
        THDFHandle opened;
        H5O_info_t info = {};
        // Only hard links are opened. Others keep kLink, so that no other file is opened through
        // them.
        if (link.isHard) {
            opened = {H5Oopen(group, link.name, H5P_DEFAULT), H5Oclose};
            const bool isKnown = opened.IsOpen() && H5Oget_info2(opened, &info, H5O_INFO_BASIC) >= 0;
            object.kind = isKnown ? KindOf(info.type) : HDFFileObject::kUnidentified;
        }
        const bool isGroup = object.kind == HDFFileObject::kGroup;
        if (isGroup || object.kind == HDFFileObject::kDataset) {
            for (const QByteArray &attribute : AttributeNames(opened))
                object.attributes << QString::fromUtf8(attribute);
        }
        // Has to come before the push, while the size is still the index of the new object and its
        // path has not been moved away.
        mContents.places[object.path] = int(mContents.objects.size());
        mContents.objects.push_back(std::move(object));
        // A group whose address was met before is listed, but not entered again, which ends
        // cycles. That is no failure, hence true.
        return !isGroup || !mSeen.insert(info.addr).second
               || AddMembers(opened, prefix + link.name + '/', depth + 1);
    }

    HDFFileContents &mContents;
    std::set<haddr_t> mSeen; ///< groups, by their place in the file
};

/// A dimension of a block: how many values, and how far apart in both orders.
struct TAxis {
    qint64 count, from, to;
};

/// Copies a block between two orders of its dimensions, in tiles that stay in the cache.
void Reorder(const float *source, float *target, std::vector<TAxis> axes)
{
    // Takes out one middle dimension at a time, until the first and the last are left for the
    // tiles below.
    if (axes.size() > 2) {
        const TAxis middle = axes[1];
        axes.erase(axes.begin() + 1);
        for (qint64 i = 0; i < middle.count; ++i)
            Reorder(source + i * middle.from, target + i * middle.to, axes);
        return;
    }
    constexpr qint64 kTile = 32;
    // Missing dimensions become a single step, so that an empty list still copies one value.
    axes.resize(2, {1, 0, 0});
    const auto [x, y] = std::pair(axes[0], axes[1]);
    for (qint64 top = 0; top < y.count; top += kTile) {
        for (qint64 left = 0; left < x.count; left += kTile) {
            const qint64 bottom = std::min(top + kTile, y.count), right = std::min(left + kTile, x.count);
            // For 3 by 4 values whose first dimension runs along x, x is {3, 4, 1} and y is {4, 1,
            // 3}: the value at i = 2, j = 1 goes from place 9 to place 5.
            for (qint64 j = top; j < bottom; ++j) {
                for (qint64 i = left; i < right; ++i)
                    target[i * x.to + j * y.to] = source[i * x.from + j * y.from];
            }
        }
    }
}

/// The same on all cores.
void ReorderAll(const float *source, float *target, const std::vector<TAxis> &axes)
{
    constexpr qint64 kLeast = 1 << 16;
    if (axes.empty())
        return Reorder(source, target, axes);
    // The work is divided along the last dimension. Different steps along it end at different
    // places of the target, so that no two ranges write the same value.
    const TAxis last = axes.back();
    qint64 rest = 1;
    for (size_t i = 0; i + 1 < axes.size(); ++i)
        rest *= axes[i].count;
    // The second argument counts steps, not values: with 1000 values to a step it is 65536 / 1000
    // + 1 = 66.
    ParallelRanges(last.count, kLeast / rest + 1, [&](qint64 begin, qint64 end) {
        std::vector<TAxis> part = axes;
        part.back().count = end - begin;
        Reorder(source + begin * last.from, target + begin * last.to, std::move(part));
    });
}

} // namespace

// --- data sets

HDFDataset::HDFDataset(hid_t file, const QByteArray &path) : mId(H5Dopen2(file, path, H5P_DEFAULT), H5Dclose)
{
    // The type then stays one without a class, which makes the methods that read values return
    // early.
    if (!IsOpen())
        return;
    type = Describe(THDFHandle(H5Dget_type(mId), H5Tclose));
    dimensions = Dimensions(THDFHandle(H5Dget_space(mId), H5Sclose));
}

bool HDFDataset::Holds(qint64 values) const
{
    // Up to 16 MiB, any claim is accepted. Beyond that, at least 1/1100 of the bytes must be
    // stored, a ratio just above the best that deflate reaches: 1.1 GB of values need 1 MB in the
    // file.
    constexpr qint64 kAlways = 1 << 24, kBestCompression = 1100;
    const qint64 bytes = values * std::max(type.size, 1);
    return bytes <= kAlways || bytes / kBestCompression <= qint64(H5Dget_storage_size(mId));
}

// The buffer needs room for all values of the part, packed without gaps, as the memory space has
// just the shape of count.
bool HDFDataset::ReadPart(const THDFSizes &start, const THDFSizes &count, hid_t memoryType, void *buffer) const
{
    const THDFHandle space(H5Dget_space(mId), H5Sclose);
    // A single value has no dimensions to select from, so the whole data set is read.
    if (count.empty())
        return H5Dread(mId, memoryType, H5S_ALL, H5S_ALL, H5P_DEFAULT, buffer) >= 0;
    const THDFHandle memory(H5Screate_simple(int(count.size()), count.data(), nullptr), H5Sclose);
    return H5Sselect_hyperslab(space, H5S_SELECT_SET, start.data(), nullptr, count.data(), nullptr) >= 0
           && H5Dread(mId, memoryType, memory, space, H5P_DEFAULT, buffer) >= 0;
}

/// Whole chunks, as each is read and unpacked in one piece, and as many as are worth a call.
THDFSizes HDFDataset::BlockSizes(const THDFSizes &count) const
{
    constexpr qint64 kValues = 1 << 18;
    THDFSizes block(count.size(), 1);
    const THDFHandle properties(H5Dget_create_plist(mId), H5Pclose);
    if (H5Pget_layout(properties) == H5D_CHUNKED)
        H5Pget_chunk(properties, int(block.size()), block.data());
    for (size_t i = 0; i < block.size(); ++i)
        block[i] = std::min(block[i], count[i]);
    // Grows by whole multiples from the last dimension, whose values are neighbours in the file.
    // Without chunks, 100 x 2048 x 2048 values begin with a block of 1 x 1 x 1 and end with 1 x
    // 128 x 2048, which makes 262144. A chunk with more values than that is not divided.
    for (size_t i = block.size(); i-- > 0;) {
        const hsize_t times = hsize_t(kValues / std::max<qint64>(Product(block), 1));
        if (times > 1)
            block[i] = std::min(block[i] * times, count[i]);
    }
    return block;
}

/// How far apart the values along each dimension come to stand.
std::vector<qint64> HDFDataset::TargetSteps(const THDFSizes &count, int step) const
{
    std::vector<qint64> steps(count.size());
    qint64 next = step;
    const auto place = [&](size_t dimension) {
        if (dimension >= count.size())
            return; // a list has no y
        steps[dimension] = next;
        next *= qint64(count[dimension]);
    };
    // The order of these calls is the order in the target: x, y, then the rest as in the file. For
    // 3 x 4 x 5 values with x = 0, y = 1 and a step of 1, the steps are 1, 3 and 12. A step of 2
    // leaves a gap after each value and gives 2, 6 and 24.
    place(x);
    place(y);
    for (size_t i = 0; i < count.size(); ++i) {
        if (!IsOfPlane(i))
            place(i);
    }
    return steps;
}

// Goes through the part block by block: each is read in the order of the file, then spread over
// the target. After a failure, the blocks before it have already been written there.
bool HDFDataset::Read(const THDFSizes &start, const THDFSizes &count, float *target, int step) const
{
    const size_t rank = count.size();
    if (!type.IsNumber() || !Holds(Product(count)))
        return false;
    const std::vector<qint64> steps = TargetSteps(count, step);
    const THDFSizes block = BlockSizes(count);
    // Blocks at the edges are smaller and none is larger, so one buffer serves them all.
    std::vector<float> values(size_t(Product(block)));
    THDFSizes first(rank, 0), size(rank), position(rank);
    for (;;) {
        for (size_t i = 0; i < rank; ++i) {
            size[i] = std::min(block[i], count[i] - first[i]);
            position[i] = start[i] + first[i];
        }
        if (!ReadPart(position, size, H5T_NATIVE_FLOAT, values.data()))
            return false;
        std::vector<TAxis> axes;
        qint64 from = Product(size), offset = 0;
        for (size_t i = 0; i < rank; ++i) {
            // Dividing out one size after the other leaves the distance within the block: 3 x 4 x
            // 5 gives 20, 5 and 1.
            from /= qint64(size[i]);
            offset += qint64(first[i]) * steps[i];
            if (size[i] > 1)
                axes.push_back({qint64(size[i]), from, steps[i]});
        }
        ReorderAll(values.data(), target + offset, axes);

        size_t next = rank;
        // Counts like an odometer whose last digit turns fastest. A dimension that runs over goes
        // back to 0 and moves the one before it; when the first runs over, all blocks are done.
        while (next > 0 && (first[next - 1] += block[next - 1]) >= count[next - 1])
            first[--next] = 0;
        if (next == 0)
            return true;
    }
}

std::vector<double> HDFDataset::ReadNumbers(const THDFSizes &start, const THDFSizes &count) const
{
    const qint64 values = Product(count);
    if (!type.IsNumber() || !Holds(values))
        return {};
    std::vector<double> numbers(size_t(values), 0.0);
    return ReadPart(start, count, H5T_NATIVE_DOUBLE, numbers.data()) ? numbers : std::vector<double>();
}

QStringList HDFDataset::ReadStrings(const THDFSizes &start, const THDFSizes &count) const
{
    const qint64 values = Product(count);
    if (type.typeClass != H5T_STRING || !Holds(values))
        return {};
    return ReadTexts(THDFHandle(H5Dget_type(mId), H5Tclose), values, [&](hid_t memoryType, void *buffer) {
        return ReadPart(start, count, memoryType, buffer);
    });
}

std::vector<std::pair<QString, H5T_class_t>> HDFDataset::Members() const
{
    std::vector<std::pair<QString, H5T_class_t>> members;
    const THDFHandle compound(H5Dget_type(mId), H5Tclose);
    const int count = type.typeClass == H5T_COMPOUND ? H5Tget_nmembers(compound) : 0;
    for (int i = 0; i < count; ++i) {
        // The library has allocated the name, so it has to be freed there, once QString has its
        // copy.
        char *const name = H5Tget_member_name(compound, unsigned(i));
        members.emplace_back(QString::fromUtf8(name), H5Tget_member_class(compound, unsigned(i)));
        H5free_memory(name);
    }
    return members;
}

// --- files

const HDFFileObject *HDFFileContents::Find(const QByteArray &objectPath) const
{
    const int place = places.value(objectPath, -1);
    return place < 0 ? nullptr : &objects[size_t(place)];
}

std::vector<HDFAttribute> HDFFileContents::Attributes(const HDFFileObject &object) const
{
    const qint64 fileSize = QFileInfo(path).size();
    // The object is opened anew by its path. Attributes that can't be opened are left out of the
    // list.
    const THDFHandle opened(H5Oopen(file, object.path, H5P_DEFAULT), H5Oclose);
    std::vector<HDFAttribute> attributes;
    for (const QByteArray &name : AttributeNames(opened)) {
        const THDFHandle attribute(H5Aopen(opened, name, H5P_DEFAULT), H5Aclose);
        if (attribute.IsOpen())
            attributes.push_back(ReadAttribute(attribute, QString::fromUtf8(name), fileSize));
    }
    return attributes;
}

/// None when the file is no HDF5 file, or damaged.
static std::unique_ptr<HDFFileContents> ReadTree(const QString &path)
{
    auto contents = std::make_unique<HDFFileContents>();
    contents->path = path;
    contents->file = {H5Fopen(QFile::encodeName(path), H5F_ACC_RDONLY, H5P_DEFAULT), H5Fclose};
    // A tree that could be walked only in part is dropped, so callers get all of it or nothing.
    const bool read = contents->file.IsOpen() && TTreeWalker(*contents).AddMembers(contents->file, {});
    return read ? std::move(contents) : nullptr;
}

/// Everything but the numbers, which the library checks well.
static bool ReadAllTexts(const QString &path)
{
    constexpr qint64 kManyTexts = 10'000;
    const std::unique_ptr<HDFFileContents> contents = ReadTree(path);
    if (!contents)
        return false;
    // The results are thrown away; what counts is that reading them comes to an end. Long lists of
    // texts are not tried, which limits the time.
    for (const HDFFileObject &object : contents->objects) {
        contents->Attributes(object);
        const HDFDataset data(contents->file, object.path);
        if (data.IsOpen() && Product(data.dimensions) < kManyTexts)
            data.ReadStrings(THDFSizes(data.dimensions.size(), 0), data.dimensions);
    }
    return true;
}

/// In some damaged files, texts and attributes make the library crash or loop forever. So a
/// child process reads them first.
static bool CanBeRead(const QString &path)
{
    constexpr rlimit kNoCoreDump{0, 0}, kSeconds{10, 10};
    constexpr unsigned kMostSeconds = 30;
    const pid_t child = fork();
    if (child == 0) {
        setrlimit(RLIMIT_CORE, &kNoCoreDump);
        setrlimit(RLIMIT_CPU, &kSeconds);
        // Handlers that the program has installed are inherited by the child. With the default
        // action, a crash or the alarm just ends it.
        for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGABRT, SIGALRM})
            std::signal(signal, SIG_DFL);
        alarm(kMostSeconds); // one that waits uses no time of the processor
        // Unlike exit, this runs no exit handlers and no destructors of static objects, which
        // would act on state copied from the parent.
        _exit(ReadAllTexts(path) ? EXIT_SUCCESS : EXIT_FAILURE);
    }
    // When fork fails, this stays 0 and the file is read without a trial. Otherwise 0 means a
    // normal end with EXIT_SUCCESS; after a death by signal it is another number.
    int status = 0;
    if (child > 0)
        waitpid(child, &status, 0);
    return status == 0;
}

std::unique_ptr<HDFFileContents> ReadHDFFileContents(const QString &path)
{
    // Set before the fork, so that the child prints no errors either.
    H5Eset_auto2(H5E_DEFAULT, nullptr, nullptr); // the user gets a message instead
    std::unique_ptr<HDFFileContents> contents;
    if (CanBeRead(path))
        contents = ReadTree(path);
    if (!contents)
        ShowMessage(QString("Error trying to open the file %1 Is it a valid HDF 5 File?").arg(path));
    return contents;
}
