/*
 * Vets values and images before an operation uses them; the caller only has to stop on false, as
 * the user has already been told why.
 */
#include "processing/checks.h"

#include "core/report.h"
#include "documents/image.h"

#include <cmath>

namespace {

bool Accept(bool fits, const char *what, const char *demand)
{
    if (!fits)
        ShowMessage(QString("The %1 must %2").arg(what, demand));
    return fits;
}

} // namespace

bool IsNumber(const char *what, double value)
{
    return Accept(std::isfinite(value), what, "be a number");
}

bool IsAboveZero(const char *what, double value)
{
    // Infinity is above 0 too, so the comparison alone would let it through.
    return Accept(std::isfinite(value) && value > 0, what, "be above 0");
}

bool IsNotNegative(const char *what, double value)
{
    return Accept(std::isfinite(value) && value >= 0, what, "not be negative");
}

bool AreInRealSpace(const TImage &first, const TImage &second)
{
    if (first.InRealSpace() && second.InRealSpace())
        return true;
    ShowMessage("Images need to be real");
    return false;
}
