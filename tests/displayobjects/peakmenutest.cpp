/*
 * Checks the context menus of peaks and lattices and the files that peaks are saved in. UseMenu
 * opens a real menu on a test view, picks an entry by its text and returns the entries that were
 * enabled, so a test sees both the offer and the effect. The file tests save into a temporary
 * folder and compare what Content reads back. File dialogs and questions are answered by the
 * shared host: paths and answers are set before the call, messages and questions are read after
 * it, and init clears them before each test.
 */
#include "core/clipboard.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"

#include <QMenu>
#include <QTemporaryDir>
#include <QTimer>

namespace {

/// Opens the context menu over a point, does something with it, and chooses an entry.
QStringList UseMenu(TTestView &view, const DPoint &point, const QString &choice,
                    const std::function<void()> &meanwhile = {})
{
    QStringList enabled;
    // Queued before the menu opens, because the menu keeps sendEvent from returning until it is
    // closed. The timer fires in the meantime, while the locals it refers to are still alive.
    QTimer::singleShot(0, [&] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        for (QAction *action : menu->actions()) {
            if (action->isEnabled() && !action->isSeparator())
                enabled << action->text();
            if (action->text() == choice)
                menu->setActiveAction(action);
        }
        if (meanwhile)
            meanwhile();
        // Return triggers the entry made active above; Escape closes the menu with nothing chosen.
        QTest::keyClick(menu, choice.isEmpty() ? Qt::Key_Escape : Qt::Key_Return);
    });
    const QPoint place = view.OnScreen(point);
    QContextMenuEvent event(QContextMenuEvent::Mouse, place, view.mapToGlobal(place));
    QApplication::sendEvent(&view, &event);
    return enabled;
}

// Counts EPks messages. Removing several peaks with one command counts as one edit, not one for
// each peak.
struct TEditListener : TListener {
    explicit TEditListener(TPeakList &peaks) { LinkListeners(&peaks, this, Code("EPks")); }
    void RespondToMessage(TMessage *) override { ++edits; }
    int edits = 0;
};

QByteArray Content(const QString &path)
{
    QFile file(path);
    // A file that cannot be opened yields words that no test expects, so it is not mistaken for an
    // empty one.
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("no such file");
}

} // namespace

/// Context menus of peaks and lattices, and the files that peaks are saved in.
class TPeakMenuTest : public QObject {
    Q_OBJECT
private slots:
    void init() { Recorded().Clear(); }
    void peakMenu();
    void objectsThatGoWhileTheirMenuIsOpen();
    void latticeMenu();
    void textFile();
    void structureFile();
    void rawFile();
    void volumeFile();
    void filesThatCannotBeWritten();
    void replacingFiles();
};

void TPeakMenuTest::peakMenu()
{
    TTestView view;
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    for (int i = 1; i <= 4; ++i)
        peaks->AddPeak({20.0f * i, 20, float(i)});
    TEditListener listener(*peaks);

    const QStringList always{"Raw peaks (Pixel position)", "Show Peaks in Table", "Save Peaks as", "Copy"};
    const QString outside = "Remove Peaks Outside Selection";
    // This choice switches snapping off, which is a setting and not an edit, so no EPks is
    // counted.
    QStringList offered = UseMenu(view, {20, 20}, "Snap Added Peaks to nearest 'maxima'");
    for (const QString &entry : always)
        QVERIFY2(offered.contains(entry), qPrintable(entry));
    QVERIFY(!offered.contains(outside));
    QVERIFY(!peaks->snap);
    QCOMPARE(listener.edits, 0);

    // Of x = 20, 40, 60 and 80 the two in the middle stay. The entry is enabled only now that the
    // view has a selection.
    view.selection = std::make_unique<TSelection>(IRect(30, 0, 70, 50), &view);
    offered = UseMenu(view, {20, 20}, outside);
    QVERIFY(offered.contains(outside) && offered.contains("Remove Peaks Inside Selection"));
    QCOMPARE(peaks->Count(), 2);
    QCOMPARE(listener.edits, 1);

    UseMenu(view, {40, 20}, "Copy");
    const auto *copy = dynamic_cast<TPeakList *>(InternalClipboard.ItemAt(0));
    QVERIFY(copy && copy->Count() == 2);
    // The clipboard is global and would keep these peaks beyond the test.
    ResetClipboard();
}

