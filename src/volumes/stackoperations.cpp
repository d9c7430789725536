#include "volumes/stackmaps.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/job.h"
#include "core/memory.h"
#include "core/parallel.h"
#include "core/programstate.h"
#include "core/report.h"
#include "core/safewriter.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "processing/filters.h"

#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QStorageInfo>
#include <QThread>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <tuple>
#include <utility>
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
    const int count = int(images.size()), piece = ImagesAtOnce(images.empty() ? 0 : images[0]->array.count);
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
bool HasRoomForBoth(const std::vector<TStackImage *> &images)
{
    quint64 bytes = 0;
    for (const TStackImage *const image : images)
        bytes += quint64(image->array.DataByteCount());
    constexpr quint64 kAlwaysThere = 16'000'000;
    return bytes < kAlwaysThere || bytes < AvailableMemory() / 4; // transforms need twice as much
}

/// Whether an operation that takes the first of them takes all, but for their values.
bool AreAlike(const std::vector<TStackImage *> &images)
{
    const auto kindOf = [](const TStackImage *image) {
        return std::tuple(image->array.width, image->array.height, image->isComplex, image->InRealSpace(),
                          image->samplingX, image->samplingY, image->axisAngle);
    };
    return std::all_of(images.begin(), images.end(),
                       [&](const TStackImage *image) { return kindOf(image) == kindOf(images[0]); });
}

/// That of its images, which may have changed.
void TakeSize(TImageStack &stack)
{
    if (const TStackImage *const image = stack.currentImage) {
        stack.width = image->width;
        stack.height = image->height;
    }
}

/// A stack in memory whose images change. When that fails, they are as they were, or the log tells
/// that the stack is lost.
class TStackChange {
public:
    explicit TStackChange(TImageStack &stack) : images(ImagesOf(stack)), mStack(stack) {}

    /// Keeps the images before `end` as they are, but for those that are kept already. The new ones then need
    /// memory of their own, which takes longer than most operations.
    void Keep(std::size_t end)
    {
        for (std::size_t i = mBefore.size(); i < end; ++i)
            mBefore.emplace_back(TRef<TImage>::Adopt(new TImage(*images[i])), images[i]->modified);
    }
    /// For work that changes no images from `end` on. False when it has told what went wrong.
    bool Run(std::size_t end, const std::function<void()> &work)
    {
        const TMessageCollector messages;
        try {
            work();
        } catch (...) {
            GoBack(end);
            throw;
        }
        if (!messages.IsEmpty())
            GoBack(end);
        return messages.IsEmpty();
    }

    const std::vector<TStackImage *> images;

private:
    void GoBack(std::size_t end)
    {
        if (mBefore.size() < end)
            WriteToLog((mStack.title.isEmpty() ? "A stack" : mStack.title)
                       + " is lost: only some of its images have changed\n");
        else
            for (std::size_t i = 0; i < end; ++i)
                GoBackTo(*mBefore[i].first, mBefore[i].second, *images[i]);
        TakeSize(mStack);
    }
    static void GoBackTo(const TImage &before, bool wasModified, TStackImage &image)
    {
        const QString position = image.info ? image.info->name : QString();
        image.array = TArray(); // it may have got another size
        image = before;
        image.CreateInfo(position);
        image.modified = wasModified;
    }

    TImageStack &mStack;
    std::vector<std::pair<TRef<TImage>, bool>> mBefore;
};

/// The first image tells whether the operation fails, and how much memory it needs. Old images are kept
/// only where another one may fail all the same.
bool ChangeInMemory(TImageStack &stack, const TOperation &operation, bool refusesValues = false)
{
    TStackChange change(stack);
    const std::vector<TStackImage *> &images = change.images;
    const std::size_t count = images.size();
    if (count == 0)
        return true;
    const bool hasRoom = HasRoomForBoth(images), areAlike = AreAlike(images);
    const qint64 before = images[0]->array.DataByteCount();
    qint64 more = 0;
    const auto changeFirst = [&] {
        operation(*images[0]);
        more = images[0]->array.DataByteCount() - before;
        // For a moment each thread has an image both as it was and as it becomes.
        const double needed = double(more) * (double(count) + QThread::idealThreadCount());
        if (!hasRoom && needed > double(AvailableMemory()))
            ReportAllocFailure(false, needed / sizeof(float));
    };
    change.Keep(1);
    if (!change.Run(1, changeFirst))
        return false;
    if (hasRoom && (more > 0 || !areAlike || refusesValues))
        change.Keep(count);
    const auto changeOthers = [&] { ParallelItems(int(count) - 1, [&](int i) { operation(*images[size_t(i) + 1]); }); };
    if (!change.Run(count, changeOthers))
        return false;
    TakeSize(stack);
    return true;
}

