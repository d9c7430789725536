/*
 * Passes pairs of a display type and an opening function to SetWindowOpener; line, Argand and
 * complex line displays share OpenGraphWindow.
 */
#include "app/windowopeners.h"

#include "core/openers.h"
#include "documents/image.h"
#include "graphs/graphwindow.h"
#include "imagewindow/imagewindow.h"
#include "peaks/table.h"
#include "view3d/surfacewindow.h"

void FillWindowOpeners()
{
    // A type missing from this table gets no opener from here.
    static const struct {
        TDisplayType type;
        TWindowOpener opener;
    } kOpeners[] = {
        {kPicture, OpenImageWindow},
        {kSurface, OpenSurfaceWindow},
        {kLines, OpenGraphWindow},
        {kTable, OpenTableWindow},
        {kArgand, OpenGraphWindow},
        {kComplexLines, OpenGraphWindow},
    };
    for (const auto &[type, opener] : kOpeners)
        SetWindowOpener(type, opener);
}
