#include "core/sorting.h"

#include "core/grouping.h"
#include "core/pixelloops.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <limits>
#include <vector>

namespace {

/// Whole numbers in the order of the values, with what is no number at the end.
using TOrder = std::uint32_t;

TOrder OrderOf(float value)
{
    const TOrder bits = std::bit_cast<TOrder>(value);
    if (std::isnan(value))
        return ~TOrder(0);
    return bits >> 31 ? ~bits : bits | TOrder(1) << 31;
}

float ValueOf(TOrder order)
{
    return std::bit_cast<float>(order >> 31 ? order & ~(TOrder(1) << 31) : ~order);
}

/// By the digits of a whole number that has the order of the value, from the lowest. Equal
/// ones stay in their order.
template<typename TValue, typename TKey>
void SortByDigits(TValue *values, qint64 n, TKey orderOf)
{
    constexpr int kBits = 8, kDigits = 4, kMask = (1 << kBits) - 1;
    if (n < 2)
        return;
    TPixelBlock block(n * qint64(sizeof(TValue) / sizeof(float)));
    TValue *from = values, *to = reinterpret_cast<TValue *>(block.Write());
    for (int digit = 0; digit < kDigits; ++digit) { // of an even number, so that the last step fills the values
        GroupValues(to, kMask + 1, n, std::max(kElementsPerPiece, n / 64 + 1),
                    [=](qint64 begin, qint64 end, const auto &put) {
                        for (qint64 i = begin; i < end; ++i)
                            put(orderOf(from[i]) >> digit * kBits & kMask, from[i]);
                    });
        std::swap(from, to);
    }
}

/// Values that are no numbers have no place in the order, so they go to the end.
template<typename TValue, typename TKey>
void SortByKey(TValue *values, qint64 n, bool ascending, TKey key)
{
    TValue *const end = std::partition(values, values + std::max<qint64>(n, 0),
                                       [key](const TValue &value) { return !std::isnan(key(value)); });
    if (ascending)
        std::sort(values, end, [key](const TValue &a, const TValue &b) { return key(a) < key(b); });
    else
        std::sort(values, end, [key](const TValue &a, const TValue &b) { return key(a) > key(b); });
}

} // namespace

void SortFloats(float *values, qint64 n)
{
    SortByDigits(values, n, OrderOf);
}

void ShellSortDouble(double *values, qint64 n, bool ascending)
{
    SortByKey(values, n, ascending, [](double value) { return value; });
}

void ShellSortComplexByModulus(double *values, qint64 n, bool ascending)
{
    using TComplex = std::complex<double>;
    SortByKey(reinterpret_cast<TComplex *>(values), n, ascending,
              [](const TComplex &value) { return std::norm(value); });
}

void SortComplexByModulus(float *values, qint64 n)
{
    using TComplex = std::complex<float>;
    SortByDigits(reinterpret_cast<TComplex *>(values), n,
                 [](const TComplex &value) { return OrderOf(std::norm(value)); });
}

// --- median

namespace {

constexpr TOrder kNoNumber = ~TOrder(0);

/// The values between two limits, how many lie below them, and whether all are numbers.
struct TMiddle {
    qint64 below = 0;
    std::vector<TOrder> orders;
    bool areNumbers = true;

    void operator+=(const TMiddle &other)
    {
        below += other.below;
        areNumbers &= other.areNumbers;
        orders.insert(orders.end(), other.orders.begin(), other.orders.end());
    }
};

TMiddle ValuesBetween(const float *values, qint64 n, TOrder low, TOrder high)
{
    return GatherParts<TMiddle>(n, kElementsPerPiece, [=](qint64 begin, qint64 end) {
        TMiddle part;
        for (qint64 i = begin; i < end; ++i) {
            const TOrder order = OrderOf(values[i]);
            part.below += order < low;
            part.areNumbers &= order != kNoNumber;
            if (order - low <= high - low)
                part.orders.push_back(order);
        }
        return part;
    });
}

/// The values around a rank, found by means of a sample; now and then all of them.
TMiddle ValuesAround(const float *values, qint64 n, qint64 rank)
{
    constexpr TOrder kHighest = kNoNumber;
    constexpr qint64 kMany = 1 << 16, kSamples = 1 << 14, kMargin = 320; // five deviations
    if (n < kMany)
        return ValuesBetween(values, n, 0, kHighest);

    // Multiples of the golden ratio spread evenly, but keep no step with any pattern.
    std::vector<TOrder> samples(kSamples);
    for (std::uint32_t i = 0; i < kSamples; ++i)
        samples[i] = OrderOf(values[qint64((quint64(i * 2654435769u) * quint64(n)) >> 32)]);
    std::sort(samples.begin(), samples.end());
    const qint64 place = qint64(double(rank) / double(n) * kSamples);
    const TMiddle middle = ValuesBetween(values, n, place < kMargin ? 0 : samples[place - kMargin],
                                         place + kMargin < kSamples ? samples[place + kMargin] : kHighest);
    const bool holdsBoth = rank > middle.below && rank < middle.below + qint64(middle.orders.size());
    return holdsBoth ? middle : ValuesBetween(values, n, 0, kHighest);
}

} // namespace

float MedianOfFloats(const float *values, qint64 n, bool skipZeros)
{
    if (n <= 0)
        return 0;
    // Zeros are only skipped where nothing lies below them.
    const bool skips = skipZeros && std::none_of(values, values + n, [](float value) { return value < 0; });
    const qint64 first = skips ? std::count(values, values + n, 0.0f) : 0, rest = n - first;
    if (rest == 0)
        return 0;
    const qint64 rank = first + rest / 2;
    TMiddle around = ValuesAround(values, n, rank);
    if (!around.areNumbers)
        return std::numeric_limits<float>::quiet_NaN();
    const auto median = around.orders.begin() + (rank - around.below);
    std::nth_element(around.orders.begin(), median, around.orders.end());
    if (rest % 2 == 1)
        return ValueOf(*median);
    return (ValueOf(*std::max_element(around.orders.begin(), median)) + ValueOf(*median)) * 0.5f;
}
