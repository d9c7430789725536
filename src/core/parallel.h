#pragma once

#include <QtGlobal>

#include <functional>

/// Runs body(begin, end) over the pieces of 0 … count on the thread pool and on
/// the calling thread, and returns when all are done. A piece has at least
/// `least` items, so small loops stay on the calling thread; called on a worker,
/// everything does. The body touches only what belongs to its items. The first
/// exception of a body is thrown again here.
void ParallelRanges(qint64 count, qint64 least,
                    const std::function<void(qint64 begin, qint64 end)> &body);

/// The same for items that are worth a task each, such as images.
void ParallelItems(int count, const std::function<void(int index)> &body);

/// True inside a body that runs on behalf of one of the two above.
bool IsParallelWorker();
