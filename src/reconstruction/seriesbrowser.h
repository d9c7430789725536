#pragma once

#include "documents/image.h"

#include <QWidget>

class QLabel;
class QPushButton;
class QRadioButton;
class TImageWidget;
struct TReconstructionSetup;

/// Controls that lead a view through the images of a series or their transforms.
class TSeriesBrowser : public QWidget {
    Q_OBJECT

public:
    /// Shows the first image. It belongs to the parent of the view, as this does; the set-up must
    /// outlive it.
    TSeriesBrowser(const TReconstructionSetup &setup, TImageWidget &view);
    int Index() const { return mIndex; } ///< of the shown image, from 0
    bool IsEmpty() const { return !mImage; } ///< no image could be read

signals:
    void imageChanged();

private:
    void GoTo(int index);
    void ShowImage();

    const TReconstructionSetup &mSetup;
    TImageWidget &mView;
    TRef<TImage> mImage; ///< as it is in the series
    int mIndex = 0;
    QRadioButton *mAsTransform;
    QLabel *mName;
    QPushButton *mPrevious, *mNext;
};
