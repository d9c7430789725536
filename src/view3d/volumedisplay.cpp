/*
 * Draws a volume as a textured item in a scatter graph, whole or as slices. The setters store
 * their state and then call the update that depends on it. Values, limits and size rebuild the
 * texture; colours, contrast, brightness and hidden limits rebuild only the table of 256 colours
 * that its bytes point into; slice places are translated from voxels to texels. Nothing is drawn
 * until SetDetail() has chosen a size that isn't empty.
 */
#include "view3d/volumedisplay.h"

#include "documents/image3d.h"
#include "view3d/controls.h"

#include <Q3DCamera>
#include <Q3DInputHandler>
#include <Q3DScatter>
#include <Q3DScene>
#include <Q3DTheme>
#include <QCustom3DVolume>
#include <QValue3DAxis>

#include <algorithm>
#include <cmath>

using namespace QtDataVisualization;

namespace {

void SetUpGraph(Q3DScatter &graph)
{
    Q3DTheme *const theme = graph.activeTheme();
    theme->setType(Q3DTheme::ThemeQt);
    theme->setBackgroundEnabled(false);
    theme->setLabelBorderEnabled(false);
    SetUpLabels(*theme, {graph.axisX(), graph.axisY(), graph.axisZ()});
    graph.setShadowQuality(QAbstract3DGraph::ShadowQualityNone);
    graph.setOrthoProjection(true);
    Q3DCamera *const camera = graph.scene()->activeCamera();
    camera->setCameraPreset(Q3DCamera::CameraPresetFront);
    camera->setMaxZoomLevel(300);
    // Another kind of input handler gives null here and is left as it is.
    if (auto *const input = qobject_cast<Q3DInputHandler *>(graph.activeInputHandler()))
        input->setZoomAtTargetEnabled(false);
}

/// Axes count voxels and are as long as the volume.
void SetUpAxes(Q3DScatter &graph, const TImage3D &volume)
{
    const std::pair<QValue3DAxis *, int> axes[] = {
        {graph.axisX(), volume.nx}, {graph.axisY(), volume.ny}, {graph.axisZ(), volume.nz}};
    for (const auto &[axis, voxels] : axes) {
        // The axis runs from the outer edge of the first voxel to that of the last, hence to the
        // count and not to the count less 1.
        axis->setRange(0, float(voxels));
        axis->setSegmentCount(5);
    }
    graph.axisY()->setReversed(true); // the first row of an image is its top

    const auto [x, y, z] = SidesOf(volume);
    // The first ratio is that of x to z, the second that of the longer of these to y. Sides of
    // 200, 100 and 50 give 4 and 2.
    graph.setHorizontalAspectRatio(x / z);
    graph.setAspectRatio(std::max(x, z) / y);
}

} // namespace

std::array<double, 3> SidesOf(const TImage3D &volume)
{
    // A sampling that is 0, negative or not finite counts as 1, so that the ratios in SetUpAxes()
    // stay usable. 100 voxels at 0.5 are 50 long.
    const auto length = [](int voxels, float sampling) {
        return voxels * (sampling > 0 && std::isfinite(sampling) ? double(sampling) : 1);
    };
    return {length(volume.nx, volume.samplingX), length(volume.ny, volume.samplingY),
            length(volume.nz, volume.samplingZ)};
}

// The values start as the modulus if the voxels are complex, and the slices in the middle. mSize
// stays empty, so no texture is made here.
TImage3DVolumeDisplay::TImage3DVolumeDisplay(Q3DScatter &graph, const TImage3D &volume, int longestSide)
    : mGraph(graph),
      mVolume(volume),
      mItem(new QCustom3DVolume),
      mValues(volume.voxels),
      mSizes(TextureSizesOf(volume.voxels, longestSide)),
      mSlices{volume.nx / 2, volume.ny / 2, volume.nz / 2}
{
    SetUpGraph(graph);
    SetUpAxes(graph, volume);
    const QVector3D size(float(volume.nx), float(volume.ny), float(volume.nz));
    mItem->setScalingAbsolute(false); // along the axes
    mItem->setScaling(size);
    // The position is that of the centre: with 64 voxels it is 32, and the item fills its axis
    // from 0 to 64.
    mItem->setPosition(size / 2);
    // Each byte is an index into the table that UpdateColors() sets.
    mItem->setTextureFormat(QImage::Format_Indexed8);
    mItem->setSliceFrameGaps({0.01f, 0.01f, 0.01f});
    mItem->setSliceFrameThicknesses({0.0025f, 0.0025f, 0.0025f});
    mItem->setSliceFrameWidths({0.0025f, 0.0025f, 0.0025f});
    mItem->setUseHighDefShader(true);
    graph.addCustomItem(mItem);
}

// --- voxels

