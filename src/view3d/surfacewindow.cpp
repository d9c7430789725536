/*
 * Draws an image as a surface in a 3-D graph and keeps the plot in step with it. The pixels are
 * reduced to at most 1024 points a side, and both heights and colours are kept as last shown, so
 * that the graph is only touched when they differ. Redraw() compares both, while a paint event of
 * the central widget compares the colours alone. Window and image refer to each other: the image's
 * widget is this window while it is shown, and LetGo() undoes that before the reference is
 * dropped.
 */
#include "view3d/surfacewindow.h"

#include "core/clipboard.h"
#include "core/parallel.h"
#include "documents/imagefunctions.h"
#include "frame/screen.h"
#include "view3d/controls.h"
#include "view3d/renderedwindow.h"

#include <Q3DCamera>
#include <Q3DScene>
#include <Q3DSurface>
#include <Q3DTheme>
#include <QSurface3DSeries>
#include <QVBoxLayout>
#include <QValue3DAxis>

#include <algorithm>
#include <cmath>

using namespace QtDataVisualization;

namespace {

constexpr int kMostPoints = 1024; // along a side; more take gigabytes

/// The points along a side, and the pixels that each of them stands for.
struct TSide {
    // Up to the limit each point is one pixel; beyond it FirstPixel() shares the pixels out.
    explicit TSide(int size) : size(size), points(std::min(size, kMostPoints)) {}

    // With 3000 pixels and 1024 points, point 1 begins at pixel 2 and point 2 at pixel 5, so point
    // 1 covers 2 to 4. FirstPixel(points) is size, hence no pixel is left over. The product needs
    // 64 bits for very long sides.
    int FirstPixel(int point) const { return int(qint64(point) * size / points); } ///< the next one's ends it
    float PlaceOf(int point) const
    {
        // Spreads the points so that the last one lies on pixel size - 1, where the axis ends.
        // With 2048 pixels point 1023 is placed at 2047, though its pixels begin at 2046.
        return size <= kMostPoints ? float(point) : std::round(float(point) * float(size - 1) / (kMostPoints - 1));
    }

    int size, points;
};

/// Without what isn't finite.
double MeanOf(const TImage &image)
{
    const float *const values = image.array.Read();
    const qint64 count = qint64(image.width) * image.height, step = image.isComplex ? 2 : 1;
    double sum = 0;
    qint64 finite = 0;
    for (qint64 i = 0; i < count * step; i += step) {
        if (std::isfinite(values[i])) {
            sum += double(values[i]);
            ++finite;
        }
    }
    // Without a finite pixel this avoids 0 / 0, whose NaN would spoil each comparison with the
    // mean.
    return finite > 0 ? sum / double(finite) : 0;
}

/// Row by row. Of several pixels the one furthest from the mean of all is shown, so that no
/// narrow peak is left out. What isn't finite is as low as the lowest.
std::vector<float> HeightsOf(const TImage &image)
{
    const TSide columns(image.width), rows(image.height);
    const double mean = MeanOf(image);
    // NAN marks a point for which no finite pixel has been met yet.
    std::vector<float> heights(size_t(columns.points) * size_t(rows.points), NAN);
    // Each row of points writes its own stretch of heights, so the threads need no lock.
    ParallelRanges(rows.points, 16, [&](qint64 begin, qint64 end) {
        for (int row = int(begin); row < end; ++row) {
            for (int y = rows.FirstPixel(row); y < rows.FirstPixel(row + 1); ++y) {
                float *height = &heights[size_t(row) * size_t(columns.points)];
                for (int column = 0; column < columns.points; ++column, ++height) {
                    for (int x = columns.FirstPixel(column); x < columns.FirstPixel(column + 1); ++x) {
                        const float value = image.ValueAt(x, y);
                        // The comparison is negated so that the first finite value gets in:
                        // against a NAN height it is false. With a mean of 10 and pixels 12, 5 and
                        // 14, 12 replaces NAN, 5 replaces 12 as it is 5 away, and 14 is dropped as
                        // it is only 4 away. At equal distance the earlier pixel stays.
                        if (std::isfinite(value) && !(std::abs(value - mean) <= std::abs(*height - mean)))
                            *height = value;
                    }
                }
            }
        }
    });
    float lowest = HUGE_VALF;
    for (const float height : heights)
        lowest = std::min(lowest, std::isnan(height) ? lowest : height);
    // If no pixel is finite, lowest is still infinite and the surface lies flat at 0. No NAN may
    // remain: it equals nothing, not even itself, so ShowHeights() would take the heights for
    // changed each time.
    std::replace_if(
        heights.begin(), heights.end(), [](float height) { return std::isnan(height); },
        std::isfinite(lowest) ? lowest : 0);
    return heights;
}

QLinearGradient GradientOf(const QVector<QRgb> &colors)
{
    QLinearGradient gradient;
    // Colour i of n stands at i / n, so the last of 256 would end at 255 / 256; it is set once
    // more at 1 to close the gradient. An empty table leaves the default gradient.
    for (int i = 0; i < colors.size(); ++i)
        gradient.setColorAt(double(i) / colors.size(), QColor(colors[i]));
    if (!colors.isEmpty())
        gradient.setColorAt(1, QColor(colors.last()));
    return gradient;
}

void SetUpAxis(QValue3DAxis &axis, const QString &title)
{
    axis.setTitle(title);
    axis.setTitleVisible(true);
}

} // namespace

