/*
 * Holds the curves of a view with their axes and converts between pixels, data and samples. Images
 * enter through SetImage, ImageChanged or Follow, and single points through AddPoint, which needs
 * no image; much of the code therefore allows for a null mImage. ImageChanged exchanges the image,
 * reads the curves and their extents, and then resets the axes if asked. Changes of axes or style
 * end in AxesChanged, which updates dialog, read-out and view. Objects placed in axis units or
 * sample numbers have to be converted with the old axis or curve, so that is noted before the new
 * one takes over.
 */
#include "graphs/plot.h"

#include "core/clipboard.h"
#include "core/format.h"
#include "core/host.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/tabletext.h"
#include "displayobjects/lattice.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/curvelengths.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "fileformats/imagesave.h"
#include "frame/imagecontrolwindow.h"
#include "frame/objectview.h"
#include "frame/printing.h"
#include "graphs/graphruler.h"
#include "graphs/graphstyledialog.h"

#include <QPainter>
#include <QWidget>

#include <algorithm>

namespace {

/// Compares steps, allowing for the precision of values far from 0.
bool IsUneven(const std::vector<float> &x, int count)
{
    // A single point has no step, and two equal values at the start count as even.
    if (count < 2 || x[0] == x[1])
        return false;
    // Only the first step is compared with the mean of all: 0, 1, 2, 3 is even, while 0, 1, 4, 9
    // has a first step of 1 and a mean of 3.
    const double step = double(x[1]) - x[0], mean = (double(x[count - 1]) - x[0]) / (count - 1);
    // A float holds about seven digits, so the rounding of x grows with its size. At 1000000 this
    // allows a difference of 0.2, near 10 only 0.000002.
    const double precision = 2e-7 * std::max(std::abs(x[0]), std::abs(x[count - 1]));
    return std::abs(mean - step) > 1e-5 * std::abs(step) + precision;
}

} // namespace

FRGBColor CurveColor(double turn)
{
    // The saturation of the first curve is their value, its value the hue to begin with.
    float value, hue, saturation;
    GetColorHsv(RGBToColor(TGraphStyle().color), value, hue, saturation);
    // turn is a fraction of the colour circle, at most 1, so that taking off 1 once is enough: 0.6
    // and 0.75 give 0.35.
    const double newHue = value + turn;
    return ColorToRGB(QColor::fromHsvF(newHue > 1 ? newHue - 1 : newHue, hue, saturation));
}

TPlot::TPlot(TObjectView &view, const THabits &habits) : mView(view), mHabits(habits) {}

TPlot::~TPlot()
{
    // The dialog refers to this plot and must not outlive it.
    delete mStyleDialog;
    UnmarkTrace();
    // Others may still hold the image, and another view may show it by now, so only a link to this
    // view is undone.
    if (mImage && mImage->widget == &mView)
        SetViewOf(*mImage, nullptr);
}

void TPlot::Update()
{
    mView.Widget()->update();
}

// --- the image

void TPlot::BindImage()
{
    if (!mImage)
        return;
    SetViewOf(*mImage, &mView);
    // Its part is chosen in the menu; as x/y data it would mean something else once it is back.
    if (mImage->isComplex && !mImage->InRealSpace() && mImage->displayType == kLines)
        mImage->displayType = kComplexLines;
    mImage->newValues = TNews::kNone; // they are read from here on
    RefreshImageControl(mImage.Get());
}

// A fresh start: as the curves are cleared, all of them get new styles. ImageChanged alone keeps
// the styles of the curves that remain. Null empties the plot.
void TPlot::SetImage(TImage *image)
{
    RemoveCursor();
    delete mStyleDialog;
    mTrace = nullptr;
    curves.clear();
    activeCurve = 0;
    ImageChanged(image, true);
}

