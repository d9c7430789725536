/*
 * Turns an uncompressed TIFF file into an image of floats, or into a stack when several pages
 * remain. A TTiffFile first reads the header and the chain of directories into a list of pages,
 * then drops previews and pages of formats it can't read, and only then reads pixels. Each page
 * has to pass the check of its format, which sets its sample type, before that of its sizes, which
 * settles the rows per strip; finding and reading the strips depends on both. The functions at the
 * end make a new reader for each call and turn its error text into a message, a count or a yes or
 * no.
 */
#include "core/filereader.h"
#include "core/pixelloops.h"
#include "core/pixelreader.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "fileformats/fileaxes.h"
#include "fileformats/tiff.h"

#include <climits>
#include <set>
#include <vector>

namespace {

// Kinds of photometric meaning that are handled in a way of their own. Others that aren't in
// kRefused are read as plain grey with their stored values.
enum { kWhiteIsZero = 0, kRGB = 2, kPalette = 3 };

/// Types of the samples by format and depth.
constexpr struct TSampleType {
    // Format and depth have to match together. A combination that isn't listed leaves the typeCode
    // of a page at 0, by which KnowsFormat refuses it.
    int format, bits, typeCode;
} kSampleTypes[] = {
    {1, 8, kUInt8},        {1, 16, kUInt16},      {1, 32, kUInt32},       {2, 8, kInt8},
    {2, 16, kInt16},       {2, 32, kInt32},       {3, 32, kFloat32},      {3, 64, kFloat64},
    {5, 32, kComplexInt16}, {6, 64, kComplex64}, {6, 128, kComplex128},
};

// These are refused by name, because their samples would otherwise be taken for grey values.
constexpr struct TRefused {
    int photometric;
    const char *name;
} kRefused[] = {{4, "Transparency Mask"}, {5, "CMYK"}, {6, "YCbCr"}, {8, "CIELab"}};

/// Units that ImageJ names in its description, in Angstrom.
constexpr struct TUnitName {
    // Compared in full and with case. The doubled backslash stands for one in the file, where the
    // sign is spelled out as an escape of plain letters.
    const char *name;
    double angstroms;
} kUnitNames[] = {{"nm", 10},         {"micron", 1e4},     {"um", 1e4},     {"\\u00B5m", 1e4},
                  {"angstrom", 1},    {"\\u00C5", 1},      {"A", 1}};

/// How much each colour counts for grey.
constexpr double kGreyWeights[] = {0.3, 0.59, 0.11};

/// What a directory tells about its image.
struct TPage {
    // Kept in 64 bits, so that products of sizes from the file can be compared with INT_MAX before
    // anything becomes an int.
    qint64 width = 0, height = 0;
    // The defaults count when the directory lacks the entry. Without a depth it stays at 1 bit,
    // which no sample type has, so that the page is refused.
    int bits = 1, samples = 1, format = 1;
    int compression = 1, photometric = 1;
    bool separatePlanes = false; ///< all red samples, then all green ones …
    bool isPreview = false;      ///< a smaller version of another page
    bool hasTiles = false;       ///< in place of strips
    int fillOrder = 1;           ///< 2: the lowest bit of each byte comes first
    // 0 when the directory doesn't tell. CheckSizes then works it out, and FindRuns divides by it.
    qint64 rowsPerStrip = 0;
    // With separate planes, all strips of the first plane come first, then those of the second,
    // and so on.
    std::vector<quint32> strips; ///< their places
    float pixelsPerUnitX = 0, pixelsPerUnitY = 0;
    int unit = kTiffInch;
    double angstromsPerUnit = 0; ///< of a unit that the description names
    // 0 when nothing is known. ReadDescription puts 1 here when the next image may be one of
    // another time or colour.
    double angstromsToNext = 0;  ///< from section to section
    std::vector<quint32> colors; ///< all reds, all greens, all blues
    bool hasOtherTags = false;   ///< than Tavro writes

    // Set by KnowsFormat. ArrayKind, IsWrittenAlike and RowBytes give no useful answer before
    // that.
    int typeCode = 0;

