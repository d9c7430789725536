/*
 * Checks lists of picked peaks, in images and in volumes, by adding, picking and dropping peaks
 * and comparing what is left. In a TPeakList the newest peak stands at index 0, and Heights puts
 * order and selection into one string to compare. Control reaches a list either as messages handed
 * over by Send or as mouse and key events on a view. A TPeakListener linked to the same list notes
 * what the list sends in return. Recorded() is state shared by the tests, so those that use its
 * log or keys clear it.
 */
#include "displayobjects/peaklist.h"

#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"
#include "support/toolview.h"


namespace {

/// The peaks' heights, from index 0 on; the selected one in brackets.
QString Heights(const TPeakList &peaks)
{
    QStringList texts;
    for (const auto &peak : peaks.Peaks())
        texts << QString(peak->selected ? "[%1]" : "%1").arg(peak->height);
    return texts.join(' ');
}

/// Peaks at (20, 20), (40, 20) … with heights 1, 2 …
void Fill(TPeakList &peaks, int count)
{
    // Each new peak pushes the others back, so Fill(peaks, 3) leaves heights 3 2 1 at x = 60, 40
    // and 20.
    for (int i = 0; i < count; ++i)
        peaks.AddPeak({20 + 20.0f * i, 20, 1.0f + i});
}

/// Writes down the messages it hears.
class TPeakListener : public TListener {
public:
    explicit TPeakListener(TPeakList &peaks)
    {
        for (const TCode code : {Code("sRow"), Code("slPk"), Code("dlPk")})
            LinkListeners(&peaks, this, code);
    }
    void RespondToMessage(TMessage *message) override
    {
        // The code packs four letters, the first in the highest byte; the closing 0 makes them a C
        // string.
        const char letters[] = {char(message->code >> 24), char(message->code >> 16), char(message->code >> 8),
                                char(message->code), 0};
        heard << QString("%1 %2").arg(letters).arg(*static_cast<int *>(message->data));
    }
    QStringList heard;
};

// Hands a message straight to the list, as if another object had sent it. The data points to the
// parameter, which lives only until the call returns.
void Send(TPeakList &peaks, TCode code, int value)
{
    TMessage message{nullptr, code, &value};
    peaks.RespondToMessage(&message);
}

} // namespace

// Qt Test runs each private slot as a test; a slot ending in _data runs before the one it is named
// after and supplies its rows.
class TPeakListTest : public QObject {
    Q_OBJECT
private slots:
    void order();
    void heightRange();
    void selectionByMessages();
    void selectionFollowsItsPeak();
    void pressing_data();
    void pressing();
    void clicksAtAnyZoom_data();
    void clicksAtAnyZoom();
    void addingByHand();
    void deleting();
    void keepingPeaks();
    void closePeaks();
    void arrays();
    void rawPeaks();
    void printedValues();
    void drawing();
    void volumePeaks();
    void motifOfVolumePeaks();
};

void TPeakListTest::order()
{
    TPeakList peaks;
    Fill(peaks, 3);
    QCOMPARE(Heights(peaks), QString("3 2 1"));
    // A copy comes out in reverse order, so an index into the list does not fit its copy.
    QCOMPARE(Heights(TPeakList(peaks)), QString("1 2 3"));
    // A peak in state 2 is not taken into the array, so the 2 is also missing in the list made
    // from it, which is reversed once more.
    peaks.GetPeak(1)->state = 2;
    const TPeakArray array(peaks);
    QCOMPARE(array.value, std::vector<float>({3, 1}));
    QCOMPARE(Heights(TPeakList(array)), QString("1 3"));
    QCOMPARE(peaks.GetPeak(3), nullptr);
    QCOMPARE(peaks.GetPeak(-1), nullptr);
}

void TPeakListTest::heightRange()
{
    TPeakList peaks;
    peaks.AddPeak({1, 1, -5});
    QCOMPARE(peaks.maximumHeight, -5.0f);
    peaks.AddPeak({1, 1, 7});
    // Index 0 is the 7 just added. Removing it does not narrow the range: the maximum stays 7
    // though only -5 is left.
    peaks.RemovePeak(0);
    QCOMPARE(peaks.minimumHeight, -5.0f);
    QCOMPARE(peaks.maximumHeight, 7.0f);
}

