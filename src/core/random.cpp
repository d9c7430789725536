#include "core/random.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>

// The minimal standard generator of Park and Miller with the shuffle of Bays
// and Durham, which removes its correlation between neighbours.

namespace {

constexpr std::int32_t kModulus = 2147483647;
constexpr std::int32_t kMultiplier = 16807;
constexpr int kTableSize = 32;
constexpr int kWarmUp = 8;

struct TGenerator {
    std::int32_t state;
    std::int32_t output = 0; ///< last taken out of the table; 0 before it is filled
    std::int32_t table[kTableSize] = {};

    explicit TGenerator(std::int32_t seed) : state(std::max(seed, 1)) {}

    std::int32_t Advance()
    {
        state = std::int32_t(std::int64_t(state) * kMultiplier % kModulus);
        return state;
    }

    void Fill()
    {
        for (int i = 0; i < kWarmUp; ++i)
            Advance();
        for (int i = kTableSize - 1; i >= 0; --i)
            table[i] = Advance();
        output = table[0];
    }

    std::int32_t Next()
    {
        if (output == 0)
            Fill();
        const std::int32_t fresh = Advance();
        std::int32_t &entry = table[output / (kModulus / kTableSize + 1)];
        output = entry;
        entry = fresh;
        return output;
    }
};

std::int32_t TimeAsSeed(std::time_t seconds)
{
    return std::int32_t(seconds % kModulus);
}

TGenerator Generator(TimeAsSeed(std::time(nullptr) / 2));

// The polar method makes deviates in pairs.
bool HaveSavedGaussian = false;
float SavedGaussian = 0;

} // namespace

double UniformDeviate()
{
    return std::min(Generator.Next() / double(kModulus), 1 - 1.2e-7);
}

double RandomScaled(double factor)
{
    return UniformDeviate() * factor;
}

double GaussianDeviate(double width)
{
    const float scale = float(width / std::sqrt(std::log(2.0)));
    if (HaveSavedGaussian) {
        HaveSavedGaussian = false;
        return SavedGaussian * scale;
    }
    float a, b, square;
    do {
        a = float(2 * UniformDeviate() - 1);
        b = float(2 * UniformDeviate() - 1);
        square = a * a + b * b;
    } while (square >= 1 || square == 0);
    const float factor = float(std::sqrt(-2.0 * std::log(square) / square));
    SavedGaussian = a * factor;
    HaveSavedGaussian = true;
    return b * factor * scale;
}

void SeedRandom()
{
    const std::time_t now = std::time(nullptr);
    SeedRandom(TimeAsSeed(now));
    std::srand(unsigned(now)); // for the parts that draw from the library
}

void SeedRandom(std::int32_t seed)
{
    Generator = TGenerator(seed);
    HaveSavedGaussian = false;
}
