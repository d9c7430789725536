#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <functional>
#include <optional>

class QByteArray;
class TImage;
class TImage3D;
class TImageWindow;

/// Where a command departs from the usual way.
enum TImageCommandOption : unsigned {
    kWholeImage = 1 << 0,       ///< a selection doesn't limit it
    kBlankOutside = 1 << 1,     ///< of one image, what lies outside an ellipse or polygon becomes 0
    kPartOfVolume = 1 << 2,     ///< a selection limits volumes too
    kSectionAsImage = 1 << 3,   ///< takes the shown section of a volume for an image
    kShownImageOnDisk = 1 << 4, ///< of a stack on disk always the shown image, unasked
};

/// A command that makes something new of what an image window shows. The shown image
/// never changes: a copy goes through the operation, gets the title and the name of its
/// source, and opens in a window of its own. The copy is, of
///
///   an image           the part inside the rectangle of the selection;
///   a stack in memory  all images, each cut to that rectangle;
///   a stack on disk    the shown image or, into a new file, all of them: the user chooses;
///   a volume           all of it, if there is an operation for volumes.
struct TImageCommand {
    const char *name;  ///< by which menus, command codes and scripts call it
    const char *title; ///< begins the name of the result
    const char *label; ///< ends the name of a file of results
    std::function<void(TImage &)> onImage; ///< for stacks on several threads at once
    std::function<void(TImage3D &)> onVolume = nullptr;
    unsigned options = 0;
};

/// From the table of commands, or none. A command that asks for values first is a slot
/// of the window instead: it fills a record with them and runs that.
const TImageCommand *FindImageCommand(const QByteArray &name);

void RunImageCommand(TImageWindow &window, const TImageCommand &command);

/// The pixels of the shown image inside the rectangle of the selection, perhaps none of
/// them. No value without a selection.
std::optional<IRect> SelectedRect(const TImageWindow &window);

/// The part of the shown image inside that rectangle, or all of it; what
/// lies outside an ellipse or polygon becomes 0 when asked. None when nothing is selected
/// of the image.
TRef<TImage> CopySelected(const TImageWindow &window, bool blankOutside);
