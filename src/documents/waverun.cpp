#include "documents/waverun.h"

#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"

#include <memory>

namespace {

constexpr int kNoRun = 0;
int LastRun = 1;

struct TRun {
    int number;
    TReconstructionSetup setup;
};

/// Lies with the name that any object may have.
struct TRunInfo : TObjectInfo {
    std::shared_ptr<const TRun> run;
};

const TRun *RunOf(const TImage &wave)
{
    const auto *const info = dynamic_cast<const TRunInfo *>(wave.info.get());
    return info ? info->run.get() : nullptr;
}

void SetRun(TImage &wave, std::shared_ptr<const TRun> run)
{
    auto info = std::make_unique<TRunInfo>();
    info->name = wave.info ? wave.info->name : "Image";
    info->run = std::move(run);
    wave.SetInfo(info.release());
}

void SetRun(TImage &wave, int number, const TReconstructionSetup &setup,
            const std::function<void(TReconstructionSetup &)> &change = {})
{
    const auto run = std::make_shared<TRun>();
    run->number = number;
    run->setup.Share(setup);
    run->setup.exitWaveImage = nullptr; // which may come from a run, too, and so on
    if (change)
        change(run->setup);
    SetRun(wave, run);
}

} // namespace

const TReconstructionSetup &SetupOf(const TImage &wave)
{
    const TRun *const run = RunOf(wave);
    return run ? run->setup : ReconstructionSetup();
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
    if (!RunOf(wave))
        SetRun(wave, kNoRun, setup);
}

void ChangeSetup(TImage &wave, const std::function<void(TReconstructionSetup &)> &change)
{
    const TRun *const run = RunOf(wave);
    if (!run || run->number == LastRun)
        change(ReconstructionSetup());
    if (run)
        SetRun(wave, run->number, run->setup, change);
}

void CopyRun(const TImage &from, TImage &to)
{
    if (RunOf(from))
        SetRun(to, static_cast<const TRunInfo &>(*from.info).run);
    else if (RunOf(to))
        to.SetInfo(new TObjectInfo(to.info->name));
}
