/*
 * Turns the scales that files give with a unit text into calibrations of images. AxisInUnit reads
 * the text and brings the numbers to a unit code that images have. StepIn then compares such axes,
 * and Calibrate and StepBetweenImages use it to express one axis in the unit of another.
 */
#include "fileformats/fileaxes.h"

#include "documents/imagefunctions.h"
#include "processing/geometry.h"

#include <QRegularExpression>

#include <cmath>

namespace {

/// Upper and lower case differ here: meV and MeV.
constexpr struct TScaledUnit {
    // Steps are multiplied by the factor, those of a reciprocal divided by it.
    const char *name;
    int code, reciprocal;
    double factor;
} kScaledUnits[] = {
    {"pm", kNanometre, kPerNanometre, 1e-3},
    {"µm", kNanometre, kPerNanometre, 1e3},
    {"μm", kNanometre, kPerNanometre, 1e3}, // with the Greek letter
    {"um", kNanometre, kPerNanometre, 1e3},
    {"mm", kNanometre, kPerNanometre, 1e6},
    {"m", kNanometre, kPerNanometre, 1e9},
    {"meV", kElectronVolt, kPerElectronVolt, 1e-3},
    {"keV", kElectronVolt, kPerElectronVolt, 1e3},
};

TFileAxis Scaled(double first, double step, int unit, double factor)
{
    return {first * factor, step * factor, unit, {}};
}

bool IsScale(double step)
{
    return float(step) != 0 && std::isfinite(float(step));
}

} // namespace

TFileAxis AxisInUnit(double first, double step, const QString &unit)
{
    // "1 / µm" loses its "1 / ", and "m^-1" its power; a name that differs from the text is thus a
    // reciprocal one. So 2 per µm becomes 0.002 per nm.
    static const QRegularExpression marks("[][_]"), over("^1 */ *"), power("(\\^?(-1|\\(-1\\)|\\{-1\\})|⁻¹)$");
    const QString text = QString(unit).remove(marks).trimmed();
    const QString name = QString(text).remove(over).remove(power).trimmed();
    const bool isReciprocal = name != text;
    for (const TScaledUnit &row : kScaledUnits) {
        if (name == row.name)
            return isReciprocal ? Scaled(first, step, row.reciprocal, 1 / row.factor)
                                : Scaled(first, step, row.code, row.factor);
    }
    if (const std::optional<int> code = UnitNamed(isReciprocal ? "1/" + name : name))
        return {first, step, *code, {}};
    return {first, step, kPixels, text};
}

std::optional<double> TFileAxis::StepIn(const TFileAxis &other) const
{
    const auto are = [&](int own, int wanted) { return unit == own && other.unit == wanted; };
    if (unit == other.unit && foreignUnit == other.foreignUnit)
        return step;
    // 1 per nm is 0.1 per Å, so reciprocals go the other way than lengths.
    if (are(kAngstrom, kNanometre) || are(kPerNanometre, kPerAngstrom))
        return step / 10;
    if (are(kNanometre, kAngstrom) || are(kPerAngstrom, kPerNanometre))
        return step * 10;
    return {};
}

bool Calibrate(TImage &image, const TFileAxis &x, const TFileAxis &y)
{
    const std::optional<double> stepY = image.height > 1 ? y.StepIn(x) : x.step;
    if (!stepY)
        return false;
    // Steps without use leave the image as it is, yet count as success: false is for units that
    // don't match.
    if (!IsScale(x.step) || !IsScale(*stepY))
        return true;
    image.SetCalibration(std::abs(x.step), std::abs(*stepY), x.unit);
    TakeForeignUnit(image, x.foreignUnit);
    if (image.height > 1)
        return true;
    // With first 10, step -2 and 4 pixels the last value is 4, which becomes the origin as the row
    // is turned round.
    const double last = x.first + (image.width - 1) * x.step, least = std::min(x.first, last);
    image.xOrigin = std::isfinite(float(least)) ? float(least) : 0;
    if (x.step < 0)
        FlipHorizontal(image);
    return true;
}

float StepBetweenImages(const TImage &image, const TFileAxis &axis)
{
    const std::optional<double> step = axis.unit == kPixels ? std::nullopt : axis.StepIn({0, 1, image.unitCode, {}});
    return step && IsScale(*step) ? float(std::abs(*step)) : 1;
}
