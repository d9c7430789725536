/*
 * Saves images: finds the format that a name or a choice stands for, asks before something would
 * be lost, and hands the image to the writer. Save() goes on without the dialog when
 * SavesUnasked() allows it, and to SaveAs() otherwise. SaveAs() settles format, name and consent,
 * in that order, before ExportScaled() writes. ExportScaled() also ties the image to its new file,
 * but only after the writing has succeeded, whereas SaveAsType() and ExportRaw() are const and
 * write a file without tying the image to it.
 */
#include "fileformats/imagesave.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagewriter.h"
#include "fileformats/mrc.h"
#include "fileformats/tiff.h"

#include <QDir>

#include <algorithm>
#include <limits>
#include <vector>

namespace {

// The order of the rows matters twice: SaveAs() uses the index that its dialog returns, and
// FormatNamedBy() searches from the end, so that moving a row can change which TIFF format a name
// means.
struct TSaveFormat {
    int type;
    const char *name, *suffix;
    int sourceFormat; ///< that the image gets, or none
};

// In the order of the dialog.
constexpr TSaveFormat kFormats[] = {
    {kSaveTIFF16, "16 Bit GrayScale TIFF", "tif", kFromTIFF},
    {kSaveTIFF8, "8 Bit GrayScale TIFF", "tif", kFromTIFF},
    {kSaveTIFFFloat, "Floating Point TIFF", "tif", kFromTIFF},
    {kSaveMRC, "MRC File", "mrc", kFromMRC},
    {kSaveEBN, "EBN Binary File", "ebn", kFromEBN},
    {kSaveRawFloat, "Binary Floating Point", "raw", kFromNowhere},
    {kSaveMAL, "MAL Input File", "dat", kFromNowhere},
    {kSaveText, "ASCII", "txt", kFromNowhere},
};

/// None for an unknown type.
const TSaveFormat *FindFormat(int type)
{
    const auto *const end = std::end(kFormats);
    const auto *const found =
        std::find_if(kFormats, end, [type](const TSaveFormat &format) { return format.type == type; });
    return found == end ? nullptr : found;
}

/// Files are opened by their suffix, so that a name gets one; those of numbers without a header
/// may lack it.
QString WithUsualSuffix(const QString &path, int type)
{
    // An unknown type leaves the path as it is; Write() reports it later.
    const TSaveFormat *const format = FindFormat(type);
    return !format || type == kSaveRawFloat ? path : WithSuffix(path, format->suffix);
}

bool IsMember(const TImage &image)
{
    // Save() sends such images through ExportScaled(), and SaveAs() proposes MRC for them instead
    // of TIFF.
    return image.typeTag == Code("stkI") || image.typeTag == Code("sect");
}

/// Of a stack or volume, other formats than MRC hold the shown image alone.
void MentionOthers(const TImage &image, const QString &path)
{
    const TImage3D *const volume = VolumeOf(image);
    const TImageStack *const stack = StackOf(image);
    const QString text = "\"" + QFileInfo(path).fileName() + "\" holds only the image that is shown.\n";
    if (volume && volume->nz > 1)
        ShowNotice(text + "An \"MRC File\" keeps the whole volume.");
    if (stack && stack->Count() > 1)
        ShowNotice(text + "An \"MRC File\" keeps the whole stack, and so does \"Save As Tiff Sequential Images...\".");
}

bool IsFileOf(const TMRCContent &content, const QString &path)
{
    // Comparing QFileInfo objects rather than strings lets two spellings of one path match. An
    // image that came from no file has an empty path and matches nothing.
    return !content.origin.path.isEmpty() && QFileInfo(path) == QFileInfo(content.origin.path);
}

/// Whether a single image would take the place of several, its own ones or others.
bool ReplacesSeries(const QString &path, const TMRCContent &content, int type)
{
    // Saving 40 planes as MRC keeps them all, so that there is nothing to ask. Saving them as TIFF
    // over the file they came from counts as a loss, whatever HoldsSeries() says of that file. For
    // a single image, HoldsSeries() alone decides.
    if (type == kSaveMRC && content.nz > 1)
        return false;
    return HoldsSeries(path) || (content.nz > 1 && IsFileOf(content, path) && QFileInfo::exists(path));
}

bool MayReplaceSeries(const QString &path)
{
    return AskTwoButtonQuestion(path + "\nholds several images. Only the one that is shown would be left in it. Do you "
                                       "want to replace it all the same?",
                                "Replace", "Cancel", TDefaultButton::kSecond);
}

/// That the name of a file means; of the TIFF formats the last one, which keeps the values. None for others.
const TSaveFormat *FormatNamedBy(const QString &path)
{
    // Searching from the end, "tif" meets the floating point row before those of 8 and 16 bits.
    // "dat" finds the MAL row here; only names without a row, such as "bin", go on to the test for
    // raw numbers.
    const auto found = std::find_if(std::rbegin(kFormats), std::rend(kFormats),
                                    [kind = KindOf(path)](const TSaveFormat &format) { return format.suffix == kind; });
    if (found != std::rend(kFormats))
        return &*found;
    return HoldsRawNumbers(path) ? FindFormat(kSaveRawFloat) : nullptr;
}

/// A name for raw data counts more than the format that was chosen, and any that means a format more than
/// the one that was only proposed. Files called "dat" are opened as raw data.
const TSaveFormat &FormatFor(const QString &path, const TSaveFormat &chosen, bool isProposed)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    // This comes before FormatNamedBy(), which would take "dat" for MAL. With the proposed format,
    // "a.mrc" becomes MRC; with 8 bit TIFF chosen it stays TIFF, and only a suffix that contains
    // "raw" or "wav" overrides that.
    if (suffix.contains("raw") || suffix.contains("wav") || (isProposed && HoldsRawNumbers(path)))
        return *FindFormat(kSaveRawFloat);
    const TSaveFormat *const named = isProposed ? FormatNamedBy(path) : nullptr;
    return named ? *named : chosen;
}