TView *OpenSurfaceWindow(TImage *image)
{
    return HasOpenGL() ? new TSurfaceWindow(image) : nullptr;
}

TSurfaceWindow::TSurfaceWindow(TImage *image) : mImage(image), mGraph(new Q3DSurface)
{
    kind = Code("srfc");
    // Who changes an image has its view painted. The graph paints itself; the line around it
    // is what tells the window.
    auto *const content = new QWidget;
    auto *const layout = new QVBoxLayout(content);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->addWidget(QWidget::createWindowContainer(mGraph));
    content->installEventFilter(this);
    setCentralWidget(content);

    auto *const series = new QSurface3DSeries;
    series->setItemLabelFormat("(@xLabel, @zLabel): @yLabel");
    series->setDrawMode(QSurface3DSeries::DrawSurface);
    series->setFlatShadingEnabled(false);
    mGraph->setShadowQuality(QAbstract3DGraph::ShadowQualityNone); // not every machine draws them
    mGraph->scene()->activeCamera()->setCameraPreset(Q3DCamera::CameraPresetFrontHigh);
    mGraph->scene()->activeCamera()->setZoomLevel(88); // so that the title in front is seen too
    mGraph->activeTheme()->setType(Q3DTheme::ThemeDigia);
    // The series has to be in the graph before ShowHeights() and ShowColors() are called below, as
    // both take the first of its list.
    mGraph->addSeries(series);
    SetUpAxis(*mGraph->axisX(), "[COLUMN]");
    SetUpAxis(*mGraph->axisZ(), "[ROW]");
    SetUpAxis(*mGraph->axisY(), "Intensity");
    SetUpLabels(*mGraph->activeTheme(), {mGraph->axisX(), mGraph->axisY(), mGraph->axisZ()});
    mGraph->axisX()->setLabelFormat("%.0f");
    mGraph->axisZ()->setLabelFormat("%.0f");
    mGraph->axisZ()->setReversed(true); // the first row lies behind, as it is the upper one
    mGraph->axisY()->setAutoAdjustRange(true);
    ShowHeights();
    ShowColors();

    SetupMenuCallBacks();
    MoveIntoRoom(this);
    image->displayType = kSurface;
    SetViewOf(*image, this);
    TakePlace(*image);
    show();
    bringToFront();
}

TSurfaceWindow::~TSurfaceWindow()
{
    // Harmless after an earlier LetGo(), which has left mImage empty.
    LetGo();
}