void TPeakListTest::selectionByMessages()
{
    TPeakList peaks;
    Fill(peaks, 3);
    TPeakListener listener(peaks);
    // The steps build on each other. sRow counts from 1 and slPk from 0, so row 2 and index 1 are
    // the same peak. Row 0, row 4 and index -2 change nothing, but row -1 clears the selection. An
    // slPk for the peak already selected deselects it. After dlPk 0 no peak is selected, although
    // another one was removed.
    const struct {
        TCode code;
        int value;
        const char *expected;
    } steps[] = {
        {Code("sRow"), 2, "3 [2] 1"}, {Code("slPk"), 0, "[3] 2 1"},  {Code("sRow"), 0, "[3] 2 1"},
        {Code("sRow"), 4, "[3] 2 1"}, {Code("slPk"), -2, "[3] 2 1"}, {Code("slPk"), 0, "3 2 1"},
        {Code("slPk"), 2, "3 2 [1]"}, {Code("sRow"), -1, "3 2 1"},   {Code("sRow"), 3, "3 2 [1]"},
        {Code("chIM"), 0, "3 2 [1]"}, {Code("dlPk"), 0, "2 1"},      {Code("dlPk"), 5, "2 1"},
    };
    for (const auto &step : steps) {
        Send(peaks, step.code, step.value);
        QCOMPARE(Heights(peaks), QString(step.expected));
    }
    // If a list answered such a message with one of its own, two linked objects could keep calling
    // each other.
    QVERIFY(listener.heard.isEmpty()); // no echo
}

void TPeakListTest::selectionFollowsItsPeak()
{
    TTestView view;
    TPeakList peaks;
    Fill(peaks, 4);
    // Index 2 of 4 3 2 1 is the height 2. The 5 put in front moves it to index 3, and removing the
    // 4 brings it back to 2.
    Send(peaks, Code("slPk"), 2);
    peaks.AddPeak({1, 1, 5});
    peaks.RemovePeak(1);
    QCOMPARE(peaks.selectedIndex, 2);
    TSelection selection(IRect(50, 0, 90, 40), &view);
    peaks.KeepPeaksNotInSelection(&selection);
    QCOMPARE(Heights(peaks), QString("5 [2] 1"));
    QCOMPARE(peaks.selectedIndex, 1);
    peaks.RemovePeak(1);
    QCOMPARE(peaks.selectedIndex, -1);
}

void TPeakListTest::pressing_data()
{
    QTest::addColumn<bool>("selected");
    QTest::addColumn<QPoint>("point");
    QTest::addColumn<int>("modifiers");
    QTest::addColumn<QString>("heights");
    QTest::addColumn<QString>("heard");
    QTest::addColumn<bool>("staysSelected");
    // Peaks 3 2 1 at (60, 20), (40, 20), (20, 20); the middle one is selected.
    QTest::newRow("another peak") << true << QPoint(25, 20) << 0 << "3 2 [1]" << "sRow 3,slPk 2" << true;
    QTest::newRow("the same peak") << true << QPoint(40, 15) << 0 << "3 2 1" << "sRow 2,slPk -1" << true;
    QTest::newRow("no peak") << true << QPoint(50, 50) << 0 << "3 2 1" << "slPk -1" << false;
    // A list that is not selected refuses the press and sends nothing, though its selected peak is
    // deselected afterwards.
    QTest::newRow("list not selected") << false << QPoint(20, 20) << 0 << "3 2 1" << "" << false;
    // With Alt the offsets along x and y count, not the distance: (24, 24) is 4 off in each and
    // hits, while (25, 20) in the next row is 5 off in x and misses, though it is nearer in a
    // straight line.
    QTest::newRow("remove") << true << QPoint(24, 24) << int(Qt::AltModifier) << "3 2" << "dlPk 2" << true;
    QTest::newRow("remove, too far") << true << QPoint(25, 20) << int(Qt::AltModifier) << "3 2 1" << "" << true;
}

