#pragma once

#include "core/array.h"
#include "core/document.h"
#include "core/listarray.h"
#include "frame/representationwindow.h"

#include <QStringList>

class QTableView;
class TImage3D;
class TPeakArray;
class TPeakList;
struct TPeak3D;
class TTableModel;

/// The document window that shows numbers in rows and columns: those of an image, which it
/// reads whenever it paints, or an array of its own. Real and imaginary parts have columns
/// of their own.
/// Results are saved as text.
///
/// It tells its listeners the row that the user selects ('sRow').
class TTable : public TRepresentationWindow {
    Q_OBJECT

public:
    // Each shows itself. Sizes are those of a cell, in pixels; it grows when a number needs more.
    TTable(TImage *image, int columnWidth, int rowHeight); ///< takes a reference
    TTable(TArray numbers, int columnWidth, int rowHeight);
    ~TTable() override;

    void SetHeading(const QString &title); ///< also the name of the image
    void SetColumnTitles(const QStringList &titles); ///< wide ones widen their columns
    /// These tell places in an image: beyond 1000 too they need their pixels and a fraction.
    void SetPlaceColumns(const std::vector<int> &columns);
    void SetRowTitles(const QStringList &titles);
    QString ColumnTitle(int column) const; ///< these count from 0
    QString RowTitle(int row) const;
    QString CellText(int row, int column) const; ///< empty outside
    int CountRows() const;
    int CountColumns() const;

    int SelectedRow() const; ///< from 1; −1 none
    void ShowRow(int row);   ///< selects it without telling the listeners
    bool SaveAsText(const QString &path); ///< below a line of titles, if it has any; tells the user what went wrong

    // --- TWindow
    void Redraw() override; ///< the image may also have another size
    bool LosesByExit() override { return holdsFits || LosesChanges(); }

    // --- TView
    QWidget *Widget() const override;
    TImage *ShownImage() const override { return mImage.Get(); }
    void SetShownImage(TImage *image) override;

    std::unique_ptr<TListener> link; ///< to the peaks of its rows
    bool holdsFits = false;          ///< that are in no file yet

signals:
    void rowSelected(int row); ///< after the listeners have heard of it

public slots:
    void doCommandCopy() override; ///< the selected cells as text; without any, all, below their titles
    void on_actionFileMenuAboutToShow() override;
    void on_actionCommandMenuAboutToShow() override;

protected:
    void SaveResult() override;

private:
    TTable(int columnWidth, int rowHeight, TImage *image, TArray numbers);
    QStringList GivenTitles() const; ///< of all columns, or none
    void FitToCells(); ///< the window
    void NotifyRow(int row);
    void LetGo() override;

    TRef<TImage> mImage;
    std::unique_ptr<TTableModel> mModel;
    QTableView *mCells;
    bool mTells = true; ///< the listeners of a new row
};

/// Gaussians fitted to markers, one in each row: at least 8 columns.
class TRefinedPeaksTable : public TTable {
public:
    TRefinedPeaksTable(TImage *image, int columnWidth, int rowHeight);
};

/// Elliptical Gaussians fitted to markers: 10 columns, or 15 when they are complex.
class TRefinedEllipticalPeaksTable : public TTable {
public:
    TRefinedEllipticalPeaksTable(TImage *image, int columnWidth, int rowHeight);
};

/// Ties the rows to the peaks of a list, which stand in its order, some in each row: who
/// selects one selects the other. A row keeps to its peaks whatever happens to the list, and
/// has none when they are gone. A table follows one list at a time. In a reversed list the
/// peaks of the first row are the last.
void LinkTable(TTable &table, TPeakList &peaks, int peaksPerRow = 1, bool isReversed = false);
void LinkTable(TTable &table, TListArray<TPeak3D> &peaks);

// The places and values of peaks in such a table ("Peak List").
void ShowPeaksInTable(TPeakList &peaks);
void ShowPeaksInTable(const TPeakArray &peaks); ///< not linked
void ShowPeaksInTable(TImage3D &volume);

/// Opens the window of an image of the user, for core/openers.h.
TView *OpenTableWindow(TImage *image);