/// Whether files of the format may be called so.
bool IsNameFor(const TSaveFormat &format, const QString &path)
{
    // `format` must be a row of kFormats and not a copy, because addresses are compared. The last
    // test is needed for "scan.dat" as raw numbers, for which FormatNamedBy() gives the MAL row.
    return WithSuffix(path, format.suffix) == path || FormatNamedBy(path) == &format
           || (format.type == kSaveRawFloat && HoldsRawNumbers(path));
}

/// The limits of a raw export: values that span more than `top` are scaled to it, those
/// that span less than `least` as well, because they would lose too much.
struct TNumberRange {
    int typeCode;
    double min, max, top, least;
};

template<typename T>
constexpr TNumberRange RangeOf(int typeCode, double top, double least)
{
    using TLimits = std::numeric_limits<T>;
    // Meant for integer types: for floating point ones, min() is the smallest positive normal
    // number and not the lowest.
    return {typeCode, double(TLimits::min()), double(TLimits::max()), top, least};
}

// For 8 and 16 bits, `least` is a quarter of `top`, as in 255 / 4 = 63.75. The 32 bit types are
// scaled to 65535 as well, far below their maximum, and only when the values span less than 10 or
// more than 65535, or pass the limits of the type.
constexpr TNumberRange kNumberRanges[] = {
    RangeOf<std::int8_t>(kInt8, 127, 31.75),       RangeOf<std::uint8_t>(kUInt8, 255, 63.75),
    RangeOf<std::int16_t>(kInt16, 32767, 8191.75), RangeOf<std::uint16_t>(kUInt16, 65535, 16383.75),
    RangeOf<std::int32_t>(kInt32, 65535, 10),      RangeOf<std::uint32_t>(kUInt32, 65535, 10),
};

TScale ScaleFor(const TArray &array, int typeCode)
{
    const TValueRange values = FiniteRange(array);
    const double range = double(values.max) - values.min;
    for (const TNumberRange &type : kNumberRanges) {
        // For kUInt8, values from 100 to 200 fit. Those from 0 to 1000 span more than 255 and give
        // {0, 1000, 255}. Those from -50 to 100 have a fitting span but start below 0, so that
        // they are scaled too. A range of 0 gets no scale, nor does a type that isn't in the
        // table.
        const bool fits = range <= type.top && range >= type.least && values.min >= type.min
                          && values.max <= type.max;
        if (type.typeCode == typeCode && !fits && range > 0)
            return {values.min, range, type.top};
    }
    return {};
}

bool CanWriteType(int typeCode)
{
    // Takes the codes from kInt8 to kComplex128 as one unbroken run, so that a new code between
    // them is accepted at once.
    if (typeCode >= kInt8 && typeCode <= kComplex128)
        return true;
    ShowMessage(QString("There is no data type %1 to write").arg(typeCode));
    return false;
}

TSaveResult Write(const TImage &image, const QString &path, int type, TWriteOptions options)
{
    if (FindFormat(type))
        return WriteImageFile(image, path, type, options);
    ShowMessage(QString("There is no save type %1").arg(type));
    return TSaveResult::kFailed;
}

} // namespace

