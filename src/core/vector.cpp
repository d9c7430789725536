/*
 * Arithmetic, conversions and output for vectors of doubles, which are real or complex. The flag
 * `complex` decides how data is read: one double for an element, or a real and an imaginary part
 * side by side, while size counts elements in both cases. Operations with a complex operand first
 * widen the vector through MakeComplex, and the To... methods narrow it again. Whoever changes
 * data must keep size and the flag in step with it.
 */
#include "core/matrix.h"
#include "core/numberblock.h"
#include "core/numbers.h"
#include "core/report.h"
#include "core/sorting.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

const QString kNoMemory = QStringLiteral("Could not allocate object Vector. Terminating");

void RequireEqualSizes(const Vector &a, const Vector &b, const char *failure)
{
    if (a.size != b.size)
        throw TScriptException{QString::fromLatin1(failure)};
}

/// A real vector becomes complex when the other one is.
template<typename TCombine>
void CombineElements(Vector &vector, const Vector &other, TCombine combine)
{
    // Checked before anything changes, so a vector of another size leaves this one as it was.
    RequireEqualSizes(vector, other, "Attempting to operate on Vectors of unequal Size");
    if (other.complex)
        vector.MakeComplex();
    for (std::size_t i = 0; i < std::size_t(vector.size); ++i) {
        if (!vector.complex) {
            vector.data[i] = combine(vector.data[i], other.data[i]);
            continue;
        }
        const TNumber left = vector.ElementComplex(int(i));
        // A real operand goes in as a plain double, and its element i stands at data[i], not at
        // data[2 * i].
        const TNumber result =
            other.complex ? combine(left, other.ElementComplex(int(i))) : combine(left, other.data[i]);
        vector.data[2 * i] = result.real();
        vector.data[2 * i + 1] = result.imag();
    }
}

} // namespace

// The count is worked out in double, as twice a large int would overflow: 1,500,000,000 pairs are
// 3,000,000,000 numbers. An empty vector starts as real, whatever was asked for.
Vector::Vector(int size, bool complex)
    : size(size), complex(complex && size > 0), data(NewNumbers(double(size) * (complex ? 2 : 1), kNoMemory))
{
}

Vector &Vector::operator=(const Vector &source)
{
    if (this == &source)
        return *this;
    // A vector without numbers takes on any size; one that has numbers keeps its size.
    if (!data.empty())
        RequireEqualSizes(*this, source, "Attempting to Equate Two Vectors of unequal Size");
    // Noted before the copy replaces the flag. A complex vector is still complex after a real one
    // has been assigned to it.
    const bool staysComplex = complex && !source.complex;
    *this = Vector(source);
    if (staysComplex)
        MakeComplex();
    return *this;
}

void Vector::Resize(int n)
{
    // The same size keeps the numbers. Any other gets a new block, into which the old ones are not
    // copied; the kind stays.
    if (n == size)
        return;
    data = NewNumbers(double(n) * (complex ? 2 : 1), kNoMemory);
    size = n;
}

void Vector::MakeComplex()
{
    // The flag follows the data, so that it doesn't promise pairs before they are there.
    if (!complex)
        MakePairs(data, kNoMemory);
    complex = true;
}

void Vector::Fill(double value)
{
    // Odd places of a complex vector are imaginary parts, so filling with 2 gives 2, 0, 2, 0.
    for (std::size_t i = 0; i < data.size(); ++i)
        data[i] = complex && i % 2 == 1 ? 0 : value;
}

// --- element by element

Vector &Vector::operator+=(const Vector &other)
{
    CombineElements(*this, other, [](auto a, auto b) { return a + b; });
    return *this;
}

Vector &Vector::operator-=(const Vector &other)
{
    CombineElements(*this, other, [](auto a, auto b) { return a - b; });
    return *this;
}

Vector &Vector::operator*=(const Vector &other)
{
    CombineElements(*this, other, [](auto a, auto b) { return a * b; });
    return *this;
}

Vector &Vector::operator/=(const Vector &other)
{
    CombineElements(*this, other, [](auto a, auto b) { return a / b; });
    return *this;
}

Vector &Vector::operator+=(double value)
{
    // Adding a real number leaves imaginary parts alone, hence steps of two.
    for (std::size_t i = 0; i < data.size(); i += complex ? 2 : 1)
        data[i] += value;
    return *this;
}

Vector &Vector::operator-=(double value)
{
    return *this += -value;
}

Vector &Vector::operator*=(double value)
{
    // A real factor applies to both parts alike, so one loop over the doubles serves both kinds.
    for (double &number : data)
        number *= value;
    return *this;
}

Vector &Vector::operator/=(double value)
{
    for (double &number : data)
        number /= value;
    return *this;
}

Vector &Vector::operator+=(std::complex<double> value)
{
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z + value; });
    return *this;
}

Vector &Vector::operator-=(std::complex<double> value)
{
    return *this += -value;
}

Vector &Vector::operator*=(std::complex<double> value)
{
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z * value; });
    return *this;
}

Vector &Vector::operator/=(std::complex<double> value)
{
    MakeComplex();
    ChangePairs(data, [value](TNumber z) { return z / value; });
    return *this;
}

// --- the kind

void Vector::ToReal()
{
    // Clears the flag and asks for its old value at once. A vector that is already real keeps its
    // numbers, here and in the five conversions below.
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return z.real(); });
}

void Vector::ToImaginary()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return z.imag(); });
}

void Vector::ToModulus()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::abs(z); });
}

void Vector::ToModulusSquared()
{
    // The square without a root: 3 + 4i gives 25, where ToModulus gives 5.
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::norm(z); });
}

void Vector::ToPhase()
{
    if (std::exchange(complex, false))
        MakeSingle(data, [](TNumber z) { return std::arg(z); });
}

void Vector::ToPhaseDegrees()
{
    if (std::exchange(complex, false))
        MakeSingle(data, PhaseInDegrees);
}

double Vector::Length() const
{
    // Counts doubles instead of elements, so both parts of a complex element go in.
    return VectorNorm2(int(data.size()), data.data(), 1);
}

void Vector::Sort(bool ascending)
{
    if (complex)
        ShellSortComplexByModulus(data.data(), size, ascending);
    else
        ShellSortDouble(data.data(), size, ascending);
}

void Vector::Print() const
{
    if (data.empty()) {
        WriteToLog(QStringLiteral("\nVector is not yet defined"));
        return;
    }
    // One largest number for the whole vector, imaginary parts included, goes into the printing of
    // every element.
    const double largest = Largest(data);
    QString text = QString::asprintf("\n------------\nVector size: %d \n", size);
    for (int i = 0; i < size; ++i) {
        if (i % 8 == 0)
            text += '\n';
        const TNumber z = ElementComplex(i);
        const QString real = PrintedNumber(z.real(), largest).rightJustified(6);
        text += complex ? "    (" + real + ',' + PrintedNumber(z.imag(), largest).rightJustified(6) + ')' : "    " + real;
    }
    WriteToLog(text + QStringLiteral("\n------------\n"));
}
