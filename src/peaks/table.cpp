/*
 * Shows the numbers of an image, or an array of its own, as a window of cells. TTableModel reads
 * them anew whenever Qt asks for a cell, and Fit tells the view when their size has changed. A row
 * that the user chooses goes out through NotifyRow, while ShowRow selects one from outside in
 * silence. LetGo undoes the ties to peaks and image in a fixed order, for a closed window and
 * again in the destructor. Copying and saving write the numbers more exactly than the cells show
 * them.
 */
#include "peaks/table.h"

#include "core/clipboard.h"
#include "core/format.h"
#include "core/host.h"
#include "core/programstate.h"
#include "core/tabletext.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "frame/screen.h"
#include "peaks/fitresults.h"

#include <QAbstractTableModel>
#include <QClipboard>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QHeaderView>
#include <QScopedValueRollback>
#include <QStyle>
#include <QTableView>

#include <algorithm>
#include <cmath>
#include <set>

namespace {

constexpr int kLargestWidth = 800, kLargestHeight = 700; // of a new window
constexpr int kPointSize = 10;

constexpr const char *kWidestText = "-1.00E+03";

/// With about four digits.
QString TextOf(float value, bool isPlace)
{
    // From 1000 on places and values part: 1234.5 is shown as 1234.5 for a place, but as 1.23E+03
    // for a value.
    const float size = std::abs(value);
    const char *const format = size <= 1                ? "%.4f"
                               : size < 10              ? "%.3f"
                               : size < 100             ? "%.2f"
                               : size < 1000 || isPlace ? "%.1f"
                                                        : "%6.2E";
    return QString::asprintf(format, double(value));
}

/// For other programs, with all that it says.
QByteArray ExactText(float value)
{
    return value == std::trunc(value) ? DecimalText(value, 0) : DecimalText(value);
}

} // namespace

/// The numbers as they are at the moment: there are no copies, and nothing is made for cells
/// that nobody looks at.
class TTableModel : public QAbstractTableModel {
public:
    TTableModel(const TImage *image, TArray numbers) : image(image), mNumbers(std::move(numbers)) { Fit(); }

    // Fetched at each call and not kept, so an image that has got another array is followed at
    // once.
    const TArray &Numbers() const { return image ? image->array : mNumbers; }

    /// After the array has got another size.
    void Fit()
    {
        const int columns = Numbers().width * (Numbers().isComplex ? 2 : 1);
        // A reset makes the view forget its selection. With the size unchanged the new values need
        // none, as they are read at the next painting.
        if (mRows == Numbers().height && mColumns == columns)
            return;
        // Qt wants the size to change between these two calls.
        beginResetModel();
        mRows = Numbers().height;
        mColumns = columns;
        endResetModel();
    }

    int rowCount(const QModelIndex & = {}) const override { return mRows; }
    int columnCount(const QModelIndex & = {}) const override { return mColumns; }

    /// None outside the array, which may have changed since the last Fit.
    const float *Cell(int row, int column) const
    {
        const TArray &numbers = Numbers();
        const int parts = numbers.isComplex ? 2 : 1;
        if (row < 0 || row >= numbers.height || column < 0 || column >= numbers.width * parts)
            return nullptr;
        // A complex pixel takes two columns: column 7 is pixel 3, and its second part.
        return numbers.PixelPtr(column / parts, row) + column % parts;
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignRight | Qt::AlignVCenter);
        const float *const cell = role == Qt::DisplayRole ? Cell(index.row(), index.column()) : nullptr;
        return cell ? TextOf(*cell, placeColumns.count(index.column()) > 0) : QVariant();
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (role != Qt::DisplayRole)
            return {};
        const bool isColumn = orientation == Qt::Horizontal;
        const QStringList &titles = isColumn ? columnTitles : rowTitles;
        // Titles may be fewer than the sections; the rest are numbered below.
        if (section < titles.size())
            return titles[section];
        // Sections 4 and 5 are Real 3 and Imag 3.
        if (image && isColumn && image->isComplex)
            return QString(section % 2 ? "Imag %1" : "Real %1").arg(section / 2 + 1);
        // With numbers of its own the columns are called C1, C2 and so on, with an image the rows
        // are.
        return (isColumn == !image ? "C" : "") + QString::number(section + 1);
    }

    void SetTitles(Qt::Orientation orientation, const QStringList &titles)
    {
        (orientation == Qt::Horizontal ? columnTitles : rowTitles) = titles;
        if (!titles.isEmpty())
            emit headerDataChanged(orientation, 0, titles.size() - 1);
    }

    const TImage *image; ///< none when the numbers are its own
    QStringList columnTitles, rowTitles;
    std::set<int> placeColumns;