void LogMissingScale(const TImage &image, const QString &path, int type)
{
    const bool isTIFF = type == kSaveTIFF8 || type == kSaveTIFF16 || type == kSaveTIFFFloat;
    const bool isForeign = IsForeignUnit(image.unitX);
    // For TIFF only a length has a place: a scale in nm passes, one in 1/nm is logged. For EBN any
    // scale is logged. Pixels are no scale that could be lost, while a foreign unit is one, but
    // doesn't count as a length.
    const bool hasScale = isForeign || (image.unitCode != kPixels && image.unitCode != kPerPixel);
    const bool hasLength = !isForeign && IsLength(image.unitCode);
    QStringList missing;
    if (hasScale && ((isTIFF && !hasLength) || type == kSaveEBN))
        missing << "the scale" + (image.unitX.isEmpty() ? QString() : " in " + image.unitX);
    if (image.axisAngle != 90 && (isTIFF || type == kSaveEBN))
        missing << QString("the angle of %1° between its axes").arg(double(image.axisAngle));
    if (!missing.isEmpty())
        WriteToLog(QString("%1 has no place for %2, which an MRC file keeps\n")
                       .arg(QFileInfo(path).fileName(), missing.join(" and ")));
}

std::optional<int> SaveTypeOf(const QString &path)
{
    // There are three results: a type, 0 for a name without a suffix, which leaves the choice to
    // the caller, and none, after a message, for a suffix such as "dm3" that can be read but not
    // written.
    if (const TSaveFormat *const format = FormatNamedBy(path))
        return format->type;
    if (KindOf(path).isEmpty())
        return 0;
    ShowMessage(QString("Images can't be saved in files of the kind \"%1\"").arg(QFileInfo(path).suffix()));
    return {};
}

bool MayReplaceTiffFiles(const QStringList &files)
{
    // The question names the first file with such settings, and its answer counts for the whole
    // list. An empty list passes.
    const auto holding = std::find_if(files.begin(), files.end(), HoldsTiffSettings);
    return holding == files.end()
           || AskTwoButtonQuestion(*holding
                                       + "\nholds settings of the microscope, which can't be written. Do you want to "
                                         "replace it all the same?",
                                   "Replace", "Cancel", TDefaultButton::kSecond);
}

QString FolderOf(const TImage &image)
{
    return StartFolder(MRCContentOf(image).origin.path);
}

QString ProposedFile(const TImage &image, const QString &title, const QString &suffix)
{
    const QString file = FolderOf(image) + '/' + FileNameFor(title, suffix);
    // Beside the IMG_9.TIF of a camera, IMG_9.tif would be a second file.
    const QString source = MRCContentOf(image).origin.path;
    return KindOf(source) == suffix && WithoutSuffix(source) == WithoutSuffix(file) ? source : file;
}

void BelongsToFile(TImage &image, const QString &path, int saveType)
{
    image.SetFileName(path, saveType);
    // Formats with kFromNowhere leave the former source format in place.
    if (const TSaveFormat *format = FindFormat(saveType); format && format->sourceFormat != kFromNowhere)
        image.origin.sourceFormat = format->sourceFormat;
    image.modified = false;
}

bool TImage::SavesUnasked() const
{
    // The dialog is needed if there is no path or type yet, if the folder is gone, if another
    // program has written the file, or if an MRC file would lose its extended header.
    const QString path = FilePath();
    return !path.isEmpty() && origin.saveType && QFileInfo(path).dir().exists() && !HasOtherFile()
           && !(origin.saveType == kSaveMRC && LosesExtendedMRCHeader(path, MRCContentOf(*this)));
}

TSaveResult TImage::Save()
{
    const QString path = FilePath();
    const int saveType = origin.saveType;
    // SavesUnasked() is false in this case too, so that the notice explains why the dialog opens
    // next.
    if (HasOtherFile())
        ShowNotice(path + "\nholds something else now: another program has written it since it was opened.");
    if (!SavesUnasked())
        return SaveAs();
    if (IsMember(*this))
        return ExportScaled(path, saveType);
    const TSaveResult result = Write(*this, path, saveType, {true, true});
    // After a failure the image stays modified and keeps its former file.
    if (result == TSaveResult::kWritten) {
        BelongTo(path, saveType); // it may have been another one, or none
        modified = false;
        LogMissingScale(*this, path, saveType);
    }
    return result;
}

