#include "imagewindow/imagewindow.h"

#include <algorithm>

// Commands that the image window doesn't have yet, though every window has a slot of
// their name. Their menu entries stay disabled until a name leaves this list.

static const char *const kLaterCommands[] = {
    "doCommandClear",     "doCommandCopy", "doCommandCut",    "doCommandDuplicate",
    "doCommandPasteInto", "doCommandSave", "doCommandSaveAs",
};

bool TImageWindow::HasCommand(const QByteArray &name) const
{
    return std::find(std::begin(kLaterCommands), std::end(kLaterCommands), name) == std::end(kLaterCommands)
           && TWindow::HasCommand(name);
}

/// Opens the dialog with the properties, once there is one.
void TImage::EditProperties() {}
