/*
 * Computes mean, deviation, RMS, extremes, median and norm of float arrays, whole or within a
 * region, and sorts their values. Measure picks how an element is read, as the plain float or as
 * the modulus of a complex pair, and MeasureRegion picks which elements count. These go in pieces
 * through GatherParts to MeasureRun, and Conclude turns the added sums into statistics. The
 * searches for a position go the same way with TFound in place of TSums. Some methods of TArray
 * also keep their result in a field of the array, where later calls can find it.
 */
#include "core/array.h"

#include "core/pixelloops.h"
#include "core/sorting.h"
#include "core/statistics.h"

#include <cmath>

namespace {

// A maximum starts from the default max and a minimum from the default min, so a pass that takes
// no value leaves the same extremes as a default TStatistics.
constexpr float kLeast = TStatistics().max, kMost = TStatistics().min; // where extremes start from

/// What one pass finds. Sums are taken of the distances from a reference value,
/// the first one, so that constant data has no deviation at all.
struct TSums {
    qint64 n = 0;
    double sum = 0, squares = 0;
    float min = kMost, max = kLeast;

    void operator+=(const TSums &other)
    {
        n += other.n;
        sum += other.sum;
        squares += other.squares;
        min = std::min(min, other.min);
        max = std::max(max, other.max);
    }
};

/// Rows and columns that a region of fractions selects.
struct TSelection {
    // The constructor works out whole from these four, so they must stay declared before it:
    // members are initialised in the order of their declaration.
    int left, top, right, bottom;
    bool whole;