void TPeakListTest::pressing()
{
    QFETCH(bool, selected);
    QFETCH(QPoint, point);
    QFETCH(int, modifiers);
    TTestView view;
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    Fill(*peaks, 3);
    peaks->SetSelected(selected);
    Send(*peaks, Code("slPk"), 1);
    // Linked after the slPk above, so that heard holds only what the press brings about.
    TPeakListener listener(*peaks);
    QMouseEvent press(QEvent::MouseButtonPress, view.OnScreen(DPoint(point)), Qt::LeftButton, Qt::LeftButton,
                      Qt::KeyboardModifiers(modifiers));
    QCOMPARE(peaks->MousePress(&press, 0), selected);
    QTEST(Heights(*peaks), "heights");
    QTEST(listener.heard.join(','), "heard");
    QTEST(peaks->IsSelected(), "staysSelected");
}

void TPeakListTest::clicksAtAnyZoom_data()
{
    QTest::addColumn<double>("zoom");
    for (const double zoom : {0.2, 0.5, 1.0, 4.0})
        QTest::addRow("zoom %g", zoom) << zoom;
}

void TPeakListTest::clicksAtAnyZoom()
{
    QFETCH(double, zoom);
    TTestView view(400, 400, zoom);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    for (int i = 1; i < 8; ++i)
        peaks->AddPeak({50.0f * i, 100, float(i)});
    // This is 2 screen pixels below zoom 1 and 2 image pixels from there on: 10 image pixels at
    // zoom 0.2, and 2 at zoom 4, which are 8 on the screen.
    const double near = 2 / std::min(zoom, 1.0);
    view.Click({50 + near, 100});
    QVERIFY(peaks->IsSelected());
    QCOMPARE(peaks->selectedIndex, 6);
    view.Click({200 - near, 100 + near});
    QCOMPARE(peaks->selectedIndex, 3);
    view.Click({100 + near, 100}, Qt::AltModifier);
    QCOMPARE(Heights(*peaks), QString("7 6 5 4 3 1"));
    view.Click({275, 300});
    QVERIFY(!peaks->IsSelected());

    // Of two close ones the nearer.
    peaks->AddPeak({203, 100, 8});
    // The new peak at 203 has index 0 and would be met first by a search that stops at any hit;
    // the one at 200, of height 4, must go instead.
    QVERIFY(peaks->RemovePeakNear(200, 100));
    QCOMPARE(Heights(*peaks), QString("8 7 6 5 3 1"));
}

void TPeakListTest::addingByHand()
{
    // Ten everywhere but for a bright pixel and a dark one.
    TImage image(64, 64);
    image.array = 10.0f;
    image.SetPixel(34, 28, 19);
    image.SetPixel(27, 33, 1);
    TTestView view(&image, 3);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    peaks->SetSelected(true);
    const Qt::KeyboardModifiers add = Qt::AltModifier | Qt::ShiftModifier;
    // The keys are set in the shared host as well as in the events, and cleared at the end so that
    // later tests do not find them held.
    Recorded().alt = Recorded().shift = true;

    view.Click({30, 30}, add);
    QCOMPARE(peaks->Count(), 1);
    QCOMPARE(DPoint(peaks->GetPeak(0)->x, peaks->GetPeak(0)->y), DPoint(34, 28));
    QCOMPARE(peaks->GetPeak(0)->height, 19.0f);
    peaks->minima = 1;
    view.Click({30, 30}, add);
    QCOMPARE(DPoint(peaks->GetPeak(0)->x, peaks->GetPeak(0)->y), DPoint(27, 33));
    peaks->snap = false;
    // Without snapping the place stays as clicked and the height is interpolated: a third of the
    // way from 10 at x = 33 to 19 at x = 34 gives 13.
    view.Click({33 + 1.0 / 3, 28}, add);
    QCOMPARE(peaks->GetPeak(0)->x, 33 + 1.0 / 3);
    QCOMPARE(peaks->GetPeak(0)->height, 13.0f);
    view.Click({64, 30}, add); // just outside
    QCOMPARE(peaks->Count(), 3);
    Recorded().Clear();
}

