#include "view3d/surfacewindow.h"

#include "core/clipboard.h"
#include "documents/imagefunctions.h"
#include "frame/screen.h"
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

/// The pixels of one side that are shown.
std::vector<int> ShownPixels(int size)
{
    std::vector<int> pixels(size_t(std::min(size, kMostPoints)));
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = size <= kMostPoints ? int(i) : int(std::lround(double(i) * (size - 1) / (kMostPoints - 1)));
    return pixels;
}

/// Row by row. What isn't finite is as low as the lowest.
std::vector<float> HeightsOf(const TImage &image)
{
    const std::vector<int> columns = ShownPixels(image.width), rows = ShownPixels(image.height);
    std::vector<float> heights;
    heights.reserve(columns.size() * rows.size());
    for (const int row : rows)
        for (const int column : columns)
            heights.push_back(image.ValueAt(column, row));
    float lowest = 0;
    bool isKnown = false;
    for (const float height : heights) {
        if (std::isfinite(height) && !(isKnown && height >= lowest)) {
            lowest = height;
            isKnown = true;
        }
    }
    std::replace_if(
        heights.begin(), heights.end(), [](float height) { return !std::isfinite(height); }, lowest);
    return heights;
}

QLinearGradient GradientOf(const QVector<QRgb> &colors)
{
    QLinearGradient gradient;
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
    mGraph->activeTheme()->setType(Q3DTheme::ThemeDigia);
    mGraph->addSeries(series);
    SetUpAxis(*mGraph->axisX(), "[COLUMN]");
    SetUpAxis(*mGraph->axisZ(), "[ROW]");
    SetUpAxis(*mGraph->axisY(), "Intensity");
    mGraph->axisX()->setLabelFormat("%.0f");
    mGraph->axisZ()->setLabelFormat("%.0f");
    mGraph->axisZ()->setReversed(true); // the first row lies behind, as it is the upper one
    mGraph->axisY()->setAutoAdjustRange(true);
    ShowHeights();
    ShowColors();

    SetupMenuCallBacks();
    MoveIntoRoom(this);
    image->displayType = kSurface;
    image->shown = true;
    SetViewOf(*image, this);
    TakePlace(*image);
    show();
    bringToFront();
}

TSurfaceWindow::~TSurfaceWindow()
{
    LetGo();
}

/// A closed window is deleted later. Its image must be free by then.
void TSurfaceWindow::LetGo()
{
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
    const std::vector<int> columns = ShownPixels(mImage->width), rows = ShownPixels(mImage->height);
    auto *const data = new QSurfaceDataArray;
    const float *height = mHeights.data();
    for (const int row : rows) {
        auto *const line = new QSurfaceDataRow;
        line->reserve(int(columns.size()));
        for (const int column : columns)
            line->append(QVector3D(float(column), *height++, float(row)));
        data->append(line);
    }
    mGraph->axisX()->setRange(0, float(mImage->width - 1));
    mGraph->axisZ()->setRange(0, float(mImage->height - 1));
    mGraph->seriesList().first()->dataProxy()->resetArray(data);
}

void TSurfaceWindow::ShowColors()
{
    const TImagePalette &palette = mImage->palette ? *mImage->palette : BuiltInPalette(mImage->paletteKind);
    if (mColors == palette.colours)
        return;
    mColors = palette.colours;
    QSurface3DSeries *const series = mGraph->seriesList().first();
    series->setBaseGradient(GradientOf(mColors));
    series->setColorStyle(Q3DTheme::ColorStyleRangeGradient);
}

bool TSurfaceWindow::eventFilter(QObject *watched, QEvent *event)
{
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
}

QPixmap *TSurfaceWindow::RenderToPixmap()
{
    return new QPixmap(QPixmap::fromImage(mGraph->renderToImage()));
}

// --- the image

void TSurfaceWindow::SetShownImage(TImage *image)
{
    if (!image || !mImage)
        return;
    if (mImage.Get() != image) {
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
    EnableActions({"actionSave_As"}, bool(mImage));
}
