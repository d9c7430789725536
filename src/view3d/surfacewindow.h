#pragma once

#include "core/document.h"
#include "documents/image.h"
#include "frame/representationwindow.h"

#include <vector>

namespace QtDataVisualization {
class Q3DSurface;
}

/// The values of an image as heights, in the colours of its palette. It follows the image,
/// to which it holds a reference. What it saves is the image.
class TSurfaceWindow : public TRepresentationWindow {
    Q_OBJECT

public:
    explicit TSurfaceWindow(TImage *image); ///< shows itself; needs OpenGL
    ~TSurfaceWindow() override;

    QPixmap *RenderToPixmap() override;
    void Redraw() override;

    TImage *ShownImage() const override { return mImage.Get(); }
    void SetShownImage(TImage *image) override;

public slots:
    void doCommandCopy() override; ///< the image for this program, the plot for others
    void on_actionFileMenuAboutToShow() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    QString DocumentName() const override;
    void SaveResult() override;

private:
    void ShowHeights();
    void ShowColors();
    void LetGo() override;

    TRef<TImage> mImage;
    QtDataVisualization::Q3DSurface *mGraph; ///< belongs to its container
    std::vector<float> mHeights;             ///< as they are shown
    QVector<QRgb> mColors;
};

/// Opens the window of an image of the user, for core/openers.h. None, after a message,
/// without OpenGL.
TView *OpenSurfaceWindow(TImage *image);
