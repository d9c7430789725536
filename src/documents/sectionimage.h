#pragma once

#include "documents/image.h"

class TImage3D;

/// The image of a volume's current section: a view into the voxels, so writing
/// to it writes there. A part of its volume, which owns it; references to it
/// keep the volume alive.
class TSectionImage : public TImage {
public:
    TSectionImage(TImage3D *volume, TArray section); ///< made by TImage3D::SectionImage
    TSectionImage(const TSectionImage &) = delete;

    void Draw(QPainter *painter) override; ///< these three: with the 3-D peaks on top
    void DrawImage(QPainter *painter, const QRectF &source, const QRectF &target, bool fit) override;
    void DrawImageAt(QPainter *painter, const QRectF &target, bool fit) override;
    QString GetInfoText() override;
    bool IsModified() const override;
    void SetModified(bool isModified) override;
    TObject *Clone() override; ///< a plain image of its own
    bool KeyPress(QKeyEvent *event) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    void Show(TView *owner = nullptr, const QRect *rect = nullptr) override;
    /// As an MRC file the whole volume.
    TSaveResult ExportScaled(const QString &path, int type, bool mayScale = false) override;

    TImage3D *volume; ///< none after the end of a volume that was no document
};

TImage3D *VolumeOf(const TImage &image); ///< whose section it shows, or none