// Also used with the same image when its values have changed; then the reference stays and the
// curves are merely read again.
void TPlot::ImageChanged(TImage *image, bool resetAxes)
{
    if (image != mImage.Get()) {
        if (image && activeCurve >= CountCurves(*image))
            SetActiveCurve(0); // while the samples that peaks count are still there
        // The old image is held until the end of this block, so that it still exists when its link
        // to the view is undone.
        const TRef<TImage> old = std::exchange(mImage, TRef<TImage>(image));
        if (old && old->widget == &mView)
            SetViewOf(*old, nullptr);
    }
    BindImage();
    ReadCurves();
    if (resetAxes)
        ResetAxes();
    if (mCursor)
        MoveCursor(mCursor->x);
    Update();
}

void TPlot::ReadCurves()
{
    mPicture = QImage();
    const int before = int(curves.size()), count = mImage ? CountCurves(*mImage) : 0;
    // Curves that remain keep their styles. Going from 3 to 5, only those at index 3 and 4 are
    // new, and StyleCurves starts at 3.
    curves.resize(count);
    for (int i = 0; i < count; ++i) {
        TPlottedCurve &curve = curves[i];
        // Assigns only the TCurve part, so the style beside it survives each reading.
        static_cast<TCurve &>(curve) = CurveOf(*mImage, i);
        curve.count = CurveLength(*mImage, i);
    }
    if (count > before)
        StyleCurves(before);
    // The upper limit is kept at 0 without curves, as clamp needs its limits in order. activeCurve
    // is then 0 although there is no curve 0.
    activeCurve = std::clamp(activeCurve, 0, std::max(count - 1, 0));
    mSamples = mImage ? SampleAxis(*mImage) : TSampleAxis();
    mSelectionAxis = mImage ? SelectionAxis(*mImage) : TSampleAxis();
    FindExtents();
}

void TPlot::CalibrationChanged()
{
    if (!mImage)
        return;
    // mSamples is still the axis as last read, so the comparison tells whether the places have
    // moved or only the unit has changed.
    const TSampleAxis before = mSamples, now = SampleAxis(*mImage);
    if (before.first != now.first || before.step != now.step) { // else the unit is another
        // Taken out first, or ImageChanged would place the cursor at its old x on the new axis. It
        // returns below at the same sample.
        const std::optional<DPoint> cursor = std::exchange(mCursor, std::nullopt);
        ImageChanged(mImage.Get(), true);
        MoveMeasures(before);
        if (cursor)
            MoveCursor(PlaceFrom(before, cursor->x));
    }
    mView.RefreshReadOut();
    Update();
}

/// Where what was read off another axis of the same samples lies now.
double TPlot::PlaceFrom(const TSampleAxis &axis, double x) const
{
    // Goes through the sample number: if the first place stays 0 and the step goes from 1 to 0.5,
    // x = 10 becomes 5. The step of the old axis must not be 0.
    return mSamples.first + (x - axis.first) / axis.step * mSamples.step;
}

void TPlot::MoveMeasures(const TSampleAxis &from)
{
    if (!mView.DisplayObjects() || (from.first == mSamples.first && from.step == mSamples.step))
        return;
    for (TObject *const object : *mView.DisplayObjects()) {
        if (auto *const ruler = dynamic_cast<TGraphRuler *>(object)) {
            ruler->firstX = PlaceFrom(from, ruler->firstX);
            ruler->secondX = PlaceFrom(from, ruler->secondX);
        } else if (auto *const lattice = dynamic_cast<TLattice *>(object)) {
            // U counts from the origin, so its tip is converted as a place, while the old origin
            // is still there. If the step is halved from a first place of 0, origin 10 with U 4
            // has its tip at 14; that becomes 7, the origin 5 and U 2.
            const double tip = PlaceFrom(from, lattice->origin.x + lattice->U.x);
            lattice->origin.x = PlaceFrom(from, lattice->origin.x);
            lattice->U.x = tip - lattice->origin.x;
            lattice->VectorsChanged();
        }
    }
}

void TPlot::FindExtents()
{
    xExtent = yExtent = {};
    for (const TPlottedCurve &curve : curves)
        for (int i = 0; i < curve.count; ++i) {
            xExtent.Include(curve.x[i]);
            yExtent.Include(curve.y[i]);
        }
}

bool TPlot::IsArgandPlot() const
{
    return mImage && IsShownAsArgandPlot(*mImage);
}