/// The one that was clicked, and all only when all were selected.
void TPeakListTest::deleting()
{
    TImage image(300, 200);
    TToolView view(&image);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    for (int i = 1; i < 6; ++i)
        peaks->AddPeak({50.0f * i, 100, float(i)});
    const auto press = [&] { QTest::keyClick(&view, Qt::Key_Delete); };
    view.Click({100, 100});
    press();
    QCOMPARE(Heights(*peaks), QString("5 4 3 1"));
    press();
    QCOMPARE(peaks->Count(), 4);
    // The click on empty ground parts the two on the same peak; a second click directly after the
    // first would deselect it.
    for (const DPoint &place : {DPoint(150, 100), DPoint(170, 30), DPoint(150, 100)})
        view.Click(place);
    press();
    QCOMPARE(Heights(*peaks), QString("5 4 1"));
    view.Click({200, 100});
    view.SelectAll();
    press();
    QCOMPARE(view.Count(), 0);
}

void TPeakListTest::keepingPeaks()
{
    TTestView view;
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    Fill(*peaks, 6); // x from 20 to 120
    view.selection = std::make_unique<TSelection>(IRect(30, 0, 90, 50), &view);
    peaks->RemoveOutsideSelectionCommand();
    QCOMPARE(Heights(*peaks), QString("4 3 2"));
    view.selection = std::make_unique<TSelection>(IRect(50, 0, 70, 50), &view);
    peaks->SetSelected(true);
    peaks->RemoveInsideSelectionCommand();
    QCOMPARE(Heights(*peaks), QString("4 2"));
    QVERIFY(!peaks->IsSelected());

    // Lattice points every 40 pixels; the survivors come back in reverse order.
    peaks->DeleteAllPeaks();
    Fill(*peaks, 6);
    peaks->KeepAtLatticeCommand(); // there is none
    QCOMPARE(peaks->Count(), 6);
    auto *lattice = new TLattice(QPoint(20, 20), &view, nullptr);
    view.AddDisplayObject(lattice);
    lattice->spanU = {40, 0};
    lattice->spanV = {0, 40};
    lattice->SpansChanged();
    // Cloned while all six are there, because the next command thins out the list. The clone is
    // reversed and its survivors are reversed again, which gives 6 4 2.
    const std::unique_ptr<TPeakList> copy(static_cast<TPeakList *>(peaks->Clone()));
    peaks->KeepAtLatticeCommand();
    QCOMPARE(Heights(*peaks), QString("1 3 5"));
    copy->KeepPeaksNotAtLattice(*lattice, 0.1f);
    QCOMPARE(Heights(*copy), QString("6 4 2"));
}

/// As a comparison of each with all older ones says.
void TPeakListTest::closePeaks()
{
    const TImage places = Noise(2, 400);
    TPeakList peaks;
    for (int i = 0; i < places.height; ++i)
        peaks.AddPeak({100 * places.PixelValue(0, i), i == 7 ? NAN : 100 * places.PixelValue(1, i), float(i)});
    peaks.AddPeak({200, 200, -1});
    // As a float 203.3 is a little larger, which puts this pair just beyond the limit of 3.3, so
    // both stay.
    peaks.AddPeak({203.3f, 200, -2});
    QStringList expected;
    // Goes from the oldest peak, at the end, to the newest and compares each with all behind it,
    // even those that are dropped themselves. Of three peaks in a line, 3 apart and the oldest
    // first, only the oldest stays: the third is 6 away from it but 3 from the second.
    for (int i = peaks.Count(); i-- > 0;) {
        const auto isClose = [&peak = *peaks.GetPeak(i)](const auto &other) {
            return float(std::hypot(other->x - peak.x, other->y - peak.y)) <= 3.3f;
        };
        if (std::none_of(peaks.Peaks().begin() + i + 1, peaks.Peaks().end(), isClose))
            expected << QString::number(double(peaks.GetPeak(i)->height));
    }
    // Some of the 402 peaks must go and many must stay, or the comparison below would prove
    // little.
    QVERIFY(expected.size() > 100 && expected.size() < 400);
    peaks.RemoveClosePeaks(3.3f);
    std::reverse(expected.begin(), expected.end());
    QStringList left = Heights(peaks).split(' ');
    std::sort(left.begin(), left.end());
    std::sort(expected.begin(), expected.end());
    QCOMPARE(left, expected);
}

