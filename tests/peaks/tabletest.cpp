/*
 * Tests windows that show numbers in rows and columns: how cells are written, what copying and
 * saving give, and how rows stay tied to peaks. Each test builds a table from an image or an
 * array, or by running a command of an image window, then reads it back through its cells, the
 * clipboard, a file or the window list. Questions, messages and paths of dialogs go through the
 * shared record from Recorded(), which a test fills with answers beforehand and inspects
 * afterwards. Window list, clipboard and record are shared state, so the order of steps within a
 * test matters.
 */
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include "core/safewriter.h"
#include "core/clipboard.h"
#include "core/lists.h"
#include "core/openers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/maskpanels.h"
#include "graphs/graphwindow.h"
#include "displayobjects/peaklist.h"
#include "documents/image3d.h"
#include "fileformats/peaktext.h"
#include "peaks/fitresults.h"
#include "peaks/table.h"

#include <QAction>
#include <QClipboard>
#include <QFontMetrics>
#include <QTableView>
#include <QTemporaryDir>

#include <numeric>

namespace {

// Three columns by two rows, stored row by row: x = 1, y = 1 reads kValues[4], which is 1000. The
// expected texts below rely on these values.
TRef<TImage> SmallImage()
{
    static constexpr float kValues[] = {1, 1.5f, 10, -250.5f, 1000, 0.25f};
    return NewImage(3, 2, "Numbers", [](int x, int y) { return kValues[3 * y + x]; });
}

// Rows and columns count from 0 here, whereas ClickRow and SelectedRow count rows from 1.
QStringList Row(const TTable &table, int row)
{
    QStringList texts;
    for (int column = 0; column < table.CountColumns(); ++column)
        texts << table.CellText(row, column);
    return texts;
}

// Puts places and heights into one string, so that two lists compare in a single QCOMPARE that
// also checks their order and length.
QString TextOf(const TPeakList &peaks)
{
    QStringList texts;
    for (const auto &peak : peaks.Peaks())
        texts << QString("%1 %2 %3").arg(peak->x).arg(peak->y).arg(double(peak->height));
    return texts.join(", ");
}

/// As a click on a cell does.
void ClickRow(TTable &table, int row)
{
    // The click goes to the viewport, since that is the widget of a scrolling view that receives
    // mouse events, and visualRect is in its coordinates. Row 1 is the first row, hence the
    // subtraction.
    auto *const cells = table.findChild<QTableView *>();
    QTest::mouseClick(cells->viewport(), Qt::LeftButton, {}, cells->visualRect(cells->model()->index(row - 1, 0)).center());
}

} // namespace