    // RGB with fewer than three samples counts as grey, since there is nothing to mix for the
    // missing colours.
    bool IsGrey() const { return photometric != kRGB || samples < 3; }
    /// Floating-point pairs are complex numbers, other second samples say how opaque a
    /// pixel is.
    bool IsPairs() const { return format == 3 && samples == 2 && IsGrey() && !separatePlanes; }
    int ArrayKind() const
    {
        return IsPairs() || IsComplexType(typeCode) ? TArray::kComplex : TArray::kReal;
    }
    /// Whether Tavro would write the same values, and all else that the directory tells.
    bool IsWrittenAlike() const
    {
        // Grey here has to be stored with black as zero, since an inverted image would come back
        // with other numbers in the file.
        const bool isFloat = typeCode == kFloat32 && photometric == 1 && (samples == 1 || IsPairs());
        // A resolution in inches is dropped by Describe. At 72, the default of TTiffRational,
        // nothing is lost by that; 300 per inch would be.
        return isFloat && !hasOtherTags && (unit != kTiffInch || pixelsPerUnitX == TTiffRational().numerator);
    }
    int Planes() const { return separatePlanes ? samples : 1; }
    int SamplesPerPlane() const { return separatePlanes ? 1 : samples; }
    // The bytes of one row within one plane. 1000 pixels with three samples of 8 bits take 3000
    // bytes when the colours stand together, and 1000 in each of three separate planes.
    qint64 RowBytes() const { return width * SamplesPerPlane() * BytesPerPixel(typeCode); }
};

/// Rows that stand together in the file.
struct TRun {
    // The offset is in bytes from the start of the file. The length follows from the rows and
    // RowBytes of the page.
    qint64 offset, rows;
};

// One object serves one call of Read, CountPages or HoldsSettings: the header is read from where
// the file stands, and pages and claimed bytes add up.
class TTiffFile {
public:
    explicit TTiffFile(const QString &path) : mFile(path) {}

    /// None when the file can't be read; see Error.
    TRef<TImage> Read();
    // Previews are left out when there are other pages, but pages of formats that can't be read
    // still count, so that Read may give fewer images.
    int CountPages() { return ReadHeader() && ReadDirectories() ? int(mPages.size()) : 0; }
    // The answer gathers in ReadEntry, so the directories have to be read before it is looked at.
    bool HoldsSettings() { return ReadHeader() && ReadDirectories() && mHoldsSettings; }
    // To be asked only after a failure. A text may also be left here by a page that was dropped
    // while the others were read.
    QString Error() const { return mError; }
    bool HadColors() const { return mHadColors; }
    // Holds only after Read, which adds the check of the page to what ReadDirectories found.
    bool LosesNothing() const { return mLosesNothing; } ///< when the image is saved in it

private:
    bool ReadHeader();
    bool ReadDirectories();
    bool ReadDirectory(qint64 offset, TPage &page);
    void ReadEntry(TPage &page);
    std::vector<quint32> Numbers(int type, quint32 count);
    float Rational();
    void ReadDescription(quint32 count, TPage &page);
    bool DropUnknownPages();
    bool KnowsFormat(TPage &page);
    bool CheckSizes(TPage &page);
    bool FindRuns(const TPage &page, int plane, std::vector<TRun> &runs);
    TRef<TImage> ReadPage(const TPage &page);
    bool ReadSamples(const TPage &page, const std::vector<TRun> &runs, float *target);
    bool MixSamples(const TPage &page, const std::vector<std::vector<TRun>> &planes, float *target);
    bool AddSamples(const TPage &page, const std::vector<TRun> &runs, const double *weights, int count,
                    float *target);
    void Describe(const TPage &page, TImage &image);

