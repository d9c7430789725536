#include "core/sorting.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <vector>

namespace {

template<typename TValue, typename TKey>
void SortByKey(TValue *values, qint64 n, bool ascending, TKey key)
{
    // Values that are no numbers have no place in the order, so they go to the end.
    TValue *const end = std::partition(values, values + std::max<qint64>(n, 0),
                                       [key](const TValue &value) { return !std::isnan(key(value)); });
    if (ascending)
        std::sort(values, end, [key](const TValue &a, const TValue &b) { return key(a) < key(b); });
    else
        std::sort(values, end, [key](const TValue &a, const TValue &b) { return key(a) > key(b); });
}

} // namespace

void ShellSortFloat(float *values, qint64 n)
{
    SortByKey(values, n, true, [](float value) { return value; });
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
    SortByKey(reinterpret_cast<TComplex *>(values), n, true, [](const TComplex &value) { return std::norm(value); });
}

float MedianOfFloats(const float *values, qint64 n, bool skipZeros)
{
    if (n <= 0)
        return 0;
    std::vector<float> copy(values, values + n);
    // Zeros are only skipped where nothing lies below them.
    if (skipZeros && *std::min_element(copy.begin(), copy.end()) == 0)
        std::erase(copy, 0.0f);
    if (copy.empty())
        return 0;
    const auto middle = copy.begin() + copy.size() / 2;
    std::nth_element(copy.begin(), middle, copy.end());
    if (copy.size() % 2 == 1)
        return *middle;
    return (*std::max_element(copy.begin(), middle) + *middle) * 0.5f;
}
