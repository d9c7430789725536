#pragma once

#include "documents/image.h"
#include "imagewindow/imageproperties.h"

/// The image from which a linked transform was made. While the transform has masks, it
/// shows what they let through in the place of its own values. That counts as modified, and
/// has no file: nobody shall write it over the image. At the end of the link the image has its
/// own values, their range, file and mark back, unless someone else has changed it meanwhile:
/// then it stays as it is. Its name and calibration are its own all the time.
class TLinkedSource {
public:
    explicit TLinkedSource(TImage *image);
    ~TLinkedSource() { ShowOwn(); }
    TLinkedSource(const TLinkedSource &) = delete;
    TLinkedSource &operator=(const TLinkedSource &) = delete;

    void ShowFiltered(const TArray &values);
    void ShowOwn();
    bool IsFiltered() const { return mIsFiltered; }
    bool IsUntouched() const;  ///< by others; only then it still belongs to the transform
    bool LosesChanges() const; ///< without the filter

    // Of an image that is filtered:
    TRef<TImage> Own() const; ///< as it is without the filter; a copy
    TSaveResult Save();       ///< its own values, into its own file; without one as SaveAs
    TSaveResult SaveAs();     ///< a copy of what is shown

private:
    void Show(const TArray &values);
    bool OwnMark() const;
    QString OwnName() const;
    bool IsOwnFile(const QString &path) const;

    const TRef<TImage> mImage;
    const TArray mOwn; ///< these two share their pixels with the image
    TArray mShown;
    bool mIsFiltered = false;
    bool mWasModified = false; ///< these four: before the filter
    TImageProperties mProperties;
    TKeptRanges mKept;
    TOrigin mOrigin;
};
