#include "script/builtins/builtin.h"

// Functions whose operations are still to come. A row moves to the table of its family
// together with its handler.

namespace {

const TScriptBuiltin kBuiltins[] = {
    // Sinograms and phases
    {"filtersinogram", kAnyArguments, nullptr,
     "image FilterSinogram(image sinogram [, number filter = 0])\n"
     "\tFilters projections before they are projected back"},
    {"sinogram", kAnyArguments, nullptr,
     "image Sinogram([string fileName])\n\tReads projections from a text file"},
    {"backproject", kAnyArguments, nullptr,
     "image BackProject(image sinogram [, number size [, number blockSize = 128 [, number splitSize = "
     "256]]])\n"
     "\tProjects a sinogram back"},
    // Model fitting
    {"fitgaussian", kAnyArguments, nullptr,
     "void FitGaussian(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a Gaussian to the peak at a point"},
    {"fitpeak", kAnyArguments, nullptr,
     "void FitPeak(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a Gaussian to the peak at a point"},
    {"fitsinglegaussian", kAnyArguments, nullptr,
     "void FitSingleGaussian(image source, number x, number y [, number output = 0 [, number "
     "maxChiSquare [, number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a Gaussian to the peak at a point"},
    {"fitsinglepeak", kAnyArguments, nullptr,
     "void FitSinglePeak(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a Gaussian to the peak at a point"},
    {"fitexponential", kAnyArguments, nullptr,
     "void FitExponential(image source, number x, number y [, number output = 0 [, number maxChiSquare "
     "[, number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits an exponential to the peak at a point"},
    {"fitsingleexponential", kAnyArguments, nullptr,
     "void FitSingleExponential(image source, number x, number y [, number output = 0 [, number "
     "maxChiSquare [, number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits an exponential to the peak at a point"},
    {"fitparabola", kAnyArguments, nullptr,
     "void FitParabola(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a parabola to the peak at a point"},
    {"fitsingleparabola", kAnyArguments, nullptr,
     "void FitSingleParabola(image source, number x, number y [, number output = 0 [, number "
     "maxChiSquare [, number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a parabola to the peak at a point"},
    {"fitcone", kAnyArguments, nullptr,
     "void FitCone(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a cone to the peak at a point"},
    {"fitsinglecone", kAnyArguments, nullptr,
     "void FitSingleCone(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a cone to the peak at a point"},
    {"fitcosine", kAnyArguments, nullptr,
     "void FitCosine(image source, number x, number y [, number output = 0 [, number maxChiSquare [, "
     "number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a cosine to the peak at a point"},
    {"fitsinglecosine", kAnyArguments, nullptr,
     "void FitSingleCosine(image source, number x, number y [, number output = 0 [, number maxChiSquare "
     "[, number peakWidth [, number minPixels [, number maxIterations]]]]])\n"
     "\tFits a cosine to the peak at a point"},
    {"fitgaussians", kAnyArguments, nullptr,
     "void FitGaussians(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits Gaussians to all peaks"},
    {"fitpeaks", kAnyArguments, nullptr,
     "void FitPeaks(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits Gaussians to all peaks"},
    {"fitexponentials", kAnyArguments, nullptr,
     "void FitExponentials(image source [, number output = 0 [, number maxChiSquare [, number peakWidth "
     "[, number minPixels [, number maxIterations]]]]])\n"
     "\tFits exponentials to all peaks"},
    {"fitparabolas", kAnyArguments, nullptr,
     "void FitParabolas(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits parabolas to all peaks"},
    {"fitcones", kAnyArguments, nullptr,
     "void FitCones(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits cones to all peaks"},
    {"fitcosines", kAnyArguments, nullptr,
     "void FitCosines(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits cosines to all peaks"},
    {"fitdonuts", kAnyArguments, nullptr,
     "void FitDonuts(image source [, number output = 0 [, number maxChiSquare [, number peakWidth [, "
     "number minPixels [, number maxIterations]]]]])\n"
     "\tFits ring-shaped peaks"},
    {"fitdoublepeaks", kAnyArguments, nullptr,
     "void FitDoublePeaks(image source [, bool table = 0 [, number maxSeparation [, number "
     "maxChiSquare]]])\n"
     "\tFits pairs of Gaussians to close peaks"},
    {"fitcircle", kAnyArguments, nullptr,
     "number FitCircle(image wave, number x0, number y0, number r0 [, number iterations = 100 [, number "
     "gamma = 0.0001]])\n"
     "\tFits a circle to complex values"},
    {"fitcircles", kAnyArguments, nullptr,
     "void FitCircles(image wave [, image result [, number iterations = 100 [, number gamma = "
     "0.0001]]])\n"
     "\tFits circles to complex values at all peaks"},
    {"fitramp", kAnyArguments, nullptr,
     "image FitRamp(image source [, image background [, number peakWidth = -1]])\n"
     "\tPlane through the background of an image"},
    {"ramp", kAnyArguments, nullptr,
     "image Ramp(image source [, image background [, number peakWidth = -1]])\n"
     "\tPlane through the background of an image"},
    {"fittedpeaks", kAnyArguments, nullptr,
     "image FittedPeaks(image source, image fits [, number maxChiSquare = 2])\n"
     "\tImage of the fitted peaks"},
    // Peaks and lattices
    {"findaveragemotif", kAnyArguments, nullptr,
     "image FindAverageMotif(image source [, number width [, number height]])\n"
     "\tAverage of the cells of the lattice"},
    {"findaveragepeak", kAnyArguments, nullptr,
     "image FindAveragePeak(image source [, number peakSize])\n"
     "\tAverage of the surroundings of all peaks"},
    {"findaveragepeakmotif", kAnyArguments, nullptr,
     "image FindAveragePeakMotif(image source)\n\tAverage motif around the peaks"},
    {"findmaxima", kAnyArguments, nullptr,
     "image FindMaxima(image source [, number threshold [, number minDistance [, number radius [, number "
     "edgeDistance]]]])\n"
     "\tFinds bright peaks of an image or volume"},
    {"findpeaks", kAnyArguments, nullptr,
     "image FindPeaks(image source [, number threshold [, number minDistance [, number radius [, number "
     "edgeDistance]]]])\n"
     "\tFinds bright peaks of an image or volume"},
    {"findminima", kAnyArguments, nullptr,
     "void FindMinima(image source [, number threshold [, number minDistance [, number radius [, number "
     "edgeDistance]]]])\n"
     "\tFinds dark peaks of an image"},
    {"findpattern", kAnyArguments, nullptr,
     "image FindPattern(image source [, image template] [, bool normalize])\n"
     "\tShows how well a template matches at each pixel"},
    {"templatematch", kAnyArguments, nullptr,
     "image TemplateMatch(image source [, image template] [, bool normalize])\n"
     "\tShows how well a template matches at each pixel"},
    {"removebackground", kAnyArguments, nullptr,
     "image RemoveBackground(image source [, number radius])\n"
     "\tSubtracts a smooth background and gives it"},
    {"subtractbackground", kAnyArguments, nullptr,
     "image SubtractBackground(image source [, number radius])\n"
     "\tSubtracts a smooth background and gives it"},
    {"removeramp", kAnyArguments, nullptr,
     "number RemoveRamp(image source [, number radius])\n\tSubtracts a plane through the background"},
    {"subtractramp", kAnyArguments, nullptr,
     "number SubtractRamp(image source [, number radius])\n\tSubtracts a plane through the background"},
    {"findpeaksalonglattice", kAnyArguments, nullptr,
     "void FindPeaksAlongLattice(image source [, number searchRadius])\n"
     "\tFinds the peaks near the points of the lattice"},
    {"findpeaksalonglattice", kAnyArguments, nullptr,
     "void FindPeaksAlongLattice(image source, image motif [, number minCoefficient])\n"
     "\tFinds what looks like the motif near the points of the lattice"},
    {"findfittedpeaksalonglattice", kAnyArguments, nullptr,
     "void FindFittedPeaksAlongLattice(image source, image motif, number minCoefficient)\n"
     "\tFinds and fits peaks near the points of the lattice"},
    {"getpeakmotif", kAnyArguments, nullptr,
     "image GetPeakMotif(image3d source [, number width])\n"
     "\tAverage of the surroundings of the peaks of a volume"},
    {"thresholdpeakswithmotif", kAnyArguments, nullptr,
     "void ThresholdPeaksWithMotif(image3d source, image motif [, number threshold])\n"
     "\tKeeps the peaks of a volume that look like the motif"},
    // Graphs, tables and 3-D views
    {"surface", kAnyArguments, nullptr,
     "void Surface(image source)\n\tShows an image as a surface"},
    // Wave optics
    {"correctaberrations", kAnyArguments, nullptr,
     "void CorrectAberrations(image wave [, number sampling = 0.15 [, number voltage = 300]])\n"
     "\tCorrects the aberrations of a wave"},
    // Least squares
    {"solveaxequalb", kAnyArguments, nullptr,
     "vector SolveAXequalB(matrix A, vector b)\n\tSolution of A x = b by least squares"},
};

} // namespace

std::span<const TScriptBuiltin> LaterBuiltins()
{
    return kBuiltins;
}
