/*
 * Gives script values their life cycle: making, copying, moving and resetting them, and reading
 * numbers out of them. A value carries its type beside a variant that holds its text, document or
 * shared object, and the two have to agree, as the getters for documents cast by type. Copying
 * duplicates the object through CopyOfObject, files excepted, and Own does the same later for a
 * value that so far only stood for somebody else's. Numbers on their way into an int pass through
 * SeenNumber and TruncatedToInt, and LogWhenOver tells of those that didn't fit.
 */
#include "script/scriptvariable.h"

#include "core/errors.h"
#include "core/fileref.h"
#include "core/format.h"
#include "core/matrix.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "script/evaluator.h"
#include "script/scriptarray.h"
#include "script/scriptmicroscope.h"
#include "script/syntaxtree.h"

#include <array>
#include <bit>
#include <climits>

namespace {

template<typename T>
TScriptVariable::TObjectOfValue Hold(TRef<T> document)
{
    // An empty reference becomes an empty variant, so HasObject is false for an image value that
    // holds none.
    if (!document)
        return {};
    return TRef<TDocument>::Adopt(document.Take());
}

template<typename T>
T *Shared(const TScriptVariable &value)
{
    const auto *const object = std::get_if<std::shared_ptr<T>>(&value.object);
    return object ? object->get() : nullptr;
}

/// A copy that belongs to the value alone.
TScriptVariable::TObjectOfValue CopyOfObject(const TScriptVariable &value)
{
    if (const TImage *const image = value.Image())
        return Hold(TRef<TImage>::Adopt(new TImage(*image)));
    if (const TImage3D *const volume = value.Volume())
        return Hold(TRef<TImage3D>::Adopt(new TImage3D(*volume)));
    if (TImageStack *const stack = value.Stack())
        return Hold(TRef<TImageStack>::Adopt(new TImageStack(*stack)));
    if (const Vector *const vector = value.GetVector())
        return std::make_shared<Vector>(*vector);
    if (const Matrix *const matrix = value.GetMatrix())
        return std::make_shared<Matrix>(*matrix);
    if (const ScriptArray *const array = value.Array())
        return std::make_shared<ScriptArray>(*array);
    if (const TScriptMicroscope *const microscope = value.Microscope())
        return std::make_shared<TScriptMicroscope>(*microscope);
    return value.object; // texts are copies, files are shared
}

} // namespace

bool IsValueType(int type)
{
    // Leaves out the empty and void types and the code 16, which the enumeration doesn't use.
    return (type >= kIntType && type <= kArrayType) || (type >= kStackType && type <= kMicroscopeType);
}

double TScriptVariable::ShortestDecimals(float value)
{
    // That leave six digits in front of the point, or one more, of floats with each exponent
    static const std::array kScales = [] {
        std::array<double, 256> scales{};
        // The lowest number of each exponent sets the scale: 0.5 has a logarithm of -0.3, rounded
        // down to -1, so floats from 0.5 up to 1 are multiplied by 10^6.
        for (int i = 0; i < 256; ++i)
            scales[size_t(i)] = std::pow(10, 5 - std::floor(std::log10(std::ldexp(1.0, i - 127))));
        return scales;
    }();
    // The mask drops the sign bit, which would lead beyond the table.
    const double scale = kScales[std::bit_cast<quint32>(value) >> 23 & 255], finer = 10 * scale;
    // Both at once: the processor couldn't guess which way the next pixel goes.
    const double first = double(std::lrint(value * scale)) / scale, second = double(std::lrint(value * finer)) / finer;
    // 0.7 as a float is 0.699999988; times 10^6 it rounds to 700000, and 0.7 turns back into the
    // same float, so first wins. A third fails with 0.333333 and with 0.3333333 and comes back as
    // it was.
    const double longer = float(second) == value ? second : value;
    return float(first) == value ? first : longer;
}

TScriptVariable::TScriptVariable(const QString &text) : type(kStringType), object(TCharString(text)) {}
TScriptVariable::TScriptVariable(const char *text) : type(kStringType), object(TCharString(text)) {}
TScriptVariable::TScriptVariable(TRef<TImage> image) : type(kImageType), object(Hold(std::move(image))) {}

