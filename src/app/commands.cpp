#include "app/commands.h"

#include "app/application.h"
#include "core/programstate.h"
#include "frame/window.h"

#include <algorithm>

namespace {

enum TCondition { kWithWindow, kAlways };

/// The command that a code stands for: a slot of the front window or of the
/// application. A window that doesn't have it does nothing.
const struct {
    TCode code;
    const char *command;
    TCondition condition = kWithWindow;
} kCommands[] = {
    {3, "doCommandViewAsSurfacePlot"},
    {Code("ARGN"), "doCommandCreateArgandPlot"},
    {Code("LPLT"), "doCommandCreateLinePlot"},
    {Code("LogW"), "doCommandViewLogWindow", kAlways},
    {Code("TBLE"), "doCommandCreateTable"},
    {Code("abou"), "showAboutScreen", kAlways},
    {Code("algn"), "doCommandAlignImageSeries"},
    {Code("argn"), "doCommandViewAsArgandPlot"},
    {Code("dmic"), "doCommandShowDefaultMicroscope", kAlways},
    {Code("lplt"), "doCommandViewAsLinePlot"},
    {Code("new "), "doCommandNewImage", kAlways},
    {Code("nscp"), "doCommandNewScriptFile", kAlways},
    {Code("open"), "doCommandOpenImage", kAlways},
    {Code("oscp"), "doCommandOpenScriptFile", kAlways},
    {Code("rast"), "doCommandViewAsRasterImage"},
    {Code("saxt"), "doExitWaveReconstruction", kAlways},
    {Code("shsk"), "doShiskeFilterReconstruction", kAlways},
    {Code("smic"), "doCommandShowMicroscopes", kAlways},
    {Code("stck"), "doCommandNewImageStack", kAlways},
    {Code("tble"), "doCommandViewAsTable"},
    {Code("tieR"), "doTransportOfIntensityExitWaveReconstruction", kAlways},

    {Code("1BUs"), "doExportAs1ByteUnsigned"},
    {Code("1Bsn"), "doExportAs1ByteSigned"},
    {Code("2BUs"), "doExportAs2ByteUnsigned"},
    {Code("2Bsn"), "doExportAs2ByteSigned"},
    {Code("4BFl"), "doExportAs4ByteReal"},
    {Code("4BUs"), "doExportAs4ByteUnsigned"},
    {Code("4Bsn"), "doExportAs4ByteSigned"},
    {Code("8BCm"), "doExportAs8ByteComplex"},
    {Code("AHPF"), "doAnnularHighPassFilter"},
    {Code("ALPF"), "doAnnularLowPassFilter"},
    {Code("ALtc"), "doAddLattice"},
    {Code("AlnS"), "doAlignStack"},
    {Code("ApPk"), "doAnalyzeWavePropagationAtPeaks"},
    {Code("BGSA"), "doBGSFilterAdjustable"},
    {Code("BGSN"), "doBGSFilterNormal"},
    {Code("BGSS"), "doBGSFilterStrong"},
    {Code("BGSW"), "doBGSFilterWeak"},
    {Code("Bin2"), "doBinImageBy2"},
    {Code("Bin3"), "doBinImageBy3"},
    {Code("Bin4"), "doBinImageBy4"},
    {Code("BinN"), "doBinImageByN"},
    {Code("BprT"), "doBackPropagateTomography"},
    {Code("Cfft"), "doCircular_Masked_FFT"},
    {Code("Conv"), "doConvolution"},
    {Code("DCnv"), "doDeConvolution"},
    {Code("ELtc"), "doEditLattice"},
    {Code("ExSt"), "doExtractRegionFromStack"},
    {Code("FLtc"), "doFitLattice"},
    {Code("FP2F"), "doFitPeaksAsDoubleGaussians"},
    {Code("FPGa"), "doFitPeaksAsSingleGaussians"},
    {Code("FPks"), "doFindPeaks"},
    {Code("GHPF"), "doGaussianHighPassFilter"},
    {Code("GLPF"), "doGaussianLowPassFilter"},
    {Code("Hfft"), "doHanning_Masked_FFT"},
    {Code("IMAG"), "extractImageImaginaryPart"},
    {Code("InVr"), "doInvert"},
    {Code("Info"), "doShowImageInfo"},
    {Code("KPLa"), "doKeepPeaksNotAtLattice"},
    {Code("KPSe"), "doKeepPeaksNotInSelection"},
    {Code("Kern"), "doKernelConvolution"},
    {Code("LPks"), "doLoadPeaksFromTextFile"},
    {Code("Lfft"), "doCommandLinked_Fourier_Transform"},
    {Code("MDSQ"), "extractImageModulusSquare"},
    {Code("MODU"), "extractImageModulus"},
    {Code("PCor"), "doPhaseCorrelate"},
    {Code("PHAS"), "extractImagePhase"},
    {Code("REAL"), "extractImageRealPart"},
    {Code("RPSe"), "doKeepPeaksInSelection"},
    {Code("RePt"), "doRepeat"},
    {Code("RmPL"), "doKeepPeaksAtLattice"},
    {Code("SMRC"), "doSaveStackAsMRCFile"},
    {Code("SStM"), "doSaveStackAsMpegMovie"},
    {Code("SStR"), "doSaveStackAsRawFile"},
    {Code("SStT"), "doSaveStackAsTIFFFile"},
    {Code("SckA"), "doAverageStack"},
    {Code("WfAd"), "doWienerFilterAdjustable"},
    {Code("WfNr"), "doWienerFilterNormal"},
    {Code("WfSt"), "doWienerFilterStrong"},
    {Code("WfWk"), "doWienerFilterWeak"},
    {Code("aMtf"), "doExtractMotif"},
    {Code("abER"), "doAberrationAnalysis"},
    {Code("aber"), "doAberrationCorrection"},
    {Code("acrl"), "doAutoCorrelate"},
    {Code("adsp"), "doAnalyzePeakDisplacements"},
    {Code("al2I"), "doAlignTwoImages"},
    {Code("amsk"), "doApplyMasks"},
    {Code("antb"), "doReportMeanStdDeviation"},
    {Code("az1d"), "doAzimuthalAve1D"},
    {Code("az2d"), "doAzimuthalAve2D"},
    {Code("az2s"), "doAzimuthalAve2DSplitPlane"},
    {Code("blbd"), "doSetBlackBodyPalette"},
    {Code("ccrl"), "doCrossCorrelate"},
    {Code("clbr"), "doCalibrate"},
    {Code("emsk"), "doEditmask"},
    {Code("fft "), "doCommandFFT"},
    {Code("fft "), "doFFT"}, // of a graph
    {Code("flhr"), "doFlipAboutHorizontalAxis"},
    {Code("flvr"), "doFlipAboutVerticalAxis"},
    {Code("gray"), "doSetGrayScalePalette"},
    {Code("ifft"), "doCommandIFFT"},
    {Code("ifft"), "doInverseFFT"}, // of a graph
    {Code("imag"), "displayImageImaginaryPart"},
    {Code("lapl"), "doLaplacian"},
    {Code("mdsq"), "displayImageModulusSquare"},
    {Code("modu"), "displayImageModulus"},
    {Code("oSmp"), "doOversample"},
    {Code("pad "), "doPad"},
    {Code("phas"), "displayImagePhase"},
    {Code("pwsp"), "doPowerSpectrum"},
    {Code("rccd"), "doRemoveCCDDefects"},
    {Code("real"), "displayImageRealPart"},
    {Code("rnbo"), "doSetRainbowPalette"},
    {Code("rota"), "doRotate"},
    {Code("rstb"), "doReportMinMax"},
    {Code("rtlf"), "doRotateLeft"},
    {Code("rtrg"), "doRotateRight"},
    {Code("sPkA"), "doSavePeaksToStructureFile"},
    {Code("sPkT"), "doSavePeaksToTextFile"},
    {Code("scal"), "doScale"},
    {Code("shrp"), "doSharpen"},
    {Code("sior"), "doChangeImageOrigin"},
    {Code("smth"), "doSmooth"},
    {Code("sobl"), "doSobel"},
    {Code("sran"), "doReportAllStatistics"},
    {Code("tmpl"), "doCommandTemplateMatching"},
};

/// These every window knows (TWindow::handleCommand).
constexpr TCode kWindowCommands[] = {
    Code("clos"), Code("clea"), Code("copy"), Code("cut "), Code("past"), Code("PAST"), Code("dupl"),
    Code("prnt"), Code("sall"), Code("save"), Code("svas"), Code("undo"), Code("redo"),
};

/// These work on what the user edits at the moment, which may be in a dialog.
constexpr TCode kActiveWindowOnly[] = {Code("copy"), Code("cut "), Code("past"), Code("undo"), Code("redo")};

} // namespace

std::vector<TCode> CommandCodes()
{
    std::vector<TCode> codes(std::begin(kWindowCommands), std::end(kWindowCommands));
    for (const auto &row : kCommands)
        codes.push_back(row.code);
    std::sort(codes.begin(), codes.end());
    codes.erase(std::unique(codes.begin(), codes.end()), codes.end());
    return codes;
}

void TTavroApplication::handleCommand(int code)
{
    TWindow *const front = FrontWindow;
    QWidget *const active = activeWindow();
    if (active != front) {
        if (TCode(code) == Code("clos") && active) {
            active->close();
            return;
        }
        if (std::count(std::begin(kActiveWindowOnly), std::end(kActiveWindowOnly), TCode(code)) > 0)
            return;
    }
    if (front && front->handleCommand(code))
        return;
    for (const auto &[known, command, condition] : kCommands) {
        if (known != TCode(code))
            continue;
        if (front && front->RunCommand(command))
            return;
        if (!front && condition == kAlways)
            QMetaObject::invokeMethod(this, command);
    }
}
