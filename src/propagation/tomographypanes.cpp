/*
 * Shows one plane of a volume with its peaks, and beside it narrow cuts through all planes at one
 * column. The plane widget owns the list of peaks, and its selection is a bare pointer into that
 * list, so whatever replaces or removes peaks must drop the selection first. Clicks become voxel
 * positions through Mapping(), and peaks become widget positions through PlaceOf, so distances to
 * a click are measured in widget pixels. A strip knows no peaks: it sends out its column and the
 * clicked plane, in the form that peakClicked takes.
 */
#include "propagation/tomographypanes.h"

#include "core/host.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/paint.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>
#include <utility>

namespace {

constexpr int kStripWidth = 21;

bool IsNear(const QPoint &a, const QPoint &b, int distance)
{
    return std::abs(a.x() - b.x()) <= distance && std::abs(a.y() - b.y()) <= distance;
}

// The side is twice half, so 4 gives a square of 8 pixels and 6 one of 12 that encloses it.
QRect SquareAround(const QPoint &middle, int half)
{
    return {middle - QPoint(half, half), QSize(2 * half, 2 * half)};
}

} // namespace

// --- the planes

TBackPropagateTomographyWidget::TBackPropagateTomographyWidget(QWidget *parent) : TImageWidget(parent)
{
    zoomEnabled = true;
}

void TBackPropagateTomographyWidget::SetVolumes(const TRef<TImage3D> &modulus, const TRef<TImage3D> &phase)
{
    // Peaks are positions in the old volume and mean nothing in a new one. Without a modulus the
    // image shown before stays, and the caller has to set another.
    SetPeaks(nullptr);
    mModulus = modulus;
    mPhase = phase;
    if (modulus)
        SetImage3D(mModulus.Get());
}

void TBackPropagateTomographyWidget::SetPeaks(std::unique_ptr<TPeaks3D> newPeaks)
{
    // Cleared before the old list is freed by the move, or it would point to a deleted peak.
    mSelected = nullptr;
    mPeaks = std::move(newPeaks);
    update();
}

void TBackPropagateTomographyWidget::ShowPeaks(bool show, bool onlyAtCurrentDepth)
{
    mShowsPeaks = show;
    mOnlyAtCurrentDepth = onlyAtCurrentDepth;
    update();
}

void TBackPropagateTomographyWidget::SetPeakColors(const FRGBColor &color, const FRGBColor &selected)
{
    mColor = color;
    mSelectedColor = selected;
    update();
}

bool TBackPropagateTomographyWidget::IsOnPlane(const TPeak3D &peak) const
{
    // A peak may lie between planes: with z = 11.6 it belongs to plane 12. The plane is only asked
    // for when the marks are limited to it, and then there must be a volume.
    return !mOnlyAtCurrentDepth || RoundToInt(peak.z) == mModulus->currentSection;
}

QPoint TBackPropagateTomographyWidget::PlaceOf(double x, double y) const
{
    const DPoint place = Mapping().ToScreen(DPoint(x, y));
    return {RoundToInt(place.x), RoundToInt(place.y)};
}

void TBackPropagateTomographyWidget::paintEvent(QPaintEvent *event)
{
    TImageWidget::paintEvent(event);
    if (!mModulus)
        return;
    if (mPeaks && mShowsPeaks) {
        QPainter painter(this);
        painter.setClipRect(imageRect);
        DrawPeaks(painter);
    }
    // The exchange stores the plane just drawn and returns the one before, so the signal goes out
    // once for a change, no matter who changed the section.
    if (std::exchange(mDrawnPlane, mModulus->currentSection) != mModulus->currentSection)
        emit planeChanged();
}

void TBackPropagateTomographyWidget::DrawPeaks(QPainter &painter) const
{
    for (const auto &peak : mPeaks->Items()) {
        if (!IsOnPlane(*peak))
            continue;
        const QPoint place = PlaceOf(peak->x, peak->y);
        FrameRectColor(&painter, SquareAround(place, 4), mColor, 2);
        if (peak.get() == mSelected)
            FrameRectColor(&painter, SquareAround(place, 6), mSelectedColor, 2);
    }
}

void TBackPropagateTomographyWidget::mousePressEvent(QMouseEvent *event)
{
    TImageWidget::mousePressEvent(event);
    if (event->button() != Qt::LeftButton || CurrentTool() != kPointerTool || !mShowsPeaks || !mPeaks)
        return;
    // A click beside all peaks passes null here, which ends the selection without a signal.
    if (!altDown)
        return Select(StrongestPeakAt(event->pos()));
    if (!TJobGuard::MayStart()) // which may go through the peaks
        return;
    if (shiftDown)
        Select(AddPeakNear(event->pos()));
    else
        RemovePeakAt(event->pos());
}

void TBackPropagateTomographyWidget::Select(const TPeak3D *peak)
{
    mSelected = peak;
    update();
    if (peak)
        emit selectedPeak({peak->x, peak->y, peak->z});
}

