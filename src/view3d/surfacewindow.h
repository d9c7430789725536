#pragma once

#include "core/document.h"
#include "documents/image.h"
#include "frame/window.h"

#include <vector>

namespace QtDataVisualization {
class Q3DSurface;
}

/// The values of an image as heights, in the colours of its palette. It follows the image,
/// to which it holds a reference.
///
/// It closes without a question, unless View As has put it in the place of an image window:
/// then it asks and saves as that does.
class TSurfaceWindow : public TWindow {
    Q_OBJECT

public:
    explicit TSurfaceWindow(TImage *image); ///< shows itself; needs OpenGL
    ~TSurfaceWindow() override;

    QPixmap *RenderToPixmap() override;
    void Redraw() override;
    bool IsModified() override { return mImage && mImage->IsModified(); }
    void SetModified(bool isModified) override;
    bool LosesChanges() override { return replacesImageWindow && IsModified(); }
    bool MaybeSave() override;
    void Dismiss() override;
    void AssignWindowTag(int n) override; ///< the image remembers it

    TImage *ShownImage() const override { return mImage.Get(); }
    void SetShownImage(TImage *image) override;
    void ImageRenamed() override;

    bool replacesImageWindow = false;

public slots:
    void doCommandCopy() override; ///< the image for this program, the plot for others
    void doCommandDuplicate() override;
    void doCommandSave() override;
    void doCommandSaveAs() override;
    void on_actionFileMenuAboutToShow() override;

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    char TagLetter() const override { return 'A'; }
    bool SharesTags() const override { return false; }
    QString DocumentName() const override;

private:
    void ShowHeights();
    void ShowColors();
    void LetGo();

    TRef<TImage> mImage;
    QtDataVisualization::Q3DSurface *mGraph; ///< belongs to its container
    std::vector<float> mHeights;             ///< as they are shown
    QVector<QRgb> mColors;
};

/// Opens the window of an image of the user, for core/openers.h. None, after a message,
/// without OpenGL.
TView *OpenSurfaceWindow(TImage *image);
