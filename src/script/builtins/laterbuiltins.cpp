#include "script/builtins/builtin.h"

// Functions whose operations are still to come. A row moves to the table of its family
// together with its handler.

namespace {

const TScriptBuiltin kBuiltins[] = {
    // Fourier transforms, filters, masks and correlation
    {"fft", kAnyArguments, nullptr,
     "image FFT(image source [, number top, number left, number bottom, number right])\n"
     "\tFourier transform of an image or of a part of it"},
    {"realfft", kAnyArguments, nullptr,
     "image RealFFT(image source [, number top, number left, number bottom, number right])\n"
     "\tFourier transform of an image or of a part of it"},
    {"ifft", kAnyArguments, nullptr,
     "image IFFT(image source)\n\tInverse Fourier transform"},
    {"powerspectrum", kAnyArguments, nullptr,
     "image PowerSpectrum(image source)\n\tSquared modulus of the Fourier transform"},
    {"ps", kAnyArguments, nullptr,
     "image PS(image source)\n\tSquared modulus of the Fourier transform"},
    {"annularhighpassfilter", kAnyArguments, nullptr,
     "image AnnularHighPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies below the cutoff"},
    {"highpass", kAnyArguments, nullptr,
     "image HighPass(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies below the cutoff"},
    {"highpassfilter", kAnyArguments, nullptr,
     "image HighPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies below the cutoff"},
    {"annularlowpassfilter", kAnyArguments, nullptr,
     "image AnnularLowPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies above the cutoff"},
    {"lowpass", kAnyArguments, nullptr,
     "image LowPass(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies above the cutoff"},
    {"lowpassfilter", kAnyArguments, nullptr,
     "image LowPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies above the cutoff"},
    {"gaussianhighpassfilter", kAnyArguments, nullptr,
     "image GaussianHighPassFilter(image source, number width)\n\tDamps low frequencies by a Gaussian"},
    {"gaussianlowpassfilter", kAnyArguments, nullptr,
     "image GaussianLowPassFilter(image source, number width)\n\tDamps high frequencies by a Gaussian"},
    {"butterworthfilter", kAnyArguments, nullptr,
     "image ButterworthFilter(image source, number cutoff [, number order = 6])\n"
     "\tLow pass filter with a smooth edge"},
    {"wienerfilter", kAnyArguments, nullptr,
     "image WienerFilter(image source [, number strength = 1])\n\tReduces noise by its average spectrum"},
    {"wf", kAnyArguments, nullptr,
     "image WF(image source [, number strength = 1])\n\tReduces noise by its average spectrum"},
    {"laplacian", kAnyArguments, nullptr,
     "void Laplacian(image source)\n\tApplies the Laplace operator in place"},
    {"sobel", kAnyArguments, nullptr,
     "void Sobel(image source)\n\tReplaces an image with the steepness of its edges"},
    {"sharpen", kAnyArguments, nullptr,
     "void Sharpen(image source)\n\tSharpens an image in place"},
    {"smooth", kAnyArguments, nullptr,
     "image Smooth(image source)\n\tSmoothed copy of an image"},
    {"convolute", kAnyArguments, nullptr,
     "image Convolute(image first, image second [, image result] [, bool shift])\n"
     "\tConvolution of two images"},
    {"convolve", kAnyArguments, nullptr,
     "image Convolve(image first, image second [, image result] [, bool shift])\n"
     "\tConvolution of two images"},
    {"crosscorrelation", kAnyArguments, nullptr,
     "image CrossCorrelation(image first, image second [, image result])\n"
     "\tCross-correlation of two images"},
    {"crosscorrelate", kAnyArguments, nullptr,
     "image CrossCorrelate(image first, image second [, image result])\n"
     "\tCross-correlation of two images"},
    {"correlate", kAnyArguments, nullptr,
     "image Correlate(image first, image second [, image result])\n\tCross-correlation of two images"},
    {"cc", kAnyArguments, nullptr,
     "image CC(image first, image second [, image result])\n\tCross-correlation of two images"},
    {"autocorrelation", kAnyArguments, nullptr,
     "image AutoCorrelation(image source [, image result])\n\tCorrelation of an image with itself"},
    {"autocorrelate", kAnyArguments, nullptr,
     "image AutoCorrelate(image source [, image result])\n\tCorrelation of an image with itself"},
    {"ac", kAnyArguments, nullptr,
     "image AC(image source [, image result])\n\tCorrelation of an image with itself"},
    {"phasecorrelation", kAnyArguments, nullptr,
     "image PhaseCorrelation(image first, image second [, number cutoff = 0.3 [, number focusShift = 0 "
     "[, number voltage = 300]]])\n"
     "\tCorrelation of the phases of two images"},
    {"phasecorrelate", kAnyArguments, nullptr,
     "image PhaseCorrelate(image first, image second [, number cutoff = 0.3 [, number focusShift = 0 [, "
     "number voltage = 300]]])\n"
     "\tCorrelation of the phases of two images"},
    {"dotproduct", kAnyArguments, nullptr,
     "number DotProduct(image first, image second [, bool normalize = 0])\n"
     "\tSum of the products of all pixels"},
    {"xcf", kAnyArguments, nullptr,
     "number XCF(image first, image second [, bool normalize = 0])\n\tSum of the products of all pixels"},
    {"applyannularmask", kAnyArguments, nullptr,
     "void ApplyAnnularMask(image source, number inner, number outer [, number edgeWidth = 0 [, bool "
     "opaque = 0]])\n"
     "\tKeeps a ring of an image"},
    {"applycircularmask", kAnyArguments, nullptr,
     "void ApplyCircularMask(image source [, number radius [, number edgeWidth = 0]])\n"
     "\tKeeps a disc of an image"},
    {"applycosinemask", kAnyArguments, nullptr,
     "void ApplyCosineMask(image source)\n\tLets an image fade towards its edges by a cosine"},
    {"applyhanningmask", kAnyArguments, nullptr,
     "void ApplyHanningMask(image source)\n\tLets an image fade towards its edges by a Hanning window"},
    {"removeccddefects", kAnyArguments, nullptr,
     "image RemoveCCDDefects(image source)\n\tReplaces pixels that lie far off their surroundings"},
    {"ccd", kAnyArguments, nullptr,
     "image CCD(image source)\n\tReplaces pixels that lie far off their surroundings"},
    {"feathertomean", kAnyArguments, nullptr,
     "image FeatherToMean(image source, number borderPercent)\n"
     "\tLets the border of an image fade into its mean"},
    // Geometry, resampling, projections and synthetic images
    {"fliphorizontal", kAnyArguments, nullptr,
     "image FlipHorizontal(image source)\n\tMirrors an image left to right"},
    {"flipvertical", kAnyArguments, nullptr,
     "image FlipVertical(image source)\n\tMirrors an image top to bottom"},
    {"rotateleft", kAnyArguments, nullptr,
     "image RotateLeft(image source)\n\tTurns an image by 90 degrees anticlockwise"},
    {"rotateright", kAnyArguments, nullptr,
     "image RotateRight(image source)\n\tTurns an image by 90 degrees clockwise"},
    {"rotate", kAnyArguments, nullptr,
     "image Rotate(image source, number degrees [, image result])\n\tTurns an image clockwise"},
    {"shiftorigin", kAnyArguments, nullptr,
     "image ShiftOrigin(image source [, number x, number y])\n"
     "\tShifts an image around its edges, without a distance by half its size in place"},
    {"shift", kAnyArguments, nullptr,
     "image Shift(image source [, number x, number y])\n"
     "\tShifts an image around its edges, without a distance by half its size in place"},
    {"shiftcenter", kAnyArguments, nullptr,
     "image ShiftCenter(image source [, number x, number y])\n"
     "\tShifts an image around its edges, without a distance by half its size in place"},
    {"scale", kAnyArguments, nullptr,
     "image Scale(image source, number percentX, number percentY)\n\tImage resampled to another size"},
    {"resize", kAnyArguments, nullptr,
     "void ReSize(image source, number width, number height)\n\tResamples an image in place"},
    {"binimage", kAnyArguments, nullptr,
     "image BinImage(image source, number n)\n\tSums blocks of n by n pixels"},
    {"oversample", kAnyArguments, nullptr,
     "image OverSample(image source, number factor)\n\tImage with more pixels, by its Fourier transform"},
    {"extract", kAnyArguments, nullptr,
     "image Extract(image source, number centerX, number centerY, number width, number height)\n"
     "\tPart of an image around a point"},
    {"repeat", kAnyArguments, nullptr,
     "image Repeat(image source, number nX, number nY)\n\tImage repeated side by side"},
    {"polar", kAnyArguments, nullptr,
     "image Polar(image source)\n\tImage or complex number in polar coordinates"},
    {"rect", kAnyArguments, nullptr,
     "image Rect(image source)\n\tImage or complex number back from polar coordinates"},
    {"logpolar", kAnyArguments, nullptr,
     "image LogPolar(image source)\n\tImage or complex number in logarithmic polar coordinates"},
    {"logrect", kAnyArguments, nullptr,
     "image LogRect(image source)\n\tImage or complex number back from logarithmic polar coordinates"},
    {"warp", kAnyArguments, nullptr,
     "image Warp(image source, image x, image y [, number mode = 0])\n"
     "\tTakes each pixel from the place that the maps x and y give"},
    {"grid", kAnyArguments, nullptr,
     "image Grid(number width, number height [, number spacingX = 16 [, number spacingY = 16]])\n"
     "\tImage of a grid of points"},
    {"gaussian", kAnyArguments, nullptr,
     "image Gaussian(number width, number height, number sigma)\n\tImage of a Gaussian"},
    {"lorentzian", kAnyArguments, nullptr,
     "image Lorentzian(number width, number height, number gamma)\n\tImage of a Lorentzian"},
    {"spiral", kAnyArguments, nullptr,
     "image Spiral(number radius [, image source, number threshold])\n"
     "\tPixels in the order of an outward spiral"},
    {"radon", kAnyArguments, nullptr,
     "image Radon(image source [, number projections = 180 [, bool anglesAlongX = 1]])\n"
     "\tProjections of an image over all directions"},
    {"radon1", kAnyArguments, nullptr,
     "image Radon1(image source, number angle)\n\tProjection of an image in one direction"},
    {"iradon", kAnyArguments, nullptr,
     "image IRadon(image sinogram [, number size [, bool anglesAlongX = 1]])\n"
     "\tImage from its projections"},
    {"filtersinogram", kAnyArguments, nullptr,
     "image FilterSinogram(image sinogram [, number filter = 0])\n"
     "\tFilters projections before they are projected back"},
    {"sinogram", kAnyArguments, nullptr,
     "image Sinogram([string fileName])\n\tReads projections from a text file"},
    {"backproject", kAnyArguments, nullptr,
     "image BackProject(image sinogram [, number size [, number blockSize = 128 [, number splitSize = "
     "256]]])\n"
     "\tProjects a sinogram back"},
    {"radialaverage", kAnyArguments, nullptr,
     "image RadialAverage(image source [, number type = 0 [, bool flag = 0]])\n"
     "\tAverage over rings around the center"},
    {"radialprojection", kAnyArguments, nullptr,
     "image RadialProjection(image source)\n\tAverage over rings around the center as a line plot"},
    {"horizontalprojection", kAnyArguments, nullptr,
     "image HorizontalProjection(image source)\n\tSums of the rows"},
    {"verticalprojection", kAnyArguments, nullptr,
     "image VerticalProjection(image source)\n\tSums of the columns"},
    {"unwrapphase", kAnyArguments, nullptr,
     "image UnwrapPhase(image source [, number start = 0 [, number tolerance = 1]])\n"
     "\tRemoves the phase steps of a line"},
    {"unwrapphasexy", kAnyArguments, nullptr,
     "image UnwrapPhaseXY(image source, number x [, number y [, number tolerance = 1]])\n"
     "\tRemoves the phase steps of an image, rows first"},
    {"unwrapphaseyx", kAnyArguments, nullptr,
     "image UnwrapPhaseYX(image source, number x [, number y [, number tolerance = 1]])\n"
     "\tRemoves the phase steps of an image, columns first"},
    // Statistics of images
    {"max", kAnyArguments, nullptr,
     "number Max(image source [, number top, number left, number bottom, number right])\n"
     "\tLargest value of an image, of numbers, or of two images pixel by pixel"},
    {"min", kAnyArguments, nullptr,
     "number Min(image source [, number top, number left, number bottom, number right])\n"
     "\tSmallest value of an image, of numbers, or of two images pixel by pixel"},
    {"maximum", kAnyArguments, nullptr,
     "number Maximum(number first, number second, ...)\n\tLargest of up to 10 numbers"},
    {"minimum", kAnyArguments, nullptr,
     "number Minimum(number first, number second, ...)\n\tSmallest of up to 10 numbers"},
    {"mean", kAnyArguments, nullptr,
     "number Mean(image source [, number top, number left, number bottom, number right])\n"
     "\tMean value of an image or of a part of it"},
    {"sigma", kAnyArguments, nullptr,
     "number Sigma(image source [, number top, number left, number bottom, number right])\n"
     "\tStandard deviation of an image or of a part of it"},
    {"stdv", kAnyArguments, nullptr,
     "number Stdv(image source [, number top, number left, number bottom, number right])\n"
     "\tStandard deviation of an image or of a part of it"},
    {"variance", kAnyArguments, nullptr,
     "number Variance(image source)\n\tSquare of the standard deviation"},
    {"rms", kAnyArguments, nullptr,
     "number RMS(image source)\n\tRoot of the mean square"},
    {"sum", kAnyArguments, nullptr,
     "number Sum(image source)\n\tSum of all pixels"},
    {"vectorlength", kAnyArguments, nullptr,
     "number VectorLength(image source)\n\tRoot of the sum of the squares of all pixels"},
    {"median", kAnyArguments, nullptr,
     "number Median(image source [, bool ignoreZeros = 0])\n\tMedian of an image, or of up to 16 numbers"},
    {"centerofmass", kAnyArguments, nullptr,
     "void CenterOfMass(image source, number x, number y)\n\tGives the center of mass in x and y"},
    {"chisquare", kAnyArguments, nullptr,
     "number ChiSquare(image first, image second [, image error])\n"
     "\tDeviation of the second image from the first"},
    {"histogram", kAnyArguments, nullptr,
     "void Histogram(image source, number bins [, number min [, number max]])\n"
     "\tShows how often each value occurs"},
    {"histogramdata", kAnyArguments, nullptr,
     "image HistogramData(image source, number bins [, number min [, number max]])\n"
     "\tHow often each value occurs"},
    {"noisespectrum", kAnyArguments, nullptr,
     "image NoiseSpectrum(image source [, number type = 0])\n\tAverage power spectrum over rings"},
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
    {"fitlattice", kAnyArguments, nullptr,
     "number FitLattice(image source [, number maxDeviation = 0.1])\n"
     "\tFits the lattice to the peaks of an image"},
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
    {"addpeaklist", kAnyArguments, nullptr,
     "void AddPeakList(image source, image peaks)\n\tAdds peaks to those of an image"},
    {"setpeaklist", kAnyArguments, nullptr,
     "void SetPeakList(image source, image peaks)\n\tReplaces the peaks of an image"},
    {"getpeaklist", kAnyArguments, nullptr,
     "image GetPeakList(image source)\n\tThe peaks of an image: x, y and value in each row"},
    {"haspeaklist", kAnyArguments, nullptr,
     "number HasPeakList(image source)\n\t1 when peaks are shown over an image"},
    {"mergepeaklists", kAnyArguments, nullptr,
     "void MergePeakLists(image source)\n\tMakes one list of all peaks of an image"},
    {"removeclosepeaks", kAnyArguments, nullptr,
     "void RemoveClosePeaks(image source [, number distance = 3])\n"
     "\tRemoves peaks that lie too close together"},
    {"readpeaklist", kAnyArguments, nullptr,
     "image ReadPeakList([string fileName])\n\tReads peaks from a file"},
    {"savepeaks", kAnyArguments, nullptr,
     "void SavePeaks(image source, string fileName [, number type = 1])\n"
     "\tWrites the peaks of an image to a file"},
    {"savepeakswithdialog", kAnyArguments, nullptr,
     "void SavePeaksWithDialog(image source, number type)\n"
     "\tWrites the peaks of an image to a file that the user chooses"},
    {"printpeakamplitudeandphase", kAnyArguments, nullptr,
     "void PrintPeakAmplitudeAndPhase(image wave)\n\tWrites amplitude and phase at all peaks to the log"},
    {"printpeakrealandimaginary", kAnyArguments, nullptr,
     "void PrintPeakRealAndImaginary(image wave [, number radius = 0])\n"
     "\tWrites the complex values at all peaks to the log"},
    {"getlattice", kAnyArguments, nullptr,
     "image GetLattice(image source)\n\tThe lattice of an image: origin and both vectors"},
    {"haslattice", kAnyArguments, nullptr,
     "number HasLattice(image source)\n\t1 when a lattice is shown over an image"},
    // Annotations and drawing
    {"createarrowannotation", kAnyArguments, nullptr,
     "number CreateArrowAnnotation(image source, number x1, number y1, number x2, number y2 [, number "
     "red, number green, number blue])\n"
     "\tDraws an arrow over an image"},
    {"createdoublearrowannotation", kAnyArguments, nullptr,
     "number CreateDoubleArrowAnnotation(image source, number x1, number y1, number x2, number y2)\n"
     "\tDraws an arrow with two heads over an image"},
    {"createlineannotation", kAnyArguments, nullptr,
     "number CreateLineAnnotation(image source, number x1, number y1, number x2, number y2)\n"
     "\tDraws a line over an image"},
    {"createboxannotation", kAnyArguments, nullptr,
     "number CreateBoxAnnotation(image source, number top, number left, number bottom, number right [, "
     "number red, number green, number blue])\n"
     "\tDraws a rectangle over an image"},
    {"createfilledboxannotation", kAnyArguments, nullptr,
     "number CreateFilledBoxAnnotation(image source, number top, number left, number bottom, number "
     "right [, number red, number green, number blue])\n"
     "\tDraws a filled rectangle over an image"},
    {"createcircleannotation", kAnyArguments, nullptr,
     "number CreateCircleAnnotation(image source, number x, number y, number radius [, number red, "
     "number green, number blue])\n"
     "\tDraws a circle over an image"},
    {"createfilledcircleannotation", kAnyArguments, nullptr,
     "number CreateFilledCircleAnnotation(image source, number x, number y, number radius [, number red, "
     "number green, number blue])\n"
     "\tDraws a disc over an image"},
    {"createovalannotation", kAnyArguments, nullptr,
     "number CreateOvalAnnotation(image source, number top, number left, number bottom, number right [, "
     "number red, number green, number blue])\n"
     "\tDraws an ellipse over an image"},
    {"createfilledovalannotation", kAnyArguments, nullptr,
     "number CreateFilledOvalAnnotation(image source, number top, number left, number bottom, number "
     "right [, number red, number green, number blue])\n"
     "\tDraws a filled ellipse over an image"},
    {"createtextannotation", kAnyArguments, nullptr,
     "number CreateTextAnnotation(image source, number top, number left, number bottom, number right)\n"
     "\tMakes room for a text over an image"},
    {"annotationtype", kAnyArguments, nullptr,
     "number AnnotationType(image source, number id)\n\tCode of the kind of an annotation"},
    {"countannotations", kAnyArguments, nullptr,
     "number CountAnnotations(image source)\n\tNumber of annotations over an image"},
    {"validannotation", kAnyArguments, nullptr,
     "number ValidAnnotation(image source, number id)\n\t1 when there is an annotation with this number"},
    {"getnthannotationid", kAnyArguments, nullptr,
     "number GetNthAnnotationID(image source, number n)\n"
     "\tNumber of an annotation, counted from the newest"},
    {"isannotationselected", kAnyArguments, nullptr,
     "number IsAnnotationSelected(image source, number id)\n\t1 when the annotation is selected"},
    {"selectannotation", kAnyArguments, nullptr,
     "void SelectAnnotation(image source, number id)\n\tSelects an annotation"},
    {"deselectannotation", kAnyArguments, nullptr,
     "void DeselectAnnotation(image source, number id)\n\tDeselects an annotation"},
    {"deleteannotation", kAnyArguments, nullptr,
     "void DeleteAnnotation(image source, number id)\n\tRemoves an annotation"},
    {"offsetannotation", kAnyArguments, nullptr,
     "void OffsetAnnotation(image source, number id, number dx, number dy)\n"
     "\tMoves an annotation by a distance"},
    {"moveannotation", kAnyArguments, nullptr,
     "void MoveAnnotation(image source, number id, number top, number left, number bottom, number "
     "right)\n"
     "\tMoves an annotation to a rectangle within the image"},
    {"setannotationrect", kAnyArguments, nullptr,
     "void SetAnnotationRect(image source, number id, number top, number left, number bottom, number "
     "right)\n"
     "\tMoves an annotation to a rectangle"},
    {"getannotationrect", kAnyArguments, nullptr,
     "void GetAnnotationRect(image source, number id, number top, number left, number bottom, number "
     "right)\n"
     "\tGives the rectangle of an annotation in four variables"},
    {"fillcircle", kAnyArguments, nullptr,
     "void FillCircle(image source, number x, number y, number radius [, number red, number green, "
     "number blue])\n"
     "\tDraws a disc over an image"},
    {"framecircle", kAnyArguments, nullptr,
     "void FrameCircle(image source, number x, number y, number radius [, number red, number green, "
     "number blue])\n"
     "\tDraws a circle over an image"},
    {"createvectormap", kAnyArguments, nullptr,
     "void CreateVectorMap(image x, image y [, number stepX, number stepY, number magnification])\n"
     "\tDraws arrows for the vectors of two images"},
    {"vectormap", kAnyArguments, nullptr,
     "void VectorMap(image x, image y [, number stepX, number stepY, number magnification])\n"
     "\tDraws arrows for the vectors of two images"},
    // Graphs, tables and 3-D views
    {"addcircletograph", kAnyArguments, nullptr,
     "void AddCircleToGraph(image graph, number x, number y, number radius [, number red, number green, "
     "number blue])\n"
     "\tDraws a circle into a graph"},
    {"addcirclestograph", kAnyArguments, nullptr,
     "void AddCirclesToGraph(image graph, image circles [, image colors])\n"
     "\tDraws many circles into a graph"},
    {"addgraphtograph", kAnyArguments, nullptr,
     "void AddGraphToGraph(image graph, image data)\n\tAdds curves to a graph"},
    {"setgraphcolors", kAnyArguments, nullptr,
     "void SetGraphColors(image graph, image colors)\n\tSets the colors of the curves"},
    {"graph", kAnyArguments, nullptr,
     "void Graph(image wave)\n\tPlots the imaginary parts against the real parts"},
    {"graphxy", kAnyArguments, nullptr,
     "void GraphXY(image wave)\n\tPlots the imaginary parts against the real parts"},
    {"graph", kAnyArguments, nullptr,
     "void Graph(image x, image y [, string unitX [, string unitY [, string windowName]]])\n"
     "\tPlots one image against another"},
    {"graphxy", kAnyArguments, nullptr,
     "void GraphXY(image x, image y [, string unitX [, string unitY [, string windowName]]])\n"
     "\tPlots one image against another"},
    {"plotcomplexpeaks", kAnyArguments, nullptr,
     "void PlotComplexPeaks(image wave)\n\tPlots the complex values at all peaks"},
    {"createtablefromimage", kAnyArguments, nullptr,
     "void CreateTableFromImage(image source)\n\tShows the pixels as a table of numbers"},
    {"displayastable", kAnyArguments, nullptr,
     "void DisplayAsTable(image source)\n\tShows the pixels as a table of numbers"},
    {"deletetable", kAnyArguments, nullptr,
     "void DeleteTable(image table)\n\tCloses a table"},
    {"getfronttable", kAnyArguments, nullptr,
     "image GetFrontTable()\n\tThe image of the front table"},
    {"gettableentry", kAnyArguments, nullptr,
     "number GetTableEntry(image table, number column, number row)\n\tAn entry of a table"},
    {"settableentry", kAnyArguments, nullptr,
     "void SetTableEntry(image table, number column, number row, number value)\n"
     "\tChanges an entry of a table"},
    {"surface", kAnyArguments, nullptr,
     "void Surface(image source)\n\tShows an image as a surface"},
    {"isosurface", kAnyArguments, nullptr,
     "void IsoSurface(image3d source, number value [, bool lighting [, number opacity = 1]])\n"
     "\tShows where a volume has a value"},
    // Wave optics and alignment
    {"aligntwoimages", kAnyArguments, nullptr,
     "complexnumber AlignTwoImages(image first, image second [, number method = 0 [, number cutoff = "
     "0.65 [, number focusShift = 0 [, number voltage = 300]]]])\n"
     "\tShifts the second image onto the first and gives the distance"},
    {"alignimages", kAnyArguments, nullptr,
     "complexnumber AlignImages(image first, image second [, number method = 0 [, number cutoff = 0.65 "
     "[, number focusShift = 0 [, number voltage = 300]]]])\n"
     "\tShifts the second image onto the first and gives the distance"},
    {"align", kAnyArguments, nullptr,
     "complexnumber Align(image first, image second [, number method = 0 [, number cutoff = 0.65 [, "
     "number focusShift = 0 [, number voltage = 300]]]])\n"
     "\tShifts the second image onto the first and gives the distance"},
    {"calculateimageshift", kAnyArguments, nullptr,
     "complexnumber CalculateImageShift(image first, image second [, number method = 0 [, number cutoff "
     "= 0.65 [, number focusShift = 0 [, number voltage = 300]]]])\n"
     "\tDistance between two images"},
    {"applyfocusplate", kAnyArguments, nullptr,
     "image ApplyFocusPlate(image wave, image plate [, number voltage = 300 [, number samplingX = 0.2 [, "
     "number samplingY]]])\n"
     "\tShifts the focus of each part of a wave by its own distance"},
    {"propagateexitwave", kAnyArguments, nullptr,
     "image3d PropagateExitWave(image wave, number start, number end [, number step = 1 [, number "
     "voltage = 300 [, number samplingX = 0.2 [, number samplingY]]]])\n"
     "\tThe wave at a series of focus values"},
    {"propagateswavemodulussquare", kAnyArguments, nullptr,
     "image3d PropagatesWaveModulusSquare(image wave, number start, number end [, number step = 1 [, "
     "number voltage = 300 [, number samplingX = 0.2 [, number samplingY]]]])\n"
     "\tThe intensity of the wave at a series of focus values"},
    {"shiftwavefocus", kAnyArguments, nullptr,
     "void ShiftWaveFocus(image wave, number focus [, number voltage = 300 [, number samplingX = 0.2 [, "
     "number samplingY]]])\n"
     "\tShifts the focus of a wave in place"},
    {"calculatectf", kAnyArguments, nullptr,
     "void CalculateCTF(image result, number focus [, number voltage = 300 [, number sampling = 0.2]])\n"
     "\tFills an image with the contrast transfer function"},
    {"calculateimagefromwave", kAnyArguments, nullptr,
     "image CalculateImageFromWave(image wave, microscope scope [, number sampling [, bool linear]])\n"
     "\tThe image that a microscope makes of a wave"},
    {"calculatenonlinearimage", kAnyArguments, nullptr,
     "image CalculateNonLinearImage(image wave, microscope scope [, number sampling [, bool linear]])\n"
     "\tThe image that a microscope makes of a wave"},
    {"calculatelinearimage", kAnyArguments, nullptr,
     "image CalculateLinearImage(image wave, microscope scope [, number sampling])\n"
     "\tThe linear part of the image that a microscope makes of a wave"},
    {"calculatelinearimagefromwave", kAnyArguments, nullptr,
     "image CalculateLinearImageFromWave(image wave, microscope scope [, number sampling])\n"
     "\tThe linear part of the image that a microscope makes of a wave"},
    {"phaseplate", kAnyArguments, nullptr,
     "image PhasePlate(number width, number height [, number du = 0.01 [, number innerRadius = 0.1 [, "
     "number outerRadius = 0.2 [, number bars = 3 [, number barWidth = 0.2 [, number angle = 90]]]]]])\n"
     "\tImage of a phase plate"},
    {"correctaberrations", kAnyArguments, nullptr,
     "void CorrectAberrations(image wave [, number sampling = 0.15 [, number voltage = 300]])\n"
     "\tCorrects the aberrations of a wave"},
    // Images: making, finding and measuring them
    {"createimage", kAnyArguments, nullptr,
     "image CreateImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createfloatimage", kAnyArguments, nullptr,
     "image CreateFloatImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createnewimage", kAnyArguments, nullptr,
     "image CreateNewImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createrealimage", kAnyArguments, nullptr,
     "image CreateRealImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"newimage", kAnyArguments, nullptr,
     "image NewImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createcompleximage", kAnyArguments, nullptr,
     "image CreateComplexImage([string name,] number width, number height)\n\tNew complex image of zeros"},
    {"realimage", kAnyArguments, nullptr,
     "image RealImage(string name, number bytes, number width, number height)\n"
     "\tNew image of zeros; the bytes of a pixel must be 4"},
    {"createimagefromdisplay", kAnyArguments, nullptr,
     "image CreateImageFromDisplay()\n\tAccepted for old scripts; gives no image"},
    {"exprsize", kAnyArguments, nullptr,
     "image ExprSize(number width, number height, expression)\n"
     "\tImage of a size, filled by an expression such as iradius"},
    {"exprsize3", kAnyArguments, nullptr,
     "image3d ExprSize3(number nx, number ny, number nz, expression)\n"
     "\tVolume of a size, filled by an expression such as iradius"},
    {"getfrontimage", kAnyArguments, nullptr,
     "image GetFrontImage([image result])\n\tThe image of the front window"},
    {"getnamedimage", kAnyArguments, nullptr,
     "image GetNamedImage([image result,] string name)\n\tThe image of the window with this name"},
    {"getnumberedimage", kAnyArguments, nullptr,
     "image GetNumberedImage([image result,] number tag)\n"
     "\tThe image of the window with the tag A and this number"},
    {"doesimageexist", kAnyArguments, nullptr,
     "number DoesImageExist(string name)\n\t1 when a window shows an image of this name"},
    {"getname", kAnyArguments, nullptr,
     "string GetName(image source)\n\tName of an image"},
    {"setname", kAnyArguments, nullptr,
     "void SetName(image source, string name)\n\tNames an image"},
    {"getwidth", kAnyArguments, nullptr,
     "number GetWidth(image source)\n\tWidth in pixels"},
    {"getheight", kAnyArguments, nullptr,
     "number GetHeight(image source)\n\tHeight in pixels"},
    {"getsize", kAnyArguments, nullptr,
     "void GetSize(image source, number width, number height)\n"
     "\tGives the size of an image in two variables"},
    {"get2dsize", kAnyArguments, nullptr,
     "void Get2DSize(image source, number width, number height)\n"
     "\tGives the size of an image in two variables"},
    {"getcalibration", kAnyArguments, nullptr,
     "number GetCalibration(image source [, number x [, number y]])\n"
     "\tSize of a pixel, in variables when they are given"},
    {"getscale", kAnyArguments, nullptr,
     "number GetScale(image source [, number x [, number y]])\n"
     "\tSize of a pixel, in variables when they are given"},
    {"setcalibration", kAnyArguments, nullptr,
     "void SetCalibration(image source, number sampling [, string unit])\n\tSets the size of a pixel"},
    {"setscale", kAnyArguments, nullptr,
     "void SetScale(image source, number x [, number y])\n\tSets the size of a pixel"},
    {"adjustsampling", kAnyArguments, nullptr,
     "void AdjustSampling(image source, number sampling)\n\tResamples an image or volume to a pixel size"},
    {"setsampling", kAnyArguments, nullptr,
     "void SetSampling(image source, number sampling)\n\tResamples an image or volume to a pixel size"},
    {"getcalibrationunit", kAnyArguments, nullptr,
     "number GetCalibrationUnit(image source)\n"
     "\tCode of the unit: 0 pixels, 1 Angstrom, 2 nm, 3 to 5 their reciprocals, 6 eV"},
    {"setcalibrationunit", kAnyArguments, nullptr,
     "void SetCalibrationUnit(image source [, number unit = 0])\n\tSets the unit by its code"},
    {"getunitstring", kAnyArguments, nullptr,
     "string GetUnitString(image source)\n\tUnit of an image"},
    {"getcalibrationunitstring", kAnyArguments, nullptr,
     "string GetCalibrationUnitString(image source)\n\tUnit of an image"},
    {"setunitstring", kAnyArguments, nullptr,
     "void SetUnitString(image source, string unit)\n\tSets the unit of an image"},
    {"getpixel", kAnyArguments, nullptr,
     "number GetPixel(image source, number x, number y)\n\tValue of a pixel"},
    {"getpixelamplitude", kAnyArguments, nullptr,
     "number GetPixelAmplitude(image source, number x, number y)\n\tModulus of a pixel"},
    {"getpixelphase", kAnyArguments, nullptr,
     "number GetPixelPhase(image source, number x, number y)\n\tPhase of a pixel"},
    {"getpixelreal", kAnyArguments, nullptr,
     "number GetPixelReal(image source, number x, number y [, number radius = 0])\n"
     "\tReal part at a pixel, averaged over a disc"},
    {"getpixelimag", kAnyArguments, nullptr,
     "number GetPixelImag(image source, number x, number y [, number radius = 0])\n"
     "\tImaginary part at a pixel, averaged over a disc"},
    {"setpixel", kAnyArguments, nullptr,
     "void SetPixel(image source, number x, number y, number value)\n"
     "\tChanges a pixel; UpdateImage shows it"},
    {"getsurveymode", kAnyArguments, nullptr,
     "number GetSurveyMode(image source)\n"
     "\tPixels that set the display range: 0 cross hair, 1 entire image"},
    {"getsurveytechnique", kAnyArguments, nullptr,
     "number GetSurveyTechnique(image source)\n"
     "\tPixels that set the display range: 0 cross hair, 1 entire image"},
    {"setsurveymode", kAnyArguments, nullptr,
     "void SetSurveyMode(image source, number mode)\n"
     "\tChooses the pixels that set the display range: 0 cross hair, 1 entire image"},
    {"setsurveytechnique", kAnyArguments, nullptr,
     "void SetSurveyTechnique(image source, number mode)\n"
     "\tChooses the pixels that set the display range: 0 cross hair, 1 entire image"},
    {"converttorealspace", kAnyArguments, nullptr,
     "void ConvertToRealSpace(image source)\n\tMoves the origin to the upper left corner"},
    {"converttoreciprocalspace", kAnyArguments, nullptr,
     "void ConvertToReciprocalSpace(image source)\n\tMoves the origin to the center"},
    // Windows
    {"showimage", kAnyArguments, nullptr,
     "void ShowImage(image source)\n\tShows an image or volume"},
    {"show", kAnyArguments, nullptr,
     "void Show(image source)\n\tShows an image or volume"},
    {"display", kAnyArguments, nullptr,
     "void Display(image source)\n\tShows an image or volume"},
    {"displayat", kAnyArguments, nullptr,
     "void DisplayAt(image source, number x, number y)\n\tShows an image at a place of the screen"},
    {"updateimage", kAnyArguments, nullptr,
     "void UpdateImage(image source)\n\tRepaints an image after its pixels have changed"},
    {"setdisplaytype", kAnyArguments, nullptr,
     "void SetDisplayType(image source, number type)\n"
     "\tShows an image as 1 picture, 3 surface, 4 line plot, 5 table, 6 or 7 complex plot"},
    {"displayonlogscale", kAnyArguments, nullptr,
     "void DisplayOnLogScale(image source, bool logarithmic)\n\tShows the logarithm of an image"},
    {"setlimits", kAnyArguments, nullptr,
     "void SetLimits(image source, number black, number white)\n"
     "\tSets the values that are shown black and white"},
    {"setpalette", kAnyArguments, nullptr,
     "void SetPalette(image source, number palette)\n"
     "\tShows an image in 0 grey, 1 black body or 2 rainbow colors"},
    {"getmagnification", kAnyArguments, nullptr,
     "number GetMagnification(image source)\n\tMagnification of an image on the screen"},
    {"getzoom", kAnyArguments, nullptr,
     "number GetZoom(image source)\n\tMagnification of an image on the screen"},
    {"setmagnification", kAnyArguments, nullptr,
     "void SetMagnification(image source, number zoom)\n"
     "\tSets the magnification of an image on the screen"},
    {"setzoom", kAnyArguments, nullptr,
     "void SetZoom(image source, number zoom)\n\tSets the magnification of an image on the screen"},
    {"getwindowposition", kAnyArguments, nullptr,
     "void GetWindowPosition(image source, number x, number y)\n"
     "\tGives the place of a window in two variables"},
    {"setwindowposition", kAnyArguments, nullptr,
     "void SetWindowPosition(image source, number x, number y)\n\tMoves a window"},
    {"getwindowsize", kAnyArguments, nullptr,
     "void GetWindowSize(image source, number width, number height)\n"
     "\tGives the size of a window in two variables"},
    {"setwindowsize", kAnyArguments, nullptr,
     "void SetWindowSize(image source, number width, number height)\n\tSets the size of a window"},
    {"getselection", kAnyArguments, nullptr,
     "number GetSelection(image source, number top, number left, number bottom, number right)\n"
     "\tGives the selection in four variables; 0 when there is none"},
    {"setselection", kAnyArguments, nullptr,
     "void SetSelection(image source, number top, number left, number bottom, number right)\n"
     "\tSelects a rectangle"},
    {"expandselection", kAnyArguments, nullptr,
     "void ExpandSelection(image source)\n\tSelects the whole image"},
    {"closeimage", kAnyArguments, nullptr,
     "void CloseImage(image source)\n\tCloses the window of an image"},
    {"deleteimage", kAnyArguments, nullptr,
     "void DeleteImage(image source [, bool askToSave = 0])\n"
     "\tCloses the window of an image and forgets the image"},
    {"delete", kAnyArguments, nullptr,
     "void Delete(image source [, bool askToSave = 0])\n"
     "\tCloses the window of an image and forgets the image"},
    // Files and folders
    {"openimage", kAnyArguments, nullptr,
     "image OpenImage([string fileName [, number width, number height [, number type = 7 [, number "
     "offset = 0 [, bool swap = 0]]]]])\n"
     "\tOpens an image file; raw data need their size"},
    {"open", kAnyArguments, nullptr,
     "image Open([string fileName [, number width, number height [, number type = 7 [, number offset = 0 "
     "[, bool swap = 0]]]]])\n"
     "\tOpens an image file; raw data need their size"},
    {"openstack", kAnyArguments, nullptr,
     "imagestack OpenStack([string fileName])\n\tOpens an image file as a stack"},
    {"openwithdialog", kAnyArguments, nullptr,
     "image OpenWithDialog()\n\tOpens an image file that the user chooses"},
    {"openimagewithdialog", kAnyArguments, nullptr,
     "image OpenImageWithDialog()\n\tOpens an image file that the user chooses"},
    {"saveimage", kAnyArguments, nullptr,
     "void SaveImage(image source [, string fileName [, number fileType]])\n"
     "\tSaves an image, volume or stack"},
    {"exportimage", kAnyArguments, nullptr,
     "void ExportImage(image source, string fileName [, number dataType = 7 [, bool swapBytes = 0]])\n"
     "\tWrites the pixels alone"},
    {"setdirectory", kAnyArguments, nullptr,
     "void SetDirectory([string path])\n\tSets the folder of files without a path"},
    {"cd", kAnyArguments, nullptr,
     "void CD([string path])\n\tSets the folder of files without a path"},
    {"choosedirectory", kAnyArguments, nullptr,
     "void ChooseDirectory([string path])\n\tSets the folder of files without a path"},
    {"getdirectorydialog", kAnyArguments, nullptr,
     "void GetDirectoryDialog([string path])\n\tSets the folder of files without a path"},
    {"getdirectory", kAnyArguments, nullptr,
     "string GetDirectory()\n\tThe working folder"},
    {"pathextractbasename", kAnyArguments, nullptr,
     "string PathExtractBaseName(string path)\n\tPath without the last suffix"},
    // Questions and notes
    {"okdialog", kAnyArguments, nullptr,
     "void OkDialog(string text)\n\tShows a text"},
    {"okcanceldialog", kAnyArguments, nullptr,
     "number OkCancelDialog(string text)\n\tAsks to go on: 1 for OK"},
    {"continuecanceldialog", kAnyArguments, nullptr,
     "number ContinueCancelDialog(string prompt)\n\tAsks to go on: 1 for Continue"},
    {"twobuttondialog", kAnyArguments, nullptr,
     "number TwoButtonDialog(string prompt, string first, string second)\n"
     "\tAsks with two buttons: 1 for the first"},
    {"errordialog", kAnyArguments, nullptr,
     "void ErrorDialog(number code)\n\tShows an error code"},
    {"getnumber", kAnyArguments, nullptr,
     "number GetNumber(string prompt, [number default,] number result)\n"
     "\tAsks for a number: 0 when cancelled"},
    {"gettwoimages", kAnyArguments, nullptr,
     "number GetTwoImages(image first, image second)\n"
     "\tAsks for two of the open images: 0 when cancelled"},
    {"gettwoimageswithprompt", kAnyArguments, nullptr,
     "number GetTwoImagesWithPrompt(string prompt, string title, image first, image second)\n"
     "\tAsks for two of the open images: 0 when cancelled"},
    {"openandsetprogresswindow", kAnyArguments, nullptr,
     "void OpenAndSetProgressWindow(string title, string line1, string line2)\n\tOpens a progress bar"},
    {"closeprogresswindow", kAnyArguments, nullptr,
     "void CloseProgressWindow()\n\tCloses the progress bar"},
    {"getpersistentnumbernote", kAnyArguments, nullptr,
     "void GetPersistentNumberNote(string key, number value)\n\tReads a number that was kept under a key"},
    {"setpersistentnumbernote", kAnyArguments, nullptr,
     "void SetPersistentNumberNote(string key, number value)\n"
     "\tKeeps a number under a key, also for later runs"},
    // Functions of numbers, complex numbers, images and volumes
    {"abs", kAnyArguments, nullptr,
     "number Abs(number x)\n\tAbsolute value"},
    {"acos", kAnyArguments, nullptr,
     "number Acos(number x)\n\tInverse cosine"},
    {"acosh", kAnyArguments, nullptr,
     "number Acosh(number x)\n\tInverse hyperbolic cosine"},
    {"asin", kAnyArguments, nullptr,
     "number Asin(number x)\n\tInverse sine"},
    {"asinh", kAnyArguments, nullptr,
     "number Asinh(number x)\n\tInverse hyperbolic sine"},
    {"atan", kAnyArguments, nullptr,
     "number Atan(number x)\n\tInverse tangent"},
    {"atan2", kAnyArguments, nullptr,
     "number Atan2(number y, number x)\n\tAngle of the point (x, y)"},
    {"atanh", kAnyArguments, nullptr,
     "number Atanh(number x)\n\tInverse hyperbolic tangent"},
    {"cos", kAnyArguments, nullptr,
     "number Cos(number x)\n\tCosine"},
    {"cosh", kAnyArguments, nullptr,
     "number Cosh(number x)\n\tHyperbolic cosine"},
    {"sin", kAnyArguments, nullptr,
     "number Sin(number x)\n\tSine"},
    {"sinh", kAnyArguments, nullptr,
     "number Sinh(number x)\n\tHyperbolic sine"},
    {"tan", kAnyArguments, nullptr,
     "number Tan(number x)\n\tTangent"},
    {"tanh", kAnyArguments, nullptr,
     "number Tanh(number x)\n\tHyperbolic tangent"},
    {"exp", kAnyArguments, nullptr,
     "number Exp(number x)\n\tExponential function"},
    {"exp1", kAnyArguments, nullptr,
     "number Exp1(number x)\n\tExponential function minus 1"},
    {"exp10", kAnyArguments, nullptr,
     "number Exp10(number x)\n\t10 to the power of x"},
    {"pow10", kAnyArguments, nullptr,
     "number Pow10(number x)\n\t10 to the power of x"},
    {"exp2", kAnyArguments, nullptr,
     "number Exp2(number x)\n\t2 to the power of x"},
    {"pow2", kAnyArguments, nullptr,
     "number Pow2(number x)\n\t2 to the power of x"},
    {"pow", kAnyArguments, nullptr,
     "number Pow(number x, number power)\n\tx to a power"},
    {"log", kAnyArguments, nullptr,
     "number Log(number x)\n\tNatural logarithm"},
    {"log1", kAnyArguments, nullptr,
     "number Log1(number x)\n\tNatural logarithm of x + 1"},
    {"log10", kAnyArguments, nullptr,
     "number Log10(number x)\n\tLogarithm to base 10"},
    {"log2", kAnyArguments, nullptr,
     "number Log2(number x)\n\tLogarithm to base 2"},
    {"sq", kAnyArguments, nullptr,
     "number Sq(number x)\n\tSquare"},
    {"square", kAnyArguments, nullptr,
     "number Square(number x)\n\tSquare"},
    {"sqrt", kAnyArguments, nullptr,
     "number Sqrt(number x)\n\tSquare root"},
    {"sgn", kAnyArguments, nullptr,
     "number Sgn(number x)\n\t1 for x from 0 on, else -1"},
    {"distance", kAnyArguments, nullptr,
     "number Distance(number x, number y)\n\tRoot of x*x + y*y"},
    {"round", kAnyArguments, nullptr,
     "number Round(number x)\n\tNearest whole number"},
    {"near", kAnyArguments, nullptr,
     "number Near(number x)\n\tNearest whole number"},
    {"int", kAnyArguments, nullptr,
     "number Int(number x)\n\tWhole part"},
    {"trunc", kAnyArguments, nullptr,
     "number Trunc(number x)\n\tWhole part"},
    {"floor", kAnyArguments, nullptr,
     "image Floor(image source, number min)\n\tRaises smaller values to a minimum"},
    {"ceiling", kAnyArguments, nullptr,
     "image Ceiling(image source, number max)\n\tLowers larger values to a maximum"},
    {"clip", kAnyArguments, nullptr,
     "image Clip(image source, number min, number max)\n\tKeeps values between two bounds"},
    {"negate", kAnyArguments, nullptr,
     "image Negate(image source)\n\tImage with the opposite sign"},
    {"complex", kAnyArguments, nullptr,
     "complexnumber Complex(number x [, number y = 0])\n\tComplex number or image of two parts"},
    {"cexp", kAnyArguments, nullptr,
     "complexnumber Cexp(number x)\n\tComplex number of modulus 1 with the phase x"},
    {"cis", kAnyArguments, nullptr,
     "complexnumber Cis(number x)\n\tComplex number of modulus 1 with the phase x"},
    {"complexconjugate", kAnyArguments, nullptr,
     "complexnumber ComplexConjugate(complexnumber z)\n\tComplex conjugate"},
    {"conjugate", kAnyArguments, nullptr,
     "complexnumber Conjugate(complexnumber z)\n\tComplex conjugate"},
    {"complexmodulussq", kAnyArguments, nullptr,
     "complexnumber ComplexModulusSq(complexnumber z)\n\tSquared modulus as a complex number"},
    {"real", kAnyArguments, nullptr,
     "number Real(complexnumber z)\n\tReal part"},
    {"imaginary", kAnyArguments, nullptr,
     "number Imaginary(complexnumber z)\n\tImaginary part"},
    {"modulus", kAnyArguments, nullptr,
     "number Modulus(complexnumber z)\n\tModulus"},
    {"amplitude", kAnyArguments, nullptr,
     "number Amplitude(complexnumber z)\n\tModulus"},
    {"phase", kAnyArguments, nullptr,
     "number Phase(complexnumber z)\n\tPhase in radians"},
    {"intensity", kAnyArguments, nullptr,
     "number Intensity(complexnumber z)\n\tSquared modulus"},
    {"norm", kAnyArguments, nullptr,
     "number Norm(complexnumber z)\n\tSquared modulus"},
    // Special functions and random numbers
    {"besselj0", kAnyArguments, nullptr,
     "number BesselJ0(number x)\n\tBessel function of the first kind of order 0"},
    {"besselj1", kAnyArguments, nullptr,
     "number BesselJ1(number x)\n\tBessel function of the first kind of order 1"},
    {"besselJ", kAnyArguments, nullptr,
     "number BesselJ(number n, number x)\n\tBessel function of the first kind"},
    {"besseljn", kAnyArguments, nullptr,
     "number BesselJN(number n, number x)\n\tBessel function of the first kind"},
    {"bessely0", kAnyArguments, nullptr,
     "number BesselY0(number x)\n\tBessel function of the second kind of order 0"},
    {"bessely1", kAnyArguments, nullptr,
     "number BesselY1(number x)\n\tBessel function of the second kind of order 1"},
    {"bessely", kAnyArguments, nullptr,
     "number BesselY(number n, number x)\n\tBessel function of the second kind"},
    {"besselyn", kAnyArguments, nullptr,
     "number BesselYN(number n, number x)\n\tBessel function of the second kind"},
    {"sphericalbesselj", kAnyArguments, nullptr,
     "number SphericalBesselJ(number n, number x)\n\tSpherical Bessel function of the first kind"},
    {"sphericalbesselj", kAnyArguments, nullptr,
     "image SphericalBesselJ(number n, number size, number rmin [, number rmax = 10])\n"
     "\tImage of a spherical Bessel function around the center"},
    {"sphericalbessely", kAnyArguments, nullptr,
     "number SphericalBesselY(number n, number x)\n\tSpherical Bessel function of the second kind"},
    {"sphericalbessely", kAnyArguments, nullptr,
     "image SphericalBesselY(number n, number size, number rmin [, number rmax = 10])\n"
     "\tImage of a spherical Bessel function around the center"},
    {"gamma", kAnyArguments, nullptr,
     "number Gamma(number x)\n\tGamma function"},
    {"loggamma", kAnyArguments, nullptr,
     "number LogGamma(number x)\n\tLogarithm of the gamma function"},
    {"erf", kAnyArguments, nullptr,
     "number Erf(number x)\n\tError function"},
    {"erfc", kAnyArguments, nullptr,
     "number Erfc(number x)\n\tComplementary error function"},
    {"factorial", kAnyArguments, nullptr,
     "number Factorial(number x)\n\tFactorial of the nearest whole number"},
    {"pi", kAnyArguments, nullptr,
     "number Pi()\n\t3.14159..."},
    {"ran1", kAnyArguments, nullptr,
     "number Ran1()\n\tRandom number between 0 and 1"},
    {"uniformrandom", kAnyArguments, nullptr,
     "number UniformRandom()\n\tRandom number between 0 and 1"},
    {"gaussianrandom", kAnyArguments, nullptr,
     "number GaussianRandom([number sigma = 1])\n\tRandom number of a normal distribution"},
    {"random", kAnyArguments, nullptr,
     "number Random([number amplitude = 1] or number width, number height [, number depth])\n"
     "\tRandom numbers, for images one in each pixel"},
    {"complexrandom", kAnyArguments, nullptr,
     "complexnumber ComplexRandom([number amplitude = 1] or number width, number height [, number "
     "depth])\n"
     "\tComplex random numbers, for images one in each pixel"},
    // Matrices and vectors
    {"creatematrix", kAnyArguments, nullptr,
     "matrix CreateMatrix(number rows, number cols [, number order = 0])\n\tMatrix of zeros"},
    {"createvector", kAnyArguments, nullptr,
     "vector CreateVector(number length)\n\tVector of zeros"},
    {"determinant", kAnyArguments, nullptr,
     "number Determinant(matrix source)\n\tDeterminant"},
    {"matrixdeterminant", kAnyArguments, nullptr,
     "number MatrixDeterminant(matrix source)\n\tDeterminant"},
    {"invert", kAnyArguments, nullptr,
     "matrix Invert(matrix source)\n\tInverse of a matrix, or image with the opposite sign"},
    {"invertmatrix", kAnyArguments, nullptr,
     "matrix InvertMatrix(matrix source [, matrix result])\n\tInverse of a matrix"},
    {"matrixinverse", kAnyArguments, nullptr,
     "matrix MatrixInverse(matrix source [, matrix result])\n\tInverse of a matrix"},
    {"matrixmultiply", kAnyArguments, nullptr,
     "matrix MatrixMultiply(matrix first, matrix second [, matrix result])\n\tProduct of two matrices"},
    {"matrixprint", kAnyArguments, nullptr,
     "void MatrixPrint(matrix source)\n\tWrites a matrix to the log"},
    {"matrixtranspose", kAnyArguments, nullptr,
     "matrix MatrixTranspose(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"transpose", kAnyArguments, nullptr,
     "matrix Transpose(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"transposematrix", kAnyArguments, nullptr,
     "matrix TransposeMatrix(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"solveaxequalb", kAnyArguments, nullptr,
     "vector SolveAXequalB(matrix A, vector b)\n\tSolution of A x = b by least squares"},
    {"crossproduct", kAnyArguments, nullptr,
     "image CrossProduct(image first, image second [, image result])\n"
     "\tCross product of two images of 3 by 1 pixels"},
};

} // namespace

std::span<const TScriptBuiltin> LaterBuiltins()
{
    return kBuiltins;
}