    TSelection(const TArray &array, const DRect &region)
        : left(Position(array.width, region.left)), top(Position(array.height, region.top)),
          right(Position(array.width, region.right)), bottom(Position(array.height, region.bottom)),
          whole(left == 0 && top == 0 && right == array.width && bottom == array.height)
    {
    }
    bool IsEmpty() const { return right <= left || bottom <= top; }

private:
    // Rounds down to a position from 0 to size. In double, 100 * 0.29 is 28.999999999999996 and
    // would be cut to 28; the small addition makes it 29. Negative fractions and NaN fail the test
    // and give 0.
    static int Position(int size, double fraction)
    {
        // Fractions made of whole positions must give these back.
        const double position = size * fraction + 1e-6;
        return position > 0 ? int(std::min<double>(position, size)) : 0;
    }
};

/// One run of elements. The compiler must keep the order of additions, so it can
/// only make vector code of several sums side by side.
template<typename TValue>
TSums MeasureRun(qint64 begin, qint64 end, double reference, TValue value)
{
    constexpr int kLanes = 16;
    double sum[kLanes] = {}, squares[kLanes] = {};
    float min[kLanes], max[kLanes];
    std::fill_n(min, kLanes, kMost);
    std::fill_n(max, kLanes, kLeast);

    // Both comparisons are false for NaN, so it leaves the extremes alone, but it does spread into
    // the sums.
    const auto take = [&](int lane, float v) {
        const double distance = v - reference;
        sum[lane] += distance;
        squares[lane] += distance * distance;
        min[lane] = v < min[lane] ? v : min[lane];
        max[lane] = v > max[lane] ? v : max[lane];
    };
    // A run of 35 elements takes two rounds of 16, and the last three all go to lane 0.
    qint64 i = begin;
    for (; i + kLanes <= end; i += kLanes) {
        for (int lane = 0; lane < kLanes; ++lane)
            take(lane, value(i + lane));
    }
    for (; i < end; ++i)
        take(0, value(i));

    TSums sums;
    // The lanes are added with an n of 0, as the count is known for the run as a whole and set
    // below.
    for (int lane = 0; lane < kLanes; ++lane)
        sums += {0, sum[lane], squares[lane], min[lane], max[lane]};
    sums.n = end - begin;
    return sums;
}

/// A first value to take the distances from.
double ReferenceOf(float value)
{
    // An infinite reference would turn the distance of that same value into NaN, infinity less
    // infinity. Measured from 0 it stays infinite.
    return std::isfinite(value) ? value : 0;
}

// For 3, 5 and 7 with reference 3 the distances are 0, 2 and 4, their sum 6 and their squares 20.
// That gives a mean of 3 + 2 = 5, a variance of 20/3 − 4 = 2.67 and an RMS of √(2.67 + 25) = 5.26.
// The variance divides by n, not by n − 1.
TStatistics Conclude(const TSums &sums, double reference)
{
    if (sums.n == 0)
        return {};
    const double distance = sums.sum / double(sums.n);
    // Rounding can bring the difference slightly below zero, where the square root would give NaN.
    const double variance = std::max(sums.squares / double(sums.n) - distance * distance, 0.0);
    const double mean = reference + distance;
    return {mean, std::sqrt(variance), std::sqrt(variance + mean * mean), sums.min, sums.max};
}

/// `value` gives the value of the element with an index.
template<typename TValue>
TStatistics MeasureAll(qint64 count, TValue value)
{
    // Every piece gets this same reference, because sums of distances from different ones could
    // not be added. Without elements, value must not be called at all.
    const double reference = count > 0 ? ReferenceOf(value(0)) : 0;
    const auto measure = [=](qint64 begin, qint64 end) { return MeasureRun(begin, end, reference, value); };
    return Conclude(GatherParts<TSums>(count, kElementsPerPiece, measure), reference);
}

template<typename TValue>
TStatistics MeasureRegion(const TArray &array, const DRect &region, TValue value)
{
    const TSelection selected(array, region);
    // An empty selection is measured as no elements, which gives default statistics. A whole one
    // needs no split into rows.
    if (selected.whole || selected.IsEmpty())
        return MeasureAll(selected.IsEmpty() ? 0 : array.count, value);
    // Widened before the multiplication, since the index of an element may exceed the range of
    // int.
    const double reference = ReferenceOf(value(qint64(selected.top) * array.width + selected.left));
    const int columns = selected.right - selected.left;
    // Here begin and end count rows from the top of the selection. With top 10, left 20 and a
    // width of 100, row 0 of the selection starts at element 1020.
    const auto measureRows = [&](qint64 begin, qint64 end) {
        TSums rows;
        for (qint64 y = selected.top + begin; y < selected.top + end; ++y) {
            const qint64 start = y * array.width + selected.left;
            rows += MeasureRun(start, start + columns, reference, value);
        }
        return rows;
    };
    const int rows = selected.bottom - selected.top;
    return Conclude(GatherParts<TSums>(rows, RowsPerPiece(columns), measureRows), reference);
}

/// Calls measure with a function that gives the value of an element.
template<typename TMeasure>
auto WithValues(const float *data, bool isComplex, TMeasure measure)
{
    if (!isComplex)
        return measure([data](qint64 i) { return data[i]; });
    // Complex elements lie as pairs of floats, so element 3 is made of floats 6 and 7. Both calls
    // of measure must return the same type, or auto can't be deduced.
    return measure([data](qint64 i) {
        return std::sqrt(data[2 * i] * data[2 * i] + data[2 * i + 1] * data[2 * i + 1]);
    });
}

TStatistics Measure(const TArray &array, const DRect &region = {})
{
    return WithValues(array.Read(), array.isComplex,
                      [&](auto value) { return MeasureRegion(array, region, value); });
}

/// One member of the statistics of both parts of the elements; real ones have but one.
template<typename TMember>
std::complex<float> MeasureParts(const TArray &array, const DRect &region, TMember TStatistics::*member)
{
    const float *const data = array.Read();
    if (!array.isComplex)
        return float(Measure(array, region).*member);
    // Each part gets a pass of its own, so the result need not be an element of the array: 1+5i
    // and 2+3i have the minimum 1+3i.
    const TStatistics re = MeasureRegion(array, region, [data](qint64 i) { return data[2 * i]; });
    const TStatistics im = MeasureRegion(array, region, [data](qint64 i) { return data[2 * i + 1]; });
    return {float(re.*member), float(im.*member)};
}

/// Sign 1 looks for the largest value, −1 for the smallest.
template<int kSign>
struct TFound : TExtreme {
    TFound() : TExtreme{kSign > 0 ? kLeast : kMost, 0} {}
    void Take(float other, qint64 otherIndex)
    {
        // The strict comparison keeps the value already held when an equal one comes, and never
        // takes NaN. If nothing is taken, the index stays 0.
        if (kSign > 0 ? other > value : other < value) {
            value = other;
            index = otherIndex;
        }
    }
    void operator+=(const TFound &other) { Take(other.value, other.index); }
};

template<int kSign>
TExtreme FindExtreme(const float *data, qint64 count, bool isComplex)
{
    using TPart = TFound<kSign>;
    return WithValues(data, isComplex, [count](auto value) -> TExtreme {
        return GatherParts<TPart>(count, kElementsPerPiece, [value](qint64 begin, qint64 end) {
            TPart part;
            // Indices count from the start of the data, not of the piece, so parts can be merged
            // without an offset.
            for (qint64 i = begin; i < end; ++i)
                part.Take(value(i), i);
            return part;
        });
    });
}

} // namespace

