#pragma once

#include <Qt>

class QKeyEvent;
class TObjectView;

/// Gives a view the cursor of the current tool, which Alt may change. Windows with a text,
/// and those around a pane, keep theirs.
void ShowToolCursor(const TObjectView &view);
void ShowToolCursorInAllViews(); ///< after a change of the tool

/// What is held once a key went down or up: the event itself tells of the time before.
Qt::KeyboardModifiers ModifiersAfter(const QKeyEvent *event);
