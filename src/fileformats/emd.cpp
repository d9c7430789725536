/*
 * Reads a plane or a volume out of a dataset with any number of dimensions. OpenEMDData settles
 * which dimensions are x and y, and ReadEMDAxes gives one axis for each dimension; the two readers
 * need both, together with a selection. They share FindPart, which turns the selection into a
 * range per dimension and checks its size, and ReadPart, which fills the floats. The scales follow
 * once the values are there, except that a spectrum over an uneven axis becomes a list of points.
 * Either reader returns null, without a message, when the range or the reading fails.
 */
#include "fileformats/emd.h"

#include "core/programstate.h"
#include "documents/image3d.h"
#include "fileformats/hdffile.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <climits>
#include <cmath>

namespace {

/// Where the values of a selection lie in the file, and what they become.
struct TPart {
    // Both have one entry per dimension, in the order of the dataset.
    THDFSizes start, count;
    int width = 1, height = 1, depth = 1;
};

/// False when it is too large for the memory.
bool FindPart(const HDFDataset &data, const TEMDSelection &selection, bool isVolume, TPart &part)
{
    // Floating point keeps the products from wrapping round before they are checked: 100000 ×
    // 100000 becomes 1e10 and is refused as larger than INT_MAX.
    double width = 1, height = 1, depth = 1;
    for (size_t i = 0; i < data.dimensions.size(); ++i) {
        // For a plane, dimensions outside it are held at their position even if the selection
        // marks them as whole.
        const bool isWhole = data.IsOfPlane(i) || (isVolume && selection.whole[i]);
        const hsize_t all = data.dimensions[i], position = hsize_t(std::max(selection.positions[i], 0));
        if (!isWhole && position >= all)
            return false;
        // The complex axis starts at 0 for the real parts; ReadPart moves it to 1 for the
        // imaginary ones.
        part.start.push_back(isWhole || int(i) == selection.complexAxis ? 0 : position);
        part.count.push_back(isWhole ? all : 1);
        (i == data.x ? width : i == data.y ? height : depth) *= double(part.count.back());
    }
    // Complex values take two floats each, so 1024 × 1024 of them need 2097152 floats or 8 MiB. A
    // dimension of length 0 makes the product 0 and is refused below.
    const double floats = width * height * depth * (selection.complexAxis >= 0 ? 2 : 1);
    if (floats < 1 || width * height > INT_MAX || depth > INT_MAX
        || floats * sizeof(float) > double(PhysicalMemorySize) / 2 || !data.Holds(qint64(floats)))
        return false;
    part.width = int(width);
    part.height = int(height);
    part.depth = int(depth);
    return true;
}

bool ReadPart(const HDFDataset &data, const TEMDSelection &selection, TPart part, float *target)
{
    if (selection.complexAxis < 0)
        return data.Read(part.start, part.count, target);
    // Real parts go to target[0], target[2] and so on, imaginary parts to the gaps between. Both
    // passes must succeed, or half of the floats stay unset.
    if (!data.Read(part.start, part.count, target, 2))
        return false;
    part.start[size_t(selection.complexAxis)] = 1;
    return data.Read(part.start, part.count, target + 1, 2);
}

/// Microscopes of one maker describe each picture in a text beside it.
bool ReadPixelSize(const HDFFileContents &contents, const QByteArray &group, std::vector<TEMDAxis> &axes)
{
    const HDFDataset text(contents.file, group + "/Metadata");
    if (axes.size() < 2 || !text.IsOpen() || text.dimensions.size() != 2 || text.dimensions[1] == 0)
        return false;
    QByteArray bytes;
    // Only the first column is read, one number per letter; the text then ends at its first zero
    // byte.
    for (const double letter : text.ReadNumbers({0, 0}, {text.dimensions[0], 1}))
        bytes += char(letter);
    // Missing keys and broken JSON give empty objects here, so they end at the empty unit below
    // and the caller goes on to look for other axes.
    const QJsonObject result =
        QJsonDocument::fromJson(bytes.left(qstrlen(bytes))).object()["BinaryResult"].toObject();
    const QJsonObject size = result["PixelSize"].toObject();
    const QString unit = result["PixelUnitX"].toString(); // of diffraction patterns "1/m"
    if (unit.isEmpty())
        return false;
    // Dimension 0 counts the rows and so takes the height. The cast replaces the scale alone and
    // keeps the name and values of the axis. Sizes are expected as JSON strings; a bare number
    // would read as 0.
    static_cast<TFileAxis &>(axes[0]) = AxisInUnit(0, size["height"].toString().toDouble(), unit);
    static_cast<TFileAxis &>(axes[1]) = AxisInUnit(0, size["width"].toString().toDouble(), unit);
    return true;
}

TEMDAxis ReadAxis(const HDFFileContents &contents, const HDFFileObject &object)
{
    QString name, unit;
    for (const HDFAttribute &attribute : contents.Attributes(object)) {
        if (attribute.name.contains("name"))
            name = attribute.Text();
        else if (attribute.name.contains("units"))
            unit = attribute.Text();
    }
    std::vector<double> values;
    const HDFDataset data(contents.file, object.path);
    if (data.dimensions.size() == 1 && data.dimensions[0] > 1)
        values = data.ReadNumbers({0}, data.dimensions);
    const bool isKnown = values.size() > 1;
    // Values 100, 102, 104 give an origin of 100 and a step of 2. Without at least two values the
    // axis counts pixels from 0.
    const TFileAxis axis = AxisInUnit(isKnown ? values[0] : 0, isKnown ? values[1] - values[0] : 1, unit);
    // The axis may have been converted to another unit, so the values need the same factor to
    // agree with it.
    const double factor = AxisInUnit(0, 1, unit).step;
    for (double &value : values)
        value *= factor;
    return {axis, name, std::move(values)};
}

/// From the first to the last value: of single precision, two neighbours tell it badly.
double MeanStep(const std::vector<double> &values)
{
    // Needs at least two values, or the divisor is 0.
    return (values.back() - values.front()) / double(values.size() - 1);
}

/// Whether a value lies half a step beside its place on an even axis.
bool HasUnevenSteps(const std::vector<double> &values)
{
    // Values 0, 1, 2, 6 have a mean step of 2; the third lies 2 below its even place at 4, more
    // than half a step, so they are uneven.
    const double step = MeanStep(values);
    for (size_t i = 0; i < values.size(); ++i) {
        if (std::abs(values[i] - values.front() - double(i) * step) > std::abs(step) / 2)
            return true;
    }
    return false;
}

/// The values of a row over those of its axis, upwards.
TRef<TImage> PointsOf(const TArray &row, const TEMDAxis &axis)
{
    // The axis must have as many values as the row has pixels, which ReadEMDPlane checks.
    const int last = row.width - 1;
    const bool falls = axis.values.front() > axis.values.back();
    // Each point is a complex pixel: the place on the axis is its real part, the value its
    // imaginary part.
    TArray points(row.width, 1, TArray::kComplex);
    float *target = points.Write();
    for (int i = 0; i <= last; ++i) {
        // An axis 5, 3, 0 is read from its end, so that the points run 0, 3, 5 and each value
        // stays with its place.
        const int source = falls ? last - i : i;
        *target++ = float(axis.values[size_t(source)]);
        *target++ = row.Read()[source];
    }
    auto image = TRef<TImage>::Adopt(new TImage(std::move(points), 90));
    image->displayType = kLines;
    image->complexDisplayMode = kShowImaginary; // the values, where it is a picture
    const double step = std::abs(MeanStep(axis.values));
    image->SetCalibration(step, step, axis.unit);
    TakeForeignUnit(*image, axis.foreignUnit);
    if (image->unitY == image->unitX)
        image->unitY = "Pixels"; // the values have none
    return image;
}

/// What stands before x or y in the name of an axis, as in "R_x" and "kx", and which it is.
struct TAxisName {
    QString space;
    QChar letter; ///< none of another name
};

TAxisName ParseAxisName(const QString &name)
{
    // "R_x" gives space "r" and letter x, "kx" gives "k" and x, a plain "y" has an empty space.
    // "index" doesn't match, since more than one letter before the x needs a separator.
    static const QRegularExpression form("^(?:(.*)[_ ]|([a-z]))?([xy])$");
    const QString lower = name.trimmed().toLower();
    if (lower == "width" || lower == "height")
        return {{}, lower == "width" ? 'x' : 'y'};
    const QRegularExpressionMatch match = form.match(lower);
    return match.hasMatch() ? TAxisName{match.captured(1) + match.captured(2), match.captured(3)[0]} : TAxisName();
}

/// Where the names tell both x and y of a space, they span the plane. Of scans with a diffraction
/// pattern for each place, the space that comes first.
void ChoosePlane(const std::vector<TEMDAxis> &axes, HDFDataset &data)
{
    // R_x, R_y, Q_x, Q_y choose dimensions 0 and 1. The order within a pair is free: y before x
    // makes x dimension 1. Without a pair, data keeps the plane it came with.
    for (size_t i = 0; i < axes.size(); ++i) {
        const TAxisName first = ParseAxisName(axes[i].name);
        for (size_t j = i + 1; j < axes.size() && !first.letter.isNull(); ++j) {
            const TAxisName second = ParseAxisName(axes[j].name);
            if (second.letter.isNull() || second.letter == first.letter || second.space != first.space)
                continue;
            data.x = first.letter == 'x' ? i : j;
            data.y = first.letter == 'x' ? j : i;
            return;
        }
    }
}

/// Of microscopes of one maker.
bool IsUnmarkedPicture(const HDFFileObject &object)
{
    static const QRegularExpression place("^Data/Image/[^/]+/Data$");
    return object.Name().contains(place);
}

} // namespace

