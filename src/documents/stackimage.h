#pragma once

#include "documents/image.h"

class TImageStack;

/// One image of a stack, or one that was copied out of a stack and not yet added
/// to another. A part of its stack: references to it keep the stack alive. The
/// constructors only name it after its stack; AddImage makes it a part.
class TStackImage : public TImage {
public:
    TStackImage(const TImage &source, TImageStack *stack); ///< a copy
    TStackImage(const TImage &source, const IRect &rect);  ///< a free copy of a part; of a transform a picture, unless it is all
    TStackImage(TImageStack *stack, int width, int height, const void *buffer = nullptr,
                int typeCode = kFloat32);
    TStackImage(const TStackImage &source) : TStackImage(source, nullptr) {}
    TStackImage &operator=(const TImage &source); ///< stays a stack image
    TStackImage &operator=(const TStackImage &source) { return *this = static_cast<const TImage &>(source); }

    QString GetInfoText() override;
    void SetDisplayRangeMode(int mode) override; ///< also the stack's
    bool IsModified() const override;
    void SetModified(bool isModified) override;
    bool KeyPress(QKeyEvent *event) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    void Show(TView *owner = nullptr, const QRect *rect = nullptr) override;
    /// As an MRC file the whole stack.
    TSaveResult ExportScaled(const QString &path, int type, bool mayScale = false) override;

    TImageStack *stack = nullptr; ///< set by the stack when the image joins it
};

TImageStack *StackOf(const TImage &image); ///< that it is a part of, or none
