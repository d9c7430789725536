#pragma once

#include "core/codes.h"
#include "core/document.h"

#include <initializer_list>

class QComboBox;
class QString;
class TImage;
class TRecordForm;

/// Adds a list of images to a dialog, by the titles of their windows, oldest first: those
/// with one of the type tags, and in any case the one that is chosen at first, which may
/// belong to a pane. Accepting the dialog chooses another, or none from an empty list.
///
///     TRef<TImage> image(view.ShownImage()), other;
///     ImageChoice(form, "firstImage", "Image", image, {Code("imag"), Code("stkI")});
///     ImageChoice(form, "secondImage", "Spread function", other, {Code("imag")});
///     if (form.Run() && other)
QComboBox *ImageChoice(TRecordForm &form, const char *name, const QString &label, TRef<TImage> &chosen,
                       std::initializer_list<TCode> kinds);

/// What a dialog proposes beside an image: the oldest other one on screen that can be compared
/// with it; any beside none.
TRef<TImage> ImageBeside(const TImage *image);
