#include "volumes/stackmaps.h"

#include "core/filereader.h"
#include "core/job.h"
#include "core/parallel.h"
#include "core/report.h"
#include "core/safewriter.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "processing/filters.h"

#include <QFileInfo>
#include <QThread>

#include <algorithm>
#include <memory>
#include <vector>

namespace {

using TOperation = std::function<void(TImage &)>;

/// False when the user has stopped it.
bool RunInPieces(const std::vector<TStackImage *> &images, const QString &label, const TOperation &operation)
{
    const TJobGuard job;
    if (!job)
        return false;
    const std::unique_ptr<TProgressReporter> progress = NewLateProgressReporter(label + " in Progress");
    // Large enough for all threads, small enough for a Stop that acts at once.
    const int count = int(images.size()), piece = 4 * QThread::idealThreadCount();
    for (int begin = 0; begin < count; begin += piece) {
        if (progress->Report(float(begin) / float(count))) {
            WriteToLog("---- Canceled ----\n");
            return false;
        }
        ParallelItems(std::min(piece, count - begin), [&](int i) { operation(*images[size_t(begin + i)]); });
    }
    return true;
}

bool RunInMemory(TImageStack &stack, const QString &label, const TOperation &operation, bool mayStop)
{
    std::vector<TStackImage *> images;
    for (TObject *image : stack)
        images.push_back(static_cast<TStackImage *>(image));
    const TMessageCollector messages;
    if (!mayStop)
        ParallelItems(int(images.size()), [&](int i) { operation(*images[size_t(i)]); });
    else if (!RunInPieces(images, label, operation))
        return false;
    if (TStackImage *const shown = stack.currentImage) {
        stack.width = shown->width;
        stack.height = shown->height;
        shown->UpdateDisplay(true);
        shown->UpdateWidget();
    }
    return messages.IsEmpty();
}

/// False after a message, or when the user has stopped it.
bool WriteResults(TImageStack &stack, const QString &path, const TOperation &operation)
{
    const std::unique_ptr<TProgressReporter> progress = NewLateProgressReporter(QFileInfo(path).fileName());
    const int count = stack.Count();
    for (int i = 0; i < count; ++i) {
        ProcessEventsIfDue();
        if (progress->Report(float(i) / float(count))) {
            WriteToLog("---- Canceled ----\n");
            return false;
        }
        WriteToLog(path + QString::asprintf(":  Adding to MRC FIle: Image # %d of a total of %d\n", i + 1, count));
        const TStackImage *const image = stack.GetImage(i);
        if (!image)
            return false;
        TStackImage result(*image);
        const TMessageCollector messages;
        operation(result);
        if (!messages.IsEmpty())
            return false;
        if (!stack.AddImageToMRCFile(result, i)) {
            ShowMessage("The result could not be written to the file\n" + path);
            return false;
        }
    }
    return true;
}

/// The file appears only when it is whole, also when memory runs out on the way.
bool RunOnDisk(TImageStack &stack, const QString &label, const TOperation &operation)
{
    const TJobGuard job;
    if (!job)
        return false;
    const QString path = stack.MakeOutputName(label);
    // A stack that was renamed may have the name from which its own file was made.
    if (QFileInfo::exists(path) && QFileInfo(path) == QFileInfo(stack.file->Path())) {
        ShowMessage("The result would replace the file of the stack itself:\n" + path);
        return false;
    }
    if (!stack.OpenOutputMRCFile(path)) {
        ShowMessage("The file for the result could not be created:\n" + path);
        return false;
    }
    const struct TDropUnfinished {
        TImageStack &stack;
        ~TDropUnfinished() { stack.output.reset(); }
    } afterwards{stack};
    if (!WriteResults(stack, path, operation))
        return false;
    if (stack.CloseOutputMRCFile())
        return true;
    ShowMessage("The result could not be written to the file\n" + path);
    return false;
}

} // namespace

bool RunOnStack(TImageStack &stack, const QString &label, const TOperation &operation, bool mayStop)
{
    const TWaitCursor waiting;
    return stack.fileBacked ? RunOnDisk(stack, label, operation)
                            : RunInMemory(stack, label, operation, mayStop);
}

void RemoveCCDDefects(TImageStack &stack, float sigmas)
{
    const auto mend = [sigmas](TImage &image) { RemoveCCDDefects(image, sigmas); };
    if (!stack.fileBacked) // of a file the log tells anyway
        WriteToLog("Running Task in parallel\n");
    RunOnStack(stack, "RemoveCCDDefects", mend);
    if (!stack.fileBacked)
        WriteToLog("Processed\n");
}

bool ForImages(TImageStack &stack, int first, int last, const QString &work,
               const std::function<bool(TStackImage &image, int index)> &use)
{
    const TJobGuard job;
    if (!job)
        return false;
    const auto progress = NewLateProgressReporter(work);
    for (int i = first; i < last; ++i) {
        ProcessEventsIfDue();
        if (progress->Report(float(i - first) / float(last - first))) {
            WriteToLog("---- Canceled ----\n");
            return false;
        }
        TStackImage *const image = stack.GetImage(i);
        if (!image || !use(*image, i))
            return false;
    }
    return true;
}