private:
    TArray mNumbers;
    int mRows = 0, mColumns = 0;
};

TView *OpenTableWindow(TImage *image)
{
    auto *const table = new TTable(image, 60, 16);
    // Makes the File menu offer Save by whether the image is modified; other tables can be saved
    // at any time.
    table->replacesImageWindow = true;
    return table;
}

TTable::TTable(TImage *image, int columnWidth, int rowHeight) : TTable(columnWidth, rowHeight, image, {}) {}

TTable::TTable(TArray numbers, int columnWidth, int rowHeight)
    : TTable(columnWidth, rowHeight, nullptr, std::move(numbers)) {}

// The steps depend on each other: the selection model exists only after setModel, and FitToCells
// reads the fixed sizes of the headers. The image is tied to the window after that, and a table
// without one gets a title of its own.
TTable::TTable(int columnWidth, int rowHeight, TImage *image, TArray numbers)
    : mImage(image), mModel(std::make_unique<TTableModel>(image, std::move(numbers))), mCells(new QTableView)
{
    kind = Code("iTbl");
    mCells->setModel(mModel.get());
    mCells->setFrameShape(QFrame::NoFrame);
    QFont font = mCells->font();
    font.setPointSize(kPointSize);
    mCells->setFont(font);
    const QFontMetrics text(font);
    // Qt's item views leave this much beside the text on either side. Without it the widest number
    // would be cut short with dots.
    const int margin = style()->pixelMetric(QStyle::PM_FocusFrameHMargin, nullptr, mCells) + 1;
    columnWidth = std::max(columnWidth, text.horizontalAdvance(kWidestText) + 2 * margin + 1); // and the grid
    rowHeight = std::max(rowHeight, text.height() + 1);
    for (const auto &[header, size] : {std::pair(mCells->horizontalHeader(), columnWidth),
                                       std::pair(mCells->verticalHeader(), rowHeight)}) {
        header->setFont(font); // it takes that of the program, which may be larger
        header->setMinimumSectionSize(1);
        header->setDefaultSectionSize(size);
        header->setHighlightSections(false); // bold headings would be cut off
    }
    mCells->horizontalHeader()->setFixedHeight(std::max(rowHeight, mCells->horizontalHeader()->sizeHint().height()));
    mCells->verticalHeader()->setFixedWidth(columnWidth);
    setCentralWidget(mCells);
    connect(mCells->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &current) { NotifyRow(current.isValid() ? current.row() + 1 : -1); });

    SetupMenuCallBacks();
    FitToCells();
    if (mImage) {
        mImage->displayType = kTable;
        SetViewOf(*mImage, this);
        TakePlace(*mImage);
    } else {
        SetTitle("Fitted Gaussians");
    }
    MostRecentTable = this;
    show();
    bringToFront();
    mCells->setCurrentIndex({}); // else the focus chooses the first row
    mCells->setFocus();
}

void TTable::FitToCells()
{
    const QHeaderView &titles = *mCells->horizontalHeader(), &rows = *mCells->verticalHeader();
    const int width = rows.minimumWidth() + titles.length();
    // In 64 bits, since many rows pass the range of int: 200 million of 16 pixels make 3.2
    // billion.
    const qint64 height = titles.minimumHeight() + qint64(CountRows()) * rows.defaultSectionSize();
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent); // where the other side is cut
    // A side that is cut gets a scroll bar, which takes its room from the other one. So a height
    // of 900 is cut to 700 and makes the window wider by a bar.
    ResizeCanvas(std::min(width, kLargestWidth) + (height > kLargestHeight ? scrollBar : 0),
                 int(std::min<qint64>(height, kLargestHeight)) + (width > kLargestWidth ? scrollBar : 0));
    MoveIntoRoom(this);
}

TTable::~TTable()
{
    LetGo();
    // The model is a member and goes before the base class deletes the view, which must not be
    // left with it.
    mCells->setModel(nullptr);
}

