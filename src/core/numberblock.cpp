#include "core/numberblock.h"

#include "core/numbers.h"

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
