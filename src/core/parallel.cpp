#include "core/parallel.h"

#include "core/report.h"

#include <QSemaphore>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <exception>
#include <memory>
#include <mutex>
#include <new>

namespace {

thread_local bool InsideWorker = false;

/// One call's work. Helpers that the pool starts late find nothing left to do,
/// so the caller waits only for those that have taken a piece.
struct TWork {
    const std::function<void(qint64, qint64)> *body;
    qint64 count, piece;
    std::atomic<qint64> next = 0;
    std::atomic<qint64> unfinished;
    QSemaphore done;
    std::mutex mutex;
    std::exception_ptr error;

    void Run()
    {
        const bool before = std::exchange(InsideWorker, true);
        for (;;) {
            const qint64 begin = next.fetch_add(piece);
            if (begin >= count)
                break;
            const qint64 end = std::min(begin + piece, count);
            try {
                (*body)(begin, end);
            } catch (...) {
                const std::lock_guard lock(mutex);
                if (!error)
                    error = std::current_exception();
            }
            if (unfinished.fetch_sub(end - begin) == end - begin)
                done.release();
        }
        InsideWorker = before;
    }
};

/// All its threads are made at once and stay. One that can't be made later, for want of memory,
/// would end the program, or count as busy for ever and keep it from quitting.
QThreadPool *Pool()
{
    static QThreadPool *const pool = [] {
        QThreadPool *const threads = QThreadPool::globalInstance();
        threads->setExpiryTimeout(-1);
        const int helpers = threads->maxThreadCount();
        const auto arrived = std::make_shared<QSemaphore>(), all = std::make_shared<QSemaphore>();
        for (int i = 0; i < helpers; ++i)
            threads->start([=] {
                arrived->release();
                all->acquire(); // so that each needs a thread of its own
            });
        arrived->tryAcquire(helpers, 1000);
        all->release(helpers);
        return threads;
    }();
    return pool;
}

} // namespace

bool IsParallelWorker()
{
    return InsideWorker;
}

void ParallelRanges(qint64 count, qint64 least,
                    const std::function<void(qint64 begin, qint64 end)> &body)
{
    if (count <= 0)
        return;
    const qint64 most = std::max<qint64>(count / std::max<qint64>(least, 1), 1);
    if (InsideWorker || most == 1) {
        body(0, count);
        return;
    }
    QThreadPool *const pool = Pool();
    const int threads = int(std::min<qint64>(pool->maxThreadCount(), most));
    // A few pieces for each thread even out their speeds.
    const qint64 pieces = std::min<qint64>(most, 4 * threads);
    const auto work = std::make_shared<TWork>();
    work->body = &body;
    work->count = count;
    work->piece = (count + pieces - 1) / pieces;
    work->unfinished = count;
    try {
        for (int i = 1; i < threads; ++i)
            pool->start([work] { work->Run(); });
    } catch (const std::bad_alloc &) {
        // Those that have started work already, and this thread does the rest.
    }
    work->Run();
    work->done.acquire();
    ShowPendingMessages();
    if (work->error)
        std::rethrow_exception(work->error);
}

void ParallelItems(int count, const std::function<void(int index)> &body)
{
    ParallelRanges(count, 1, [&body](qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i)
            body(int(i));
    });
}