// Needs an image and, for x/y points, a first curve. Even points and plain samples are filled when
// there is one curve and drawn as lines when there are several; uneven points are not joined.
int TPlot::PlotStyle() const
{
    switch (CurveKind(*mImage)) {
    case TCurveKind::kArgandPlot:
    case TCurveKind::kRowPairs: return TGraphStyle::kPointsAndLine;
    case TCurveKind::kComplexSamples: return TGraphStyle::kPoints;
    case TCurveKind::kPoints:
        if (IsUneven(curves[0].x, curves[0].count))
            return TGraphStyle::kPoints;
        break;
    case TCurveKind::kSamples: break;
    }
    return curves.size() > 1 ? TGraphStyle::kLine : TGraphStyle::kFilled;
}

void TPlot::StyleCurves(int firstNew)
{
    const int count = int(curves.size());
    // New curves inherit markers, grid and the like from curve 0, or from the defaults when all
    // are new. Draw style and colour are then set for each. Of four new curves, the one at index 1
    // is a quarter of the colour circle away from the first, which keeps its colour.
    const TGraphStyle first = firstNew ? curves[0].style : TGraphStyle();
    for (int i = firstNew; i < count; ++i) {
        TGraphStyle &style = curves[i].style = first;
        style.drawStyle = PlotStyle();
        if (i > 0)
            style.color = CurveColor(double(i) / count);
    }
}

void TPlot::SetColors(const TArray &colors)
{
    // A complex value takes two floats, so the real parts of red, green and blue lie at 0, 2 and
    // 4, otherwise at 0, 1 and 2. Each row needs three values. The opacity stays, as do curves
    // without a row.
    const int floats = colors.isComplex ? 2 : 1;
    for (int i = 0; i < std::min(int(curves.size()), colors.height); ++i) {
        const float *const entry = colors.PixelPtr(0, i);
        FRGBColor &color = curves[i].style.color;
        color = {entry[0], entry[floats], entry[2 * floats], color.alpha};
    }
    AxesChanged();
}

int TPlot::ActiveCurve() const
{
    // Limited by the rows of the image itself, which may differ from the curves until they are
    // read again.
    return mImage ? std::clamp(activeCurve, 0, std::max(CountCurves(*mImage) - 1, 0)) : 0;
}

// Rewrites the peaks so that they keep their x places while their numbers count samples of another
// curve. It has to run before activeCurve changes, because the old curve tells what the numbers
// mean now.
void TPlot::CountSamplesOf(int curve)
{
    const int before = ActiveCurve();
    if (!mImage || !mView.DisplayObjects() || curve >= CountCurves(*mImage) || curves[before].x == curves[curve].x)
        return;
    const auto sampleOf = [&](double sample) {
        return SampleAt(*mImage, curve, PlaceOfSample(*mImage, before, sample));
    };
    const auto move = [&](auto &x, float &width) {
        // x is overwritten next, but the width still needs the old place.
        const double place = x;
        x = std::decay_t<decltype(x)>(sampleOf(place));
        // Both edges are converted, since samples may be unevenly spaced: a peak at 10 with width
        // 4 asks for 8 and 12. Where x runs backwards the difference is negative, hence the
        // absolute value.
        width = float(std::abs(sampleOf(place + width / 2) - sampleOf(place - width / 2)));
    };
    for (TObject *const object : *mView.DisplayObjects()) {
        if (auto *const list = dynamic_cast<TPeakList *>(object)) {
            for (const auto &peak : list->Peaks())
                move(peak->x, peak->width);
        } else if (auto *const array = dynamic_cast<TPeakArray *>(object)) {
            for (int i = 0; i < array->count; ++i)
                move(array->x[i], array->width[i]);
        }
    }
}

void TPlot::SetActiveCurve(int index)
{
    // An index out of range becomes the nearest curve, or 0 when there is none.
    const int chosen = std::clamp(index, 0, std::max(int(curves.size()) - 1, 0));
    CountSamplesOf(chosen);
    activeCurve = chosen;
    if (!IsArgandPlot())
        RemoveCursor();
    AxesChanged();
}

