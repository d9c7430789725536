#pragma once

#include "view3d/volumetexture.h"

#include <QImage>

class TImage3D;

namespace QtDataVisualization {
class Q3DScatter;
class QCustom3DVolume;
} // namespace QtDataVisualization

/// Along x, y and z, in its unit.
std::array<double, 3> SidesOf(const TImage3D &volume);

/// A volume drawn within the axes of a graph, or slices through it. It holds what is drawn; the
/// controls stand in its window.
class TImage3DVolumeDisplay {
public:
    enum TSlice { kAcrossX, kAcrossY, kAcrossZ };

    /// The graph and the voxels belong to the window and live longer.
    TImage3DVolumeDisplay(QtDataVisualization::Q3DScatter &graph, const TImage3D &volume, int longestSide);

    const std::array<TTextureSize, 3> &Sizes() const { return mSizes; }
    const TVolumeValues &Values() const { return mValues; }

    void SetDetail(int level); ///< one of the sizes
    void SetPart(int part);    ///< of complex voxels
    void SetLimits(const TLimits &limits);

    /// What the bytes of the texture look like: one of 256 colours, after contrast and brightness.
    void SetColors(const QVector<QRgb> &colors);
    void SetContrast(double contrast, double brightness); ///< below 0 inverted
    void SetTransparentLimits(bool isOn);                 ///< what is black or white can't be seen

    void ShowSlice(TSlice slice, bool isShown); ///< without any, the whole volume is
    void MoveSlice(TSlice slice, int voxel);
    void ShowSliceFrames(bool isOn);
    QImage PictureOfSlice(TSlice slice) const;
    void ShowGrid(bool isOn);

private:
    void UpdateTexture();
    void UpdateColors();
    void UpdateSlices();
    int TexelOf(TSlice slice) const;

    QtDataVisualization::Q3DScatter &mGraph;
    const TImage3D &mVolume;
    QtDataVisualization::QCustom3DVolume *mItem; ///< belongs to the graph
    TVolumeValues mValues;
    std::array<TTextureSize, 3> mSizes;
    TTextureSize mSize; ///< that is shown
    TLimits mLimits;
    QVector<QRgb> mColors;
    double mContrast = 1, mBrightness = 0.5;
    bool mHidesLimits = false;
    std::array<int, 3> mSlices; ///< voxels
    std::array<bool, 3> mShowsSlice{};
};
