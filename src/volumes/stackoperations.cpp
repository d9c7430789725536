#include "volumes/stackmaps.h"

#include "core/job.h"
#include "core/parallel.h"
#include "core/report.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"

#include <vector>

namespace {

using TOperation = std::function<void(TImage &)>;

void RunInMemory(TImageStack &stack, const TOperation &operation)
{
    const std::vector<TObject *> images(stack.begin(), stack.end());
    ParallelItems(int(images.size()), [&](int i) { operation(static_cast<TStackImage &>(*images[i])); });
    if (TStackImage *const shown = stack.currentImage) {
        stack.width = shown->width;
        stack.height = shown->height;
        shown->UpdateDisplay(true);
        shown->UpdateWidget();
    }
}

/// False after a message, or when the user has stopped it.
bool WriteResults(TImageStack &stack, const QString &path, const TOperation &operation)
{
    const int count = stack.Count();
    for (int i = 0; i < count; ++i) {
        ProcessEventsIfDue();
        if (StopFlag) {
            WriteToLog("---- Canceled ----\n");
            return false;
        }
        WriteToLog(path + QString::asprintf(":  Adding to MRC FIle: Image # %d of a total of %d\n", i + 1, count));
        const TStackImage *const image = stack.GetImage(i);
        if (!image)
            return false;
        TStackImage result(*image);
        operation(result);
        if (!stack.AddImageToMRCFile(result, i)) {
            ShowMessage("The result could not be written to the file\n" + path);
            return false;
        }
    }
    return true;
}

void RunOnDisk(TImageStack &stack, const QString &label, const TOperation &operation)
{
    const TJobGuard job;
    if (!job)
        return;
    const QString path = stack.MakeOutputName(label);
    if (!stack.OpenOutputMRCFile(path)) {
        ShowMessage("The file for the result could not be created:\n" + path);
        return;
    }
    if (!WriteResults(stack, path, operation))
        stack.output.reset();
    else if (!stack.CloseOutputMRCFile())
        ShowMessage("The result could not be written to the file\n" + path);
}

} // namespace

void RunOnStack(TImageStack &stack, const QString &label, const TOperation &operation)
{
    if (stack.fileBacked)
        RunOnDisk(stack, label, operation);
    else
        RunInMemory(stack, operation);
}
