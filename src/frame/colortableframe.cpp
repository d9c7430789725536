/*
 * Shows a colour table as a strip of bands and lets the mouse pick, rotate or repaint its colours.
 * indexMap says which table entry each cell shows, and displayedColours holds the result for
 * painting. Rotating changes only the map, whereas painting cells writes to the table itself. Both
 * then call UpdateColorTable and send their own signal.
 */
#include "frame/colortableframe.h"

#include "core/numbers.h"
#include "frame/resources.h"

#include <QMouseEvent>
#include <QPainter>

#include <numeric>

TColorTableFrame::TColorTableFrame(QWidget *parent) : QFrame(parent) {}

void TColorTableFrame::SetColorTable(QVector<QRgb> *table)
{
    // The pointer is kept, so the table must outlive its use here, and it must not be null. The
    // map starts with each cell showing its own entry.
    mTable = table;
    displayedColours = *table;
    indexMap.resize(table->size());
    std::iota(indexMap.begin(), indexMap.end(), 0);
}

void TColorTableFrame::UpdateColorTable()
{
    // Needed after any change to the table or the map. The table must still have every entry that
    // the map names.
    for (int cell = 0; cell < indexMap.size(); ++cell)
        displayedColours[cell] = mTable->at(indexMap[cell]);
    update();
}

void TColorTableFrame::setPickerColor(QRgb colour)
{
    // Makes the colour opaque, whatever alpha it came with.
    mPickerColour = qRgb(qRed(colour), qGreen(colour), qBlue(colour));
}

void TColorTableFrame::paintEvent(QPaintEvent *)
{
    if (!mTable)
        return;
    QPainter painter(this);
    const int count = displayedColours.size();
    const double step = double(Length()) / count;
    for (int band = 0; band < count; ++band) {
        // Both edges come from the same formula, so bands leave no gaps. With 256 colours on 300
        // pixels band 0 is one pixel wide and band 5 goes from 5 to 7.
        const int from = int(band * step), to = int((band + 1) * step);
        if (IsVertical())
            painter.fillRect(0, from, width(), to - from, QColor(displayedColours[count - 1 - band]));
        else
            painter.fillRect(from, 0, to - from, height(), QColor(displayedColours[band]));
    }
    painter.drawRect(0, 0, width() - 1, height() - 1);
}

int TColorTableFrame::CellAt(const QPoint &point) const
{
    const int count = displayedColours.size();
    const int place = RoundToInt(Along(point) / (double(Length()) / count));
    // A vertical strip has its last cell at the top. Rounding can lead one cell too far: pixel
    // 1023 of 1024 with 256 cells gives place 256, so callers must check the range.
    return IsVertical() ? count - place - 1 : place;
}

void TColorTableFrame::mousePressEvent(QMouseEvent *event)
{
    mPressPoint = mLastPoint = event->pos();
    const int cell = mTable ? CellAt(event->pos()) : -1;
    if (cell >= 0 && cell < displayedColours.size())
        emit colorPicked(displayedColours[cell]);
}

void TColorTableFrame::mouseMoveEvent(QMouseEvent *event)
{
    Rotate(event->pos());
}

void TColorTableFrame::Rotate(const QPoint &point)
{
    const int delta = Along(point) - Along(mLastPoint);
    mLastPoint = point;
    if (!editable || !mTable)
        return;
    const int count = indexMap.size();
    const int shift = RoundToInt(double(delta) * count / Length());
    if (shift == 0)
        return;
    for (int &entry : indexMap)
        entry = ((entry + shift) % count + count) % count;
    UpdateColorTable();
    emit colorTableEntriesChanged();
}

void TColorTableDisplayFrame::mousePressEvent(QMouseEvent *event)
{
    // Unlike the base class this picks no colour; the press only marks where a rotation or a
    // painted stretch begins.
    mPressPoint = mLastPoint = event->pos();
    if (event->modifiers() & Qt::AltModifier)
        setCursor(PickerCursor());
}

void TColorTableDisplayFrame::mouseReleaseEvent(QMouseEvent *)
{
    setCursor(Qt::SizeVerCursor);
}

void TColorTableDisplayFrame::mouseMoveEvent(QMouseEvent *event)
{
    if (event->modifiers() & Qt::AltModifier)
        PaintCells(event->pos());
    else
        Rotate(event->pos());
}

// Gives all cells between the press and the mouse the picker colour. Each move paints the whole
// stretch again, and cells once painted stay so when the mouse goes back.
void TColorTableDisplayFrame::PaintCells(const QPoint &point)
{
    mLastPoint = point;
    if (!editable || !mTable)
        return;
    const int count = indexMap.size();
    const float cellsPerPixel = float(count) / Length();
    const int from = std::min(Along(point), Along(mPressPoint));
    const int to = std::max(Along(point), Along(mPressPoint));
    // A stretch that rounds to no cell changes nothing.
    if (RoundToInt((to - from) * cellsPerPixel) == 0)
        return;
    int first = RoundToInt(from * cellsPerPixel), last = RoundToInt(to * cellsPerPixel);
    if (IsVertical()) { // counted from the bottom
        // Swapped because counting from the other end turns the order round: 10 and 20 of 256
        // become 236 and 246.
        std::swap(first, last);
        first = count - first;
        last = count - last;
    }
    // Goes through the map, so that after a rotation the cells under the mouse are the ones that
    // change. The limits matter when the mouse is dragged out of the frame.
    for (int cell = std::max(first, 0); cell <= std::min(last, count - 1); ++cell)
        (*mTable)[indexMap[cell]] = mPickerColour;
    UpdateColorTable();
    emit colorTableChanged();
}