QString TPlot::XUnit() const
{
    if (!mImage)
        return {};
    const TCurveKind kind = CurveKind(*mImage);
    // Samples lie along the image and take its unit, even Pixels. For x/y points Pixels means that
    // there is no unit.
    const bool isAlongImage = kind == TCurveKind::kSamples || kind == TCurveKind::kComplexSamples;
    const bool hasUnit = isAlongImage || (kind == TCurveKind::kPoints && mImage->unitX != "Pixels");
    return hasUnit ? mImage->unitX : QString();
}

QString TPlot::YUnit() const
{
    // An image has one unit for both of its axes, but the values of a curve are no lengths.
    static const QStringList kLengths{"1/Pixels", "A", "1/A", "nm", "1/nm"};
    if (!mImage || mImage->unitY == "Pixels")
        return {};
    // With x in nm, samples with nm or A for y show no unit, but eV is shown. Points show the unit
    // of y in either case.
    const bool isOfImage = CurveKind(*mImage) != TCurveKind::kPoints
                           && (mImage->unitY == mImage->unitX || kLengths.contains(mImage->unitY));
    return isOfImage ? QString() : mImage->unitY;
}

// --- a profile, and points

void TPlot::Follow(TLineTrace &trace)
{
    RemoveCursor();
    mTrace = &trace;
    const TArray &profile = *trace.profile;
    // Axes the user has chosen are kept only while the profile has the same number of samples.
    // This must be asked before the image is overwritten below.
    bool keepsAxes = HasChosenAxes() && mImage && mImage->width == profile.width;
    const TSampleAxis before = mSamples;
    if (!mImage)
        mImage = TRef<TImage>::Adopt(new TImage(profile.width, 1));
    // Only row 1 of the profile is plotted, so it must have at least two rows.
    mImage->array = TArray(profile.width, 1, TArray::kReal, profile.PixelPtr(0, 1));
    mImage->ValuesChanged();
    if (const TImage *const source = trace.image) {
        const DPoint way = trace.imageEnd - trace.imageStart;
        // Units per pixel in the direction of the line. A way of 3 by 4 pixels is 5 long; at 0.5
        // units per pixel on both axes it measures 2.5, so the step is 0.5.
        const double step = Length(InUnits(*source, way)) / Length(way);
        mImage->SetCalibration(step, step, *source);
        mImage->ComeFrom(*source); // where it will be saved
        const std::pair<TImageScale, int> shown(*source, source->complexDisplayMode);
        // The exchange stands on the left of && so that the new scale is remembered even when
        // keepsAxes is already false. Another scale or display mode of the source resets the axes.
        keepsAxes = std::exchange(mProfiled, shown) == shown && keepsAxes;
    }
    ImageChanged(mImage.Get(), !keepsAxes);
    // Comes after ImageChanged, because it converts to the mSamples that were read there.
    MoveMeasures(before);
}

void TPlot::MarkTrace(double x1, double x2)
{
    if (!mTrace || !mImage)
        return;
    // From axis units to a sample: at a sampling of 0.5, x = 10 is sample 20.
    const auto sample = [this](double x) { return float(x / mImage->samplingX); };
    const auto isWithin = [this, &sample](double x) { return x >= 0 && sample(x) < float(mImage->width); };
    // An x2 of -1 means that there is no second marker. If either place lies off the profile, both
    // markers go.
    if (!isWithin(x1) || (x2 != -1 && !isWithin(x2)))
        return mTrace->ClearMarkers();
    mTrace->SetMarkers(sample(x1), x2 == -1 ? -1 : sample(x2));
}

void TPlot::UnmarkTrace()
{
    if (mTrace)
        mTrace->ClearMarkers();
}