void TPeakMenuTest::objectsThatGoWhileTheirMenuIsOpen()
{
    TImage image(100, 100);
    TTestView view(&image);
    TObject *const peaks = new TPeakList, *const lattice = new TLattice(QPoint(60, 60), &view, &image);
    view.AddDisplayObject(peaks);
    static_cast<TPeakList *>(peaks)->AddPeak({20, 20, 1});
    // The object is removed after its entry was made active but before Return is pressed, so the
    // choice arrives for an object that the view has already given up.
    UseMenu(view, {20, 20}, "Raw peaks (Pixel position)", [&] { view.RemoveDisplayObject(peaks); });
    view.AddDisplayObject(lattice);
    UseMenu(view, {60, 60}, "Copy", [&] { view.RemoveDisplayObject(lattice); });
    QCOMPARE(view.displayObjects->Count(), 0);

    // The same in the middle of a drag.
    TObject *const dragged = new TLattice(QPoint(60, 60), &view, &image);
    view.AddDisplayObject(dragged);
    view.Press({60, 60});
    view.MoveTo({62, 60});
    view.RemoveDisplayObject(dragged);
    view.MoveTo({64, 60});
    view.Release({64, 60});
    // Here the selection goes between press and move. Nothing is compared after that: the test
    // passes by getting through.
    view.selection = std::make_unique<TSelection>(IRect(20, 20, 60, 60), &view);
    view.Press({20, 20});
    view.selection.reset();
    view.MoveTo({22, 20});
    view.Release({22, 20});
}

void TPeakMenuTest::latticeMenu()
{
    TImage image(200, 200);
    TTestView view(&image);
    auto *lattice = new TLattice(QPoint(50, 50), &view, &image);
    view.AddDisplayObject(lattice);
    lattice->spanU = {20.5, 0};
    lattice->spanV = {0, 20.5};
    lattice->SpansChanged();
    QCOMPARE(UseMenu(view, {50, 50}, {}), QStringList("Copy"));

    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    // The peaks are 20 apart, while the lattice starts with 20.5 and has to be fitted. The one at
    // 151 is 1 off the lattice point at 150 and would pull the fit if the selection did not leave
    // it out.
    for (int i = 0; i < 9; ++i)
        peaks->AddPeak({50 + 20.0f * (i % 3), 50 + 20.0f * (i / 3), 1});
    peaks->AddPeak({151, 151, 1}); // outside the selection
    view.selection = std::make_unique<TSelection>(IRect(40, 40, 100, 100), &view);
    QCOMPARE(UseMenu(view, {50, 60}, "Fit Lattice"), QStringList({"Fit Lattice", "Copy"}));
    QVERIFY(std::abs(lattice->U.x - 20) < 1e-4 && std::abs(lattice->V.y - 20) < 1e-4);
}

void TPeakMenuTest::textFile()
{
    QTemporaryDir folder;
    TPeakList peaks;
    peaks.AddPeak({1.5f, 2, 3});
    peaks.AddPeak({4, 5, -6});
    // Format 0 is text. The suffix is added to a name without one, and the newest peak comes
    // first, as in the list.
    QVERIFY(peaks.SaveToFile(folder.filePath("peaks"), 0));
    QCOMPARE(Content(folder.filePath("peaks.txt")),
             QByteArray("X\tY\tIntensity\n4.000000\t5.000000\t-6.000000\n1.500000\t2.000000\t3.000000\n"));
}

