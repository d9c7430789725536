#include "fileformats/emd.h"

#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "fileformats/hdffile.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <climits>
#include <cmath>

namespace {

/// Where the values of a selection lie in the file, and what they become.
struct TPart {
    THDFSizes start, count;
    int width = 1, height = 1, depth = 1;
};

/// False when it is too large for the memory.
bool FindPart(const HDFDataset &data, const TEMDSelection &selection, bool isVolume, TPart &part)
{
    double size[3] = {1, 1, 1};
    for (size_t i = 0; i < data.dimensions.size(); ++i) {
        const bool isWhole = i < 2 || (isVolume && selection.whole[i]);
        const hsize_t all = data.dimensions[i], position = hsize_t(std::max(selection.positions[i], 0));
        if (!isWhole && position >= all)
            return false;
        part.start.push_back(isWhole || int(i) == selection.complexAxis ? 0 : position);
        part.count.push_back(isWhole ? all : 1);
        size[std::min<size_t>(i, 2)] *= double(part.count.back());
    }
    const double floats = size[0] * size[1] * size[2] * (selection.complexAxis >= 0 ? 2 : 1);
    if (floats < 1 || size[0] * size[1] > INT_MAX || size[2] > INT_MAX
        || floats * sizeof(float) > double(PhysicalMemorySize) / 2 || !data.Holds(qint64(floats)))
        return false;
    part.width = int(size[data.hasRowsFirst]);
    part.height = int(size[!data.hasRowsFirst]);
    part.depth = int(size[2]);
    return true;
}

bool ReadPart(const HDFDataset &data, const TEMDSelection &selection, TPart part, float *target)
{
    if (selection.complexAxis < 0)
        return data.Read(part.start, part.count, target);
    if (!data.Read(part.start, part.count, target, 2))
        return false;
    part.start[size_t(selection.complexAxis)] = 1;
    return data.Read(part.start, part.count, target + 1, 2);
}

/// Microscopes of one maker describe each picture in a text beside it.
bool ReadPixelSize(const HDFFileContents &contents, const QByteArray &group, std::vector<TEMDAxis> &axes)
{
    constexpr double kNanometres = 1e9; // in a metre
    const HDFDataset text(contents.file, group + "/Metadata");
    if (axes.size() < 2 || !text.IsOpen() || text.dimensions.size() != 2 || text.dimensions[1] == 0)
        return false;
    QByteArray bytes;
    for (const double letter : text.ReadNumbers({0, 0}, {text.dimensions[0], 1}))
        bytes += char(letter);
    const QJsonObject result =
        QJsonDocument::fromJson(bytes.left(qstrlen(bytes))).object()["BinaryResult"].toObject();
    const QJsonObject size = result["PixelSize"].toObject();
    if (result["PixelUnitX"] != "m")
        return false;
    axes[0].step = size["height"].toString().toDouble() * kNanometres;
    axes[1].step = size["width"].toString().toDouble() * kNanometres;
    axes[0].unit = axes[1].unit = kNanometre;
    return true;
}

TEMDAxis ReadAxis(const HDFFileContents &contents, const HDFFileObject &object)
{
    TEMDAxis axis;
    QString unit;
    for (const HDFAttribute &attribute : contents.Attributes(object)) {
        if (attribute.name.contains("name"))
            axis.name = attribute.Text();
        else if (attribute.name.contains("units"))
            unit = attribute.Text().remove(QRegularExpression("[][_]"));
    }
    axis.unit = UnitNamed(unit).value_or(kPixels);

    const HDFDataset values(contents.file, object.path);
    if (values.dimensions.size() == 1 && values.dimensions[0] > 1) {
        const std::vector<double> first = values.ReadNumbers({0}, {2});
        if (!first.empty()) {
            axis.first = first[0];
            axis.step = first[1] - first[0];
        }
    }
    return axis;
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
    data.hasRowsFirst = IsUnmarkedPicture(object) && data.dimensions.size() > 1;
    return data;
}

bool IsEMDData(const HDFFileContents &contents, const HDFFileObject &object)
{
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
    axes.resize(size_t(rank));
    const QByteArray group = object.GroupPath();
    if (ReadPixelSize(contents, group, axes) || !IsEMDData(contents, object))
        return axes;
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
    for (size_t i = 2; i < data.dimensions.size(); ++i) {
        if (selection.whole[i] && data.dimensions[i] > 1)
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
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    // Both axes have one unit.
    const size_t x = data.hasRowsFirst, y = part.height > 1 ? !x : x;
    if (!axes.empty() && axes[x].unit == axes[y].unit)
        image->SetCalibration(axes[x].step, axes[y].step, axes[x].unit);
    if (!axes.empty() && part.height == 1 && std::isfinite(float(axes[x].first)))
        image->xOrigin = float(axes[x].first); // of a spectrum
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

    const auto step = [](const TEMDAxis &axis) {
        const float value = float(axis.step);
        return std::isfinite(value) && value != 0 ? value : 1;
    };
    if (axes[0].unit == axes[1].unit) {
        // Of several dimensions in the depth, none is its scale.
        float depth = 1;
        for (size_t i = 2; i < axes.size(); ++i) {
            if (part.count[i] == hsize_t(part.depth) && axes[i].unit == axes[0].unit)
                depth = step(axes[i]);
        }
        const size_t x = data.hasRowsFirst;
        volume->SetSampling(step(axes[x]), step(axes[!x]), depth);
        volume->SetUnitCode(axes[0].unit);
    }
    return TRef<TImage>(volume->SectionImage());
}
