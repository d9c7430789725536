#pragma once

#include "core/array.h"
#include "core/document.h"

#include <QString>

#include <vector>

class TImage;
struct TReconstructionSetup;

/// What a run tells while it works.
class TRunWatcher {
public:
    virtual ~TRunWatcher() = default;
    virtual void Label(const QString &) {} ///< what it is doing
    virtual void AddPoint(int /*iteration*/, double /*chiSquare*/) {}
    virtual void ShowWave(const TImage &, int /*iteration*/) {}
};

struct TExitWave {
    TRef<TImage> wave; ///< none when the run ended before there was one
    std::vector<TRef<TImage>> measured;   ///< amplitudes, aligned and cleaned
    std::vector<TRef<TImage>> calculated; ///< those of the non-linear images, if the set-up asks for them
    std::vector<DPoint> shifts;           ///< of all images, none unless they were aligned
    TArray damping;                       ///< mean modulus of the transfer functions
    bool isNonLinear = false;
    bool wasStopped = false; ///< during the cycles: the wave is the one so far
    double seconds = 0;      ///< of the cycles
};

/// The exit wave that explains a focal series: what it would look like at each focus gets the
/// amplitudes that were measured there, and all of these waves together make the next one.
///
/// The images come as read by ReadSeries, and are used up. The set-up gets the focus values and
/// shifts that were found.
TExitWave ReconstructExitWave(std::vector<TRef<TImage>> images, TReconstructionSetup &setup, TRunWatcher &watcher);

/// What the run takes for each pixel of each image: the more, the more frequencies pass the aperture.
int ExitWaveBytesPerPixel(const TReconstructionSetup &setup);
