#include "app/windowopeners.h"

#include "core/openers.h"
#include "documents/image.h"
#include "imagewindow/imagewindow.h"

void FillWindowOpeners()
{
    static const struct {
        TDisplayType type;
        TWindowOpener opener;
    } kOpeners[] = {
        {kPicture, OpenImageWindow},
    };
    for (const auto &[type, opener] : kOpeners)
        SetWindowOpener(type, opener);
}
