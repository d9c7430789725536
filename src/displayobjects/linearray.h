#pragma once

#include "core/lists.h"
#include "core/object.h"

class TLine;

/// Many lines or arrows as one object of one colour.
class TLineArray : public TObject {
public:
    TLineArray() = default;
    TLineArray(const TLineArray &source); ///< keeps the kinds of line
    void AddLine(TLine *line);            ///< takes it over

    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    void SetSelected(bool selected) override;
    void SetWidget(TView *window) override;
    TObject *Clone() override;
    bool ContextMenu(QContextMenuEvent *event) override; ///< "Set Color"

    TObjectList lines;
};