void TPeakListTest::arrays()
{
    TPeakArray peaks(4);
    peaks.value = {3, 1, 2, 1};
    peaks.x = {30, 10, 20, 11};
    peaks.word1 = {3, 1, 2, 4};
    peaks.SortByValue(5);
    QCOMPARE(peaks.value[0], 3.0f);
    peaks.SortByValue(0);
    // The other columns move along with the values, and equal values keep their order: x = 10
    // stays before 11.
    QCOMPARE(peaks.x, std::vector<float>({10, 11, 20, 30}));
    QCOMPARE(peaks.word1, std::vector<int>({1, 4, 2, 3}));
    peaks.SortByValue(1);
    QCOMPARE(peaks.value, std::vector<float>({3, 2, 1, 1}));
    const IRect rect(11, 0, 21, 5);
    const TPeakArray inside(peaks, &rect);
    QCOMPARE(inside.count, 2);
    QCOMPARE(inside.x, std::vector<float>({20, 11}));
}

void TPeakListTest::rawPeaks()
{
    TImage image(16, 16);
    image.SetPixel(6, 5, 9);
    image.SetPixel(10, 10, -9);
    TTestView view(&image);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    peaks->AddPeak({5.2f, 5.8f, 0});
    peaks->AddPeak({0.2f, 5.8f, 4}); // at the border: unchanged
    peaks->AddPeak({500, 5, 4});
    peaks->SnapToPixelMaxima();
    QCOMPARE(DPoint(peaks->GetPeak(2)->x, peaks->GetPeak(2)->y), DPoint(6, 5));
    QCOMPARE(Heights(*peaks), QString("4 4 9"));

    peaks->DeleteAllPeaks();
    peaks->minima = 1;
    peaks->AddPeak({9.4f, 10.6f, 0});
    peaks->SnapToPixelMaxima();
    QCOMPARE(Heights(*peaks), QString("-9"));

    auto *array = new TPeakArray(3);
    view.AddDisplayObject(array);
    // The first peak lies beside the maximum and moves onto it. The second is already on that
    // pixel, keeps its 6.3 and only takes the value. At the border the array, unlike the list,
    // does move the peak, from 0.2 to 0.
    array->x = {5.2f, 6.3f, 0.2f};
    array->y = {5.8f, 5.2f, 3.4f};
    array->SnapToPixelMaxima();
    QCOMPARE(array->x, std::vector<float>({6, 6.3f, 0}));
    QCOMPARE(array->value, std::vector<float>({9, 9, 0}));
}

void TPeakListTest::printedValues()
{
    TImage real(8, 8), imaginary(8, 8);
    real.array = 3.0f;
    imaginary.array = 4.0f;
    TImage image(real, imaginary);
    TTestView view(&image);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    peaks->AddPeak({0, 0, 0}); // half of its disc lies outside
    peaks->AddPeak({70, 0, 0});
    Recorded().Clear();
    // With -1 the value is printed as amplitude and phase: 3 + 4i gives 5 and atan2(4, 3) =
    // 0.927295. The peak at x = 70 lies outside the image and is passed over, but the other keeps
    // its number 2, which is its index plus one.
    peaks->PrintPeakValues(-1);
    QCOMPARE(Recorded().log, QString("Num\tAmplitude\tPhase\n2\t5.000000\t0.927295\n\n"));
    // Pixels outside must not count, or the means would fall below 3 and 4. Nothing can be added
    // to the largest int without overflow, so it also tries how the bounds are worked out.
    for (const int radius : {2, std::numeric_limits<int>::max()}) { // also one beyond the image
        Recorded().Clear();
        peaks->PrintPeakValues(radius);
        QCOMPARE(Recorded().log, QString("Num\tReal\tImaginary\n2\t3.000000\t4.000000\n\n"));
    }
}