TScriptVariable::TScriptVariable(TRef<TImage3D> volume) : type(kVolumeType), object(Hold(std::move(volume)))
{
}

TScriptVariable::TScriptVariable(TRef<TImageStack> stack) : type(kStackType), object(Hold(std::move(stack)))
{
}

TScriptVariable::TScriptVariable(Vector vector)
    : type(kVectorType), object(std::make_shared<Vector>(std::move(vector)))
{
}

TScriptVariable::TScriptVariable(Matrix matrix)
    : type(kMatrixType), object(std::make_shared<Matrix>(std::move(matrix)))
{
}

// The copy begins as a temporary that owns its object: name, declared type, referent and hold stay
// behind.
TScriptVariable::TScriptVariable(const TScriptVariable &other)
    : type(other.type), precision(other.precision), number(other.number), inImages(other.inImages)
{
    if (other.HasObject())
        object = CopyOfObject(other);
}

TScriptVariable &TScriptVariable::operator=(const TScriptVariable &other)
{
    // The copy is finished before the target lets go of its object, so a variable may be given
    // itself or an element of its own array.
    return *this = TScriptVariable(other);
}

TScriptVariable &TScriptVariable::operator=(TScriptVariable &&other) noexcept
{
    // Member by member, because name, declaredType and referent belong to the target and have to
    // stay.
    type = other.type;
    precision = other.precision;
    number = other.number;
    inImages = other.inImages;
    object = std::move(other.object);
    hold = other.hold;
    isNamed = other.isNamed;
    return *this;
}

TDocument *TScriptVariable::GetDocument() const
{
    const auto *const document = std::get_if<TRef<TDocument>>(&object);
    return document ? document->Get() : nullptr;
}

TImage *TScriptVariable::Image() const
{
    // The cast rests on the type, so whoever changes the type has to change the object with it.
    return IsImage() ? static_cast<TImage *>(GetDocument()) : nullptr;
}

TImage3D *TScriptVariable::Volume() const
{
    return IsVolume() ? static_cast<TImage3D *>(GetDocument()) : nullptr;
}

TImageStack *TScriptVariable::Stack() const
{
    return type == kStackType ? static_cast<TImageStack *>(GetDocument()) : nullptr;
}

Vector *TScriptVariable::GetVector() const
{
    // Here the variant's alternative decides, whatever the type says.
    return Shared<Vector>(*this);
}

Matrix *TScriptVariable::GetMatrix() const
{
    return Shared<Matrix>(*this);
}

ScriptArray *TScriptVariable::Array() const
{
    return Shared<ScriptArray>(*this);
}

TFileRef *TScriptVariable::File() const
{
    return Shared<TFileRef>(*this);
}

TScriptMicroscope *TScriptVariable::Microscope() const
{
    return Shared<TScriptMicroscope>(*this);
}

const QString &TScriptVariable::Text() const
{
    // The caller gets a reference, so the empty text has to outlive the call.
    static const QString nothing;
    const TCharString *const string = std::get_if<TCharString>(&object);
    return string ? string->text : nothing;
}

void TScriptVariable::Own()
{
    if (hold == kOwn)
        return;
    // From here on a change no longer reaches the object that the value was read from.
    object = CopyOfObject(*this);
    hold = kOwn;
}

QString TScriptVariable::Name() const
{
    return name ? name->text : QStringLiteral("arg");
}

void InitVariable(TScriptVariable &variable, int type)
{
    // Resetting leaves declaredType alone, so it is set here together with type. Types without a
    // case below get no object: images, volumes and arrays begin without one, numbers as a whole
    // 0.
    ResetVariable(variable);
    variable.type = variable.declaredType = type;
    switch (type) {
    case kStringType:
        variable.object = TCharString();
        break;
    case kFileType:
        variable.object = std::make_shared<TFileRef>();
        break;
    case kVectorType:
    case kComplexVectorType:
        variable.object = std::make_shared<Vector>(0, type == kComplexVectorType);
        break;
    case kMatrixType:
    case kComplexMatrixType:
        variable.object = std::make_shared<Matrix>();
        break;
    case kStackType:
        variable.object = Hold(TRef<TImageStack>::Adopt(new TImageStack));
        break;
    case kMicroscopeType:
        variable.object = std::make_shared<TScriptMicroscope>();
        break;
    }
}

