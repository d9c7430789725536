/*
 * Writes one image as text, TIFF, MRC or plain numbers, and converts its values where the type has
 * fewer bits. WriteImageFile works on a copy: a Fit function prepares the values and, for 16 bits,
 * a TScale; then comes the header of the format, and WriteNumbers applies the scale while it
 * writes. The options are shared by all steps and outlast the call, so an agreement to scale, or a
 * scale already told, also counts for the next file written with them. FinishFile has to come
 * last, since it commits the file.
 */
#include "fileformats/imagewriter.h"

#include "core/byteorder.h"
#include "core/format.h"
#include "core/host.h"
#include "core/pixelloops.h"
#include "core/safewriter.h"
#include "core/tabletext.h"
#include "documents/imagefunctions.h"
#include "fileformats/imagefiles.h"
#include "fileformats/mrc.h"
#include "fileformats/tiff.h"

#include <QFileInfo>

#include <cmath>
#include <limits>
#include <utility>
#include <vector>

namespace {

// --- values that fit

struct TRangeScan {
    // The ends begin the wrong way round, so that the first value sets both. Where no value is
    // finite, min stays above max, and FiniteRange knows by this that it has found nothing.
    float min = std::numeric_limits<float>::max(), max = std::numeric_limits<float>::lowest();

