/*
 * Starts the correction of a wave's lens errors from a view. CorrectAberrations refuses anything
 * but a complex wave in real space, settles its sampling, asks for the microscope and writes the
 * answers to the set-up and the calibration. The window is made last, because it copies the wave
 * and its set-up and takes the selection when it is constructed.
 */
#include "core/report.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "documents/waverun.h"
#include "exitwave/correctionwindow.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"

namespace {

/// What the correction must know of the microscope. The sampling is that of the wave, where it
/// has one.
bool AskForMicroscope(TImage &wave, float &sampling, QWidget *parent)
{
    TShownMicroscope microscope = SetupOf(wave).microscope;
    float voltage = microscope.voltage;
    TRecordForm form("TAberrationMicroscopeSettingsDialog", "Microscope Settings", parent);
    form.Number("sampling", "Sampling [Å/px]:", sampling, TRecordForm::kAboveZero);
    form.Number("voltage", "Voltage [kV]", voltage, TRecordForm::kAboveZero);
    form.Number("cs", "Cs [mm]", microscope.cs);
    form.Number("cs5", "Cs5 [mm]", microscope.cs5);
    form.Number("delta", "Focus Spread [Å]", microscope.focusSpread, 0);
    form.Number("div", "Divergence [mrad]", microscope.convergence, 0);
    form.Number("aperture", "Lens Aperture [1/Å]", microscope.aperture, TRecordForm::kAboveZero);
    if (!form.Run("Continue"))
        return false;
    // The voltage was typed into a variable of its own, so that it gets into the microscope
    // through SetHighVoltage. A cancelled form has changed no set-up.
    microscope.SetHighVoltage(voltage);
    ChangeSetup(wave, [&](TReconstructionSetup &setup) {
        setup.sampling = sampling;
        setup.microscope = microscope;
    });
    return true;
}

/// The largest square about the middle of the selection. Without one, the window takes the
/// middle of the wave.
void SelectSquare(TView &view)
{
    const std::optional<IRect> selected = SelectedRect(view);
    if (!selected)
        return;
    // A selection from 0 to 100 and 0 to 61 has half 30 and its middle at 50, 30, so 20 to 80 and
    // 0 to 60 get selected.
    const int half = std::min(selected->Width(), selected->Height()) / 2;
    const int x = (selected->left + selected->right) / 2, y = (selected->top + selected->bottom) / 2;
    view.SetSelectionRect({x - half, y - half, x + half, y + half});
}

void CorrectAberrations(TView &view)
{
    const TRef<TImage> shown(view.ShownImage());
    TImage &wave = *shown;
    if (!wave.isComplex)
        return ShowMessage("The Image is not Complex");
    if (!wave.InRealSpace())
        return ShowMessage("A Fourier transform is no wave. Please transform it back first");
    const std::optional<DPoint> known = SamplingInAngstrom(wave);
    // A known sampling comes first, then for a wave in pixels that of its set-up; with any other
    // unit the form begins at 0.2.
    float sampling = known ? float(known->x) : wave.unitCode == kPixels ? SetupOf(wave).sampling : 0.2f;
    if (!AskForMicroscope(wave, sampling, view.Widget()))
        return;
    if (wave.unitCode != kAngstrom || wave.samplingX != sampling)
        SetWaveSampling(wave, sampling);
    SelectSquare(view);
    (new TAberrationCorrectionWindow(view))->show();
}

} // namespace

TCommandTable CorrectionCommands()
{
    static const TCommand rows[] = {
        {"doAberrationCorrection", Code("aber"), kComplex, CorrectAberrations},
    };
    return rows;
}
