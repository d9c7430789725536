#pragma once

#include "core/document.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/videorecorder.h"
#include "frame/window.h"

#include <vector>

class QLabel;
class QLineEdit;
class QPushButton;
class TImageWidget;

/// Looks through the images of a series after their alignment, one by one or as a loop, and
/// writes them as files or as a movie. It shows itself.
class TAlignedImagesWindow : public TWindow {
    Q_OBJECT

public:
    /// The images as the set-up describes the series, at least one. Whoever goes on changing
    /// them gives copies.
    TAlignedImagesWindow(const TReconstructionSetup &setup, std::vector<TRef<TImage>> images);
    ~TAlignedImagesWindow() override;

public slots:
    void nextImage() { ShowImage(mIndex + 1); }
    void previousImage() { ShowImage(mIndex - 1); }
    void loopImage();
    void playLoop(); ///< or stops it
    void saveImages(); ///< beside the series, in its format where that can be written
    void exportImages(); ///< as raw files of the chosen type
    void createMovie();

private:
    QWidget *MakeControls();
    void ShowImage(int index);
    void StopPlaying();
    QImage MovieFrame() const;
    QStringList FileNames(const QString &baseName, const QString &extension) const;

    TReconstructionSetup mSetup;
    std::vector<TRef<TImage>> mImages;
    int mIndex = 0;
    QTimer mPlayer;
    TVideoRecorder mRecorder;

    TImageWidget *mView;
    QPushButton *mPrevious, *mNext, *mPlay, *mCreateMovie;
    QLabel *mName;
    QLineEdit *mDelay;
    int mExportType = 7; ///< code of pixels
};