    void operator+=(const TRangeScan &other)
    {
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
};

bool Agrees(const char *data, int top, TWriteOptions &options)
{
    const QString question =
        QString("The %1 will be scaled between 0 - %2. Do you want to Continue?").arg(data).arg(top);
    // An earlier agreement skips the question. The answer stays in the options, so files written
    // later with the same ones don't ask again.
    options.mayScale = options.mayScale || AskTwoButtonQuestion(question, "Scale", "Cancel", TDefaultButton::kSecond);
    return options.mayScale;
}

/// Of complex data the part that is shown.
void KeepShownPart(TImage &image)
{
    // A mode without a case of its own gives the modulus.
    switch (image.complexDisplayMode) {
    case kShowPhase: image.array.ToPhaseAngle(false); break;
    case kShowModulusSquared: image.array.ToIntensity(false); break;
    case kShowReal: image.array.ToRealPart(); break;
    case kShowImaginary: image.array.ToImaginary(false); break;
    default: image.array.ToModulus(false); break;
    }
    image.ValuesChanged();
}

/// What lies between the ends of a range becomes 0 … top; a single value stays as it is.
TScale ScaleOf(const TValueRange &range, int top)
{
    // A single value would give a range of 0, by which WriteNumbersAs divides. Otherwise, with
    // values from 100 to 300 and a top of 65535, 200 becomes 100 · 65535 / 200 = 32767.5 and is
    // stored as 32767. The difference is taken in double, where the ends of floats can't overflow
    // it.
    return range.max != range.min ? TScale{range.min, double(range.max) - range.min, double(top)} : TScale();
}

/// 8 bits hold the picture on the screen: one hot pixel or a zero frequency would leave all else black.
bool FitIntoPicture(TImage &image, TWriteOptions &options)
{
    constexpr int kTop = 255;
    if (!Agrees("Display data", kTop, options))
        return false;
    image.RefreshDisplayBuffer();
    // Both levels are read before the shown values replace the array and are set again after that,
    // so that the new values are scaled between the same black and white. This changes the array
    // itself: the TScale of WriteImageFile keeps its defaults, and the log gets no line.
    const float black = image.displayMin, white = image.displayMax;
    image.array = TArray(image.ShownValues());
    image.ValuesChanged();
    image.SetLevels(black, white);
    image.ScaleToDisplayLevels(kTop);
    return true;
}

/// On the scale that the values have. Images of a series have that of its lowest value in common.
TValueRange TakeLogarithm(TArray &values, bool ofTransform, const TWriteOptions &options)
{
    // A single image has its own lowest value as the reference, and the range is that of its
    // logarithms.
    if (!options.ofSeries) {
        TakeLogarithm(values, ofTransform);
        return FiniteRange(values);
    }
    const float lowest = options.ofSeries->min;
    // The ends of the series go through the logarithm as a tiny image of two pixels. The range
    // returned is therefore the same for each file of the series, whatever this image contains.
    TArray ends(2, 1, TArray::kReal);
    ends.Write()[0] = lowest;
    ends.Write()[1] = options.ofSeries->max;
    TakeLogarithm(ends, false);
    TakeLogarithm(values, false, lowest);
    return FiniteRange(ends);
}

/// 16 bits hold most counts as they are, and all values on the scale that they have, unless the user
/// wishes the logarithm. What the rounding of floats leaves of a count is one: a normalized image may
/// end at 254.99998.
bool FitIntoCounts(TImage &image, TScale &scale, TWriteOptions &options)
{
    constexpr int kLeast = 255, kTop = 65535;
    constexpr float kRounding = 3e-7f;
    // These have to be read before the next assignment: NumbersOf turns complex data into the part
    // that is shown and reorders transforms, after which the image can't tell any more what it
    // was.
    const bool isLogarithmic = image.logScale && image.IsLogarithmic(), wasComplex = image.isComplex,
               wasTransform = !image.InRealSpace();
    image.array = NumbersOf(image, kSaveTIFF16);
    image.ValuesChanged();
    TValueRange range = options.ofSeries.value_or(FiniteRange(image.array));
    // With a maximum of 254.99998 the tolerance is about 0.00008, which is enough to reach 255. An
    // image from 0 to 1 doesn't fit, though no value is too large: cut to whole numbers, nearly
    // all its values would become 0.
    const float rounding = kRounding * range.max;
    const bool fits = range.min >= -rounding && range.max + rounding >= kLeast && range.max - rounding <= kTop;
    if (!wasComplex && !isLogarithmic && fits) {
        // Without this 254.99998 would be cut to 254. The factor lifts it just above 255, while
        // 65535 becomes about 65535.02 and is still cut to 65535.
        image.array *= 1 + kRounding; // before the decimals are cut
        return true;
    }
    if (!Agrees("Display data", kTop, options))
        return false;

    if (isLogarithmic)
        range = TakeLogarithm(image.array, wasTransform, options);
    // Limits of a script count, levels on the screen don't.
    image.logScale = isLogarithmic;
    // The levels go before the display range is chosen, so that what is read from displayMin and
    // displayMax below comes from the limits. A series passes over these too, as its files share
    // one scale.
    image.kept.levels.reset();
    image.ComputeModulusStatistics();
    image.ChooseDisplayRange();
    if (image.kept.limits && !options.ofSeries)
        range = {image.displayMin, image.displayMax};
    // The array keeps its values here; the scale is applied only when WriteNumbers stores them.
    scale = ScaleOf(range, kTop);
    scale.isLogarithmic = isLogarithmic;
    return true;
}

/// The highest value becomes 16000; negative ones move the lowest to 0.
bool FitIntoShorts(TImage &image, int type, TScale &scale, TWriteOptions &options)
{
    constexpr int kTop = 16000;
    // Asked of the image before its array is replaced. Taking the real part loses the rest, so the
    // user is asked in this case even if no value is negative.
    const bool takesRealPart = type == kSaveMAL && image.isComplex;
    image.array = NumbersOf(image, type);
    image.ValuesChanged();
    const TValueRange range = options.ofSeries.value_or(FiniteRange(image.array));
    // Values from −500 to 1500 give from = −500 and range = 2000, so 0 is stored as 500 · 16000 /
    // 2000 = 4000. For values that aren't negative from stays 0, and 0 remains 0.
    scale.from = std::min(range.min, 0.0f);
    // An image of zeros, or of one negative value, has no extent; the 1 avoids a division by 0,
    // and all its numbers become 0.
    scale.range = range.max > scale.from ? range.max - scale.from : 1;
    scale.top = kTop;
    // Values that aren't negative are scaled without a question; the user learns of it from the
    // log.
    return (!takesRealPart && range.min >= 0) || Agrees("data", kTop, options);
}

// --- numbers

template<typename T>
T StoredAs(double value)
{
    if constexpr (std::is_integral_v<T>) {
        // Converting NaN or a number outside the type's limits to an integer is undefined in C++,
        // hence the test and the clamp before the cast. For 16 bits without sign 70000 becomes
        // 65535, −3 becomes 0, and 7.9 is cut to 7.
        constexpr double least = std::numeric_limits<T>::min(), most = std::numeric_limits<T>::max();
        return std::isnan(value) ? T(0) : T(std::clamp(value, least, most));
    } else {
        return T(value);
    }
}

template<typename T>
void WriteNumbersAs(TSafeWriter &file, const TArray &array, int typeCode, bool swap, const TScale &scale)
{
    // Counted in numbers, not bytes: the buffer takes at most 8 MB, with doubles, however large
    // the image is.
    constexpr qint64 kPiece = qint64(1) << 20;
    const qint64 count = array.FloatCount();
    std::vector<T> numbers(size_t(std::min(count, kPiece)));
    for (qint64 first = 0; first < count; first += kPiece) {
        const qint64 part = std::min(kPiece, count - first);
        ForEachElement(part, [values = array.Read() + first, target = numbers.data(), scale](qint64 i) {
            target[i] = StoredAs<T>((values[i] - scale.from) * scale.top / scale.range);
        });
        // The buffer holds converted copies and is filled anew for each piece, so swapping in
        // place doesn't touch the image.
        if (swap)
            SwapBufferBytes(numbers.data(), part, typeCode);
        file.Write(numbers.data(), part * qint64(sizeof(T)));
    }
}

// --- texts

void WriteText(TSafeWriter &file, const TArray &array, bool again)
{
    constexpr int kPieceBytes = 1 << 20;
    const float *value = array.Read();
    QByteArray text;
    for (int y = 0; y < array.height; ++y) {
        for (int x = 0; x < array.width; ++x) {
            // Each real value has a tab before it, so a row begins with one. A complex element is
            // written as an opening bracket, tab, real part, tab, imaginary part and closing
            // bracket, or, with again, as two plain columns that each end with a tab.
            if (!array.isComplex) {
                text += '\t' + DecimalText(*value++);
                continue;
            }
            text += (again ? "" : "(\t") + DecimalText(*value++);
            text += '\t' + DecimalText(*value++) + (again ? '\t' : ')');
        }
        text.append('\n');
        // Looked at only after whole rows, so a piece never ends within one; the last row writes
        // what is left.
        if (text.size() >= kPieceBytes || y == array.height - 1) {
            file.Write(TableText(file.Path(), text));
            text.clear();
        }
    }
}

// --- formats with a header

/// A whole number where that is exact enough.
TTiffRational Fraction(double value)
{
    constexpr double kTolerable = 1e-7;
    constexpr std::uint32_t kLargest = 100'000'000;
    std::uint32_t denominator = 1;
    // 0.25 ends as 25/100, as 0/1 and 3/10 are too far off. The loop goes on only while the
    // numerator is below 10^8, so one more factor of 10 keeps it below 10^9 and within 32 bits. A
    // larger value keeps the denominator 1 and has to fit by itself, which Resolution sees to.
    while (denominator < kLargest && value * denominator < kLargest
           && std::abs(std::round(value * denominator) / denominator - value) > kTolerable * value)
        denominator *= 10;
    return {std::uint32_t(std::llround(value * denominator)), denominator};
}

/// In centimetres, which every program knows, as long as the number fits.
TTiffResolution Resolution(const TImage &image)
{
    // Other units give 0, which the test of the least value below turns into no resolution at all.
    const double angstroms = IsForeignUnit(image.unitX)      ? 0
                             : image.unitCode == kAngstrom   ? 1
                             : image.unitCode == kNanometre  ? 10
                                                             : 0;
    const double x = angstroms * image.samplingX, y = angstroms * image.samplingY;
    const double least = std::min(x, y), most = std::max(x, y);
    if (!(least > 1e-5 && most < 1e12))
        return {};
    // A centimetre has 10^8 Å, so 2 Å per pixel make 5 · 10^7 pixels. Below about 0.023 Å the
    // number exceeds 32 bits, and micrometres take over; there the lower limit of 10^-5 Å still
    // gives only 10^9.
    if (1e8 / least > std::numeric_limits<std::uint32_t>::max())
        return {Fraction(1e4 / x), Fraction(1e4 / y), kTiffMicrometre};
    return {Fraction(1e8 / x), Fraction(1e8 / y), kTiffCentimetre};
}

bool WriteTiff(TSafeWriter &file, const TImage &image, int type)
{
    // Every image has a palette; only one of other colours than grey is worth a colour map.
    const bool hasColors = type == kSaveTIFF8 && image.palette
                           && image.palette->colours != BuiltInPalette(kGreyPalette).colours;
    const int layout = hasColors ? kTiffPalette
                       : type == kSaveTIFF8  ? kTiffGrey8
                       : type == kSaveTIFF16 ? kTiffGrey16
                       : image.isComplex     ? kTiffComplex
                                             : kTiffFloat;
    if (!WriteTiffImage(file, layout, image.array.width, image.array.height, Resolution(image))) {
        ShowMessage("The image is too large for a TIFF file");
        return false;
    }
    // The colour map goes between the header and the numbers, which WriteImageFile adds
    // afterwards.
    if (hasColors)
        WriteTiffColorMap(file, image.palette->entries.data(), image.palette->count);
    return true;
}

/// Of an image that is a copy of the source, but in the order of pictures.
void WriteMRCHeader(TSafeWriter &file, TImage &image, const TImage &source)
{
    // The header describes the copy, but whether this is a transform, and what the content counts
    // as, is asked of the source.
    MRCHeader header;
    MakeMRCHeaderForImage(header, image);
    if (!source.InRealSpace())
        FillMRCSpace(header, image, TMRCSpace::kFromMiddle);
    WriteMRCHeader(file, header, MRCContentOfOne(source));
}

void WriteEBNHeader(TSafeWriter &file, const TArray &array)
{
    constexpr int kRealData = 5, kHeaderSize = 14;
    // The fields take 2 + 4 + 4 + 4 = 14 bytes, which is the size that the last one states, so the
    // numbers have to follow at once.
    file.WriteValue(std::int16_t(kRealData));
    file.WriteValue(std::int32_t(array.width));
    file.WriteValue(std::int32_t(array.height));
    file.WriteValue(std::int32_t(kHeaderSize));
}

int NumberType(int saveType)
{
    // Has to agree with the ranges that the Fit functions prepare. Types without a case keep
    // floats, and complex elements go out as pairs of them.
    switch (saveType) {
    case kSaveTIFF8: return kUInt8;
    case kSaveTIFF16: return kUInt16;
    case kSaveMAL:
    case kSaveEBN: return kInt16;
    default: return kFloat32;
    }
}

} // namespace

TValueRange FiniteRange(const TArray &array)
{
    // The pieces are searched separately, each into a scan of its own, and then merged. NaN and
    // infinities are left out, as a single one would spoil the scale of all other values.
    const TRangeScan found = GatherParts<TRangeScan>(
        array.FloatCount(), kElementsPerPiece, [values = array.Read()](qint64 begin, qint64 end) {
            TRangeScan part;
            for (qint64 i = begin; i < end; ++i) {
                if (std::isfinite(values[i]))
                    part += {values[i], values[i]};
            }
            return part;
        });
    return found.min <= found.max ? TValueRange{found.min, found.max} : TValueRange();
}

bool HasScaledNumbers(int type)
{
    // The 8-bit TIFF isn't among them, because its values are scaled in the array before they are
    // written.
    return type == kSaveTIFF16 || type == kSaveMAL || type == kSaveEBN;
}

TArray NumbersOf(const TImage &image, int type)
{
    // Works on a copy, so the conversions don't reach the given image. The Fit functions for 16
    // bits take their numbers from here too, so a range gathered from these results suits them as
    // ofSeries.
    TImage numbers(image);
    if (type == kSaveMAL && image.isComplex)
        numbers.array.ToRealPart();
    else if (image.isComplex)
        KeepShownPart(numbers);
    numbers.array.UnshiftQuadrants();
    return numbers.array;
}

void LogScale(const QString &path, const TScale &scale, bool ofSeries)
{
    if (!scale.ChangesValues())
        return;
    // With from = −500, range = 2000 and top = 16000 it tells that 0 to 16000 stands for −500 to
    // 1500.
    WriteToLog(QString("%1%2 scaled values: 0 to %3 stands for %4 to %5%6\n")
                   .arg(QFileInfo(path).fileName(), ofSeries ? " and the files after it hold" : " holds",
                        QString::number(scale.top), QString::number(scale.from),
                        QString::number(scale.from + scale.range), scale.isLogarithmic ? " of their logarithm" : ""));
}

void WriteNumbers(TSafeWriter &file, const TArray &array, int typeCode, bool swap, const TScale &scale)
{
    // Complex codes are passed on as the code of their parts, so that bytes are swapped within
    // each float or double and not across the pair.
    switch (typeCode) {
    case kInt8: return WriteNumbersAs<std::int8_t>(file, array, typeCode, swap, scale);
    case kUInt8: return WriteNumbersAs<std::uint8_t>(file, array, typeCode, swap, scale);
    case kInt16: return WriteNumbersAs<std::int16_t>(file, array, typeCode, swap, scale);
    case kUInt16: return WriteNumbersAs<std::uint16_t>(file, array, typeCode, swap, scale);
    case kInt32: return WriteNumbersAs<std::int32_t>(file, array, typeCode, swap, scale);
    case kUInt32: return WriteNumbersAs<std::uint32_t>(file, array, typeCode, swap, scale);
    case kFloat32:
    case kComplex64: return WriteNumbersAs<float>(file, array, kFloat32, swap, scale);
    case kFloat64:
    case kComplex128: return WriteNumbersAs<double>(file, array, kFloat64, swap, scale);
    }
}

bool HoldsSeries(const QString &path)
{
    // A name that doesn't exist yet is no series, and nothing is read for it. What isn't an MRC
    // file is counted as TIFF pages.
    return QFileInfo::exists(path) && (IsMRCFile(path) ? ReadMRCSectionCount(path) : CountTiffPages(path)) > 1;
}

bool MeansSeries(const QString &named, const QString &series)
{
    // Compares the text alone: another spelling of the same path counts as a different name.
    if (named != series)
        ShowMessage(QString("%1 holds several images. To replace them by one, give its whole name")
                        .arg(QFileInfo(series).fileName()));
    return named == series;
}

void LogReplacedSeries(const QString &path)
{
    WriteToLog(QFileInfo(path).fileName() + " had several images, and has one now\n");
}

TSaveResult FinishFile(TSafeWriter &file)
{
    // The steps before this don't look at errors of writing, so here is where a full disk, for
    // example, comes to light.
    if (file.Commit())
        return TSaveResult::kWritten;
    ShowMessage("The file could not be written:\n" + file.Path() + '\n' + file.ErrorText());
    return TSaveResult::kFailed;
}

TSaveResult WriteImageFile(const TImage &source, const QString &path, int type, TWriteOptions &options)
{
    TImage image(source); // shares the pixels until they are converted
    TScale scale;
    // Comes before the writer is made, so a user who cancels leaves an existing file as it was.
    const bool fits = type == kSaveTIFF8    ? FitIntoPicture(image, options)
                      : type == kSaveTIFF16 ? FitIntoCounts(image, scale, options)
                      : type == kSaveMAL || type == kSaveEBN ? FitIntoShorts(image, type, scale, options)
                                                             : true;
    if (!fits)
        return TSaveResult::kCancelled;
    // The 16-bit types have this behind them from NumbersOf; the others may still be in the order
    // of a transform. What can't be brought into the order of pictures is refused before the file
    // is begun.
    image.array.UnshiftQuadrants();
    if (image.array.fourierOrder)
        return TSaveResult::kFailed;

    // Has to look at the path while the old file is still there.
    if (HoldsTiffSettings(path)) // scripts aren't asked
        WriteToLog(QFileInfo(path).fileName() + " is replaced without the settings of its microscope\n");
    TSafeWriter file(path);
    // Only what stands before the numbers is written here. Text has no such numbers and finishes
    // at once, without a scale; a type without a case gets its numbers with no header.
    switch (type) {
    case kSaveText:
        WriteText(file, image.array, options.again || IsTableFile(path));
        return FinishFile(file);
    case kSaveTIFF8:
    case kSaveTIFF16:
    case kSaveTIFFFloat:
        if (!WriteTiff(file, image, type))
            return TSaveResult::kFailed;
        break;
    case kSaveMRC: WriteMRCHeader(file, image, source); break;
    case kSaveEBN: WriteEBNHeader(file, image.array); break;
    }
    // Reads the flag and sets it in one step. The first file of a series finds it false, tells the
    // scale and leaves it true, which silences the files after it; without a series it is left
    // false, so that the next file tells its own.
    if (!std::exchange(options.isScaleTold, options.ofSeries.has_value()))
        LogScale(path, scale, options.ofSeries.has_value());
    // The numbers are written in the byte order of the machine, as swap is false.
    WriteNumbers(file, image.array, NumberType(type), false, scale);
    return FinishFile(file);
}
