#pragma once

#include <QColor>
#include <QFrame>
#include <QVector>

/// Strip of coloured cells, the first at the left or at the bottom. A click
/// picks a colour; on an editable strip a drag rotates the colours.
///
/// The attached table belongs to the owner and must live as long as the strip.
class TColorTableFrame : public QFrame {
    Q_OBJECT

public:
    explicit TColorTableFrame(QWidget *parent = nullptr);

    void SetColorTable(QVector<QRgb> *table);
    void UpdateColorTable(); ///< after a change of the table or of indexMap

    bool editable = false;
    QVector<QRgb> displayedColours; ///< one for each cell
    QVector<int> indexMap;          ///< entry of the table that each cell shows

public slots:
    void setPickerColor(QRgb colour);

signals:
    void colorTableEntriesChanged(); ///< rotated
    void colorTableChanged();        ///< painted
    void colorPicked(QRgb colour);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

    bool IsVertical() const { return width() < height(); }
    int Length() const { return IsVertical() ? height() : width(); }
    int Along(const QPoint &point) const { return IsVertical() ? point.y() : point.x(); }
    int CellAt(const QPoint &point) const; ///< may lie outside
    void Rotate(const QPoint &point);

    QVector<QRgb> *mTable = nullptr;
    QPoint mLastPoint, mPressPoint;
    QRgb mPickerColour = qRgb(0, 0, 0);
};

/// The strip on which colours are edited: with Alt a drag paints the picked
/// colour into the table.
class TColorTableDisplayFrame : public TColorTableFrame {
    Q_OBJECT

public:
    using TColorTableFrame::TColorTableFrame;

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void PaintCells(const QPoint &point);
};
