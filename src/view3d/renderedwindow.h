#pragma once

#include "frame/window.h"

/// The toolkit's graphs draw before their window has a size, which Wayland doesn't let them.
enum class TDrawnBy { kGraph, kTavro };
/// Whether this machine draws in three dimensions. The user is told when it doesn't; a view
/// that is made all the same would end the program.
bool HasOpenGL(TDrawnBy drawnBy = TDrawnBy::kGraph);
/// Texels along a side of a texture with three dimensions.
int LargestTexture3D();

/// Base of the windows whose content is drawn by OpenGL: they print it and save it as a
/// picture, as it is seen.
class TRenderedWindow : public TWindow {
    Q_OBJECT

public:
    virtual QImage Picture() = 0;
    QPixmap *RenderToPixmap() override;

public slots:
    void doCommandSaveAs() override { doCommandSaveScreen(); }
    void doCommandSaveScreen() override;
    void on_actionFileMenuAboutToShow() override;
};
