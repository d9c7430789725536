#pragma once

#include <QDialog>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLineEdit;
struct TRawImportSettings;

/// Asks how the numbers of a headerless file are to be read. While sizes are estimated,
/// what the user types decides the other fields by the length of the file: his own entry
/// is never rewritten. The settings change when the dialog is accepted; a number that can't be
/// used is marked and keeps it open.
class TImportRawImageDialog : public QDialog {
    Q_OBJECT

public:
    explicit TImportRawImageDialog(TRawImportSettings *settings, QWidget *parent = nullptr);
    void accept() override;

private:
    void Build();
    void Fill();
    void Connect();

    qint64 PixelsInFile() const; ///< behind the offset
    int ImageCount() const;      ///< at least 1
    /// As square as it gets, or with the side that was typed last.
    void EstimateSize();
    /// The other one follows, or the number of images.
    void SideTyped(QLineEdit *typed, const QLineEdit *other);
    void SetMultiImageFile(bool on);
    void ReadAllImages(); ///< of the number that the dialog shows
    void RangeTyped();

    TRawImportSettings *mSettings;
    QComboBox *mDataType;
    QCheckBox *mAdjustSize, *mSwapBytes, *mReadAll;
    QLineEdit *mWidth, *mHeight, *mAngle, *mByteOffset;
    QLineEdit *mTypedSide = nullptr; ///< none yet
    QGroupBox *mMultiImageFile;
    QLineEdit *mImageDepth, *mReadFrom, *mReadTo;
};

/// False, and no change, when the user cancels.
bool AskForRawLayout(TRawImportSettings &settings);
