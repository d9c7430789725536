#pragma once

#include <functional>

class QString;
class TImage;
class TImageStack;

/// Runs an operation on every image of a stack, in parallel, so that it may touch
/// nothing but its image. One that has something to tell the user has failed.
///
/// A stack on disk stays as it is: its images go one by one through the operation into
/// a new MRC file, whose name ends in the label (TImageStack::MakeOutputName). The log
/// tells the progress, the user what went wrong; then there is no new file.
///
/// A stack in memory changes as a whole. One that the caller drops otherwise, as commands
/// do with their copies, may be stopped by the user. False when it was, or went wrong.
bool RunOnStack(TImageStack &stack, const QString &label, const std::function<void(TImage &)> &operation,
                bool mayStop = false);
