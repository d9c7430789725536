#include "volumes/stackmaps.h"

#include "core/filereader.h"
#include "core/job.h"
#include "core/memory.h"
#include "core/parallel.h"
#include "core/programstate.h"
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

std::vector<TStackImage *> ImagesOf(const TImageStack &stack)
{
    std::vector<TStackImage *> images;
    for (TObject *image : stack)
        images.push_back(static_cast<TStackImage *>(image));
    return images;
}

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

/// Whether the images can be kept as they are while they change.
bool HasRoomForBoth(const TImageStack &stack)
{
    quint64 bytes = 0;
    for (const TStackImage *const image : ImagesOf(stack))
        bytes += quint64(image->array.DataByteCount());
    constexpr quint64 kAlwaysThere = 16'000'000;
    return bytes < kAlwaysThere || bytes < AvailableMemory() / 4; // transforms need twice as much
}

/// Tries the first image: what it needs more, all of them do. False after a message.
bool FitsIntoMemory(const std::vector<TStackImage *> &images, const TOperation &operation)
{
    if (images.empty())
        return true;
    TImage first(*images[0]);
    const TMessageCollector messages;
    operation(first);
    const qint64 more = first.array.DataByteCount() - images[0]->array.DataByteCount();
    // For a moment each thread has an image both as it was and as it becomes.
    const double needed = double(more) * (double(images.size()) + QThread::idealThreadCount());
    if (messages.IsEmpty() && needed > double(AvailableMemory()))
        ReportAllocFailure(false, needed / sizeof(float));
    return messages.IsEmpty();
}

void ShowChanges(TImageStack &stack)
{
    TStackImage *const shown = stack.currentImage;
    if (!shown)
        return;
    stack.width = shown->width;
    stack.height = shown->height;
    shown->UpdateDisplay(true);
    shown->UpdateWidget();
}

void GoBackTo(const TImage &before, bool wasModified, TStackImage &image)
{
    const QString position = image.info ? image.info->name : QString();
    image.array = TArray(); // it may have got another size
    image = before;
    image.CreateInfo(position);
    image.modified = wasModified;
}

/// False when it has failed. The images are as they were then, or else the log tells it.
bool Change(TImageStack &stack, const std::function<void()> &change, bool mayGoBack)
{
    const std::vector<TStackImage *> images = ImagesOf(stack);
    std::vector<std::pair<TRef<TImage>, bool>> before;
    if (mayGoBack)
        for (const TStackImage *const image : images)
            before.emplace_back(TRef<TImage>::Adopt(new TImage(*image)), image->modified);
    const auto goBack = [&] {
        if (!mayGoBack)
            WriteToLog((stack.title.isEmpty() ? "A stack" : stack.title)
                       + " is lost: only some of its images have changed\n");
        for (std::size_t i = 0; i < before.size(); ++i)
            GoBackTo(*before[i].first, before[i].second, *images[i]);
        ShowChanges(stack);
    };
    const TMessageCollector messages;
    try {
        change();
    } catch (...) {
        goBack();
        throw;
    }
    if (!messages.IsEmpty())
        goBack();
    return messages.IsEmpty();
}

bool RunInMemory(TImageStack &stack, const QString &label, const TOperation &operation, bool mayStop)
{
    const std::vector<TStackImage *> images = ImagesOf(stack);
    const TMessageCollector messages;
    if (mayStop) {
        if (!RunInPieces(images, label, operation))
            return false;
    } else {
        const auto onAll = [&] { ParallelItems(int(images.size()), [&](int i) { operation(*images[size_t(i)]); }); };
        const bool mayGoBack = HasRoomForBoth(stack);
        if ((!mayGoBack && !FitsIntoMemory(images, operation)) || !Change(stack, onAll, mayGoBack))
            return false;
    }
    ShowChanges(stack);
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
bool WriteStack(TImageStack &stack, const QString &path, const TOperation &operation)
{
    const TJobGuard job;
    if (!job)
        return false;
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

/// Which stacks are too large depends on the machine, and the next step would begin with the
/// old images again.
bool RunOnDisk(TImageStack &stack, const QString &label, const TOperation &operation)
{
    const QString path = stack.MakeOutputName(label);
    if (!WriteStack(stack, path, operation))
        return false;
    const QString text = stack.title + " is too large for the memory and stays as it is. The result is in";
    WriteToLog(text + ' ' + path + '\n');
    if (ScriptDirectory.isEmpty()) // a script has the log
        ShowNotice(text + '\n' + path);
    return true;
}

} // namespace

bool ChangeAsAWhole(TImageStack &stack, const std::function<void()> &change)
{
    return Change(stack, change, HasRoomForBoth(stack));
}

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