// Here count is in elements: complex data must hold twice as many floats, and their moduli are
// measured.
TStatistics MeasureElements(const float *data, qint64 count, bool isComplex)
{
    return WithValues(data, isComplex, [count](auto value) { return MeasureAll(count, value); });
}

TExtreme FindLargest(const float *data, qint64 count, bool isComplex)
{
    return FindExtreme<1>(data, count, isComplex);
}

TExtreme FindSmallest(const float *data, qint64 count, bool isComplex)
{
    return FindExtreme<-1>(data, count, isComplex);
}

double NormOfFloats(const float *data, qint64 floats)
{
    const auto value = [data](qint64 i) { return data[i]; };
    return std::sqrt(GatherParts<TSums>(floats, kElementsPerPiece, [value](qint64 begin, qint64 end) {
        // With reference 0 the squared distances are the squares of the values. A complex number
        // counts by its two floats, so 3+4i alone has the norm √(9 + 16) = 5.
        return MeasureRun(begin, end, 0, value);
    }).squares);
}

void TArray::ComputeStatistics()
{
    // One pass serves all four fields, where asking for them one by one would take several.
    const TStatistics all = Measure(*this);
    mean = all.mean;
    sigma = all.sigma;
    min = all.min;
    max = all.max;
}

float TArray::Min()
{
    min = Measure(*this).min;
    return min;
}

float TArray::Max()
{
    // A stored maximum is returned without a look at the elements. Whatever changes them must
    // therefore put kStatNotComputed back, or the old value lives on; the same holds for Mean and
    // Sigma.
    if (max == float(kStatNotComputed))
        max = Measure(*this).max;
    return max;
}

double TArray::Mean()
{
    if (mean == kStatNotComputed)
        mean = Measure(*this).mean;
    return mean;
}

double TArray::Sigma()
{
    if (sigma == kStatNotComputed)
        sigma = Measure(*this).sigma;
    return sigma;
}

double TArray::RMS() const
{
    return Measure(*this).rms;
}

float TArray::Min(const DRect &region) const
{
    return Measure(*this, region).min;
}

float TArray::Max(const DRect &region) const
{
    return Measure(*this, region).max;
}

double TArray::Mean(const DRect &region) const
{
    return Measure(*this, region).mean;
}

double TArray::Sigma(const DRect &region) const
{
    return Measure(*this, region).sigma;
}

double TArray::RMS(const DRect &region) const
{
    return Measure(*this, region).rms;
}

std::complex<float> TArray::ComplexMin(const DRect &region) const
{
    return MeasureParts(*this, region, &TStatistics::min);
}

std::complex<float> TArray::ComplexMax(const DRect &region) const
{
    return MeasureParts(*this, region, &TStatistics::max);
}

std::complex<float> TArray::ComplexMean(const DRect &region) const
{
    return MeasureParts(*this, region, &TStatistics::mean);
}

std::complex<float> TArray::ComplexRMS(const DRect &region) const
{
    return MeasureParts(*this, region, &TStatistics::rms);
}

std::complex<float> TArray::ComplexSigma(const DRect &region) const
{
    return MeasureParts(*this, region, &TStatistics::sigma);
}

float TArray::MaxWithPosition(int &x, int &y)
{
    const TExtreme found = FindLargest(Read(), count, isComplex);
    // Index 23 in rows of 10 is column 3 of row 2. A width of 0 counts as 1, so that an empty
    // array doesn't divide by zero.
    x = int(found.index % std::max(width, 1));
    y = int(found.index / std::max(width, 1));
    max = found.value;
    return max;
}

float TArray::MinWithPosition(int &x, int &y)
{
    const TExtreme found = FindSmallest(Read(), count, isComplex);
    x = int(found.index % std::max(width, 1));
    y = int(found.index / std::max(width, 1));
    min = found.value;
    return min;
}

float TArray::Median(bool ignoreZeros) const
{
    if (!isComplex)
        return MedianOfFloats(Read(), count, ignoreZeros);
    // The moduli are made in a copy, because the array itself must keep its complex elements.
    TArray moduli = *this;
    moduli.ToModulus(false);
    return MedianOfFloats(moduli.Read(), moduli.count, ignoreZeros);
}

double TArray::Norm() const
{
    return NormOfFloats(Read(), FloatCount());
}

void TArray::SortValues()
{
    // Sorts in place; complex numbers have no order of their own, so their moduli decide.
    if (isComplex)
        SortComplexByModulus(Write(), count);
    else
        SortFloats(Write(), count);
}