/// The axes leave room for what is still to come, so that they rarely move.
void TPlot::AddPoint(double x, double y)
{
    const bool isFirst = curves.empty();
    if (isFirst)
        curves.resize(1);
    mPicture = QImage();
    TPlottedCurve &curve = curves[0];
    curve.x.push_back(float(x));
    curve.y.push_back(float(y));
    curve.count = int(curve.x.size());
    xExtent.Include(x);
    yExtent.Include(y);
    if (isFirst) {
        // The value 0 is always part of the first range. A first point at (0, 5) gives x from 0 to
        // 8 and y from 0 to 6; if Take refuses the pair, the widened extent serves.
        yExtent.Include(0);
        xAxis.Take(x, x + 8);
        if (!yAxis.Take(yExtent.min, 1.2 * yExtent.max))
            yAxis = yExtent.Widened();
        return Update();
    }
    // The extent already includes the new point. After values from 0 to 10, a 12 beyond the axis
    // gives a room of 2.4 and a new top of 14.4. Points inside the axes move nothing.
    const double room = 0.2 * yExtent.Span();
    if (x > xAxis.max)
        xAxis.Take(xAxis.min, x + 4);
    if (y < yAxis.min)
        yAxis.Take(yExtent.min - room, yAxis.max);
    if (y > yAxis.max)
        yAxis.Take(yAxis.min, yExtent.max + room);
    Update();
}

// --- pasting and saving

bool TPlot::Paste(const TImage &other)
{
    // Nothing has changed yet when this gives up, be it for want of an image or because the curves
    // could not be joined.
    const TRef<TImage> joined = mImage ? JoinedCurves({mImage.Get(), &other}) : TRef<TImage>();
    if (!joined)
        return false;
    if (CurveKind(*joined) != CurveKind(*mImage)) // as points have none of the image
        joined->unitY = YUnit();
    joined->windowTag = mImage->windowTag;

    // Both values need the old image and must be read before ImageChanged replaces it.
    const TSampleAxis before = SelectionAxis(*mImage);
    // Stretches a selection with the number of rows: from 2 to 3 rows the factor is 1.5, so one
    // from 0 to 2 covers 0 to 3 and still the full height.
    const double moreRows = double(joined->height) / mImage->height;
    ImageChanged(joined.Get(), false);
    if (TSelection *const selection = mView.CurrentSelection()) {
        const TSampleAxis now = SelectionAxis(*joined);
        // Places are the middles of samples, while edges lie half a sample before them, so 0.5 is
        // taken off and put back. If the step goes from 1 to 0.5 with both axes starting at 0,
        // edge 4 becomes 3.5 / 0.5 + 0.5 = 7.5.
        const auto edge = [&](double old) {
            return (before.first + (old - 0.5) * before.step - now.first) / now.step + 0.5;
        };
        const DRect &old = selection->imageRect;
        selection->imageRect = {moreRows * old.top, edge(old.left), moreRows * old.bottom, edge(old.right)};
    }
    const int count = int(curves.size());
    for (int i = 0; i < count; ++i) {
        curves[i].style.drawStyle = PlotStyle();
        // Here the turns begin with one part and end with a full circle, for three curves 1/3, 2/3
        // and 1. So the last curve gets the hue that a first curve has by default.
        if (mHabits.pastingRecolours)
            curves[i].style.color = CurveColor((i + 1.0) / count);
    }
    FindExtents();
    ResetAxes();
    return true;
}

void TPlot::Copy()
{
    if (!mImage && !curves.empty()) {
        // Points that arrived one by one.
        auto *const points = new TImage(RowsOf({curves[0]}, true), 90);
        points->displayType = kArgand;
        SetClipboardObject(points);
    } else if (mImage) {
        auto *const copy = new TImage(*mImage);
        copy->name = mImage->name;
        SetClipboardObject(copy);
    } else {
        return;
    }
    QWidget *const widget = mView.Widget();
    // At a ratio of 2, a widget of 300 by 200 is drawn into 600 by 400 pixels, while Paint goes on
    // in widget coordinates.
    const qreal ratio = widget->devicePixelRatioF();
    QImage picture(widget->size() * ratio, QImage::Format_RGB32);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::white);
    const TWithoutHandles objects(widget);
    QPainter painter(&picture);
    Paint(&painter);
    // The painter has to be finished before the picture is passed on.
    painter.end();
    SyncSystemClipboard(); // which also lets menus offer Paste
    CopyImageToSystemClipboard(picture);
}