HDFDataset OpenEMDData(const HDFFileContents &contents, const HDFFileObject &object)
{
    HDFDataset data(contents.file, object.path);
    // These pictures have a fixed layout, so names of axes are consulted just for the others.
    if (IsUnmarkedPicture(object) && data.dimensions.size() > 1)
        std::swap(data.x, data.y);
    else if (data.type.IsNumber())
        ChoosePlane(ReadEMDAxes(contents, object, int(data.dimensions.size())), data);
    return data;
}

bool IsEMDData(const HDFFileContents &contents, const HDFFileObject &object)
{
    // "dim0" and "group/Dim12" hold the values of axes and are no data of their own.
    static const QRegularExpression axis("(^|/)dim\\d+$", QRegularExpression::CaseInsensitiveOption);
    if (object.kind != HDFFileObject::kDataset || object.Name().contains(axis))
        return false;
    const HDFFileObject *const group = contents.Find(object.GroupPath());
    return IsUnmarkedPicture(object)
           || (group && !group->attributes.filter("emd_group_type", Qt::CaseInsensitive).isEmpty());
}

std::vector<TEMDAxis> ReadEMDAxes(const HDFFileContents &contents, const HDFFileObject &object, int rank)
{
    std::vector<TEMDAxis> axes;
    // Each dimension gets an entry even if nothing is known about it, so callers can index the
    // axes by dimension.
    axes.resize(size_t(rank));
    const QByteArray group = object.GroupPath();
    if (ReadPixelSize(contents, group, axes) || !IsEMDData(contents, object))
        return axes;
    // Files count from dim0 or from dim1; in the second case dim1 belongs to dimension 0.
    const int first = contents.Find(group + "/dim0") ? 0 : 1;
    for (int i = 0; i < rank; ++i) {
        const HDFFileObject *const values = contents.Find(group + "/dim" + QByteArray::number(first + i));
        if (values)
            axes[size_t(i)] = ReadAxis(contents, *values);
    }
    return axes;
}