/// A closed window is deleted later. Its image must be free by then, and no peak selected.
void TTable::LetGo()
{
    if (MostRecentTable == this)
        MostRecentTable = nullptr;
    // While the link still exists: the empty index goes through NotifyRow as row -1 and deselects
    // the peak. After the reset below nobody would pass it on.
    if (SelectedRow() > 0)
        mCells->setCurrentIndex({});
    link.reset();
    if (!mImage)
        return;
    // The model has a bare pointer, so it lets go before mImage gives up the reference. Fit then
    // makes it show its own numbers.
    mModel->image = nullptr;
    mModel->Fit();
    // Another window may have become the view of the image by now, and that one stays.
    if (mImage->widget == this)
        SetViewOf(*mImage, nullptr);
    mImage = nullptr;
}

// --- cells

int TTable::CountRows() const
{
    return mModel->rowCount();
}

int TTable::CountColumns() const
{
    return mModel->columnCount();
}

QString TTable::CellText(int row, int column) const
{
    // Rows and columns count from 0 here, unlike the selected row. Outside the table the index is
    // invalid and the text empty.
    return mModel->index(row, column).data().toString();
}

QString TTable::ColumnTitle(int column) const
{
    return mModel->headerData(column, Qt::Horizontal, Qt::DisplayRole).toString();
}

QString TTable::RowTitle(int row) const
{
    return mModel->headerData(row, Qt::Vertical, Qt::DisplayRole).toString();
}

/// Counted columns need none: who reads plain numbers would stumble over them.
QStringList TTable::GivenTitles() const
{
    QStringList titles;
    // Once any titles are given, the columns beyond them come along with their numbers, so that
    // titles and columns stay level.
    for (int column = 0; column < CountColumns() && !mModel->columnTitles.isEmpty(); ++column)
        titles << ColumnTitle(column).trimmed();
    return titles;
}

void TTable::SetColumnTitles(const QStringList &titles)
{
    // The titles go first, as the size hints below are taken from them. Columns only grow, and the
    // window then follows their new widths.
    mModel->SetTitles(Qt::Horizontal, titles);
    QHeaderView &header = *mCells->horizontalHeader();
    for (int column = 0; column < std::min(titles.size(), CountColumns()); ++column)
        header.resizeSection(column, std::max(header.sectionSize(column), header.sectionSizeHint(column)));
    FitToCells();
}

void TTable::SetPlaceColumns(const std::vector<int> &columns)
{
    // Tells no view: cells that are already painted keep their form until the next painting.
    mModel->placeColumns = {columns.begin(), columns.end()};
}

void TTable::SetRowTitles(const QStringList &titles)
{
    mModel->SetTitles(Qt::Vertical, titles);
}

// --- the selected row

int TTable::SelectedRow() const
{
    const QModelIndex current = mCells->currentIndex();
    // Rows count from 1 for all outside, and -1 stands for none.
    return current.isValid() ? current.row() + 1 : -1;
}

void TTable::NotifyRow(int row)
{
    // Quiet while ShowRow is at work. Otherwise the message comes first and the signal second, so
    // those who hear the signal find the link done. The pointer to the row holds only during the
    // broadcast.
    if (!mTells)
        return;
    Broadcast(Code("sRow"), &row);
    emit rowSelected(row);
}

void TTable::ShowRow(int row)
{
    // Restored at either return. If the row were reported, a link with two peaks per row would
    // answer the choice of the second peak by selecting the first.
    const QScopedValueRollback<bool> quiet(mTells, false);
    if (row < 1 || row > CountRows()) {
        mCells->clearSelection();
        // Clearing the selection leaves the current cell, and SelectedRow goes by that.
        mCells->setCurrentIndex({});
        return;
    }
    mCells->selectRow(row - 1);
    mCells->scrollTo(mModel->index(row - 1, 0));
}

// --- the image

QWidget *TTable::Widget() const
{
    // The part with the cells, without headers and scroll bars.
    return mCells->viewport();
}

void TTable::SetShownImage(TImage *image)
{
    // A table of its own numbers never turns into one of an image, and no image is no reason to
    // drop the present one.
    if (!image || !mImage)
        return;
    if (mImage.Get() != image) {
        // The old image is released from this window while the reference to it is still held.
        if (mImage->widget == this)
            SetViewOf(*mImage, nullptr);
        mImage = TRef<TImage>(image);
        mModel->image = image;
        SetViewOf(*image, this);
    }
    Redraw();
}

