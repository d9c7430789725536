/*
 * Keeps copied objects in one owning list and draws them.
 */
#include "core/clipboard.h"

#include "core/object.h"

#include <QPainter>

TObjectList InternalClipboard;

void SetClipboardObject(TObject *object)
{
    // Deletes the former content, so the new object must not be in the list already.
    ResetClipboard();
    InternalClipboard.Append(object);
}

void ResetClipboard()
{
    InternalClipboard.DeleteAll();
}

IRect ClipboardBounds()
{
    QRect all;
    for (TObject *object : InternalClipboard)
        all = all.united(*object->GetBounds());
    // QRect::right() is left + width − 1, hence the sums.
    return {all.left(), all.top(), all.left() + all.width(), all.top() + all.height()};
}

void DrawClipboard(QPainter *painter)
{
    painter->fillRect(ClipboardBounds().ToRect(), Qt::white);
    for (TObject *object : InternalClipboard)
        object->Draw(painter);
}
