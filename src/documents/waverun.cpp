/*
 * Gives waves a shared record of their run's set-up, with a number that tells whether the
 * program-wide set-up still belongs to the same run.
 */
#include "documents/waverun.h"

#include "documents/image.h"
#include "documents/reconstructionsetup.h"

#include <memory>

struct TWaveRun {
    int number;
    TReconstructionSetup setup;
};

namespace {

// LastRun begins at 1 and counts up, so a set-up from KeepSetup doesn't pass for that of the last
// run.
constexpr int kNoRun = 0;
int LastRun = 1;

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
    wave.run = std::make_shared<TWaveRun>(TWaveRun{LastRun, setup});
}

void KeepSetup(TImage &wave, const TReconstructionSetup &setup)
{
    if (!wave.run)
        wave.run = std::make_shared<TWaveRun>(TWaveRun{kNoRun, setup});
}

void ChangeSetup(TImage &wave, const std::function<void(TReconstructionSetup &)> &change)
{
    if (!wave.run || wave.run->number == LastRun)
        change(ReconstructionSetup());
    if (!wave.run)
        return;
    const auto changed = std::make_shared<TWaveRun>(*wave.run); // which copies of the wave don't get
    change(changed->setup);
    wave.run = changed;
}