// Qt Test runs the private slots by itself. It treats initTestCase, init, cleanup and names that
// end in _data specially, so renaming one of those changes when it runs.
class TTableTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // View As makes its new windows through these openers, so they are set once before the
        // first test.
        SetWindowOpener(kPicture, OpenImageWindow);
        SetWindowOpener(kTable, OpenTableWindow);
    }
    // Runs before each test and each data row, so counts such as questions.size() start from zero.
    void init() { Recorded().Clear(); }
    // Tests leave their windows open. This runs even when a failed QCOMPARE has returned early, so
    // that no window reaches the next test.
    void cleanup() { CloseAll(); }

    void cellsAndTitles()
    {
        const auto image = SmallImage();
        auto *const table = new TTable(image.Get(), 60, 16);
        QCOMPARE(Row(*table, 0), QStringList({"1.0000", "1.500", "10.00"}));
        QCOMPARE(Row(*table, 1), QStringList({"-250.5", "1.00E+03", "0.2500"}));
        // Row 2 is one past the last, and gives an empty text.
        QCOMPARE(table->CellText(2, 0), QString());
        // Row title "C2" and column title "3" joined. For an image the letter is on the rows; for
        // the bare array below it is on the columns, "2" and "C3".
        QCOMPARE(table->RowTitle(1) + table->ColumnTitle(2), QString("C23"));
        QCOMPARE(table->windowTitle(), QString("A0 : Numbers"));

        const TTable &plain = *new TTable(image->array, 60, 16);
        QCOMPARE(plain.RowTitle(1) + plain.ColumnTitle(2), QString("2C3"));
        QVERIFY(!plain.ShownImage());

        // A complex pixel takes two columns, real part first, so two pixels give four columns and
        // column 3 is the imaginary part of pixel 2.
        const auto wave = TRef<TImage>::Adopt(new TImage(TArray(2, 1, TArray::kComplex), 90));
        wave->SetPixelValue(0, 0, {3, 4});
        const TTable &parts = *new TTable(wave.Get(), 60, 16);
        QCOMPARE(Row(parts, 0), QStringList({"3.000", "4.000", "0.0000", "0.0000"}));
        QCOMPARE(parts.ColumnTitle(0) + parts.ColumnTitle(3), QString("Real 1Imag 2"));
    }

    /// Numbers that are cut off could be any.
    void cellsShowWholeNumbers()
    {
        TArray numbers(4, 2, TArray::kReal);
        const float values[] = {1830.3f, -250.5f, 1234.5f, -9999};
        // Fills the first row only; the second is never looked at.
        std::copy_n(values, 4, numbers.Write());
        auto *const table = new TTable(numbers, 20, 5);
        // A column of places keeps its plain notation: 1830.3 stays as it is, while 1234.5 in
        // another column becomes 1.23E+03.
        table->SetPlaceColumns({0});
        QCOMPARE(Row(*table, 0), QStringList({"1830.3", "-250.5", "1.23E+03", "-1.00E+04"}));
        const auto *const cells = table->findChild<QTableView *>();
        const QFontMetrics text(cells->font());
        // The table was made with the sizes 20 and 5, too small for these texts, so it has to
        // enlarge the cells itself. The 4 leaves room beside the text.
        for (int column = 0; column < 4; ++column)
            QVERIFY(text.horizontalAdvance(table->CellText(0, column)) + 4 < cells->columnWidth(column));
        QVERIFY(text.height() < cells->rowHeight(0));
        QCOMPARE(table->SelectedRow(), -1);
        // Taken before the long title is set, since the whole window has to grow along with the
        // column.
        const int width = table->width();
        table->SetColumnTitles({"IX", "Sigma (Energy loss (keV))"});
        QVERIFY(text.horizontalAdvance(table->ColumnTitle(1)) < cells->columnWidth(1));
        QVERIFY(table->width() > width + 50);
    }

    void copiesWhatIsSelected()
    {
        auto *const table = new TTable(SmallImage().Get(), 60, 16);
        // Fills the internal clipboard first, so that the count of 0 below proves that copying
        // text empties it.
        SetClipboardObject(new TImage(2, 2));
        table->doCommandCopy();
        QCOMPARE(InternalClipboard.Count(), 0); // else Paste would open the older copy
        // With nothing selected the whole table is copied, with tabs between columns and more
        // digits than the cells show.
        QCOMPARE(QGuiApplication::clipboard()->text(), QString("1\t1.500000\t10\n-250.500000\t1000\t0.250000\n"));
        table->findChild<QTableView *>()->selectColumn(1);
        table->doCommandCopy();
        QCOMPARE(QGuiApplication::clipboard()->text(), QString("1.500000\n1000\n"));
        // The column is still selected, so the next copy takes the new values. Copied numbers have
        // no exponent, however small or large: 1.25e-9 is written out with all its zeros.
        table->ShownImage()->SetPixel(1, 0, 1.25e-9f);
        table->ShownImage()->SetPixel(1, 1, 16777216);
        table->doCommandCopy();
        QCOMPARE(QGuiApplication::clipboard()->text(), QString("0.00000000125000\n16777216\n"));
        // The state of menu entries is brought up to date here, so it has to come before the
        // check.
        table->UpdateMenus();
        QVERIFY(table->MenuAction("actionCopy")->isEnabled());
    }

    /// Titles go with whole tables.
    void titlesOfTexts()
    {
        auto *const table = new TTable(SmallImage().Get(), 60, 16);
        // Spaces around a title are dropped in the text, and the third column, which gets no
        // title, is given its number, 3.
        table->SetColumnTitles({" IX ", "X (eV)"});
        table->doCommandCopy();
        QVERIFY(QGuiApplication::clipboard()->text().startsWith("IX\tX (eV)\t3\n1\t"));
        table->findChild<QTableView *>()->selectAll();
        table->doCommandCopy();
        QVERIFY(QGuiApplication::clipboard()->text().startsWith("IX\t"));
        // A part of the table is copied without titles, unlike selectAll, which counts as the
        // whole.
        table->findChild<QTableView *>()->selectRow(0);
        table->doCommandCopy();
        QCOMPARE(QGuiApplication::clipboard()->text(), QString("1\t1.500000\t10\n"));

        const QTemporaryDir folder;
        const QString path = folder.filePath("table.txt");
        QVERIFY(table->SaveAsText(path));
        const TRef<TImage> read = ReadPeakList(path); // which skips a line of titles
        QVERIFY(read && read->height == 2);

        // The comma within this title forces quotes in the CSV file; otherwise it would read as
        // two columns.
        table->SetColumnTitles({"IX", "X, in eV"});
        const QString other = folder.filePath("table.csv");
        QVERIFY(table->SaveAsText(other));
        QFile file(other);
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), QByteArray("IX,\"X, in eV\",3\n1,1.500000,10\n-250.500000,1000,0.250000\n"));
        // The first number read comes from the last line of the file, not from the first.
        QCOMPARE(ReadPeakList(other)->array.Read()[0], -250.5f);
        // Semicolons separate the columns here, so the comma in 2,5 has to be read as a decimal
        // point.
        QVERIFY(WriteWholeFile(other, "X;Y;Height\n1,5;2,5;3\n")); // by a spreadsheet with decimal commas
        QCOMPARE(ReadPeakList(other)->array.Read()[1], 2.5f);
        // The quote before Height never closes. It must not swallow the next line, whose quoted
        // 2,5 still has to give 2.5.
        QVERIFY(WriteWholeFile(other, "X,Y,\"Height\n\"1,5\",\"2,5\",3\n")); // one isn't closed
        QCOMPARE(ReadPeakList(other)->array.Read()[1], 2.5f);
    }

    void fitsAreReadBack_data()
    {
        QTest::addColumn<int>("kind");
        const char *const names[] = {"Gaussians", "exponentials", "parabolas", "cones",
                                     "cosines",   "donuts",       "pairs",     "ellipses"};
        // The kind is the index into names, so the names must follow the order of the kinds, and a
        // kind added to this range needs a name too.
        for (int kind = kGaussianPeak; kind <= kEllipseFit; ++kind)
            QTest::newRow(names[kind]) << kind;
    }

    /// Places and heights, from windows and from the file of the dialog that fits.
    void fitsAreReadBack()
    {
        QFETCH(const int, kind);
        TArray rows(TitlesOfFits(kind).size(), 2, TArray::kReal);
        // Counts up from 10.25 in steps of 1, so no two values are equal and a column read from
        // the wrong place shows up in the comparison.
        std::iota(rows.Write(), rows.Write() + rows.count, 10.25f);
        const QString fitted = TextOf(*PeaksOfFits(rows, kind));
        TTable *const table = ShowFits(rows, kind, "Fits");
        const QTemporaryDir folder;
        for (const char *const name : {"fits.txt", "fits.csv", "Peaks.txt", "Peaks.csv"}) {
            const QString path = folder.filePath(name);
            // Names with a small f are saved from the table window, the others by SaveFits, which
            // is tried only for the two kinds below. The path is queued first, because SaveFits
            // takes it from the record.
            if (name[0] == 'f') {
                QVERIFY(table->SaveAsText(path));
            } else if (kind == kGaussianPeak || kind == kPairFit) {
                Recorded().paths << path;
                SaveFits(rows, kind, nullptr);
            } else {
                continue;
            }
            const TRef<TImage> read = ReadPeakList(path);
            QVERIFY(read);
            TPeakList peaks;
            peaks.AddPeaks(*read);
            QCOMPARE(TextOf(peaks), fitted);
        }
    }

    /// View As gives the image back, with its changes, its file and what is drawn over it, and under
    /// its tag.
    void viewAs()
    {
        TImageWindow *const window = Open(SmallImage());
        // Kept apart from the window, because View As replaces the window and the same image has
        // to be found again at the end.
        const TRef<TImage> image(window->ShownImage());
        image->BelongTo("numbers.tif");
        window->AddDisplayObject(new TLattice);
        auto *const peaks = new TPeakList;
        peaks->AddPeak({1, 1, 1});
        window->AddDisplayObject(peaks);
        const int tag = window->WindowTag();
        window->ShownImage()->SetModified(true);
        QVERIFY(window->RunCommand("doCommandViewAsTable"));
        auto *const table = dynamic_cast<TTable *>(WindowList.last());
        // A size of 1 shows that the table took the place of the image window instead of joining
        // it.
        QVERIFY(table && WindowList.size() == 1);
        QCOMPARE(table->WindowTag(), tag);

        table->UpdateMenus();
        QVERIFY(table->MenuAction("actionViewAsTable")->isChecked());
        QVERIFY(!table->MenuAction("menuColor_Mode")->isEnabled());
        QVERIFY(!table->HasCommand("doAddLattice"));

        // It shows what the image holds, of another size too.
        table->ShownImage()->SetPixel(0, 0, 7);
        QCOMPARE(table->CellText(0, 0), QString("7.000"));
        // Doubles the width from 3 to 6. The table follows after Redraw.
        table->ShownImage()->Repeat(2, 1);
        table->Redraw();
        QCOMPARE(table->CountColumns(), 6);

        // The image is modified, so closing asks once, and the answer Cancel has to leave the
        // table open.
        Recorded().saveAnswers = {TSaveAnswer::kCancel};
        table->close();
        QCOMPARE(Recorded().questions.size(), 1);
        QVERIFY(table->isVisible());
        QVERIFY(table->RunCommand("doCommandViewAsRasterImage"));
        QCOMPARE(WindowList.size(), 1);
        QCOMPARE(WindowList.last()->kind, Code("iwnd"));
        QCOMPARE(WindowList.last()->WindowTag(), tag);
        QVERIFY(WindowList.last()->IsModified());
        // Compares pointers: the very same image must come back, not a copy. The same holds for
        // the peaks below.
        QCOMPARE(WindowList.last()->ShownImage(), image.Get());
        QCOMPARE(image->FilePath(), QString("numbers.tif"));
        QCOMPARE(PeaksOf(*WindowList.last()), peaks);
        QVERIFY(LatticeOf(*WindowList.last()));
    }

    /// Image Control keeps the image beside a table.
    void tablesInFront()
    {
        // Two separate images, so that changedImage can tell the table's from the window's.
        // Activating the table must leave the window's image in place.
        const auto image = SmallImage();
        TImageWindow *const window = Open(SmallImage());
        auto *const table = new TTable(image.Get(), 60, 16);
        for (TWindow *const next : std::initializer_list<TWindow *>{window, table}) {
            next->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(next));
            QCOMPARE(Recorded().changedImage, window->ShownImage());
        }
        // Now the image has no picture of its own left, so the table that replaced it is the one
        // that counts.
        QVERIFY(window->RunCommand("doCommandViewAsTable"));
        QCOMPARE(Recorded().changedImage, WindowList.last()->ShownImage());
    }

    /// Lines and a selection wait with it too, and go with it.
    void viewAsWithMore()
    {
        for (const bool comesBack : {true, false}) {
            TImageWindow *const window = Open(NewImage(64, 64, "Slope", [](int x, int y) { return x + y; }));
            window->SetSelectionRect({4, 4, 20, 20});
            auto *const trace = new TLineTrace({10, 10}, window->ShownImage());
            // Sets by hand what dragging the line out would set; ComputeProfile then opens the
            // graph.
            trace->imageEnd = {40, 10};
            trace->hasExtent = true;
            window->AddDisplayObject(trace);
            trace->ComputeProfile();
            // A QPointer turns null when its window is deleted, so the last comparison fails if
            // the graph was closed and a new one opened in its place.
            const QPointer<TGraphWindow> graph = trace->graphWindow;
            QVERIFY(graph && window->RunCommand("doCommandViewAsTable"));
            if (comesBack) {
                QVERIFY(WindowList.last()->RunCommand("doCommandViewAsRasterImage"));
                const TWindow *const picture = WindowList.last();
                QVERIFY(picture->CurrentSelection());
                QCOMPARE(picture->NewestOfType(Code("trac")), trace);
                QCOMPARE(trace->image, picture->ShownImage());
                QVERIFY(trace->HasListenerFor(Code("cMrk")));
                trace->ComputeProfile();
                QCOMPARE(trace->graphWindow, graph);
            }
            // In the round that doesn't come back, the line and its graph are still waiting with
            // the table when everything is closed.
            CloseAll();
        }
    }

    /// The panel of a mask goes with the picture above which it floats. Nobody is asked to save
    /// a transform.
    void viewAsWithAMask()
    {
        for (const bool isOpen : {true, false}) {
            for (const bool comesBack : {true, false}) {
                const auto image = NewImage(64, 64, "Slope", [](int x, int y) { return x + y; });
                image->FFT();
                TImageWindow *const window = Open(image);
                auto *const mask = new TSpotMask(window);
                window->AddDisplayObject(mask);
                mask->ShowOptions();
                mask->panel->setVisible(isOpen);
                QVERIFY(window->RunCommand("doCommandViewAsTable"));
                // Objects given to deleteLater live until the event loop runs, which it doesn't do
                // within a test. This deletes them now, so that a panel lost along with its old
                // window would show below.
                QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                if (comesBack) {
                    QVERIFY(WindowList.last()->RunCommand("doCommandViewAsRasterImage"));
                    mask->ShowOptions();
                    QCOMPARE(mask->panel->parentWidget(), WindowList.last()->Widget());
                }
                CloseAll();
                // The record is cleared only between tests, so this covers all rounds so far.
                QCOMPARE(Recorded().questions, QStringList());
            }
        }
    }

    // A table made directly on an image closes without a question even though the image is
    // modified, in contrast to one made by View As. The image outlives it through the reference
    // held here and must no longer point to a widget.
    void closing()
    {
        const auto image = SmallImage();
        image->SetModified(true);
        auto *const table = new TTable(image.Get(), 60, 16);
        QCOMPARE(MostRecentTable.data(), table);
        table->close();
        QVERIFY(Recorded().questions.isEmpty());
        QVERIFY(!image->widget && !MostRecentTable);
    }

    void textFile()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("table.txt");
        const auto image = SmallImage();
        image->SetFileName(folder.filePath("image.tif"));
        auto *const table = new TTable(image.Get(), 60, 16);
        // Answers for two saves. The second path lies inside a file as if that were a folder, so
        // writing fails and must give exactly one message.
        Recorded().paths = QStringList{path, path + "/inside"};
        table->doCommandSaveAs();
        // The proposed name lies in the folder of the image's own file.
        QCOMPARE(Recorded().proposed, path);
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QList<QByteArray> lines = file.readAll().split('\n');
        // Two rows and the empty piece after the last line break.
        QCOMPARE(lines.size(), 3);
        QVERIFY2(lines[0].startsWith("\t1\t1.5") && lines[0].endsWith("\t10"), lines[0]);
        table->doCommandSaveAs();
        QCOMPARE(Recorded().messages.size(), 1);
    }

    /// Rows and peaks find each other, whatever happens to the list.
    void peaksOfRows()
    {
        TImageWindow *const window = Open(NewImage(100, 100, "Peaks", [](int, int) { return 0; }));
        auto *const peaks = new TPeakList;
        for (const int place : {20, 45, 60})
            peaks->AddPeak({float(place), float(place), 1});
        window->AddDisplayObject(peaks);
        // Its numbers don't matter; only the link between rows and peaks is tested.
        auto *const table = new TTable(TArray(3, 3, TArray::kReal), 60, 24);
        LinkTable(*table, *peaks);
        peaks->Broadcast(Code("EPks")); // after each entry of their menu

        // Row 1 stands for the peak added last, at 60, and row 3 for the first, at 20.
        ClickRow(*table, 1);
        QCOMPARE(peaks->GetPeak(peaks->selectedIndex)->x, 60.0);
        // A row keeps its peak when the list grows: row 2 still means 45, although counting back
        // from the new end would give 60.
        peaks->AddPeak({80, 80, 1});
        ClickRow(*table, 2);
        QCOMPARE(peaks->GetPeak(peaks->selectedIndex)->x, 45.0);

        // A lattice filter, which takes the middle peak away.
        TLattice lattice;
        lattice.U = {20, 0};
        lattice.V = {0, 20};
        // At steps of 20, the places 20, 60 and 80 fall on the lattice, but 45 is 2.25 steps and
        // goes. Its row then selects nothing, while the rows around it keep their peaks.
        peaks->KeepPeaksAtLattice(lattice, 0.1f);
        QCOMPARE(peaks->Count(), 3);
        ClickRow(*table, 3);
        QCOMPARE(peaks->GetPeak(peaks->selectedIndex)->x, 20.0);
        ClickRow(*table, 2);
        QCOMPARE(peaks->selectedIndex, -1);

        peaks->selected = true;
        window->bringToFront();
        // The other direction: a press on the peak in the picture selects its row. The place is
        // converted from image to screen coordinates, so it holds at whatever scale the window
        // has.
        QMouseEvent press(QEvent::MouseButtonPress, window->Mapping().ToScreen(DPoint(60, 60)).ToPointF(), Qt::LeftButton,
                          Qt::LeftButton, {});
        peaks->MousePress(&press, kPointerTool);
        QCOMPARE(table->SelectedRow(), 1);
        QCOMPARE(peaks->GetPeak(peaks->selectedIndex)->x, 60.0);

        // Once the list has left the window, a click still selects the row but has no peak to
        // find.
        window->RemoveDisplayObject(peaks);
        ClickRow(*table, 3);
        QCOMPARE(table->SelectedRow(), 3);
    }

    void peaksOfVolumes()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(8, 8, 4, TArray::kReal));
        auto *const peaks = new TListArray<TPeak3D>;
        peaks->Append(new TPeak3D(1, 2, 3));
        peaks->Append(new TPeak3D(4, 5, 2));
        volume->SetPeakList(peaks);
        volume->Show();
        ShowPeaksInTable(*volume);
        auto *const table = dynamic_cast<TTable *>(WindowList.last());
        QVERIFY(table);
        // Here rows follow the order of the list, so the second row is the second peak: its three
        // coordinates, then a value.
        QCOMPARE(Row(*table, 1), QStringList({"4.000", "5.000", "2.000", "0.0000"}));
        QCOMPARE(table->ColumnTitle(3), QString("Value"));
        ClickRow(*table, 2);
        QVERIFY(peaks->ItemAt(1)->selected);
        peaks->RemoveAt(0); // as in the picture
        // The first peak is gone, so its row selects nothing, while row 2 finds its peak at the
        // new index 0.
        ClickRow(*table, 1);
        QCOMPARE(peaks->selectedIndex, -1);
        ClickRow(*table, 2);
        QCOMPARE(peaks->selectedIndex, 0);
        volume->DeletePeakList();
        // Nothing to compare: the click only has to cope with a list that no longer exists.
        ClickRow(*table, 1);
    }

    void closedTableDeselects()
    {
        TPeakList peaks;
        peaks.AddPeak({1, 1, 1});
        peaks.AddPeak({2, 2, 1});
        auto *const table = new TTable(TArray(3, 1, TArray::kReal), 60, 24);
        // With 2 as the last argument, the only row stands for the peak at index 0.
        LinkTable(*table, peaks, 2);
        ClickRow(*table, 1);
        QCOMPARE(peaks.selectedIndex, 0);
        table->close();
        QCOMPARE(peaks.selectedIndex, -1);
    }
};

// The class is declared in a .cpp file, so the .moc file has to be included after it for Q_OBJECT
// to link.
TAVRO_TEST(TTableTest)
#include "tabletest.moc"