void TPeakListTest::drawing()
{
    TTestView view(100, 100, 4);
    auto *peaks = new TPeakList;
    view.AddDisplayObject(peaks);
    TPeak blue(70, 50, 1);
    blue.color = StandardColors[4];
    peaks->AddPeak({20, 50, 1});
    peaks->AddPeak({40.2f, 50, 1});
    peaks->AddPeak(blue);
    QCOMPARE(view.ColorAt({40.375, 49.375}), QColor(Qt::red)); // not up to a pixel off
    QCOMPARE(view.ColorAt({20.75, 50}), QColor(Qt::red));
    QCOMPARE(view.ColorAt({70, 49.25}), QColor(Qt::blue));
    Send(*peaks, Code("slPk"), 0);
    QCOMPARE(view.ColorAt({70, 48.5}), QColor(Qt::red)); // frame
    peaks->SetSelected(true);
    QCOMPARE(view.ColorAt({20.75, 50}), QColor(Qt::green));
}

void TPeakListTest::volumePeaks()
{
    TTestView view;
    TListArray<TPeak3D> peaks;
    // Append adds at the end, unlike AddPeak, so x runs 10, 30, 20 until the list is sorted by
    // falling value.
    for (const float value : {1.0f, 3.0f, 2.0f}) {
        auto *peak = new TPeak3D(10 * value, 20, 5);
        peak->value1 = value;
        peaks.Append(peak);
    }
    peaks.ItemAt(0)->selected = true;
    peaks.selectedIndex = 0;
    SortByValue(peaks);
    QCOMPARE(peaks.ItemAt(0)->x, 30.0);
    QCOMPARE(peaks.selectedIndex, 2);
    TSelection square(IRect(20, 20, 40, 40), &view);
    KeepInSelection(peaks, square);
    QCOMPARE(peaks.Count(), 2);
    QCOMPARE(peaks.selectedIndex, -1);
    TOvalSelection oval(QPoint(), &view);
    // The rectangle is set directly, so the one on the screen has to follow before the oval is
    // asked. The peak at (30, 20) is the top of the oval and stays.
    oval.imageRect = square.imageRect;
    oval.SyncScreenRect();
    KeepInSelection(peaks, oval); // not that at its corner
    QCOMPARE(peaks.Count(), 1);
    QCOMPARE(peaks.ItemAt(0)->x, 30.0);
}

void TPeakListTest::motifOfVolumePeaks()
{
    // A cross of fives in two sections; beside the volume and between them nothing.
    TImage3D volume(20, 20, 4, TArray::kReal);
    auto *peaks = new TListArray<TPeak3D>;
    // The first two get a cross each. The third is a valid place without one. Five pixels around
    // (1, 1) would begin at -1, and the last two lie outside the volume, so these three do not
    // count.
    for (const FPoint3D &at : {FPoint3D{6, 6, 1}, {12, 9, 3}, {12, 9, 2}, {1, 1, 1}, {9, 9, 40}, {-900, 9, 1}})
        peaks->Append(new TPeak3D(float(at.x), float(at.y), float(at.z)));
    volume.SetPeakList(peaks);
    for (const FPoint3D &at : {FPoint3D{6, 6, 1}, {12, 9, 3}})
        for (const QPoint &step : {QPoint(0, 0), {1, 0}, {-1, 0}, {0, 1}, {0, -1}})
            volume.SetVoxel(int(at.x) + step.x(), int(at.y) + step.y(), int(at.z), 5);

    const auto motif = volume.GetPeakMotif(5);
    QCOMPARE(motif->width, 5);
    // This is the arm above the centre: two crosses and one empty place give (5 + 5 + 0) / 3.
    QCOMPARE(motif->PixelValue(2, 1), 10 / 3.0f); // of three peaks
    QCOMPARE(motif->PixelValue(1, 1), 0.0f);
    QCOMPARE(volume.GetPeakMotif(0)->width, 1);
    QVERIFY(volume.GetPeakMotif(1e9f)->width <= 20);

    // The motif is a cross too, only lower, and both crosses still reach 0.7. No match gets to
    // 1.1, so the second call removes them as well.
    ThresholdPeaksWithMotif(volume, *motif, 0.7f);
    QCOMPARE(volume.peakList->Count(), 2);
    ThresholdPeaksWithMotif(volume, *motif, 1.1f);
    QCOMPARE(volume.peakList->Count(), 0);
}

TAVRO_TEST(TPeakListTest)
#include "peaklisttest.moc"