/// A closed window is deleted later. Its image must be free by then.
void TSurfaceWindow::LetGo()
{
    // Another window may have become the view of the image meanwhile; its entry must stay.
    if (mImage && mImage->widget == this)
        SetViewOf(*mImage, nullptr);
    mImage = nullptr;
}

// --- the plot

void TSurfaceWindow::ShowHeights()
{
    std::vector<float> heights = HeightsOf(*mImage);
    if (heights == mHeights)
        return;
    mHeights = std::move(heights);
    const TSide columns(mImage->width), rows(mImage->height);
    auto *const data = new QSurfaceDataArray;
    // Walks through the heights in the order in which HeightsOf() wrote them, row by row.
    const float *height = mHeights.data();
    for (int row = 0; row < rows.points; ++row) {
        auto *const line = new QSurfaceDataRow;
        line->reserve(columns.points);
        for (int column = 0; column < columns.points; ++column)
            line->append(QVector3D(columns.PlaceOf(column), *height++, rows.PlaceOf(row)));
        data->append(line);
    }
    mGraph->axisX()->setRange(0, float(mImage->width - 1));
    mGraph->axisZ()->setRange(0, float(mImage->height - 1));
    // The proxy takes over the array with its rows and deletes the former one.
    mGraph->seriesList().first()->dataProxy()->resetArray(data);
}

void TSurfaceWindow::ShowColors()
{
    const TImagePalette &palette = mImage->palette ? *mImage->palette : BuiltInPalette(mImage->paletteKind);
    // This runs at each paint of the central widget, so an unchanged table has to end it early.
    if (mColors == palette.colours)
        return;
    mColors = palette.colours;
    QSurface3DSeries *const series = mGraph->seriesList().first();
    series->setBaseGradient(GradientOf(mColors));
    series->setColorStyle(Q3DTheme::ColorStyleRangeGradient);
}

bool TSurfaceWindow::eventFilter(QObject *watched, QEvent *event)
{
    // Catches a palette that was changed without a call of Redraw(). Heights aren't compared here,
    // since that reads every pixel. After LetGo() there is no image to ask. The event is passed on
    // in either case, so the widget is still painted.
    if (watched == centralWidget() && event->type() == QEvent::Paint && mImage)
        ShowColors();
    return TWindow::eventFilter(watched, event);
}

void TSurfaceWindow::Redraw()
{
    if (!mImage)
        return;
    ShowHeights();
    ShowColors();
    TWindow::Redraw();
}

QPixmap *TSurfaceWindow::RenderToPixmap()
{
    // No pointer to the new pixmap is kept here, so the caller has to delete it.
    return new QPixmap(QPixmap::fromImage(mGraph->renderToImage()));
}

// --- the image

void TSurfaceWindow::SetShownImage(TImage *image)
{
    // A window that has let go of its image takes no new one.
    if (!image || !mImage)
        return;
    if (mImage.Get() != image) {
        // The old image is released while mImage still holds it; after the assignment it might be
        // gone.
        if (mImage->widget == this)
            SetViewOf(*mImage, nullptr);
        mImage = TRef<TImage>(image);
        SetViewOf(*image, this);
    }
    Redraw();
}

QString TSurfaceWindow::DocumentName() const
{
    return "Surface Plot of " + (!mImage || mImage->name.isEmpty() ? "untitled" : mImage->name);
}

// --- clipboard and files

void TSurfaceWindow::doCommandCopy()
{
    SetClipboardObject(new TImage(*mImage));
    SyncSystemClipboard();
    CopyImageToSystemClipboard(mGraph->renderToImage());
}

void TSurfaceWindow::SaveResult()
{
    mImage->SaveAs();
}

void TSurfaceWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionSave"}, IsModified());
    // There is nothing to save once LetGo() has been called.
    EnableActions({"actionSave_As"}, bool(mImage));
}
