/*
 * Draws two images of equal size as a field of arrows, one image giving the way to the right and
 * the other the way up. The grid is walked row by row, the arrows are gathered in one array, and
 * this is handed to the window of a new blank image after that is shown.
 */
#include "imagewindow/vectormap.h"

#include "core/numbers.h"
#include "core/report.h"
#include "displayobjects/line.h"
#include "displayobjects/linearray.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

/// The multiples of a step that lie at least half of it inside.
template<typename TUse>
void ForEachStep(int size, int step, TUse use)
{
    // With size 12 and step 4 the places are 4 and 8; with step 1 half a step is 0, so every pixel
    // from 0 counts.
    for (int place = step / 2 ? step : 0; place < size - step / 2; place += step)
        use(place);
}

} // namespace

void CreateVectorMap(const TImage &x, const TImage &y, int stepX, int stepY, float magnification,
                     const FRGBColor &color)
{
    if (x.width != y.width || x.height != y.height)
        return ShowMessage("The two images do not have the same dimensions");
    // A step of 0 would keep the loops over the grid from ever ending.
    if (stepX < 1 || stepY < 1)
        return ShowMessage("The steps of a vector map must be at least 1");

    auto arrows = std::make_unique<TLineArray>();
    const auto magnified = [=](float value) { // the limit lies far outside of any image
        return RoundToInt(std::clamp(double(value) * magnification, -1e8, 1e8));
    };
    const auto addArrow = [&](int column, int row) {
        const float right = x.ValueAt(column, row), up = y.ValueAt(column, row);
        // Tested before the clamp, which would let a NaN through to the rounding.
        if (!std::isfinite(right * magnification) || !std::isfinite(up * magnification))
            return;
        // Up is subtracted because rows count downwards: from row 20, 5 up ends at row 15.
        auto *const arrow = new TArrow(column, row, column + magnified(right), row - magnified(up), nullptr);
        arrow->color = color;
        arrow->selected = false;
        arrows->AddLine(arrow);
    };
    ForEachStep(x.height, stepY,
                [&](int row) { ForEachStep(x.width, stepX, [&](int column) { addArrow(column, row); }); });

    const auto canvas = TRef<TImage>::Adopt(new TImage(x.width, x.height));
    canvas->TakeScale(x);
    canvas->whiteBackground = true;
    canvas->SetName("VectorMap");
    canvas->Show();
    // Released only to a widget that takes the array; otherwise the pointer deletes it on return.
    if (canvas->widget)
        canvas->widget->AddDisplayObject(arrows.release());
    canvas->SetModified(false); // no file holds arrows
}
