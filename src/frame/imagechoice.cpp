/*
 * Fills a dialog's list with images from the open windows and writes the pick back on acceptance;
 * also proposes a partner for an image. Both walk WindowList from its start and consider only
 * windows of kind "iwnd", so the order of that list decides what comes first.
 */
#include "frame/imagechoice.h"

#include "core/programstate.h"
#include "documents/imagefunctions.h"
#include "frame/recordform.h"
#include "frame/window.h"

#include <QComboBox>
#include <QDialog>

#include <algorithm>
#include <vector>

QComboBox *ImageChoice(TRecordForm &form, const char *name, const QString &label, TRef<TImage> &chosen,
                       std::initializer_list<TCode> kinds)
{
    auto *const list = new QComboBox;
    list->setObjectName(name);
    std::vector<TRef<TImage>> images;
    const auto add = [&](TImage *image, const QString &title) {
        images.emplace_back(image);
        list->addItem(title);
        if (image == chosen.Get())
            list->setCurrentIndex(list->count() - 1);
    };
    for (const TWindow *const window : WindowList) {
        TImage *const image = window->Kind() == Code("iwnd") ? window->ShownImage() : nullptr;
        const bool fits = image && std::find(kinds.begin(), kinds.end(), image->GetType()) != kinds.end();
        if (fits || (image && image == chosen.Get()))
            add(image, window->windowTitle());
    }
    const auto isChosen = [&](const TRef<TImage> &image) { return image.Get() == chosen.Get(); };
    // The image chosen at first goes last when no window offered it. Without this entry the list
    // would stand on another image, or on none, and accepting would replace the choice.
    if (chosen && std::none_of(images.begin(), images.end(), isChosen))
        add(chosen.Get(), ShownName(*chosen));
    form.Row(label, list);
    // The add lambda appends to both, so a row number is also an index into images. That vector is
    // copied, but chosen is a reference and must still exist on acceptance.
    QObject::connect(form.Dialog(), &QDialog::accepted, list, [list, images, &chosen] {
        if (list->isEnabled())
            chosen = list->currentIndex() < 0 ? TRef<TImage>() : images[size_t(list->currentIndex())];
    });
    return list;
}

TRef<TImage> ImageBeside(const TImage *image)
{
    for (const TWindow *const window : WindowList) {
        TImage *const shown = window->Kind() == Code("iwnd") ? window->ShownImage() : nullptr;
        if (shown && shown != image && shown->GetType() == Code("imag")
            && (!image || shown->InRealSpace() == image->InRealSpace()))
            return TRef<TImage>(shown);
    }
    return {};
}
