#include "view3d/renderedwindow.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/safewriter.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageWriter>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>

#include <algorithm>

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
    // A suffix that was typed counts, as for images, as long as nobody has chosen a format.
    const QString suffix = QFileInfo(path).suffix().toLower().replace("jpeg", "jpg").replace("tiff", "tif");
    const auto named = std::find_if(formats.begin(), formats.end(),
                                    [&suffix](const TFileFormat &offered) { return suffix == offered.suffix; });
    if (format == 0 && named != formats.end())
        format = int(named - formats.begin());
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
