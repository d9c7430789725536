#include "view3d/renderedwindow.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/safewriter.h"

#include <QBuffer>
#include <QImageWriter>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>

namespace {

/// Those that this machine can write.
std::vector<TFileFormat> PictureFormats()
{
    std::vector<TFileFormat> formats;
    for (const TFileFormat &format : {TFileFormat{"PNG", "png"}, {"TIFF", "tif"}, {"JPEG", "jpg"}})
        if (QImageWriter::supportedImageFormats().contains(format.suffix.toLatin1()))
            formats.push_back(format);
    return formats;
}

} // namespace

bool HasOpenGL()
{
    QOpenGLContext context;
    if (context.create() && !context.isOpenGLES() && context.format().version() >= qMakePair(2, 1))
        return true;
    ShowMessage("Views in three dimensions need OpenGL 2.1, which is not available here");
    return false;
}

int LargestTexture3D()
{
    QOpenGLContext context;
    QOffscreenSurface surface;
    surface.create();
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
    const std::vector<TFileFormat> formats = PictureFormats();
    QString path = windowTitle().replace('/', '-') + ".png";
    int format = 0;
    if (!GetSaveImageName("Save Screen As", formats, path, format))
        return;
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, formats[size_t(format)].suffix.toLatin1());
    QString error;
    if (!writer.write(picture))
        error = writer.errorString();
    else if (WriteWholeFile(path, bytes, &error))
        return;
    ShowOpenFailure(path, error);
}

void TRenderedWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionSave_As"}, true);
    SetActionText("actionSave_As", "Save Screen As...");
}
