/*
 * Takes jumps of whole turns out of phases by walking away from a start, so that each value is
 * compared with a neighbour that is already corrected. UnwrapPhaseXY and UnwrapPhaseYX share
 * Unwrap, which works on a copy and is told whether rows or columns go first; UnwrapPhase treats
 * just the first row.
 */
#include "processing/phaseunwrap.h"

#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"

#include <cmath>

namespace {

/// The largest step that stays.
float LargestStep(float tolerance)
{
    return float(TwoPi) - tolerance;
}

// With a tolerance of 0.5 the limit is 5.78: a step of 6.5 loses round(6.5 / 2π) = 1 turn and
// leaves 0.22. Steps under π stay even with a large tolerance, as they round to 0 turns.
void Correct(float &phase, float neighbour, float largestStep)
{
    const float step = phase - neighbour;
    if (std::abs(step) > largestStep)
        phase = float(phase - std::round(step / TwoPi) * TwoPi);
}

void UnwrapRows(TArray &phases, int start, float largestStep)
{
    float *const first = phases.Write();
    // Rows don't depend on each other, but within a row the order outwards from start matters.
    ParallelRanges(phases.height, RowsPerPiece(phases.width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = first + y * phases.width;
            for (int x = start + 1; x < phases.width; ++x)
                Correct(row[x], row[x - 1], largestStep);
            for (int x = start - 1; x >= 0; --x)
                Correct(row[x], row[x + 1], largestStep);
        }
    });
}

void UnwrapColumns(TArray &phases, int start, float largestStep)
{
    const qint64 width = phases.width;
    float *const first = phases.Write();
    ParallelRanges(width, RowsPerPiece(phases.height), [&](qint64 begin, qint64 end) {
        // Goes through memory row by row. Each thread keeps to its own columns, in which the
        // neighbouring row is finished already.
        const auto correctRow = [&](int y, int neighbour) {
            for (qint64 x = begin; x < end; ++x)
                Correct(first[y * width + x], first[neighbour * width + x], largestStep);
        };
        for (int y = start + 1; y < phases.height; ++y)
            correctRow(y, y - 1);
        for (int y = start - 1; y >= 0; --y)
            correctRow(y, y + 1);
    });
}

const char *WhyNoStart(const TImage &image, const DPoint &start)
{
    if (image.isComplex)
        return "Phases are unwrapped in real images only";
    // The later int() cuts −0.5 to 0, hence −1 as the bound; the negated test also turns NaN away.
    if (!(start.x > -1 && start.x < image.width))
        return "X-Position is outside the image";
    if (!(start.y > -1 && start.y < image.height))
        return "Y-Position is outside the image";
    return nullptr;
}

TRef<TImage> Unwrap(const TImage &image, const DPoint &start, float tolerance, bool rowsFirst)
{
    if (const char *const problem = WhyNoStart(image, start)) {
        ShowMessage(problem);
        return {};
    }
    auto result = TRef<TImage>::Adopt(new TImage(image));
    const TPictureOrder order(result->array);
    if (rowsFirst)
        UnwrapRows(result->array, int(start.x), LargestStep(tolerance));
    UnwrapColumns(result->array, int(start.y), LargestStep(tolerance));
    if (!rowsFirst)
        UnwrapRows(result->array, int(start.x), LargestStep(tolerance));
    result->ContentChanged();
    return result;
}

} // namespace

TRef<TImage> UnwrapPhase(const TImage &image, float tolerance)
{
    auto result = TRef<TImage>::Adopt(new TImage(image));
    const TPictureOrder order(result->array);
    const int floats = image.isComplex ? 2 : 1;
    // Begins at the last float of the first element, which in a real image is the value itself.
    float *const phases = result->array.Write() + floats - 1;
    for (int x = 1; x < image.width; ++x)
        Correct(phases[x * floats], phases[(x - 1) * floats], LargestStep(tolerance));
    result->ContentChanged();
    result->SetDisplayType(kLines);
    return result;
}

TRef<TImage> UnwrapPhaseXY(const TImage &image, const DPoint &start, float tolerance)
{
    return Unwrap(image, start, tolerance, true);
}

TRef<TImage> UnwrapPhaseYX(const TImage &image, const DPoint &start, float tolerance)
{
    return Unwrap(image, start, tolerance, false);
}