// Tries 9 × 9 × 9 places around the click in steps of one voxel. In x and y they keep the fraction
// of the click, so values are interpolated there, while z is a whole plane.
const TPeak3D *TBackPropagateTomographyWidget::AddPeakNear(const QPoint &position)
{
    constexpr int kReach = 4;
    const DPoint middle = Mapping().ToImage(DPoint(position));
    const TArray3D &voxels = mModulus->voxels;
    TPeak3D best;
    // Stands for "nothing found yet". It is still there after the loops if each place was outside
    // the volume.
    best.value1 = -1e20f;
    for (int k = -kReach; k <= kReach; ++k) {
        for (int j = -kReach; j <= kReach; ++j) {
            for (int i = -kReach; i <= kReach; ++i) {
                const double x = middle.x + i, y = middle.y + j;
                const int z = mModulus->currentSection + k;
                if (x < 0 || y < 0 || z < 0 || x > voxels.nx - 1 || y > voxels.ny - 1 || z >= voxels.nz)
                    continue;
                const float value = voxels.GetInterpolatedVoxel(float(x), float(y), float(z));
                if (value > best.value1) {
                    best = TPeak3D(float(x), float(y), float(z));
                    best.value1 = value;
                }
            }
        }
    }
    if (best.value1 == -1e20f) // far outside
        return nullptr;
    // The phase is read at the nearest voxel, not interpolated. The depth is whole already, so the
    // cast loses nothing.
    if (mPhase)
        best.value2 = mPhase->VoxelValue(RoundToInt(best.x), RoundToInt(best.y), int(best.z));
    mPeaks->Append(new TPeak3D(best));
    // The entry of the list is returned, not the local best, because the selection keeps the
    // pointer.
    return mPeaks->Items().back().get();
}

void TBackPropagateTomographyWidget::RemovePeakAt(const QPoint &position)
{
    // Dropped even if no peak is hit, since the one removed below may be the selected one.
    mSelected = nullptr;
    for (const auto &peak : mPeaks->Items()) {
        if (IsOnPlane(*peak) && IsNear(PlaceOf(peak->x, peak->y), position, 6)) {
            mPeaks->RemoveItem(peak.get());
            // The loop must end here, as the removal changes the list it runs over. The first
            // match in the list goes, not the strongest.
            break;
        }
    }
    update();
}

const TPeak3D *TBackPropagateTomographyWidget::StrongestPeakAt(const QPoint &position) const
{
    const TPeak3D *strongest = nullptr;
    for (const auto &peak : mPeaks->Items()) {
        // Starting from 0 means that peaks with a value of 0 or less can't be selected by a click.
        if (IsOnPlane(*peak) && IsNear(PlaceOf(peak->x, peak->y), position, 6)
            && peak->value1 > (strongest ? strongest->value1 : 0))
            strongest = peak.get();
    }
    return strongest;
}

void TBackPropagateTomographyWidget::peakClicked(const FPoint3D &point)
{
    if (!mPeaks)
        return;
    const QPoint place = PlaceOf(point.x, point.y);
    // Depth counts here, not the current plane: a click on plane 20 finds a peak at 24 but not at
    // 25. The first match in the list is taken.
    for (const auto &peak : mPeaks->Items())
        if (IsNear(PlaceOf(peak->x, peak->y), place, 4) && std::abs(peak->z - point.z) < 5)
            return Select(peak.get());
}

// --- the strips beside them

TCrossSectionImageWidget::TCrossSectionImageWidget(QWidget *parent) : TImageWidget(parent)
{
    doubleClickEnabled = false;
    panAllowed = false;
    setFocusPolicy(Qt::NoFocus);
}

void TCrossSectionImageWidget::Cut(const TRef<TImage3D> &volume, double x, double y)
{
    // An image made for another volume may have the wrong number of rows. For the same volume it
    // is kept and only filled anew.
    if (volume.Get() != mVolume.Get())
        SetImage(nullptr);
    mVolume = volume;
    mX = x;
    mY = y;
    if (!volume)
        return;
    TRef<TImage> strip = image;
    if (!strip)
        strip = TRef<TImage>::Adopt(new TImage(kStripWidth, volume->nz));
    // The column is in the middle: x = 100.4 gives columns 90 to 110.
    const int left = RoundToInt(x) - kStripWidth / 2, row = RoundToInt(y);
    float *target = strip->array.Write();
    for (int z = 0; z < volume->nz; ++z) {
        for (int column = left; column < left + kStripWidth; ++column) {
            // Near an edge the strip keeps its width, and places outside the volume become 0.
            const bool isInside = column >= 0 && column < volume->nx && row >= 0 && row < volume->ny;
            *target++ = isInside ? *std::as_const(volume->voxels).GetVoxelPtr(column, row, z) : 0;
        }
    }
    strip->ValuesChanged();
    if (!image)
        SetImage(strip.Get());
}

TMapping TCrossSectionImageWidget::Mapping() const
{
    if (!image)
        return TImageWidget::Mapping();
    // Stretches both directions separately: 100 planes in a height of 400 pixels take 4 pixels
    // each, whatever the width.
    return {{0, 0}, {double(width()) / image->width, double(height()) / image->height}, {}};
}

void TCrossSectionImageWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (image && mVolume) {
        painter.drawImage(rect(), image->ShownPicture());
        const double y = Mapping().ToScreen(DPoint(0, mVolume->currentSection)).y;
        painter.setPen(Qt::red);
        painter.drawLine(QPointF(0, y), QPointF(width(), y));
    }
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void TCrossSectionImageWidget::mousePressEvent(QMouseEvent *event)
{
    // The inverse of the stretching gives the plane: with 4 pixels per plane, a click at 81 is
    // 20.25 and so plane 20.
    if (mVolume && rect().contains(event->pos()))
        emit clickedPeak({mX, mY, double(RoundToInt(Mapping().ToImage(DPoint(event->pos())).y))});
}
