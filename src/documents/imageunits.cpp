/*
 * Keeps an image's pixel sizes and their unit in agreement. A unit is a code from a small table,
 * which supplies the texts for both axes; a unit with some other name lives as text alone, beside
 * a code that then says nothing of it. So texts are turned into codes first, and what is left over
 * counts as foreign. A change of calibration is built up in a copy of the scale and then handed
 * over in one go.
 */
#include "core/filenames.h"
#include "core/view.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <QFileInfo>

#include <cmath>

namespace {

struct TUnit {
    int code;
    // The texts of the two axes differ where the energy is the unit: y then has counts.
    const char *x, *y;
    int reciprocal; ///< the unit of the transform, or the same
};

// The reciprocal of a row leads to a row that leads back, so that two transforms restore the code.
const TUnit kUnits[] = {
    {kPixels, "Pixels", "Pixels", kPerPixel},
    {kAngstrom, "A", "A", kPerAngstrom},
    {kNanometre, "nm", "nm", kPerNanometre},
    {kPerPixel, "1/Pixels", "1/Pixels", kPixels},
    {kPerAngstrom, "1/A", "1/A", kAngstrom},
    {kPerNanometre, "1/nm", "1/nm", kNanometre},
    {kElectronVolt, "eV", "Counts", kPerElectronVolt},
    {kPerElectronVolt, "1/eV", "Counts", kElectronVolt},
};

/// The unit of a transform, where it is none of ours: 1/s, and back.
QString Reciprocal(const QString &unit)
{
    return unit.isEmpty() ? unit : unit.startsWith("1/") ? unit.mid(2) : "1/" + unit;
}

const TUnit *FindUnit(int code)
{
    for (const TUnit &unit : kUnits) {
        if (unit.code == code)
            return &unit;
    }
    return nullptr;
}

} // namespace

void TImageScale::UpdateUnitStrings()
{
    if (const TUnit *unit = FindUnit(unitCode)) {
        unitX = unit->x;
        unitY = unit->y;
    }
}

// With 256 pixels of 0.2 Å, the transform has pixels of 1 / (256 * 0.2) = 0.0195 1/Å; done again,
// this gives 0.2 Å back. The sine enters both times and cancels out in the same way.
void TImageScale::ToggleReciprocal(int width, int height)
{
    const TUnit *unit = FindUnit(unitCode);
    if (!unit)
        return;
    unitCode = unit->reciprocal;
    // Skewed axes have longer ones in the transform.
    const float sine = height > 1 ? float(TAxes(1, 1, axisAngle).sine) : 1;
    samplingX = 1 / (float(width) * samplingX * sine);
    samplingY = 1 / (float(height) * samplingY * sine);
    // The text decides whether the table may write the texts: a foreign one would be lost.
    if (UnitNamed(unitX)) {
        UpdateUnitStrings();
    } else {
        // Goes before unitX, whose old text it is compared with: s and s become 1/s and 1/s, but s
        // and Counts become 1/s and Counts.
        unitY = unitY == unitX ? Reciprocal(unitX) : unitY; // or what a curve counts
        unitX = Reciprocal(unitX);
    }
}

// The code alone won't do, since WithUnit leaves it at pixels when it meets a foreign text.
bool TImageScale::CountsPixels() const
{
    return unitCode == kPixels && !IsForeignUnit(unitX);
}

void TImage::SetName(const QString &text)
{
    name = text;
    if (widget)
        widget->ImageRenamed();
}

void TImage::SetFileName(const QString &path, int saveType)
{
    BelongTo(path, saveType);
    SetName(WithoutSuffix(QFileInfo(path).fileName()));
}

void TImage::SetDisplayType(int code)
{
    displayType = code;
}

void TImage::SetCalibration(double x, double y, int unit)
{
    TImageScale scale;
    scale.unitCode = unit;
    SetCalibration(x, y, scale);
}

// Refuses a size that is 0 or no finite number, and keeps the old scale then. The test is made on
// floats, as a tiny double may become 0 on the way.
void TImage::SetCalibration(double x, double y, const TImageScale &unitOf)
{
    const float newX = float(x), newY = float(y);
    if (!std::isfinite(newX) || !std::isfinite(newY) || newX == 0 || newY == 0)
        return;
    TImageScale scale = *this;
    scale.samplingX = newX;
    scale.samplingY = newY;
    scale.unitCode = unitOf.unitCode;
    scale.UpdateUnitStrings();
    // Must follow UpdateUnitStrings, which would write the text of the code over the foreign one.
    TakeForeignUnit(scale, unitOf.unitX);
    TakeScale(scale);
}

// A unit passes for a reciprocal one when its code is above that of its counterpart, so the order
// of the codes matters. A single row does not pass by its unit.
bool HasZeroFrequency(const TImage &image)
{
    const TUnit *unit = FindUnit(image.unitCode);
    return !image.InRealSpace() || (image.height > 1 && unit && unit->reciprocal < unit->code);
}

QString ShownName(const TImage &image)
{
    return image.name.isEmpty() ? "untitled" : image.name;
}

// Brings a text to the spelling of the table: "1/Angstroms" keeps its "1/" and becomes "1/A",
// "Nanometres" becomes "nm". The result is empty when no row matches.
std::optional<int> UnitNamed(const QString &text)
{
    // The letter Å, or the sign of the unit, which looks the same.
    QString name = text.trimmed().normalized(QString::NormalizationForm_C).replace("Å", "A");
    // Words, as dialogs have them, also in the plural.
    static constexpr struct {
        const char *begin, *sign;
    } kWords[] = {{"pixel", "Pixels"}, {"angst", "A"}, {"nanomet", "nm"}};
    const int start = name.startsWith("1/") ? 2 : 0;
    for (const auto &word : kWords) {
        if (name.midRef(start).startsWith(QLatin1String(word.begin), Qt::CaseInsensitive))
            name = name.left(start) + word.sign;
    }
    for (const TUnit &unit : kUnits) {
        if (name.compare(unit.x, Qt::CaseInsensitive) == 0)
            return unit.code;
    }
    return {};
}

bool IsForeignUnit(const QString &text)
{
    return !text.isEmpty() && text != "Counts" && !UnitNamed(text);
}

void TakeForeignUnit(TImageScale &scale, const QString &text)
{
    if (IsForeignUnit(text))
        scale.unitX = scale.unitY = text;
}

// Keeps the text as given, up to 15 characters, and changes the code only if the text names a
// known unit.
TImageScale WithUnit(TImageScale scale, const QString &text)
{
    scale.unitCode = UnitNamed(text).value_or(scale.unitCode);
    scale.unitX = scale.unitY = text.left(15);
    return scale;
}
