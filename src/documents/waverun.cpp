#include "documents/waverun.h"

#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"

#include <QFileInfo>

#include <memory>
#include <vector>

struct TWaveRun {
    int number;
    TReconstructionSetup setup;
};

namespace {

constexpr int kNoRun = 0;
int LastRun = 1;
std::vector<std::weak_ptr<TWaveRun>> Runs; ///< that waves know

void SetRun(TImage &wave, int number, const TReconstructionSetup &setup,
            const std::function<void(TReconstructionSetup &)> &change = {})
{
    const auto run = std::make_shared<TWaveRun>();
    run->number = number;
    run->setup.Share(setup);
    run->setup.exitWaveImage = nullptr; // which may come from a run, too, and so on
    if (change)
        change(run->setup);
    Runs.push_back(run);
    wave.run = run;
}

/// Without their contents, other images that lie there later would pass for those of the stack.
bool HasStackOfFile(const TReconstructionSetup &setup)
{
    return setup.seriesStack && !setup.imageContents.empty() && setup.seriesTime.isValid()
           && QFileInfo(setup.seriesPath).lastModified() == setup.seriesTime;
}

} // namespace

const TReconstructionSetup &SetupOf(const TImage &wave)
{
    return wave.run ? wave.run->setup : ReconstructionSetup();
}

void BeginRun()
{
    ++LastRun;
    for (const std::weak_ptr<TWaveRun> &known : Runs)
        if (const std::shared_ptr<TWaveRun> run = known.lock(); run && HasStackOfFile(run->setup))
            run->setup.seriesStack = nullptr;
    std::erase_if(Runs, [](const std::weak_ptr<TWaveRun> &run) { return run.expired(); });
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
