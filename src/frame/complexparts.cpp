/*
 * Fills a menu with checkable entries for the parts of complex data and redraws the image when one
 * is triggered.
 */
#include "frame/complexparts.h"

#include "documents/image.h"

#include <QMenu>

void AddPartsMenu(QMenu *menu, TImage *image)
{
    static const char *const kParts[] = {"Display Modulus", "Display Phase", "Display Modulus Square",
                                         "Display Real Part", "Display Imaginary Part"};
    for (int part = kShowModulus; part <= kShowImaginary; ++part) {
        // Parts count from 1 and the texts from 0, so the texts must keep the order of the
        // constants.
        QAction *const action = menu->addAction(kParts[part - 1]);
        action->setCheckable(true);
        action->setChecked(image->complexDisplayMode == part);
        // Holds the bare pointer: the image must live as long as the entries can be triggered.
        QObject::connect(action, &QAction::triggered, menu, [image, part] { ShowComplexPart(image, part); });
    }
}

void ShowComplexPart(TImage *image, int part)
{
    image->complexDisplayMode = part;
    image->UpdateDisplay();
    image->ShowNewValues();
}
