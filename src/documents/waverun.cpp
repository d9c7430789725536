#include "documents/waverun.h"

#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"

#include <memory>

struct TWaveRun {
    int number;
    TReconstructionSetup setup;
};

namespace {

constexpr int kNoRun = 0;
int LastRun = 1;

void SetRun(TImage &wave, int number, const TReconstructionSetup &setup,
            const std::function<void(TReconstructionSetup &)> &change = {})
{
    const auto run = std::make_shared<TWaveRun>();
    run->number = number;
    run->setup.Share(setup);
    run->setup.exitWaveImage = nullptr; // which may come from a run, too, and so on
    if (change)
        change(run->setup);
    wave.run = run;
}

} // namespace

const TReconstructionSetup &SetupOf(const TImage &wave)
{
    return wave.run ? wave.run->setup : ReconstructionSetup();
}

void BeginRun()
{
    ++LastRun;
}

void SetRunOf(TImage &wave, const TReconstructionSetup &setup)
{
    SetRun(wave, LastRun, setup);
}

void KeepSetup(TImage &wave, const TReconstructionSetup &setup)
{
    if (!wave.run)
        SetRun(wave, kNoRun, setup);
}

void ChangeSetup(TImage &wave, const std::function<void(TReconstructionSetup &)> &change)
{
    const std::shared_ptr<const TWaveRun> run = wave.run;
    if (!run || run->number == LastRun)
        change(ReconstructionSetup());
    if (run)
        SetRun(wave, run->number, run->setup, change);
}
