#pragma once

#include "core/array3d.h"
#include "core/document.h"
#include "core/listarray.h"
#include "core/object.h"
#include "core/pixeltypes.h"
#include "documents/sectionimage.h"

#include <memory>

class TImageStack;
struct TPeak3D;

/// The volume document. It is shown through its section image, which looks into
/// the voxels. Whoever changes them calls ContentChanged or ValuesChanged, and that is all.
/// Reference-counted; owns voxels, section image, hit counts and peak list.
///
/// The section image is made when someone asks for it: until then copies of the
/// volume share its voxels.
class TImage3D : public TObject, public TDocument, public TImageScale {
public:
    // --- making and copying
    explicit TImage3D(const QString &path); ///< MRC file; no voxels on failure
    /// Column order: each section column after column.
    TImage3D(int nx, int ny, int nz, const void *buffer, int typeCode, float axisAngle, bool columnOrder);
    TImage3D(int nx, int ny, int nz, int kind, float axisAngle = 90); ///< zeros; kind 2 complex
    TImage3D(const TImage3D &real, const TImage3D &imaginary); ///< sizes must match
    TImage3D(const TImage3D &source); ///< these three: untitled, without file and peaks
    TImage3D(const TImage3D &source, const IRect &rect);   ///< clamped, all sections
    TImage3D(const TImage3D &source, const VoxelBox &box); ///< clamped
    /// Images must have one size. Transforms of them make none along z: the volume is in real space.
    explicit TImage3D(TImageStack &stack);
    ~TImage3D() override;
    TImage3D &operator=(const TImage3D &source); ///< values and calibration
    TImage3D &operator=(const TImage &image);    ///< every section
    void LetGo() override { Release(); }
    TObject *Clone() override { return new TImage3D(*this); }

    TImage3D &operator+=(const TImage3D &other); ///< converts spaces first
    TImage3D &operator-=(const TImage3D &other);
    TImage3D &operator*=(const TImage3D &other);
    TImage3D &operator/=(const TImage3D &other);

    bool InRealSpace() const { return !voxels.fourierOrder; }

    // --- calibration and names
    void SetSampling(float x, float y, float z);
    void TakeScale(const TImageScale &ofSections, float distance); ///< also that between them
    void SetUnitCode(int code);
    void UpdateUnitStrings();
    void ToggleReciprocalUnits();
    void SetTitle(const QString &text);
    void SetFileName(const QString &path); ///< of the MRC file that holds the volume as it is

    // --- sections and voxels
    /// The image of the current section, a part of this volume; the same one as
    /// long as the volume lives. None without voxels.
    TSectionImage *SectionImage();
    /// After every change of voxels: size, kind and calibration follow, and the section
    /// image, with all views of it, shows the voxels that there are now.
    void ContentChanged();
    void ValuesChanged();   ///< a quick form for voxels that were written in their place
    void SetSection(int z); ///< shows it; others than 0 … nz − 1 change nothing
    void StepSection(int step); ///< by the arrow keys: wraps around and tells everyone
    TRef<TImage> GetSection(int z) const; ///< a new image with the scale of all; none outside the volume
    /// False, and no change, for another size, or for complex data in a real volume.
    bool SetSectionData(const TImage &image, int z);
    float VoxelValue(int x, int y, int z) const; ///< real part as stored
    void SetVoxel(int x, int y, int z, float value);
    /// Negative positions count from the middle of their axis.
    void SetVoxelCentred(float x, float y, float z, std::complex<float> value);
    void MakeComplex();

    // --- operations (volumes)
    void FFT();
    void IFFT(bool keepComplex);
    void DepthAverage(); ///< shows the mean section

    // --- peaks
    void SetPeakList(TListArray<TPeak3D> *list); ///< takes it over
    void SetPeakListFromImage(const TImage &image); ///< 4 × N
    void DeletePeakList();
    TRef<TImage> GetPeakMotif(float size);

    void Draw(QPainter *painter) override; ///< through the section image
    void SetWidget(TView *window) override;
    void Show(TView *owner = nullptr);
    /// As TImageStack::SaveAsMRC.
    TSaveResult SaveAsMRC(const QString &path, TExistingFiles existing = TExistingFiles::kAsk);

    TArray3D voxels;
    int nx = 0, ny = 0, nz = 0;
    bool isComplex = false;
    bool returnsToReal = false; ///< an inverse transform gives real data
    bool keepsImageUnits = false; ///< of sections that are transformed one by one

    float samplingZ = 1; ///< between two sections
    float Depth() const { return float(nz) * samplingZ; }
    QString title = "untitled";
    bool modified = true; ///< asks to be saved, as TImage::IsModified tells
    int kind = 0; ///< 8: series over the scattering angle
    float wavelength = 0; ///< of such a series, or 0 for that of the default microscope

    int currentSection = 0;
    std::shared_ptr<TListArray<TPeak3D>> peakList; ///< shared, as it dies where peaks are unknown
    bool showPeaks = false;
    bool peaksAtCurrentDepth = false;
    std::unique_ptr<TArray3D> hitCounts; ///< while it is filled from projections
    int windowTag = -1;

private:
    TImage3D(); ///< what every volume starts with
    void TakeVoxels(TArray3D newVoxels);
    void TakeCalibration(const TImage3D &source);
    void Combine(const TImage3D &other, TArray3D &(TArray3D::*operation)(const TArray3D &));
    void NameSection();
    TArray SectionView();
    void KeepSectionValues();
    void AttachSection();
    void CalibrateSection();

    TSectionImage *mSectionImage = nullptr;
    const float *mSeenVoxels = nullptr; ///< that the section image was made to look at
};

/// Keeps the peaks that look like the motif.
void ThresholdPeaksWithMotif(TImage3D &volume, const TImage &motif, float threshold);
