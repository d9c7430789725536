/*
 * Allocates, widens and prints blocks of numbers that are kept as doubles or as pairs of real and
 * imaginary part. A failed allocation reaches the caller as a TScriptException with its own text.
 */
#include "core/numberblock.h"

#include "core/format.h"
#include "core/numbers.h"

#include <algorithm>
#include <cmath>
#include <new>

std::vector<double> NewNumbers(double count, const QString &failure)
{
    try {
        if (count < 0 || count > 1e15)
            throw std::bad_alloc();
        return std::vector<double>(std::size_t(count));
    } catch (const std::bad_alloc &) {
        throw TScriptException{failure};
    }
}

void MakePairs(std::vector<double> &numbers, const QString &failure)
{
    // The pairs are built apart, so numbers is unchanged when this throws.
    std::vector<double> pairs = NewNumbers(2 * double(numbers.size()), failure);
    for (std::size_t i = 0; i < numbers.size(); ++i)
        pairs[2 * i] = numbers[i];
    numbers = std::move(pairs);
}

double PhaseInDegrees(TNumber number)
{
    float angle = float(std::arg(number));
    RadToDeg(angle);
    return angle;
}

QString PrintedNumber(double number, double largest)
{
    constexpr double kRounding = 1e-12;
    // Beside a largest of 1000, whatever is below 1e-9 prints as 0.
    return DecimalText(std::fabs(number) < kRounding * largest ? 0 : number, 2);
}

double Largest(const std::vector<double> &numbers)
{
    double largest = 0;
    for (const double number : numbers)
        if (std::isfinite(number))
            largest = std::max(largest, std::fabs(number));
    return largest;
}
