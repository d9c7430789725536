#pragma once

#include <QtGlobal>

#include <functional>

class QString;
class TImage;
class TImageStack;
class TStackImage;

/// Runs an operation on every image of a stack, in parallel, so that it may touch
/// nothing but its image. One that has something to tell the user has failed.
///
/// A stack on disk stays as it is: its images go one by one through the operation into
/// a new MRC file, whose name ends in the label (TImageStack::MakeOutputName). Where that can't
/// be written, or has no room, the user is asked for another one. The log tells the progress and
/// where the result is, a command also in a notice, and the user what went wrong; then there is no
/// new file.
///
/// A stack in memory changes as a whole: an operation that takes one image takes all others of its kind,
/// unless their results need more memory. One that the caller drops otherwise, as commands do with their
/// copies, may be stopped by the user. False when it was, or went wrong.
bool RunOnStack(TImageStack &stack, const QString &label, const std::function<void(TImage &)> &operation,
                bool mayStop = false);

/// How many images of so many pixels to work on before the user may stop: enough for all threads, few enough
/// for a Stop that acts at once.
int ImagesAtOnce(qint64 pixels);

/// Runs what changes all images of a stack in memory. When that fails, they are as they were;
/// where the memory is too short for both, the log tells that the stack is lost.
bool ChangeAsAWhole(TImageStack &stack, const std::function<void()> &change);

/// Mends the defects of the camera in all images, of which the log tells.
void RemoveCCDDefects(TImageStack &stack, float sigmas);

/// Runs use(image, index) for some images of a stack, which are many or lie on disk, one after
/// the other. It gets copies of them as they are now, whatever the user changes meanwhile. False when
/// it does, when an image can't be read, or the user stops it.
bool ForImages(TImageStack &stack, int first, int last, const QString &work,
               const std::function<bool(const TStackImage &image, int index)> &use);