void ResetVariable(TScriptVariable &variable)
{
    variable = TScriptVariable();
}

int OwnType(const TScriptVariable &variable)
{
    const int type = variable.declaredType;
    // A variable declared as an image may have the type of a volume by now; without its object it
    // is an image variable again.
    return IsImageType(type) || IsVolumeType(type) || type == kStackType ? type : variable.type;
}

void SetVariableInt(TScriptVariable &variable, int value)
{
    // The assignment makes it a number, so the type has to follow it.
    variable = value;
    variable.type = kIntType;
}

void SetVariableImage(TScriptVariable &variable, const TImage &source, const IRect *rect)
{
    // The new image exists before the old object is released, so source may be the one that the
    // variable holds.
    variable = TRef<TImage>::Adopt(rect ? new TImage(source, *rect) : new TImage(source));
}

static void RequireNumber(const TScriptVariable &variable)
{
    if (!variable.IsNumber())
        throw TScriptException{"Variable is not a number"};
}

void TakeNumber(TScriptVariable &variable, const TScriptVariable &value)
{
    RequireNumber(value);
    if (variable.type == kIntType) {
        // Looking at it as a float comes before the cut: 28.999999999999996 is seen as 29 and
        // gives 29, not 28.
        const double seen = SeenNumber(value);
        variable.SetNumber(TruncatedToInt(seen), TScriptVariable::kWhole);
        return LogWhenOver(variable, seen);
    }
    if (variable.type != kNumberType)
        variable = 0;
    // The number on paper and the one in images both go over, so the two computations continue
    // side by side.
    variable.number = value.number;
    variable.inImages = value.inImages;
    variable.precision = value.precision;
}

double VariableToDouble(const TScriptVariable &variable)
{
    RequireNumber(variable);
    return variable.OnPaper();
}

float VariableToNumber(const TScriptVariable &variable)
{
    RequireNumber(variable);
    return float(variable.number.real());
}

std::complex<float> VariableToComplex(const TScriptVariable &variable)
{
    // Complex values are taken out first, as VariableToNumber throws for them.
    return variable.type == kComplexType ? std::complex<float>(variable.number) : VariableToNumber(variable);
}

double SeenNumber(const TScriptVariable &variable)
{
    constexpr double kFractions = 1 << 23; // Floats have none from there on: 1e9/3 would be 333333344.
    RequireNumber(variable);
    const double number = variable.number.real();
    if (variable.IsWhole())
        return number;
    // From 2^23 on, steps of 1/1024 take the place of the float: 1e9/3 becomes 333333333.333008,
    // and an error in the last digits of a double still disappears.
    return std::fabs(number) < kFractions ? double(float(number)) : std::round(number * 1024) / 1024;
}

int TruncatedToInt(double value)
{
    // Clamping would let NaN through, and C++ doesn't define the cast of NaN or of numbers beyond
    // int.
    if (std::isnan(value))
        return INT_MIN;
    return int(std::clamp(value, double(INT_MIN), double(INT_MAX)));
}

void LogWhenOver(const TScriptVariable &integer, double wanted)
{
    // Cutting loses less than 1, so 2.9 stored as 2 is silent, while 3e9 stored as 2147483647 is
    // told. With NaN the comparison is false and nothing is logged.
    if (std::fabs(wanted - integer.number.real()) >= 1)
        LogForLine("An int has run over", ": it ends at 2147483647, a number doesn't");
}

QString NumberText(const TScriptVariable &number)
{
    // A whole 16777217 keeps its last digit; as a float it would be 16777216.
    return number.IsWhole() ? QString::number(qint64(number.number.real())) : FormatNumber(float(number.number.real()));
}

// The count mustn't be negative, as size_t would make a huge one of it. Elements are initialized
// one by one, so no two share an object.
ScriptArray::ScriptArray(int count, int type) : items(size_t(count)), elementType(type)
{
    for (TScriptVariable &item : items)
        InitVariable(item, elementType);
}
