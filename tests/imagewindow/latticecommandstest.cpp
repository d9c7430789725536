/*
 * Runs the lattice commands of an image window on made-up crystals: adding, editing and fitting a
 * lattice, filtering peaks by it, and deriving displacements and average unit cells. Peaks sit at
 * known places, so expected results can be worked out by hand. Answers to dialogs, number prompts
 * and file choices are laid down before the command that needs them, because a modal dialog holds
 * up its caller until it closes. What the program reports is read back through Recorded(), which
 * is cleared before each test, while the windows are closed after it.
 */
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include "core/lists.h"
#include "core/openers.h"
#include "displayobjects/lattice.h"
#include "displayobjects/line.h"
#include "displayobjects/linearray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "peaks/displacements.h"

#include <QLabel>
#include <QTemporaryDir>

#include <cmath>

namespace {

// The vectors are set before VectorsChanged() tells of them, and the window gets the lattice last.
// The returned pointer lets a test watch the same object while commands alter it, as fit() does.
TLattice *PutLattice(TImageWindow *window, const DPoint &origin, const DPoint &U, const DPoint &V)
{
    auto *const lattice = new TLattice;
    lattice->origin = origin;
    lattice->U = U;
    lattice->V = V;
    lattice->VectorsChanged();
    window->AddDisplayObject(lattice);
    return lattice;
}

/// With a peak at each point of n · U + m · V, moved by what `off` says.
template<typename TOff>
TImageWindow *OpenCrystal(int count, const DPoint &origin, const DPoint &U, const DPoint &V, TOff off)
{
    // With x + y as pixel value, an average over cells is easy to foretell: at the centre it is
    // the mean x plus the mean y of the cell centres.
    TImageWindow *const window = Open(NewImage(520, 520, "Crystal", [](int x, int y) { return x + y; }));
    auto *const peaks = new TPeakList;
    // n runs fastest, so peak number i has n = i % count and m = i / count, which displacements()
    // relies on when it reads the rows of its file.
    for (int m = 0; m < count; ++m)
        for (int n = 0; n < count; ++n) {
            const DPoint at = origin + n * U + m * V + off(n, m);
            TPeak peak(0, 0, 1);
            peak.x = at.x;
            peak.y = at.y;
            peaks->AddPeak(peak);
        }
    window->AddDisplayObject(peaks);
    return window;
}

DPoint Nowhere(int, int)
{
    return {};
}

} // namespace

class TLatticeCommandsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    void addAndEdit()
    {
        TImageWindow *const window = Open(NewImage(100, 60, "Image", [](int, int) { return 1; }));
        window->RunCommand("doAddLattice");
        const TLattice *const lattice = LatticeOf(*window);
        QVERIFY(lattice);
        QCOMPARE(lattice->origin, DPoint(43, 30));
        window->Activate(); // as behind a dialog
        QVERIFY(window->currentObject == lattice && Recorded().description.startsWith("Lattice"));

        // What is typed is told as a shape at once.
        QTimer::singleShot(0, [] {
            // Runs inside the event loop of the dialog that doEditLattice opens below, which is
            // why the dialog can be found as the active modal widget.
            auto *const dialog = QApplication::activeModalWidget();
            dialog->findChild<QLineEdit *>("ux")->setText("3");
            dialog->findChild<QLineEdit *>("uy")->setText("4");
            // The typed vector is (3, 4), of length √(9 + 16) = 5. It's enough if one of the
            // labels tells it.
            bool isTold = false;
            for (const QLabel *const label : dialog->findChildren<QLabel *>())
                isTold |= label->text().startsWith("|u| = 5.00");
            QVERIFY(isTold);
            // RunCommand returns only once the dialog is closed.
            qobject_cast<QDialog *>(dialog)->reject();
        });
        window->RunCommand("doEditLattice");

        // A new count keeps the span; what isn't typed keeps its digits.
        PutLattice(window, {1.0 / 3, 0}, {10 + 1e-14, 2}, {0, 20});
        // Two vectors now share the span of one, so U is halved: the typed 6 becomes 3, and the
        // untouched 10 + 1e-14 becomes half of itself. That tiny excess and the origin of 1/3
        // would suffer if untouched fields were read back from rounded text.
        AcceptDialog({{"numLatticeVectorsU", "2"}, {"uy", "6"}});
        window->RunCommand("doEditLattice");
        QCOMPARE(LatticeOf(*window)->U, DPoint((10 + 1e-14) / 2, 3));
        QCOMPARE(LatticeOf(*window)->origin.x, 1.0 / 3);
        QCOMPARE(LatticeOf(*window)->V, DPoint(0, 20));
        // Two counts of zero must not both be taken over, or nothing of the lattice would be left.
        AcceptDialog({{"numLatticeVectorsU", "0"}, {"numLatticeVectorsV", "0"}});
        window->RunCommand("doEditLattice");
        QVERIFY(LatticeOf(*window)->countU + LatticeOf(*window)->countV > 0);
    }

    void fit()
    {
        const DPoint origin(37.25, 41.5), U(23.4, 1.7), V(-2.1, 19.9);
        TImageWindow *const window = OpenCrystal(20, origin, U, V, Nowhere);
        // Starts 0.5 % too long. That adds up over the crystal: at the 19th step along U the
        // lattice is 0.005 · 19 · 23.4 ≈ 2.2 pixels off, so the fit has real work to do.
        TLattice *const lattice = PutLattice(window, origin, 1.005 * U, 1.005 * V);
        // Cancelling must leave the lattice as it was, still 0.5 % too long.
        CancelDialog();
        window->RunCommand("doFitLattice");
        QCOMPARE(lattice->U, 1.005 * U);
        AcceptDialog();
        window->RunCommand("doFitLattice");
        for (const DPoint &off : {lattice->origin - origin, lattice->U - U, lattice->V - V})
            QVERIFY2(Length(off) < 1e-4, qPrintable(QString::number(Length(off))));

        QCOMPARE(Recorded().messages, QStringList());
        // Vectors unrelated to the crystal, with a narrow tolerance, leave too few peaks to fit.
        // The command then says so, but the typed vectors stay in the lattice.
        AcceptDialog({{"ux", "31"}, {"uy", "9"}, {"toleranse", "0.001"}});
        window->RunCommand("doFitLattice");
        QCOMPARE(Recorded().messages, QStringList(kTooFewAtLattice));
        QCOMPARE(lattice->U, DPoint(31, 9));
    }

    void filters()
    {
        // Column n = 3 is moved by 4 pixels, which is 0.2 of U and thus more than the tolerance of
        // 0.15 given below.
        TImageWindow *const window = OpenCrystal(10, {15, 15}, {20, 0}, {0, 20}, [](int n, int) { return DPoint(n == 3 ? 4 : 0, 0); });
        PutLattice(window, {15, 15}, {20, 0}, {0, 20});
        window->SetSelectionRect({0, 0, 100, 100});
        window->RunCommand("doKeepPeaksNotInSelection");
        // The selection holds the points at 15, 35, 55, 75 and 95 in both directions, the moved
        // column at 79 included. So 25 of the 100 peaks go.
        QCOMPARE(PeaksOf(*window)->Count(), 75);
        Recorded().numbers = {0.15};
        window->RunCommand("doKeepPeaksAtLattice");
        // Five peaks of the moved column lay below the selection and were still there; now they go
        // as well. The 70 left all lie at lattice points, so the opposite filter then leaves none.
        QCOMPARE(PeaksOf(*window)->Count(), 70);
        Recorded().numbers = {0.15};
        window->RunCommand("doKeepPeaksNotAtLattice");
        QCOMPARE(PeaksOf(*window)->Count(), 0);
    }

    /// The rows are moved down further and further.
    void displacements()
    {
        const QTemporaryDir folder;
        const QString path = folder.filePath("displacements.txt");
        TImageWindow *const window = OpenCrystal(10, {15, 15}, {20, 0}, {0, 20}, [](int, int m) { return DPoint(0, 0.1 * m); });
        PutLattice(window, {15, 15}, {20, 0}, {0, 20});
        Recorded().paths = QStringList{path};
        AcceptDialog({{"saveDisplacements", {}}, {"includeDerivatives", {}}, {"averageAlongPlane", {}}});
        const TImage *const result = Result(window, "doAnalyzePeakDisplacements");
        QVERIFY(result);
        QCOMPARE(result->name, QString("Displacement Vectors for Crystal"));
        QVERIFY(!result->IsModified()); // a file would hold the picture alone

        // A default TLineArray is made just to ask for its type, by which the arrows are found
        // among the display objects.
        const auto *const arrows =
            dynamic_cast<TLineArray *>(result->widget->DisplayObjects()->FindOfType(TLineArray().GetType(), 0));
        QVERIFY(arrows);
        QCOMPARE(arrows->lines.Count(), 100);
        // Belongs to the last peak, n = m = 9, whose lattice point is 15 + 9 · 20 = 195 in x and
        // y. It is moved by 0.9 pixels but drawn 9 long, ten times enlarged.
        const auto *const last = static_cast<const TLine *>(arrows->lines.NewestItem());
        QCOMPARE(last->imageStart, DPoint(195, 195));
        QCOMPARE(last->imageEnd, DPoint(195, 204));

        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QStringList lines = QString(file.readAll()).split('\n');
        // A header, 100 peaks, and the empty piece after the last line break.
        QCOMPARE(lines.size(), 102);
        QVERIFY(lines[0].endsWith("\tn\tm\t<dx>along a,n\t<dy>along a,n\t<ddx>\t<ddy>"));
        for (const int row : {0, 35, 99}) {
            const QStringList cells = lines[row + 1].split('\t');
            const int n = row % 10, m = row / 10;
            QCOMPARE(cells.size(), 13);
            // Both indices in one comparison, as n stays below 100.
            QCOMPARE(cells[7].toInt() + 100 * cells[8].toInt(), n + 100 * m);
            QVERIFY(std::abs(cells[10].toDouble() - 0.1 * m) < 1e-4);
            // The derivative is the step to the next row, 0.1 pixels. The last row has no next one
            // and gets 0.
            QVERIFY(std::abs(cells[12].toDouble() - (m < 9 ? 0.1 : 0)) < 1e-4);
        }
    }

    /// They grow beyond half a vector, and none is cut off until somebody types a limit.
    void displacementsOfFilms()
    {
        TImageWindow *const window =
            OpenCrystal(20, {15, 15}, {20, 0}, {0, 20}, [](int, int m) { return DPoint(0, 1.2 * std::max(m - 5, 0)); });
        PutLattice(window, {15, 15}, {20, 0}, {0, 20});
        // Runs the whole command anew, so the answer to its dialog has to be laid down before each
        // call.
        const auto countArrows = [window] {
            const TImage *const result = Result(window, "doAnalyzePeakDisplacements");
            const auto *const arrows =
                dynamic_cast<TLineArray *>(result->widget->DisplayObjects()->FindOfType(TLineArray().GetType(), 0));
            return arrows->lines.Count();
        };
        // The last row is moved by 1.2 · 14 = 16.8 pixels, well over half of the vector of 20, yet
        // all 20 · 20 peaks get an arrow.
        AcceptDialog();
        QCOMPARE(countArrows(), 400);
        AcceptDialog({{"maxValue", "5"}});
        // Rows 0 to 5 aren't moved, and rows 6 to 9 by 1.2 to 4.8 pixels. Row 10, at 6, is beyond
        // the limit of 5. That makes 10 rows of 20.
        QCOMPARE(countArrows(), 200); // the substrate, and four rows
        AcceptDialog({{"maxValue", "10"}}); // as at the start
        countArrows();
    }

    /// As programs want them that count y from below.
    void displacementsFromBelow()
    {
        TDisplacementSettings settings;
        settings.invertY = true;
        // In an image 100 high, y becomes 99 − y: the lattice point goes from 20 to 79 and the
        // peak from 24 to 75. So dy is 75 − 79 = −4, while the length stays 5.
        const QByteArray text = DisplacementText({{{13, 24}, {10, 20}, 3, 4}}, {}, settings, 100);
        QCOMPARE(text.split('\n')[1], QByteArray("10.000000\t79.000000\t13.000000\t75.000000\t3.000000\t-4.000000"
                                                 "\t5.000000\t3\t4"));
    }

    void motif()
    {
        TImageWindow *const window = OpenCrystal(5, {15, 15}, {20, 0}, {0, 20}, Nowhere);
        PutLattice(window, {15, 15}, {20, 0}, {0, 20});
        AcceptDialog({{"widthImage", "2"}});
        const TImage *const cells = Result(window, "doExtractMotif");
        QVERIFY(cells);
        QCOMPARE(cells->name, QString("2 by 1 Average Unit Cells"));
        AcceptDialog({{"averageTemplate", {}}, {"overrideTemplateDimensions", {}}, {"widthTemplate", "9"}, {"heightTemplate", "7"}});
        const TImage *const box = Result(window, "doExtractMotif");
        QVERIFY(box);
        QCOMPARE(QSize(box->width, box->height), QSize(9, 7));
        // The centre of a 9 by 7 box is (4, 3). The 25 cells are centred on 15 to 95 in x and y,
        // on average 55, which gives 55 + 55 = 110.
        QCOMPARE(box->PixelValue(4, 3), 110.0f);
    }

    /// As preset, the cells around each atom of a pair aren't laid upon each other, also where only a
    /// part of the image has peaks.
    void motifOfPairs()
    {
        TImageWindow *const window = Open(NewImage(400, 400, "Pairs", [](int x, int y) {
            return y % 20 != 10 ? 0 : x % 20 == 10 ? 100 : x % 20 == 17 ? 50 : 0;
        }));
        auto peaks = std::make_unique<TPeakList>();
        // Five rows of 20 pairs, so peaks reach down to y = 90 only, though the image shows atoms
        // over all its 400 rows.
        for (int i = 0; i < 100; ++i)
            for (const int x : {10, 17})
                peaks->AddPeak({float(i % 20 * 20 + x), float(i / 20 * 20 + 10), 1});
        ReplacePeaks(*window, std::move(peaks));
        PutLattice(window, {10, 10}, {20, 0}, {0, 20});
        AcceptDialog();
        TImage *const cell = Result(window, "doExtractMotif");
        QVERIFY(cell);
        // Were the cells around the atoms of 50 averaged in with those around the atoms of 100,
        // the brightest pixel would fall to about 75.
        QCOMPARE(cell->array.Max(), 100.0f);

        // Now each lattice point is 7 pixels from the nearest peaks in y, about a third of a
        // vector.
        PutLattice(window, {3, 3}, {20, 0}, {0, 20}); // drawn, but not fitted
        AcceptDialog();
        window->RunCommand("doExtractMotif");
        QCOMPARE(Recorded().messages, QStringList("No peak lies at a lattice point.\nPlease fit the lattice first."));
        Recorded().Clear();
    }
};

TAVRO_TEST(TLatticeCommandsTest)
#include "latticecommandstest.moc"