void TPlot::PasteCopied()
{
    const auto *const copied = dynamic_cast<TImage *>(InternalClipboard.OldestItem());
    if (!copied || !IsPlotted(*copied))
        return;
    // Each change of the line writes the profile over the values of the image, which would take
    // pasted curves away again.
    if (mTrace)
        return PrintToLog("Cannot Paste Graph into an active line trace");
    if (!Paste(*copied))
        return;
    NotifyImageChanged(mImage.Get(), true);
    ShowInfoOfObject(mImage.Get());
}

QByteArray TPlot::Text() const
{
    QByteArray text;
    // One block for each curve, with a heading, a line for each point and an empty line at the
    // end.
    for (const TPlottedCurve &curve : curves) {
        text += "X\tY\n";
        for (int i = 0; i < curve.count; ++i)
            text += DecimalText(curve.x[i]) + '\t' + DecimalText(curve.y[i]) + '\n';
        text += '\n';
    }
    return text;
}

void TPlot::SaveAsText()
{
    QString path;
    const QString proposed = mImage ? ProposedFile(*mImage, "graph_data", "txt") : "graph_data.txt";
    if (GetSaveFileName("Save Graph Data as Text File:", proposed, path, Code("TEXT")))
        WriteTable(path, Text());
}

// --- axes

/// Without the zero frequency where all others would lie on the x axis beside it.
TAxisRange TPlot::ValuesToShow() const
{
    constexpr double kMost = 10; // times all others
    // Images in real space always show everything, unless their x unit is a reciprocal one.
    if (!mImage || (mImage->InRealSpace() && !mImage->unitX.startsWith("1/")))
        return yExtent;
    TAxisRange others;
    for (const TPlottedCurve &curve : curves)
        for (int i = 0; i < curve.count; ++i)
            if (curve.x[i] != 0)
                others.Include(curve.y[i]);
    // If the values reach from 0 to 1000 at x = 0 but only from 0 to 5 elsewhere, 1000 is more
    // than 10 times 5, and the axis is made for the others. With no usable range beside x = 0 the
    // full extent stays.
    return others.IsUsable() && yExtent.Span() > kMost * others.Span() ? others : yExtent;
}

void TPlot::ResetAxes()
{
    xAxis = mFoundX = xExtent.Widened();
    yAxis = mFoundY = ValuesToShow().WithMargins();
    AxesChanged();
}

// Unlike ResetAxes, this shows a dominant value at x = 0 in full as well.
void TPlot::ShowAllData()
{
    xAxis = mFoundX = xExtent.Widened();
    yAxis = mFoundY = yExtent.Widened();
    AxesChanged();
}

void TPlot::AxesChanged()
{
    // Refresh only reads from the plot; if it wrote to it, the two would call each other without
    // end.
    if (mStyleDialog)
        mStyleDialog->Refresh();
    mView.RefreshReadOut();
    Update();
}

void TPlot::PixelToData(double &x, double &y) const
{
    const QRect frame = mView.GetViewRect();
    // In a frame from 100 to 300 with an axis from 0 to 10, pixel 150 gives 2.5. Pixels count
    // downwards, so y starts from the maximum. The lower bound of 1 prevents a division by zero in
    // a frame without extent.
    x = xAxis.min + (x - frame.left()) / std::max(frame.right() - frame.left(), 1) * xAxis.Span();
    y = yAxis.max - (y - frame.top()) / std::max(frame.bottom() - frame.top(), 1) * yAxis.Span();
}

void TPlot::DataToPixel(double &x, double &y) const
{
    constexpr double kFarAway = 1e6; // still whole pixels
    const QRect frame = mView.GetViewRect();
    // Both axes must have a span other than 0.
    x = frame.left() + (x - xAxis.min) / xAxis.Span() * (frame.right() - frame.left());
    y = frame.top() + (yAxis.max - y) / yAxis.Span() * (frame.bottom() - frame.top());
    // Deep zooming can put points farther away than an int can count, so they are limited before
    // the rounding.
    x = RoundToInt(std::clamp(x, -kFarAway, kFarAway));
    y = RoundToInt(std::clamp(y, -kFarAway, kFarAway));
}