void TPeakMenuTest::structureFile()
{
    QTemporaryDir folder;
    TImage image(200, 200);
    image.unitCode = kNanometre;
    image.samplingX = 0.02f;
    image.samplingY = 0.04f;
    TTestView view(&image);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    // 100 × 50 pixels of 0.02 and 0.04 nm measure 2 nm each way, 20 Angstrom in the file. The peak
    // sits in the upper left corner, which gives 0 for x and 1 for y, as y is turned to point up.
    view.selection = std::make_unique<TSelection>(IRect(20, 10, 120, 60), &view);
    peaks->AddPeak({20, 10, 1});
    Recorded().paths = QStringList(folder.filePath("cell.dat"));
    peaks->SaveAsStructureFile();
    const QList<QByteArray> lines = Content(folder.filePath("cell.dat.at")).split('\n');
    QCOMPARE(lines.size(), 19);
    QCOMPARE(lines[0], QByteArray("peaks.at"));
    QCOMPARE(lines[2], QByteArray("20.000000 20.000000 1.0 90.0 90.0 90.0")); // Angstrom
    QCOMPARE(lines[6], QByteArray("1 1"));
    QCOMPARE(lines[7], QByteArray("1 Cu 0.000000 1.000000 0.0 0.5 1.0"));
    QCOMPARE(lines[15], QByteArray(" 0.0 0.0 0.0 0.0"));
    QCOMPARE(lines[18], QByteArray("0.0"));

    // y points up there, where the axes form the other angle.
    image.axisAngle = 120;
    // The name already ends in the suffix, which is not added again. The angle becomes 180 - 120 =
    // 60.
    peaks->SaveToFile(folder.filePath("skewed.at"), 1);
    QCOMPARE(Content(folder.filePath("skewed.at")).split('\n')[2],
             QByteArray("20.000000 20.000000 1.0 90.0 90.0 60.0000"));
}

void TPeakMenuTest::rawFile()
{
    QTemporaryDir folder;
    TImage image(100, 60);
    TTestView view(&image);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    peaks->AddPeak({60, 10, 7});
    QVERIFY(peaks->SaveToFile(folder.filePath("peaks.smp"), 2));
    const QByteArray bytes = Content(folder.filePath("peaks.smp"));
    QCOMPARE(bytes.size(), 12);
    const auto *numbers = reinterpret_cast<const float *>(bytes.constData());
    // Three bare floats without a header. The place is counted from the image centre (50, 30) with
    // y upwards: 60 - 50 = 10 and 30 - 10 = 20, then the height.
    QCOMPARE(std::vector<float>(numbers, numbers + 3), std::vector<float>({10, 20, 7}));
}

void TPeakMenuTest::volumeFile()
{
    QTemporaryDir folder;
    TImage3D volume(10, 20, 40, TArray::kReal);
    volume.SetSampling(0.5f, 0.5f, 0.25f);
    TListArray<TPeak3D> peaks;
    peaks.Append(new TPeak3D(5, 5, 10));
    Recorded().paths = QStringList(folder.filePath("volume.at"));
    SaveAsStructureFile(peaks, volume);
    const QList<QByteArray> lines = Content(folder.filePath("volume.at")).split('\n');
    QCOMPARE(lines[0], QByteArray("Structure File"));
    // The edges are voxels times sampling: 10 × 0.5, 20 × 0.5 and 40 × 0.25. In the peak's line x
    // and z are parts of the volume, 5 / 10 and 10 / 40.
    QCOMPARE(lines[2], QByteArray("5.0000 10.0000 10.0000 90.0 90.0 90.0"));
    QCOMPARE(lines[7], QByteArray("1 Cu 0.5000 1.7500 0.2500 0.5 1.0"));
}

void TPeakMenuTest::filesThatCannotBeWritten()
{
    QTemporaryDir folder;
    // Leaves an ordinary file where the path below needs a folder, so opening fails whatever
    // rights the user has.
    QVERIFY(QFile(folder.filePath("file")).open(QIODevice::WriteOnly));
    QVERIFY(!TPeakList().SaveToFile(folder.filePath("file/peaks.txt"), 0));
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(Recorded().messages[0].startsWith("Unable to open file\n") && Recorded().messages[0].size() > 22);
}

void TPeakMenuTest::replacingFiles()
{
    // The dialog asked about "peaks.dat", not about the file that the suffix makes of it.
    QTemporaryDir folder;
    QFile file(folder.filePath("peaks.dat.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("mine") == 4);
    file.close();
    TPeakList peaks;
    for (const bool replace : {false, true}) {
        Recorded().paths = QStringList(folder.filePath("peaks.dat"));
        // A refusal leaves the old content; consent replaces it, by the header alone as the list
        // is empty.
        Recorded().answers = {replace};
        peaks.SaveAsTextFile();
        QCOMPARE(Content(file.fileName()), QByteArray(replace ? "X\tY\tIntensity\n" : "mine"));
    }
    QCOMPARE(Recorded().questions.size(), 2);
}

TAVRO_TEST(TPeakMenuTest)
#include "peakmenutest.moc"
