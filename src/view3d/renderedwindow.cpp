/*
 * Turns what an OpenGL window shows into pixmaps and picture files, and finds out whether the
 * machine can draw such windows at all. Both ways out start from Picture, which a derived window
 * supplies. Saving settles name and format first, then encodes into a TSafeWriter that is handed
 * to FinishFile. The two questions about OpenGL make a context of their own, so they can be asked
 * before there is a view.
 */
#include "view3d/renderedwindow.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "fileformats/imagewriter.h"
#include "fileformats/tiff.h"

#include <QBuffer>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QWindow>

#include <algorithm>

namespace {

/// False where the format has no room for it, or the toolkit can't write it.
bool Write(TSafeWriter &file, const QImage &picture, const QString &kind)
{
    if (kind != "tif") {
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        return picture.save(&buffer, kind.toLatin1()) && file.Write(buffer.data());
    }
    const QImage colors = picture.convertToFormat(QImage::Format_RGB888);
    if (!WriteTiffImage(file, kTiffColors, colors.width(), colors.height(), {}))
        return false;
    // Row by row, as QImage pads its rows to a multiple of 4 bytes: 5 pixels are 15 bytes in a row
    // of 16, and the last one must not get into the file.
    for (int y = 0; y < colors.height(); ++y)
        file.Write(colors.constScanLine(y), 3 * colors.width());
    return true;
}

} // namespace

bool HasOpenGL(TDrawnBy drawnBy)
{
    QOpenGLContext context;
    bool isThere = context.create() && !context.isOpenGLES() && context.format().version() >= qMakePair(2, 1);
    // This window gets no size and isn't shown, so it tries just what the graphs will do.
    if (isThere && drawnBy == TDrawnBy::kGraph) {
        QWindow window;
        window.setSurfaceType(QSurface::OpenGLSurface);
        window.create();
        isThere = context.makeCurrent(&window);
    }
    if (!isThere)
        ShowMessage("Views in three dimensions need OpenGL 2.1, which is not available here");
    return isThere;
}

int LargestTexture3D()
{
    QOpenGLContext context;
    QOffscreenSurface surface;
    surface.create();
    // Stays 0 when no context can be made current.
    GLint side = 0;
    if (context.create() && context.makeCurrent(&surface))
        glGetIntegerv(GL_MAX_3D_TEXTURE_SIZE, &side);
    return side;
}

QPixmap *TRenderedWindow::RenderToPixmap()
{
    return new QPixmap(QPixmap::fromImage(Picture()));
}

void TRenderedWindow::doCommandSaveScreen()
{
    const QImage picture = Picture(); // before a dialog lies over it
    const std::vector<TFileFormat> formats{{"PNG", "png"}, {"TIFF", "tif"}, {"JPEG", "jpg"}};
    QString path = windowTitle().replace('/', '-') + ".png";
    int format = 0;
    if (!GetSaveImageName("Save Screen As", formats, path, format))
        return;
    // A suffix that was typed counts, as for images, as long as nobody has chosen a format.
    const QString typed = KindOf(path);
    // Format 0 is PNG, where the dialog starts: "a.tif" then gives a TIFF, but with JPEG chosen
    // the kind is jpg whatever was typed.
    const bool isTyped = format == 0 && QStringList{"tif", "jpg", "bmp"}.contains(typed);
    const QString kind = isTyped ? typed : formats[size_t(format)].suffix;
    const QString target = WithSuffix(path, kind);
    if (target != path && !MayReplaceFiles({target}))
        return;
    TSafeWriter file(target);
    // An error text leads to FinishFile even when Write returns false, so the message below is
    // left for pictures that couldn't be encoded.
    if (Write(file, picture, kind) || !file.ErrorText().isEmpty())
        FinishFile(file);
    else
        ShowMessage("The picture can't be written as " + kind);
}

void TRenderedWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionSave_As"}, true);
    SetActionText("actionSave_As", "Save Screen As...");
}