void TTable::Redraw()
{
    // First the size, then the painting, or the view would ask for cells by the old one.
    mModel->Fit();
    TWindow::Redraw();
}

void TTable::SetHeading(const QString &title)
{
    if (mImage)
        mImage->SetName(title);
    else
        SetTitle(title);
}

// --- files and the clipboard

/// With the tabs and lines that spreadsheets know.
void TTable::doCommandCopy()
{
    // The whole table as one range. It stands in for an empty selection, and the titles are copied
    // only when the selection contains exactly this range.
    const QItemSelectionRange all(mModel->index(0, 0), mModel->index(CountRows() - 1, CountColumns() - 1));
    QItemSelection cells = mCells->selectionModel()->selection();
    if (cells.isEmpty())
        cells << all;
    QString text;
    if (const QStringList titles = GivenTitles(); cells.indexOf(all) >= 0 && !titles.isEmpty())
        text = titles.join('\t') + '\n';
    for (int row = 0; row < CountRows(); ++row) {
        QStringList numbers;
        // Cells that aren't selected leave no gap: the first and third of a row end up side by
        // side. Rows without a selected cell give no line.
        for (int column = 0; column < CountColumns(); ++column)
            if (const float *const cell = mModel->Cell(row, column); cell && cells.contains(mModel->index(row, column)))
                numbers << ExactText(*cell);
        if (!numbers.isEmpty())
            text += numbers.join('\t') + '\n';
    }
    ResetClipboard(); // else Paste gives an image that was copied before
    QGuiApplication::clipboard()->setText(text);
    UpdateMenus();
}

bool TTable::SaveAsText(const QString &path)
{
    QByteArray text;
    // The titles begin with a tab, as do the rows below, so that both have the same empty first
    // column.
    if (const QStringList titles = GivenTitles(); !titles.isEmpty())
        text = '\t' + titles.join('\t').toUtf8() + '\n';
    for (int row = 0; row < CountRows(); ++row) {
        for (int column = 0; column < CountColumns(); ++column)
            if (const float *const cell = mModel->Cell(row, column))
                text += '\t' + ExactText(*cell);
        text += '\n';
    }
    const bool isWritten = WriteTable(path, text);
    // The mark goes once the table is written, and a failed attempt keeps it.
    holdsFits = holdsFits && !isWritten;
    return isWritten;
}

void TTable::SaveResult()
{
    QString path;
    // A cancelled dialog ends it here, with nothing written.
    if (GetSaveFileName("Save Table as Text File:", FileBeside(this, "table.txt"), path, Code("TEXT")))
        SaveAsText(path);
}

void TTable::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    const bool isImage = replacesImageWindow && mImage;
    // After the base class, so that this decides. A table that stands for its image offers Save
    // only if there are changes.
    EnableActions({"actionSave"}, !isImage || IsModified());
    EnableActions({"actionSave_As"}, true);
}

/// Numbers have no colours, and both parts of a complex one are there.
void TTable::on_actionCommandMenuAboutToShow()
{
    TWindow::on_actionCommandMenuAboutToShow();
    EnableActions({"menuColor_Mode", "menuComplex_Display_Mode"}, false);
}

// --- tables of peaks

TRefinedPeaksTable::TRefinedPeaksTable(TImage *image, int columnWidth, int rowHeight)
    : TTable(image, columnWidth, rowHeight)
{
    // Set from the start, until SaveAsText has written the results.
    holdsFits = true;
    SetColumnTitles({"IX", "IY", "X-Pos", "Y-Pos", "Ampl", "Sigma", "Base", "Chi-Sq"});
    SetPlaceColumns({0, 1, 2, 3});
}

TRefinedEllipticalPeaksTable::TRefinedEllipticalPeaksTable(TImage *image, int columnWidth, int rowHeight)
    : TTable(image, columnWidth, rowHeight)
{
    holdsFits = true;
    QStringList titles = TitlesOfFits(kEllipseFit);
    // The image must be given, as its width tells the two layouts apart. If it differs from the
    // number of titles, five more are put in after the ninth. The first four stay where they are,
    // so the place columns are right for both.
    if (image->width != titles.size())
        titles = titles.mid(0, 9) + QStringList{"Ampl-I", "B1-I", "B2-I", "B3-I", "Base-I"} + titles.mid(9);
    SetColumnTitles(titles);
    SetPlaceColumns({0, 1, 2, 3});
}
