#pragma once

#include <QCursor>

#include <optional>

class QKeyEvent;
class QWidget;

/// The cursor of a tool, which Alt may change; some tools leave the cursor as it is.
std::optional<QCursor> ToolCursor(int tool, bool altDown);

/// Gives a view the cursor of the current tool. The windows around it keep theirs.
void ShowToolCursor(QWidget *view, bool altDown);
void ShowToolCursorInAllViews(); ///< after a change of the tool

/// What is held once a key went down or up: the event itself tells of the time before.
Qt::KeyboardModifiers ModifiersAfter(const QKeyEvent *event);