void TImage3DVolumeDisplay::SetDetail(int level)
{
    // The level must be 0, 1 or 2. The slices have to follow the new size, as they are set in
    // texels: voxel 100 of 200 is texel 100 at full size but 50 at half.
    mSize = mSizes[size_t(level)];
    UpdateTexture();
    UpdateSlices();
}

void TImage3DVolumeDisplay::SetPart(int part)
{
    // Made anew from the volume, since mValues holds just one part of it. The limits are
    // percentages and so apply to the new range as they are.
    mValues = TVolumeValues(mVolume.voxels, part);
    UpdateTexture();
}

void TImage3DVolumeDisplay::SetLimits(const TLimits &limits)
{
    mLimits = limits;
    UpdateTexture();
}

void TImage3DVolumeDisplay::UpdateTexture()
{
    if (mSize.Count() == 0)
        return;
    mItem->setTextureDimensions(mSize.width, mSize.height, mSize.depth);
    mItem->setTextureData(NewTexture(mValues, mSize, mLimits, mVolume.isComplex)); // which it takes over
}

// --- colours

void TImage3DVolumeDisplay::SetColors(const QVector<QRgb> &colors)
{
    mColors = colors;
    UpdateColors();
}

void TImage3DVolumeDisplay::SetContrast(double contrast, double brightness)
{
    mContrast = contrast;
    mBrightness = brightness;
    UpdateColors();
}

void TImage3DVolumeDisplay::SetTransparentLimits(bool isOn)
{
    mHidesLimits = isOn;
    UpdateColors();
}

void TImage3DVolumeDisplay::UpdateColors()
{
    // The byte i is sent to offset * 255 + i * c. Contrast 1 and brightness 0.5 give offset 0 and
    // leave i as it is; -1 gives offset 1 and so 255 - i. Contrast 3 gives offset -1: bytes up to
    // 85 get the first colour and those from 170 on the last. Brightness 0 sends all bytes to the
    // first colour and 1 to the last, whatever the sign, if c isn't 0.
    const double c = mContrast, offset = c > 0 ? (c + 1) * mBrightness - c : (1 - c) * mBrightness;
    QVector<QRgb> colors(256);
    for (int i = 0; i < 256; ++i) {
        const double place = c == 0 ? 255 : std::clamp(offset * 255 + i * c, 0.0, 255.0);
        // Beyond the end of the table value() gives 0, so an empty table makes everything black.
        const QRgb color = mColors.value(int(std::lround(place)));
        // Judged by the byte, not by its place after contrast: what is hidden doesn't change with
        // the contrast sliders.
        const bool isHidden = mHidesLimits && (i == 0 || i == 255);
        colors[i] = qRgba(qRed(color), qGreen(color), qBlue(color), isHidden ? 0 : 255);
    }
    mItem->setColorTable(colors);
}

// --- slices

void TImage3DVolumeDisplay::ShowSlice(TSlice slice, bool isShown)
{
    mShowsSlice[slice] = isShown;
    UpdateSlices();
}

void TImage3DVolumeDisplay::MoveSlice(TSlice slice, int voxel)
{
    mSlices[slice] = voxel;
    UpdateSlices();
}

int TImage3DVolumeDisplay::TexelOf(TSlice slice) const
{
    const int texels[] = {mSize.width, mSize.height, mSize.depth},
              voxels[] = {mVolume.nx, mVolume.ny, mVolume.nz};
    return TexelOfVoxel(mSlices[slice], texels[slice], voxels[slice]);
}

void TImage3DVolumeDisplay::UpdateSlices()
{
    // A negative index tells the item to leave out that slice.
    const auto index = [this](TSlice slice) { return mShowsSlice[slice] ? TexelOf(slice) : -1; };
    mItem->setDrawSlices(mShowsSlice != std::array<bool, 3>());
    mItem->setSliceIndices(index(kAcrossX), index(kAcrossY), index(kAcrossZ));
}

void TImage3DVolumeDisplay::ShowSliceFrames(bool isOn)
{
    mItem->setDrawSliceFrames(isOn);
}

QImage TImage3DVolumeDisplay::PictureOfSlice(TSlice slice) const
{
    static constexpr Qt::Axis kAxes[] = {Qt::XAxis, Qt::YAxis, Qt::ZAxis};
    // Asks TexelOf() directly, so there is a picture even of a slice that isn't shown in the
    // graph.
    return mItem->renderSlice(kAxes[slice], TexelOf(slice));
}

void TImage3DVolumeDisplay::ShowGrid(bool isOn)
{
    Q3DTheme *const theme = mGraph.activeTheme();
    theme->setGridEnabled(isOn);
    QColor text = theme->labelTextColor();
    // Only the alpha changes, so the colour of the labels is still there when they return.
    text.setAlpha(isOn ? 255 : 0);
    theme->setLabelTextColor(text);
}