bool RunInMemory(TImageStack &stack, const QString &label, const TOperation &operation, bool mayStop)
{
    const TMessageCollector messages;
    if (!mayStop)
        return ChangeInMemory(stack, operation);
    if (!RunInPieces(ImagesOf(stack), label, operation))
        return false;
    TakeSize(stack);
    return messages.IsEmpty();
}

/// Opens the file for results of that size. Where that isn't possible, the user chooses another one; a script
/// fails with the reason. False when there is none.
bool OpenOutput(TImageStack &stack, QString &path, qint64 bytes)
{
    for (;;) {
        const QStorageInfo disk(QFileInfo(path).path());
        QString problem;
        // A stack that was renamed may have the name from which its own file was made.
        if (QFileInfo::exists(path) && QFileInfo(path) == QFileInfo(stack.file->Path()))
            problem = "The result would replace the file of the stack itself";
        else if (disk.bytesTotal() > 0 && disk.bytesAvailable() < bytes)
            problem = "There is no room for the " + QLocale::c().formattedDataSize(bytes, 1, QLocale::DataSizeSIFormat)
                      + " of the result";
        else if (!stack.OpenOutputMRCFile(path))
            problem = "The file for the result could not be created";
        if (problem.isEmpty())
            return true;
        if (!ScriptDirectory.isEmpty()) {
            ShowMessage(problem + ":\n" + path);
            return false;
        }
        const QString proposed = QDir::homePath() + '/' + QFileInfo(path).fileName();
        if (!GetSaveFileName(problem + ". Please choose another file", proposed, path, Code("MRC ")))
            return false;
    }
}

/// False after a message, or when the user has stopped it.
bool WriteResults(TImageStack &stack, QString &path, const TOperation &operation)
{
    const int count = stack.Count();
    const auto write = [&](const TStackImage &image, int i) {
        TStackImage result(image);
        const TMessageCollector messages;
        operation(result);
        if (!messages.IsEmpty() || (i == 0 && !OpenOutput(stack, path, count * result.array.DataByteCount())))
            return false;
        WriteToLog(path + QString::asprintf(":  Adding to MRC FIle: Image # %d of a total of %d\n", i + 1, count));
        if (!stack.AddImageToMRCFile(result, i)) {
            ShowMessage("The result could not be written to the file\n" + path);
            return false;
        }
        return true;
    };
    return ForImages(stack, 0, count, QFileInfo(path).fileName(), write);
}

/// The file appears only when it is whole, also when memory runs out on the way.
bool WriteStack(TImageStack &stack, QString &path, const TOperation &operation)
{
    const TJobGuard job;
    if (!job)
        return false;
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
    QString path = stack.MakeOutputName(label);
    if (!WriteStack(stack, path, operation))
        return false;
    const QString text = stack.title + " is too large for the memory and stays as it is. The result is in";
    WriteToLog(text + ' ' + path + '\n');
    if (ScriptDirectory.isEmpty()) // a script has the log
        ShowNotice(text + '\n' + path);
    return true;
}

} // namespace

int ImagesAtOnce(qint64 pixels)
{
    constexpr qint64 kLargeImage = 2048 * 2048;
    return (pixels < kLargeImage ? 4 : 1) * QThread::idealThreadCount();
}

bool ChangeAsAWhole(TImageStack &stack, const std::function<void()> &work)
{
    TStackChange change(stack);
    if (HasRoomForBoth(change.images))
        change.Keep(change.images.size());
    return change.Run(change.images.size(), work);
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
    if (stack.fileBacked) { // of which the log tells anyway
        RunOnStack(stack, "RemoveCCDDefects", mend);
        return;
    }
    const TWaitCursor waiting;
    WriteToLog("Running Task in parallel\n");
    const std::vector<TStackImage *> images = ImagesOf(stack);
    std::atomic<bool> refusesValues = false; // that are no numbers
    ParallelItems(int(images.size()), [&](int i) {
        TArray &array = images[size_t(i)]->array;
        array.ComputeStatistics(); // as the operation does otherwise
        if (!std::isfinite(float(sigmas * array.Sigma() + array.Mean())))
            refusesValues = true;
    });
    ChangeInMemory(stack, mend, refusesValues);
    WriteToLog("Processed\n");
}

bool ForImages(TImageStack &stack, int first, int last, const QString &work,
               const std::function<bool(const TStackImage &image, int index)> &use)
{
    const TJobGuard job;
    if (!job)
        return false;
    TImageStack images(stack);
    const auto progress = NewLateProgressReporter(work);
    for (int i = first; i < last; ++i) {
        ProcessEventsIfDue();
        if (progress->Report(float(i - first) / float(last - first))) {
            WriteToLog("---- Canceled ----\n");
            return false;
        }
        const TStackImage *const image = images.GetImage(i);
        if (!image || !use(*image, i))
            return false;
    }
    return true;
}
