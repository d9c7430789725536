#pragma once

#include <QImage>

/// A picture that is smaller on the screen than it is, as the screen shows it. Each of its
/// pixels is a weighted mean, the weights of which fall to 0 in the middle of its
/// neighbours: pixels that are picked out, and plain means too, show lattices that aren't
/// there.
///
/// Of the picture, which has a colour table, `part` lies at `place`, of which the pixels of
/// `seen` are wanted. Where it is enlarged in one direction, its pixels stay sharp. None when
/// the memory for it is missing.
QImage ReducedPicture(const QImage &picture, const QRectF &part, const QRectF &place, const QRect &seen);