    // Returns false, so that a check can state its reason and end the method in one expression.
    bool Fail(const QString &text)
    {
        mError = text;
        return false;
    }
    bool IsDamaged() { return Fail(QString("The Tiff file %1 is damaged or incomplete").arg(mFile.Path())); }
    /// In a sound file the parts don't overlap, so that together they are no larger than the
    /// file. This also limits the memory for a damaged one.
    bool Claim(qint64 bytes)
    {
        // Directories, lists of numbers and pixels all count towards one sum. In a file of 10 MB,
        // a directory that tells of 100000 by 10000 pixels of one byte asks for about 1 GB, and is
        // refused before memory is taken for it.
        mClaimed += bytes;
        return mClaimed <= 2 * mFile.Size();
    }

    TFileReader mFile;
    // ReadHeader sets it to the first directory, and ReadDirectory moves it on. 0 ends the chain.
    qint64 mNext = 0; ///< directory
    qint64 mClaimed = 0;
    std::vector<TPage> mPages;
    QString mError;
    bool mHadColors = false;
    bool mLosesNothing = false;
    bool mHoldsSettings = false;
};

// All or nothing for the pages that remain: one of a readable format whose sizes or strips don't
// fit the file fails the whole file.
TRef<TImage> TTiffFile::Read()
{
    if (!ReadHeader() || !ReadDirectories() || !DropUnknownPages())
        return {};
    std::vector<TRef<TImage>> images;
    for (TPage &page : mPages) {
        // Some programs describe a whole stack with its first image.
        if (page.angstromsPerUnit == 0)
            page.angstromsPerUnit = mPages.front().angstromsPerUnit;
        // Before ReadPage, because this fills in the rows per strip and bounds the memory that
        // ReadPage asks for.
        if (!CheckSizes(page))
            return {};
        images.push_back(ReadPage(page));
        if (!images.back())
            return {};
    }
    // Only a file with a single directory gets here with true. One that had a preview or another
    // page would lose it when saved.
    mLosesNothing = mLosesNothing && mPages.front().IsWrittenAlike();
    if (images.size() == 1)
        return images.front();
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (const TRef<TImage> &image : images) {
        auto *const member = new TStackImage(*image, stack.Get());
        stack->AddImage(member);
        member->SetFileName(mFile.Path());
        member->origin.sourceFormat = kFromTIFF;
        member->modified = false;
    }
    stack->SetFileName(mFile.Path());
    if (mPages.front().angstromsToNext != 0) // else it is that of the pixels
        stack->zStep = StepBetweenImages(*images.front(), {0, mPages.front().angstromsToNext, kAngstrom, {}});
    return TRef<TImage>(stack->GetImage(0));
}

bool TTiffFile::ReadHeader()
{
    if (!mFile.IsOpen())
        return Fail(QString("Unable to open the file %1 !").arg(mFile.Path()));
    constexpr quint16 kBigEndian = 0x4d4d, kLittleEndian = 0x4949, kMagic = 42, kBigTiffMagic = 43;
    // Both marks consist of two equal bytes, so they read the same in either byte order. All
    // numbers after them need the order to be set first.
    const quint16 order = mFile.Value<quint16>();
    mFile.bigEndian = order == kBigEndian;
    const quint16 magic = mFile.Value<quint16>();
    mNext = mFile.Value<quint32>();
    if (magic == kBigTiffMagic)
        return Fail("BigTIFF files can not be read");
    // One look at Failed covers the three reads above, so a file that is too short ends here.
    const bool good = !mFile.Failed() && (order == kBigEndian || order == kLittleEndian) && magic == kMagic;
    return good || Fail("Error Reading Tiff Header");
}

// Pages keep the order of the chain. A chain that comes back to a known place keeps the pages so
// far, whereas a directory that can't be read fails the file.
bool TTiffFile::ReadDirectories()
{
    std::set<qint64> known; // a chain that returns to itself ends
    while (mNext != 0 && known.insert(mNext).second) {
        TPage page;
        if (!ReadDirectory(mNext, page))
            return false;
        mPages.push_back(std::move(page));
    }
    // Counted before previews go, since saving the image alone would lose them too.
    mLosesNothing = mPages.size() == 1;
    // Previews are often compressed, and of another size than the image.
    const auto isPreview = [](const TPage &page) { return page.isPreview; };
    // When every page calls itself a preview they all stay, so that the file still has something
    // to show.
    if (!std::all_of(mPages.begin(), mPages.end(), isPreview))
        std::erase_if(mPages, isPreview);
    return !mPages.empty() || Fail("Error Reading Tiff Directory");
}

bool TTiffFile::ReadDirectory(qint64 offset, TPage &page)
{
    constexpr int kEntryBytes = 12;
    if (!mFile.Holds(offset, 2))
        return Fail("Error reading number of entries");
    mFile.Seek(offset);
    const int count = mFile.Value<quint16>();
    // Two bytes of count, the entries, then four bytes with the place of the next directory. With
    // 10 entries at offset 8, the entries run from 10 to 130 and the next place stands at 130.
    const qint64 first = offset + 2, end = first + count * kEntryBytes;
    if (!mFile.Holds(first, count, kEntryBytes) || !Claim(end - first))
        return Fail("Error reading entries");
    for (qint64 entry = first; entry < end; entry += kEntryBytes) {
        // Sought anew for each entry, because reading a value may leave the file anywhere.
        mFile.Seek(entry);
        ReadEntry(page);
    }
    if (!mFile.Holds(end, 4))
        return Fail("Error reading next IFD");
    mFile.Seek(end);
    mNext = mFile.Value<quint32>();
    return true;
}

void TTiffFile::ReadEntry(TPage &page)
{
    // After tag, type and count the file stands at the value field, where Numbers, Rational and
    // ReadDescription expect it.
    const int tag = mFile.Value<quint16>(), type = mFile.Value<quint16>();
    const quint32 count = mFile.Value<quint32>();
    // The first number of the entry, or 0 when there is none. It moves the file, so each case
    // calls it just once.
    const auto number = [&] {
        const std::vector<quint32> numbers = Numbers(type, count);
        return numbers.empty() ? 0 : numbers.front();
    };
    page.hasOtherTags = page.hasOtherTags || !IsWrittenTiffTag(tag);
    constexpr int kFirstPrivate = 32768, kDescription = 270;
    constexpr int kOfPictureEditors[] = {33432, 34377, 34675}; // copyright, layers and the like, colour profile
    constexpr quint32 kLongestNote = 1000;
    const bool isOfMicroscope =
        tag >= kFirstPrivate && std::count(std::begin(kOfPictureEditors), std::end(kOfPictureEditors), tag) == 0;
    // Gathered over all directories, previews among them.
    mHoldsSettings = mHoldsSettings || isOfMicroscope || (tag == kDescription && count > kLongestNote);
    switch (tag) {
    case 254: page.isPreview = number() & 1; break;
    case 256: page.width = number(); break;
    case 257: page.height = number(); break;
    case 258:
        page.bits = int(number());
        // The depth has one number per sample, so 8, 8, 8 means three samples even without entry
        // 277. If that one follows, it decides. The depth of the first sample stands for all.
        page.samples = int(std::min(count, 0xffffu));
        break;
    case 259: page.compression = int(number()); break;
    case 262: page.photometric = int(number()); break;
    case 266: page.fillOrder = int(number()); break;
    case 270:
        ReadDescription(count, page);
        break;
    case 273: page.strips = Numbers(type, count); break;
    case 277: page.samples = int(number()); break;
    case 278: page.rowsPerStrip = number(); break;
    case 282: page.pixelsPerUnitX = Rational(); break;
    case 283: page.pixelsPerUnitY = Rational(); break;
    case 284: page.separatePlanes = number() == 2; break;
    case 296: page.unit = int(number()); break;
    case 320: page.colors = Numbers(type, count); break;
    case 322: page.hasTiles = true; break;
    case 339: page.format = int(number()); break;
    }
}

/// The whole numbers of the entry whose value comes next. Up to 4 bytes stand in the
/// entry itself. None when they don't lie in the file.
std::vector<quint32> TTiffFile::Numbers(int type, quint32 count)
{
    // Types other than these three, such as text or rationals, give an empty list.
    constexpr int kByte = 1, kShort = 3, kLong = 4;
    const int size = type == kByte ? 1 : type == kShort ? 2 : type == kLong ? 4 : 0;
    if (size == 0)
        return {};
    // Two shorts fill the 4 bytes of the entry and are read on the spot; three need 6, so the
    // field holds their place instead.
    if (qint64(count) * size > 4)
        mFile.Seek(mFile.Value<quint32>());
    // Both checks come before the vector is made, as the count is whatever the file says, up to 4
    // billion.
    if (!mFile.Holds(mFile.Position(), count, size) || !Claim(qint64(count) * size))
        return {};
    std::vector<quint32> numbers(count);
    for (quint32 &number : numbers) {
        number = size == 1   ? mFile.Value<quint8>()
                 : size == 2 ? mFile.Value<quint16>()
                             : mFile.Value<quint32>();
    }
    return numbers;
}

float TTiffFile::Rational()
{
    // A rational has 8 bytes and never fits into the entry, so the field is its place.
    mFile.Seek(mFile.Value<quint32>());
    // Read in a statement of its own, because C++ doesn't fix which operand of a division is
    // evaluated first.
    const float numerator = float(mFile.Value<quint32>());
    return numerator / float(mFile.Value<quint32>());
}

/// From one such as "ImageJ=1.53t\nslices=20\nunit=nm\nspacing=0.5\n"; others tell nothing.
void TTiffFile::ReadDescription(quint32 count, TPage &page)
{
    constexpr quint32 kEnough = 4096;
    // Up to 4 bytes would stand in the entry itself, and they are too few for the opening word
    // looked for below.
    if (count <= 4 || !mFile.Seek(mFile.Value<quint32>()))
        return;
    const QByteArray text = mFile.Bytes(std::min(count, kEnough));
    // The text ends at its first zero byte, or at the end of what was read when there is none.
    const QByteArrayList lines = text.left(int(qstrnlen(text, uint(text.size())))).split('\n');
    if (!lines.first().startsWith("ImageJ="))
        return;
    const auto valueOf = [&lines](const QByteArray &key) {
        const auto line =
            std::find_if(lines.begin(), lines.end(), [&key](const QByteArray &each) { return each.startsWith(key); });
        return line == lines.end() ? QByteArray() : line->mid(key.size());
    };
    const auto angstromsOf = [](const QByteArray &name) {
        const auto unit = std::find_if(std::begin(kUnitNames), std::end(kUnitNames),
                                       [&name](const TUnitName &each) { return name == each.name; });
        return unit == std::end(kUnitNames) ? 0 : unit->angstroms;
    };
    // With unit=nm and spacing=0.5 a unit is 10 Angstrom and the next section 0.5 * 10 = 5
    // Angstrom away. With zunit=um as well it would be 0.5 * 10000 = 5000.
    page.angstromsPerUnit = angstromsOf(valueOf("unit="));
    const QByteArray ownUnit = valueOf("zunit=");
    // The next image may also be one at another time, or of another colour.
    if (valueOf("frames=").toInt() > 1 || valueOf("channels=").toInt() > 1)
        page.angstromsToNext = 1;
    else
        page.angstromsToNext =
            valueOf("spacing=").toDouble() * (ownUnit.isEmpty() ? page.angstromsPerUnit : angstromsOf(ownUnit));
}

/// Beside an image there may be a preview in a format of its own. False when nothing is left.
bool TTiffFile::DropUnknownPages()
{
    const size_t all = mPages.size();
    QString reason;
    std::erase_if(mPages, [&](TPage &page) {
        const bool isKnown = KnowsFormat(page);
        // The first reason is kept apart, since each further refusal overwrites mError.
        if (!isKnown && reason.isEmpty())
            reason = mError;
        return !isKnown;
    });
    if (mPages.empty())
        return Fail(reason);
    if (mPages.size() < all)
        WriteToLog(QString("%1 of %2 images were left out of %3: %4\n")
                       .arg(QString::number(all - mPages.size()), QString::number(all), mFile.Path(), reason));
    return true;
}

/// Whether the pixels are of a type that can be read, and of which.
bool TTiffFile::KnowsFormat(TPage &page)
{
    for (const TRefused &refused : kRefused) {
        if (page.photometric == refused.photometric)
            return Fail(QString("Morvik does not support %1 Tiff Files").arg(refused.name));
    }
    // 1 means that the samples are stored as they are.
    if (page.compression != 1)
        return Fail("Morvik does not support compressed Tiff Files");
    if (page.hasTiles)
        return Fail("Tiff Files made of tiles can not be read");
    if (page.fillOrder == 2)
        return Fail("Tiff Files with the lowest bit first can not be read");
    if (page.format == 4) // of no known format
        page.format = 1;
    for (const TSampleType &sample : kSampleTypes) {
        if (sample.format == page.format && sample.bits == page.bits)
            page.typeCode = sample.typeCode;
    }
    // Complex types are accepted with one sample per pixel only, so that the mixing of samples
    // deals with one float for each of them.
    if (page.typeCode == 0 || (IsComplexType(page.typeCode) && page.samples > 1))
        return Fail(QString("Tiff Files with %1 Bits per Sample of the format %2 can not be read")
                        .arg(page.bits)
                        .arg(page.format));
    return true;
}

/// Whether the image can lie in the file, and how its rows are spread over the strips.
bool TTiffFile::CheckSizes(TPage &page)
{
    // Each side is checked before the product, which therefore fits into 64 bits. The limits also
    // make the conversions to int in ReadPage exact.
    const bool sized = page.width > 0 && page.height > 0 && page.samples > 0 && page.width <= INT_MAX
                       && page.height <= INT_MAX && page.width * page.height <= INT_MAX;
    if (!sized || page.strips.empty() || !Claim(page.RowBytes() * page.height * page.Planes()))
        return IsDamaged();
    // Without compression, the lengths of the strips follow from their rows.
    const qint64 stripsPerPlane = std::max<qint64>(qint64(page.strips.size()) / page.Planes(), 1);
    // Also for a number larger than the image, which some files use for a single strip. 100 rows
    // in 8 strips give (100 + 7) / 8 = 13 rows each, with 9 left for the last.
    if (page.rowsPerStrip <= 0 || page.rowsPerStrip > page.height)
        page.rowsPerStrip = (page.height + stripsPerPlane - 1) / stripsPerPlane;
    return true;
}

/// Neighbouring strips are read in one piece.
bool TTiffFile::FindRuns(const TPage &page, int plane, std::vector<TRun> &runs)
{
    // Counted from the rows, so that surplus strips in the list are ignored; a list that is too
    // short fails.
    const qint64 stripsPerPlane = (page.height + page.rowsPerStrip - 1) / page.rowsPerStrip;
    if (qint64(page.strips.size()) < stripsPerPlane * (plane + 1))
        return false;
    for (qint64 i = 0; i < stripsPerPlane; ++i) {
        const qint64 offset = page.strips[size_t(plane * stripsPerPlane + i)];
        // The last strip of a plane may have fewer rows than the others.
        const qint64 rows = std::min(page.rowsPerStrip, page.height - i * page.rowsPerStrip);
        if (!mFile.Holds(offset, rows, page.RowBytes()))
            return false;
        // With rows of 1000 bytes, a strip of 10 rows at 8 ends at 10008. One that starts there
        // lengthens the run; one at 10010 begins another.
        if (!runs.empty() && runs.back().offset + runs.back().rows * page.RowBytes() == offset)
            runs.back().rows += rows;
        else
            runs.push_back({offset, rows});
    }
    return true;
}

TRef<TImage> TTiffFile::ReadPage(const TPage &page)
{
    // For grey the first plane is enough. Of colours at most three are read, so that a fourth
    // plane, such as one for opacity, is passed over.
    const int planes = page.IsGrey() ? 1 : page.Planes();
    std::vector<std::vector<TRun>> runs(size_t(std::min(planes, 3)));
    for (size_t plane = 0; plane < runs.size(); ++plane) {
        if (!FindRuns(page, int(plane), runs[plane])) {
            IsDamaged();
            return {};
        }
    }

    // The array starts without values: ReadSamples writes each of them, and MixSamples sets them
    // to 0 before it adds.
    TArray pixels = TArray::Unfilled(int(page.width), int(page.height), page.ArrayKind());
    float *const target = pixels.Write();
    // Such samples go straight into the array, with no block between. This includes grey in
    // separate planes, where the first plane holds just the wanted sample.
    const bool asStored = page.IsGrey() && (page.SamplesPerPlane() == 1 || page.IsPairs());
    if (asStored ? !ReadSamples(page, runs[0], target) : !MixSamples(page, runs, target)) {
        IsDamaged();
        return {};
    }
    mHadColors = mHadColors || !page.IsGrey();
    // For 8 bits white is 255, so that a stored 0 becomes 255 and 255 becomes 0. Samples of more
    // than 16 bits, signed ones and floats keep their stored values.
    if (page.photometric == kWhiteIsZero && page.format == 1 && page.bits <= 16) {
        const float white = float((1 << page.bits) - 1);
        ForEachElement(pixels.count, [=](qint64 i) { target[i] = white - target[i]; });
    }
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    Describe(page, *image);
    return image;
}

/// Every sample becomes a float.
bool TTiffFile::ReadSamples(const TPage &page, const std::vector<TRun> &runs, float *target)
{
    const qint64 samplesPerRow = page.width * page.SamplesPerPlane();
    // 100 pixels stored as pairs of floats are 200 samples of one float each; 100 of a complex
    // type are 100 samples of two. Both fill 200 floats.
    const int floats = IsComplexType(page.typeCode) ? 2 : 1;
    return std::all_of(runs.begin(), runs.end(), [&](const TRun &run) {
        const qint64 count = run.rows * samplesPerRow;
        const bool read = ReadPixels(mFile, run.offset, count, page.typeCode, mFile.bigEndian, target);
        // The target moves on from run to run, so the runs have to come in the order of the rows.
        target += count * floats;
        return read;
    });
}

/// Colours become grey; of other pixels the first sample counts.
bool TTiffFile::MixSamples(const TPage &page, const std::vector<std::vector<TRun>> &planes, float *target)
{
    // AddSamples adds to what is there, which lets separate planes be summed one after the other.
    std::fill_n(target, page.width * page.height, 0.0f);
    constexpr double kFirstSample[] = {1};
    const double *weights = page.IsGrey() ? kFirstSample : kGreyWeights;
    // With separate planes each call adds one colour. Where the colours stand together, one call
    // adds all three.
    const int count = page.IsGrey() || page.separatePlanes ? 1 : int(std::size(kGreyWeights));
    return std::all_of(planes.begin(), planes.end(), [&](const std::vector<TRun> &runs) {
        // The weight moves on with the plane: 0.3 for the first, 0.59 for the second, 0.11 for the
        // third. Red 200, green 100 and blue 50 give 60 + 59 + 5.5 = 124.5. ReadPage passes no
        // more than three planes, as there are no more weights.
        return AddSamples(page, runs, weights++, count, target);
    });
}

/// Adds the first samples of each pixel by their weights.
bool TTiffFile::AddSamples(const TPage &page, const std::vector<TRun> &runs, const double *weights, int count,
                           float *target)
{
    constexpr qint64 kPieceBytes = 4 << 20;
    const int stride = page.SamplesPerPlane();
    // Pieces keep the block of floats small beside a large image. Rows of 3000 bytes give 1398
    // rows per piece; a row longer than a piece is still read whole.
    const qint64 rowsPerPiece = std::max<qint64>(kPieceBytes / page.RowBytes(), 1);
    TPixelBlock piece(std::min(rowsPerPiece, page.height) * page.width * stride);
    for (const TRun &run : runs) {
        for (qint64 row = 0; row < run.rows; row += rowsPerPiece) {
            const TRun part{run.offset + row * page.RowBytes(), std::min(rowsPerPiece, run.rows - row)};
            if (!ReadSamples(page, {part}, piece.Write()))
                return false;
            const float *const samples = piece.Read();
            const qint64 pixels = part.rows * page.width;
            ForEachElement(pixels, [=](qint64 i) {
                double sum = target[i];
                // Samples beyond the count are stepped over by the stride: with red, green, blue
                // and opacity together it is 4, and 3 are added.
                for (int s = 0; s < count; ++s)
                    sum += weights[s] * samples[i * stride + s];
                target[i] = float(sum);
            });
            target += pixels;
        }
    }
    return true;
}

/// Entry i of a colour map.
RGBColor16 ColorAt(const std::vector<quint32> &colors, size_t i)
{
    // In a map of 768 numbers the count is 256, and entry 5 is made of numbers 5, 261 and 517. The
    // index has to be below the count.
    const size_t count = colors.size() / 3;
    return {quint16(colors[i]), quint16(colors[count + i]), quint16(colors[2 * count + i])};
}

/// Many programs write plain grey images with a palette.
bool IsGreyRamp(const std::vector<RGBColor16> &palette)
{
    // Only the high byte has to equal the index, so entry 128 may be anything from 0x8000 to
    // 0x80ff if its three colours agree. An empty palette passes too, which leaves a page without
    // a colour map grey.
    for (size_t i = 0; i < palette.size(); ++i) {
        const RGBColor16 &color = palette[i];
        if (color.red != color.green || color.green != color.blue || size_t(color.red >> 8) != i)
            return false;
    }
    return true;
}

void TTiffFile::Describe(const TPage &page, TImage &image)
{
    // An inch is a print size that says nothing about the object.
    const double angstroms = page.unit == kTiffNoUnit       ? page.angstromsPerUnit
                             : page.unit == kTiffCentimetre ? 1e8
                             : page.unit == kTiffMicrometre ? 1e4
                                                            : 0;
    // Angstrom per unit by pixels per unit gives the size of a pixel: with a unit of nm from the
    // description and 2 pixels per unit it is 10 / 2 = 5 Angstrom.
    image.SetCalibration(angstroms / page.pixelsPerUnitX, angstroms / page.pixelsPerUnitY, kAngstrom);
    image.origin.sourceFormat = kFromTIFF;
    image.modified = false;

    // Palette pages of other depths keep their numbers as plain grey.
    if (page.photometric != kPalette || page.typeCode != kUInt8)
        return;
    std::vector<RGBColor16> palette;
    for (size_t i = 0; i < std::min<size_t>(page.colors.size() / 3, 256); ++i)
        palette.push_back(ColorAt(page.colors, i));
    if (IsGreyRamp(palette))
        return;
    image.ApplyColorTable(palette.data(), int(palette.size()));
    image.paletteKind = kIndexedPalette;
    image.SetLimits(0, 255); // each value has its colour
}

} // namespace

// No message comes from here: a file that can't be opened or isn't a TIFF gives 0.
int CountTiffPages(const QString &path)
{
    return TTiffFile(path).CountPages();
}

// Looks at the directories only, so the pixels may be of a format that can't be read.
bool HoldsTiffSettings(const QString &path)
{
    return TTiffFile(path).HoldsSettings();
}

TRef<TImage> OpenTiffImage(const QString &path)
try {
    TTiffFile file(path);
    TRef<TImage> image;
    {
        // The block ends the wait cursor before a message or notice appears.
        const TWaitCursor waiting;
        image = file.Read();
    }
    if (!image) {
        ShowMessage(file.Error());
        return nullptr;
    }
    if (file.HadColors())
        ShowNotice("RGB Tiff File will be converted to Grayscale");
    // The type for saving is passed on only when the file would keep all it holds. For a stack it
    // is 0, since LosesNothing needs a single page.
    image->SetFileName(path, file.LosesNothing() ? kSaveTIFFFloat : 0);
    return image;
} catch (const std::bad_alloc &) {
    // The reader is already destroyed here, so the name comes from the parameter.
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}