TSaveResult TImage::SaveAs()
{
    std::vector<TFileFormat> formats;
    for (const TSaveFormat &format : kFormats)
        formats.push_back({format.name, format.suffix});
    const TSaveFormat *const usual = FindFormat(IsMember(*this) ? kSaveMRC : kSaveTIFFFloat);
    int chosen = int(usual - kFormats);
    QString file = ProposedFile(*this, name, usual->suffix);
    if (!GetSaveImageName("Save Image As", formats, file, chosen))
        return TSaveResult::kCancelled;

    // Leaving the proposed format and picking it look the same here; both let the name decide.
    const bool isProposed = &kFormats[chosen] == usual;
    const TSaveFormat &format = FormatFor(file, kFormats[chosen], isProposed);
    // Whoever has typed SCAN.MRC, or table.csv for a text, and agreed to replace that, means no other file.
    const bool isMeant = (isProposed || &format == &kFormats[chosen]) && IsNameFor(format, file);
    // Typing "scan" for a floating point TIFF gives "scan.tif". The user has not agreed to replace
    // a file of that name, so that a changed name needs a question of its own.
    const QString target = isMeant ? file : WithSuffix(file, format.suffix, Qt::CaseSensitive);
    if (target != file && !MayReplaceFiles({target}))
        return TSaveResult::kCancelled;
    // Taken before the export, because BelongsToFile() then gives the image another file name,
    // while the test at the end needs the file that the content came from.
    const TMRCContent content = MRCContentOf(*this);
    // Only one of these three checks is made, that for a series first.
    const bool isAgreed = ReplacesSeries(target, content, format.type) ? MayReplaceSeries(target)
                          : format.type == kSaveMRC                    ? MayReplaceMRCFile(target, content)
                                                                       : MayReplaceTiffFiles({target});
    if (!isAgreed)
        return TSaveResult::kCancelled;
    const TSaveResult result = ExportScaled(target, format.type);
    if (result != TSaveResult::kWritten || format.type == kSaveMRC)
        return result;
    // ExportScaled() has just marked the image as saved. If a TIFF took the place of the volume's
    // own file, 39 of 40 planes are no longer in it, so that the mark is taken back.
    if (content.nz > 1 && IsFileOf(content, target))
        SetModified(true); // the others are in no file any more
    else
        MentionOthers(*this, target);
    return result;
}

TSaveResult TImage::ExportScaled(const QString &target, int type, bool mayScale)
{
    const std::optional<int> named = type ? type : SaveTypeOf(target);
    if (!named)
        return TSaveResult::kFailed;
    // A type of 0 lets the name decide, then the type of the last save, then raw floating point.
    // "out" becomes "out.mrc" for an image last saved as MRC, and stays "out" as raw numbers.
    const int chosen = *named ? *named : origin.saveType ? origin.saveType : int(kSaveRawFloat);
    const bool isComplete = type ? HasChosenSuffix(target) : *named != 0;
    const QString file = isComplete ? target : WithUsualSuffix(target, chosen);
    // Has to be found out before Write() replaces the file; the log needs the answer afterwards.
    const bool replacesSeries = HoldsSeries(file);
    if (replacesSeries && !MeansSeries(target, file))
        return TSaveResult::kFailed;
    const TSaveResult result = Write(*this, file, chosen, {mayScale});
    if (result == TSaveResult::kWritten) {
        if (replacesSeries)
            LogReplacedSeries(file);
        BelongsToFile(*this, file, chosen);
        if (chosen == kSaveMRC)
            TakeMRCHeader(origin, file);
        LogMissingScale(*this, file, chosen);
    }
    return result;
}

TSaveResult TImage::SaveAsType(const QString &target, int typeCode, bool swap, int kind) const
{
    // `typeCode` and `swap` count for raw numbers only; other kinds ignore them.
    if (kind != kSaveRawFloat)
        return Write(*this, target, kind, {});
    TArray values = array;
    values.UnshiftQuadrants();
    // If the values are still in Fourier order after the quadrants were put back, this fails
    // without a message, as the type is then not tested.
    if (values.fourierOrder || !CanWriteType(typeCode))
        return TSaveResult::kFailed;
    TSafeWriter file(target);
    // Writes without a scale, unlike ExportRaw().
    WriteNumbers(file, values, typeCode, swap);
    return FinishFile(file);
}

bool TImage::ExportRaw(const QString &target, int typeCode, bool swap) const
{
    TArray values = array;
    values.UnshiftQuadrants();
    if (values.fourierOrder || !CanWriteType(typeCode))
        return false;
    // Asked before the new file takes the place of the old one.
    const bool replacesSeries = HoldsSeries(target);
    TSafeWriter file(target);
    // The scale comes from the same values that are written, and is logged even if the writing
    // fails afterwards.
    const TScale scale = ScaleFor(values, typeCode);
    LogScale(target, scale);
    WriteNumbers(file, values, typeCode, swap, scale);
    const bool isWritten = FinishFile(file) == TSaveResult::kWritten;
    if (isWritten && replacesSeries)
        LogReplacedSeries(target);
    return isWritten;
}
