#pragma once

#include "core/lists.h"
#include "core/messages.h"
#include "core/view.h"

#include <QPointF>

#include <memory>

class QPainter;

/// Holds what is drawn over a picture, the selection among it, and where the picture lies.
/// Document windows and the panes of analysis windows derive from it; they say what they
/// are painted into and how large that is. A new kind of view calls DropObjects in its
/// destructor.
class TObjectView : public TView, public TCommander, public TListener {
public:
    TObjectView();
    ~TObjectView() override;

    // --- TView
    TDisplayObjectList *DisplayObjects() const override { return displayObjects.get(); }
    TSelection *CurrentSelection() const override { return selection.get(); }
    void SetSelection(TSelection *newSelection) override;
    void AddDisplayObject(TObject *object) override; ///< links masks and line traces with the view
    void RemoveDisplayObject(TObject *object) override;
    float GetZoom() const override { return float(zoom); }
    void ResetZoom() override;
    TMapping Mapping() const override { return {{xOffset, yOffset}, {zoom, zoom}, {}}; }

    /// All of them, and the selection, without a view: another one may take them over.
    virtual std::unique_ptr<TDisplayObjectList> TakeOutObjects();
    void TakeOver(TDisplayObjectList &objects);
    void DrawDisplayObjects(QPainter *painter); ///< oldest first
    void SelectAll();
    void DeselectAll(); ///< display objects
    void DeselectEverything(); ///< the selection too
    bool AnySelected() const;
    TObject *ObjectAt(const QPoint &point) const; ///< the topmost that is hit, or none
    TObject *NewestOfType(TCode type) const; ///< or none
    void MoveSelectedObjects(int dx, int dy);
    void DeleteSelectedObjects(); ///< of a list of peaks the selected one

    /// Info describes the current or selected object, else the selection while it is selected, else the image.
    void DescribeSelected() const;
    /// Info tells the values at a place of the view, under the mouse.
    void ShowReadOut(const QPointF &place);
    bool IsReadOut() const; ///< whether those that it tells are of this view
    /// Both may be others now: Info tells again what it tells of this view.
    void RefreshReadOut() const;

    double zoom = 1, xOffset = 0, yOffset = 0;
    bool shiftDown = false, altDown = false, controlDown = false;
    std::unique_ptr<TDisplayObjectList> displayObjects; ///< none until the first object
    std::unique_ptr<TSelection> selection;
    TObject *currentObject = nullptr; ///< being edited, in the list, or none
    TObject *hitObject = nullptr;     ///< under the last press until its release, or none

protected:
    virtual bool ReadOut(const QPointF &place) const { return false; } ///< false beside the picture
    /// What is held with a key or a button; the cursor of the tool follows.
    void ReadModifiers(Qt::KeyboardModifiers modifiers);
    /// Deletes objects and selection while the view can still answer them.
    void DropObjects();
};