bool SpansVolume(const HDFDataset &data, const TEMDSelection &selection)
{
    for (size_t i = 0; i < data.dimensions.size(); ++i) {
        // A dimension of length 1 adds no depth, even when selected as a whole.
        if (!data.IsOfPlane(i) && selection.whole[i] && data.dimensions[i] > 1)
            return true;
    }
    return false;
}

TRef<TImage> ReadEMDPlane(const HDFDataset &data, const std::vector<TEMDAxis> &axes, const TEMDSelection &selection)
{
    TPart part;
    if (!FindPart(data, selection, false, part))
        return {};
    const bool isComplex = selection.complexAxis >= 0;
    TArray pixels = TArray::Unfilled(part.width, part.height, isComplex ? TArray::kComplex : TArray::kReal);
    if (!ReadPart(data, selection, part, pixels.Write()))
        return {};
    if (axes.empty())
        return TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    const TEMDAxis &x = axes[data.x];
    // The count of values must match the width, as MeanStep and PointsOf rely on it.
    const bool isSpectrum = part.height == 1 && part.width > 1 && x.values.size() == size_t(part.width);
    // Complex values can't become points, because a point needs the imaginary part for its value.
    if (isSpectrum && !isComplex && HasUnevenSteps(x.values))
        return PointsOf(pixels, x);
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    TFileAxis along = x;
    if (isSpectrum)
        along.step = MeanStep(x.values);
    // A single row has no y axis of its own, so x serves for both.
    Calibrate(*image, along, axes[part.height > 1 ? data.y : data.x]);
    return image;
}

TRef<TImage> ReadEMDVolume(const HDFDataset &data, const std::vector<TEMDAxis> &axes,
                           const TEMDSelection &selection)
{
    TPart part;
    if (!FindPart(data, selection, true, part))
        return {};
    const bool isComplex = selection.complexAxis >= 0;
    const auto volume = TRef<TImage3D>::Adopt(
        new TImage3D(part.width, part.height, part.depth, isComplex ? TArray::kComplex : TArray::kReal));
    if (!ReadPart(data, selection, part, volume->voxels.Write()))
        return {};

    // Unlike for a plane, axes must not be empty here.
    const TFileAxis &x = axes[data.x];
    const auto step = [&](const TFileAxis &axis) {
        // Tested after the conversion to float, so a step that is too small for it and becomes 0
        // also counts as 1.
        const float value = std::abs(float(axis.StepIn(x).value_or(1)));
        return std::isfinite(value) && value != 0 ? value : 1;
    };
    // Without a common unit for x and y the volume stays uncalibrated.
    if (axes[data.y].StepIn(x)) {
        // Of several dimensions in the depth, none is its scale.
        float depth = 1;
        // Dimensions of 50 and 1 give a depth of 50, and the first provides its step. With 10 and
        // 5 neither matches 50, and the step stays 1.
        for (size_t i = 0; i < axes.size(); ++i) {
            if (!data.IsOfPlane(i) && part.count[i] == hsize_t(part.depth))
                depth = step(axes[i]);
        }
        volume->SetUnitCode(x.unit);
        TakeForeignUnit(*volume, x.foreignUnit);
        volume->SetSampling(step(x), step(axes[data.y]), depth);
    }
    return TRef<TImage>(volume->SectionImage());
}