TMapping TPlot::SampleMapping() const
{
    // Written this way the test also catches a span that is not a number.
    if (!mImage || !(xAxis.Span() > 0) || !(yAxis.Span() > 0))
        return {};
    const QRect frame = mView.GetViewRect();
    const TSampleAxis &samples = mSelectionAxis;
    const TAxisRange values = yExtent.Widened();
    const double pixelsX = std::max(frame.right() - frame.left(), 1) / xAxis.Span();
    const double pixelsY = std::max(frame.bottom() - frame.top(), 1) / yAxis.Span();
    TMapping mapping;
    // Pixels for one sample, and for one image row when all rows together cover the range of
    // values. With an axis from 0 to 10 over 200 pixels and a step of 0.5, a sample is 10 pixels
    // wide, and its column begins 5 pixels before its place.
    mapping.zoom = {pixelsX * samples.step, pixelsY * values.Span() / mImage->height};
    // The place of a sample is the middle of its column.
    mapping.offset = {frame.left() + (samples.first - xAxis.min) * pixelsX - mapping.zoom.x / 2,
                      frame.top() + (yAxis.max - values.max) * pixelsY};
    return mapping;
}

bool TPlot::CountsSamples() const
{
    if (activeCurve >= int(curves.size()) || curves[activeCurve].x.empty())
        return false;
    const std::vector<float> &x = curves[activeCurve].x;
    // Looks for the first neighbours that are not exactly 1 apart; finding none means yes. 3, 4, 5
    // passes, while 0, 2, 4 and 0.5, 1.5 don't.
    return x[0] == std::floor(x[0])
           && std::adjacent_find(x.begin(), x.end(), [](float a, float b) { return b != a + 1; }) == x.end();
}

// Moves x to the nearest point of the active curve and gives its y. Beyond the ends of the curve x
// stays as it was and y is 0.
void TPlot::ReadCurve(double &x, double &y) const
{
    y = 0;
    if (activeCurve >= int(curves.size()))
        return;
    const TPlottedCurve &curve = curves[activeCurve];
    // min and max allow for curves that run backwards, and the negated comparisons also turn away
    // an x that is not a number.
    if (curve.count < 1 || !(x >= std::min(curve.x[0], curve.x[curve.count - 1]))
        || !(x <= std::max(curve.x[0], curve.x[curve.count - 1])))
        return;
    int nearest = 0;
    double distance = HUGE_VAL;
    // Looks at every point, as they need not be sorted by x. Of two equally near points the first
    // wins.
    for (int i = 0; i < curve.count; ++i)
        if (const double off = std::abs(curve.x[i] - x); off < distance) {
            distance = off;
            nearest = i;
        }
    x = curve.x[nearest];
    y = curve.y[nearest];
}

int TPlot::NearestCurve(const QPointF &point) const
{
    double place[3] = {point.x(), point.y(), 0};
    // Converts through the view, whose subclasses may have conversions of their own. Distances
    // below are therefore in data units and not in pixels.
    mView.PixelToData(place[0], place[1]);
    int nearest = 0;
    double smallest = HUGE_VAL;
    for (int c = 0; c < int(curves.size()); ++c) {
        const TPlottedCurve &curve = curves[c];
        // A curve with fewer than two points has no stretch and can't be chosen. If no curve has
        // one, the answer is 0.
        for (int i = 0; i + 1 < curve.count; ++i) {
            // The product in the test below is positive when both ends lie on the same side of the
            // point. For x = 5, a stretch from 6 to 7 gives 2 and is passed over, while one from 4
            // to 6 gives -1 and counts.
            const double a[3] = {curve.x[i], curve.y[i], 0}, b[3] = {curve.x[i + 1], curve.y[i + 1], 0};
            // Only the stretches above and below the point count, of which an Argand plot has none.
            if (!IsArgandPlot() && (a[0] - place[0]) * (b[0] - place[0]) > 0)
                continue;
            if (const double distance = PointToSegmentDistance3D(place, a, b); distance < smallest) {
                smallest = distance;
                nearest = c;
            }
        }
    }
    return nearest;
}
