#pragma once

#include "core/geometry.h"
#include "core/lists.h"

class QImage;
class QPainter;
class TImage;

/// The copied objects; owns them.
extern TObjectList InternalClipboard;

/// Replaces the content by one object and takes it over.
void SetClipboardObject(TObject *object);
void ResetClipboard();
/// Union of the objects' rectangles.
IRect ClipboardBounds();
/// Every object on a white ground.
void DrawClipboard(QPainter *painter);

/// After every copy: the system's clipboard gets the content as one picture, or the image that is shown
/// of a stack or volume.
void SyncSystemClipboard(const TImage *shown = nullptr);
void ExportClipboardToSystem(const TImage *shown = nullptr);
void CopyImageToSystemClipboard(const QImage &image);
