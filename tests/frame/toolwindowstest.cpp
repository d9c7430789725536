/*
 * Works the tool windows with simulated clicks, drags and keys, then reads the result from the
 * image or from child widgets found by their object names. Images and the windows that show them
 * influence each other both ways: controls write levels and colours into the bound image, and news
 * of changed values comes back to the controls, partly through the event loop, which is why some
 * checks wait. The window host is installed for each test and the recording host afterwards.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/colortableframe.h"
#include "frame/imagecontrolwindow.h"
#include "frame/imagewidget.h"
#include "frame/infowindow.h"
#include "frame/lutdisplay.h"
#include "frame/textwindow.h"
#include "frame/toolwindow.h"
#include "frame/window.h"
#include "frame/windowhost.h"

#include <QCheckBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>
#include <QToolButton>

#include <numeric>

/// The palette, the Info window and the Image Control window with its strips.
class TToolWindowsTest : public QObject {
    Q_OBJECT

private:
    // Points are in the coordinates of the widget and may lie outside it. The move is built by
    // hand so that it carries the left button as held, which marks it as part of a drag.
    static void Drag(QWidget *widget, const QPoint &from, const QPoint &to, Qt::KeyboardModifiers keys = {})
    {
        QTest::mousePress(widget, Qt::LeftButton, keys, from);
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, keys);
        QApplication::sendEvent(widget, &move);
        QTest::mouseRelease(widget, Qt::LeftButton, keys, to);
    }

    /// Values from 0 to 99.
    static TRef<TImage> Ramp()
    {
        std::vector<float> values(100);
        std::iota(values.begin(), values.end(), 0.0f);
        auto image = TRef<TImage>::Adopt(new TImage(10, 10, values.data()));
        image->MakeDisplayImage(true);
        return image;
    }

    TWindowHost mHost;

private slots:
    void init() { InstallHost(&mHost); }
    void cleanup() { InstallHost(&Recorded()); }

    void dialogsDontOpenBeneath()
    {
        TToolWindow palette;
        palette.show();
        const QRect taken = palette.frameGeometry();
        // The first dialog starts 10 pixels inside the palette and must be pushed to the column
        // just right of it. The second starts well clear of it and must stay where it is. The
        // maximum below covers both cases.
        for (const int left : {taken.left() + 10, taken.right() + 200}) {
            QDialog dialog;
            dialog.setModal(true);
            dialog.resize(200, 100);
            dialog.move(left, taken.top());
            dialog.show();
            QTRY_COMPARE(dialog.frameGeometry().left(), std::max(left, taken.right() + 1));
        }
    }

    void endOnTheScreen()
    {
        TInfoWindow above;
        // This leaves about 200 pixels of the screen below the Info window, too few for the Image
        // Control window, which must shrink instead of running off the screen.
        above.setFixedHeight(QGuiApplication::primaryScreen()->availableGeometry().height() - 200);
        TImageControlWindow control;
        const int whole = control.height();
        above.show();
        control.show();
        QTRY_VERIFY(control.height() < whole);
        // bottom() of a QRect is the last row inside it, so a window directly below starts one row
        // further down.
        QCOMPARE(control.frameGeometry().top(), above.frameGeometry().bottom() + 1);
        QCOMPARE(control.frameGeometry().bottom(), QGuiApplication::primaryScreen()->availableGeometry().bottom());
    }

    void paletteHoldsOneTool()
    {
        TToolWindow palette;
        TWindow document;
        const auto button = [&](const char *name) { return palette.findChild<QToolButton *>(name); };
        QVERIFY(button("pointerButton")->isChecked());
        for (QToolButton *tool : palette.findChildren<QToolButton *>())
            QVERIFY2(!tool->icon().pixmap(32, QIcon::Normal, QIcon::On).isNull(), qPrintable(tool->objectName()));

        // The second click falls on a button that is already checked and must not release it, as
        // one tool has to stay chosen.
        button("rulerButton")->click();
        button("rulerButton")->click();
        QCOMPARE(CurrentTool(), int(kRulerTool));
        QVERIFY(button("rulerButton")->isChecked() && !button("pointerButton")->isChecked());
        QCOMPARE(document.Widget()->cursor().shape(), Qt::CrossCursor);
        // A number without a button must leave the current tool as it is.
        SetCurrentTool(3); // has no button
        QCOMPARE(CurrentTool(), int(kRulerTool));
        SetCurrentTool(kPointerTool);
        QVERIFY(button("pointerButton")->isChecked());

        palette.show();
        QVERIFY(!palette.close());
    }

    /// Keys that the controls don't use reach the document.
    void keysGoToTheFrontWindow()
    {
        TImageControlWindow control;
        const auto image = Ramp();
        control.SetImage(image.Get(), false);
        TTextWindow document;
        document.editor->setPlainText("text");
        // Select All is grey in an empty text window, so the menus have to learn of the new text
        // before its shortcut can work.
        document.UpdateMenus();
        FrontWindow = &document;
        // The slider has no use for Ctrl+A, so the key goes on to the front window and selects its
        // text. Digits typed into a line edit are used there and must stay.
        QTest::keyClick(control.findChild<QSlider *>("contrast"), Qt::Key_A, Qt::ControlModifier);
        QVERIFY(document.editor->textCursor().hasSelection());
        auto *const white = control.findChild<QLineEdit *>("white");
        white->selectAll();
        QTest::keyClicks(white, "12");
        QCOMPARE(white->text(), QString("12"));
    }

    /// What is too long for the window gets smaller letters; names keep both ends.
    void infoFitsTheWindow()
    {
        TInfoWindow window;
        const auto *const readout = window.findChild<QLabel *>("readout"),
                   *const description = window.findChild<QLabel *>("description");
        const auto fits = [](const QLabel *label) {
            // The label holds several lines, and each has to fit by itself.
            for (const QString &line : label->text().split('\n'))
                if (label->fontMetrics().horizontalAdvance(line) > label->contentsRect().width())
                    return false;
            return true;
        };
        // A negative real part with a tiny imaginary part has a phase just below pi, shown as
        // 3.142, and makes the lines long.
        ShowInfoComplexValue(1023, 1023, {-1.5792e+03f, 2.5e-04f}, kShowModulus);
        QVERIFY(fits(readout) && readout->text().endsWith("phs = 3.142"));
        TObject object;
        object.SetInfo(new TObjectInfo("Linked Fourier Transform of series_of_gold_on_carbon_017.dm3"));
        ShowInfoOfObject(&object);
        QVERIFY(fits(description));
        QVERIFY(description->text().startsWith("Linked") && description->text().endsWith("017.dm3"));
    }

    void infoWindowShowsReadOutAndObject()
    {
        TInfoWindow window;
        ShowInfoPixelValue(3, 4, 2);
        QCOMPARE(window.findChild<QLabel *>("readout")->text(), QString("x = 3, y = 4\nval = 2"));
        TObject object;
        object.SetInfo(new TObjectInfo("Peak 1"));
        ShowInfoOfObject(&object);
        // Null leaves the description of the last object in place.
        ShowInfoOfObject(nullptr);
        QCOMPARE(window.findChild<QLabel *>("description")->text(), QString("Peak 1"));
    }

    void imageControlWritesIntoItsImage()
    {
        TImageControlWindow window;
        const auto image = Ramp();
        // The window has no image yet, and the news alone must make it take this one.
        NotifyImageChanged(image.Get(), false);
        QCOMPARE(window.findChild<QLineEdit *>("white")->text(), QString("99"));

        auto *contrast = window.findChild<QSlider *>("contrast");
        window.findChild<QPushButton *>("invert")->click();
        QCOMPARE(image->contrast, -1.0f);
        contrast->setValue(75);
        // 2.41421 is the tangent of 67.5 degrees, as 1 is that of 45 degrees. That fits 0.9
        // degrees for each step of the slider: 75 gives 67.5, and the middle, 50, gives 45.
        QVERIFY(qAbs(image->contrast + 2.41421f) < 1e-4); // keeps its sign
        auto *brightness = window.findChild<QSlider *>("brightness");
        // Close to the middle the slider snaps to neutral: 51 still gives 0.5, while 52 gives
        // 0.52.
        brightness->setValue(51);
        QCOMPARE(image->brightness, 0.5f);
        brightness->setValue(52);
        QCOMPARE(image->brightness, 0.52f);

        // "x" is no number, so the lower level keeps its 0 while the upper one becomes 50.
        window.findChild<QLineEdit *>("black")->setText("x");
        window.findChild<QLineEdit *>("white")->setText("50");
        window.findChild<QPushButton *>("apply")->click();
        QCOMPARE(image->displayMax, 50.0f);
        QCOMPARE(image->displayMin, 0.0f);
        QVERIFY(image->kept.levels);
        // Reset must also work on levels that the image brought along, not just on those entered
        // since it was bound.
        window.SetImage(image.Get(), true); // as after a look at another image
        window.findChild<QPushButton *>("reset")->click();
        QVERIFY(!image->kept.levels);
        QCOMPARE(image->displayMax, 99.0f);
        QCOMPARE(image->contrast, 1.0f);
        QCOMPARE(contrast->value(), 50);

        // The right half of the range, spread.
        auto *curve = window.findChild<TLUTDisplay *>();
        curve->resize(100, 80);
        // Three pixels are too few for a range, so this counts as no drag and the levels stay.
        Drag(curve, {50, 10}, {53, 10});
        QCOMPARE(image->displayMin, 0.0f);
        // The start lies beyond the right edge of the 100 pixels and is cut off there. The drag
        // covers the range from 50 to 100 pixels, and half of 0 to 99 is 49.5. Dragging leftwards
        // must give the limits in the right order.
        Drag(curve, {150, 10}, {50, 10});
        QCOMPARE(image->displayMin, 49.5f);
        QCOMPARE(image->displayMax, 99.0f);
        QVERIFY(image->kept.levels);
        window.findChild<QRadioButton *>("entireImage")->click();
        QVERIFY(!image->kept.levels);

        // Limits of the values are none of their logarithm.
        image->SetLimits(0, 50);
        window.findChild<QCheckBox *>("LogScale")->click();
        // The logarithm of 99 is below 5, so a maximum of 10 or more would mean that the old limit
        // of 50 had been carried over.
        QVERIFY(image->displayMax < 10);
    }

    /// The strip shows the colours of the image as they are, and a drag turns those.
    void colorsOfTheFrontImage()
    {
        TImageControlWindow window;
        auto *const strip = window.findChild<TColorTableDisplayFrame *>();
        strip->resize(16, 80);
        const auto first = Ramp(), second = Ramp();
        window.SetImage(first.Get(), false);
        // 256 colours on 80 pixels make 3.2 entries a pixel, so 10 pixels turn the table by 32 and
        // entry 0 gets grey 32. The 5 pixels further down give 16.
        Drag(strip, {5, 40}, {5, 50});
        const QVector<QRgb> turned = first->displayImage.colorTable();
        QCOMPARE(turned[0], qRgb(32, 32, 32));
        QCOMPARE(strip->displayedColours, turned);

        // Taken before the second image is shown: turning the colours of the first must not have
        // reached it.
        const QVector<QRgb> greys = second->displayImage.colorTable();
        window.SetImage(second.Get(), false);
        QCOMPARE(strip->displayedColours, greys);
        Drag(strip, {5, 40}, {5, 45});
        QCOMPARE(second->displayImage.colorTable()[0], qRgb(16, 16, 16));
        window.SetImage(first.Get(), false);
        QCOMPARE(strip->displayedColours, turned);
        // A new contrast changes the colour table of the image, and the strip has to follow.
        window.findChild<QSlider *>("contrast")->setValue(75);
        QCOMPARE(strip->displayedColours, first->displayImage.colorTable());
    }

    /// When the pane of another window has written them.
    void imageControlFollowsNewValues()
    {
        TImageControlWindow window;
        TImageWidget pane(nullptr), other(nullptr);
        const auto image = Ramp();
        pane.SetImage(image.Get());
        // The temporary reference ends with this statement, so the one held by the pane keeps the
        // image alive for the news below.
        other.SetImage(Ramp().Get());
        window.SetImage(image.Get(), false);
        image->array *= 3;
        image->ValuesChanged();
        QTRY_COMPARE(window.findChild<QLabel *>("maxValue")->text().toFloat(), image->array.Max());
        other.image->ValuesChanged();
        // Wait until the news has been dealt with, or the next check would pass too early. News of
        // an image that isn't bound must not draw the window to it.
        QTRY_VERIFY(other.image->newValues == TNews::kNone);
        QCOMPARE(window.BoundImage(), image.Get());

        // What is being typed stays.
        window.show();
        window.activateWindow();
        auto *const black = window.findChild<QLineEdit *>("black");
        black->setFocus();
        QTRY_VERIFY(black->hasFocus());
        black->selectAll();
        // New values arrive before each digit. If they rewrote the field that has the focus, "50"
        // could not come together. The white field isn't being edited and follows the image.
        for (const char *const typed : {"5", "0"}) {
            image->array += 3;
            image->ValuesChanged();
            QTRY_COMPARE(window.findChild<QLabel *>("maxValue")->text().toFloat(), image->array.Max());
            QTest::keyClicks(black, typed);
        }
        QCOMPARE(black->text(), QString("50"));
        QCOMPARE(window.findChild<QLineEdit *>("white")->text().toFloat(), image->displayMax);
        QTest::keyClick(black, Qt::Key_Return);
        QCOMPARE(image->displayMin, 50.0f);
        // After a reset the field follows the image again. The values now run from 6 to 303, so
        // the typed 50 must be gone.
        window.findChild<QPushButton *>("reset")->click();
        QCOMPARE(black->text().toFloat(), image->displayMin);
        QVERIFY(image->displayMin != 50);
    }

    /// They go on with the image that comes into a pane, unless they tell of another window.
    void toolsStayWithAPane()
    {
        TInfoWindow info;
        TImageControlWindow window;
        const TRef<TImage> first = Ramp(), second = Ramp(), elsewhere = Ramp();
        second->SetName("second");
        *second += 100;
        TImageWidget pane(nullptr);
        pane.resize(200, 200);
        pane.SetImageArray({first, second});
        // The click binds the tools to the image in the pane, and the hover without a button gives
        // the Info window a place to read.
        QTest::mouseClick(&pane, Qt::LeftButton, {}, {10, 10});
        QMouseEvent hover(QEvent::MouseMove, {10, 10}, Qt::NoButton, Qt::NoButton, {});
        QApplication::sendEvent(&pane, &hover);
        pane.SetImage(second.Get());
        QCOMPARE(window.BoundImage(), second.Get());
        QVERIFY(info.findChild<QLabel *>("description")->text().contains("second"));
        // The mouse hasn't moved, so the readout must be renewed for the same place: the first
        // pixel, 0 plus the 100 added to this image.
        QVERIFY(info.findChild<QLabel *>("readout")->text().endsWith("val = 100"));

        // Now the window tells of an image from elsewhere, so a change in the pane must leave both
        // tools alone.
        window.SetImage(elsewhere.Get(), false);
        pane.SetImage(first.Get());
        QCOMPARE(window.BoundImage(), elsewhere.Get());
        QVERIFY(info.findChild<QLabel *>("description")->text().contains("second"));
        window.SetImage(first.Get(), false);
        // The image itself lives on in its local reference. It is the emptied pane that makes the
        // window let go.
        pane.SetImage(nullptr);
        QVERIFY(!window.BoundImage());
    }

    /// Levels and extremes of a transform are told as it is shown.
    void oneScaleForATransform()
    {
        TImageControlWindow window;
        const auto transform = Ramp();
        transform->FFT();
        transform->MakeDisplayImage(true);
        window.SetImage(transform.Get(), false);
        QCOMPARE(window.findChild<QLabel *>("maxValue")->text(), window.findChild<QLineEdit *>("white")->text());
    }

    void imageControlForgetsADeadImage()
    {
        TImageControlWindow window;
        auto image = Ramp();
        window.SetImage(image.Get(), false);
        // This drops the last reference. The window must not keep the image alive, and a click on
        // Reset without an image has to do no harm.
        image = nullptr;
        QVERIFY(!window.BoundImage() && !window.findChild<QSlider *>("contrast")->isEnabled());
        window.findChild<QPushButton *>("reset")->click();
    }

    void slicesOfVolumesAndStacks()
    {
        TImageControlWindow window;
        auto *slice = window.findChild<QSpinBox *>("imageIndex");
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(4, 4, 5, 1));
        // Sections count from 0 and the box from 1: section 4 shows as 5, and entering 2 selects
        // section 1.
        volume->SetSection(4);
        volume->SectionImage()->MakeDisplayImage(true);
        window.SetImage(volume->SectionImage(), false);
        QCOMPARE(slice->value(), 5);
        slice->setValue(2);
        QCOMPARE(volume->currentSection, 1);
        // The box is left at 5 on purpose. Binding a stack of three lowers its maximum to 3, and
        // the value that is cut down by this must not be written to the stack, whose index has to
        // stay 1.
        slice->setValue(5);

        // A shorter document shows its own slice, and keeps it.
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 3; ++i)
            stack->AddImage(new TStackImage(*Ramp(), stack.Get()));
        stack->SetCurrentImage(1);
        stack->currentImage->MakeDisplayImage(true);
        window.SetImage(stack->currentImage, false);
        QCOMPARE(slice->maximum(), 3);
        QCOMPARE(stack->currentIndex, 1);
        slice->stepUp();
        QCOMPARE(stack->currentIndex, 2);
        // The box stands at 3, its maximum, and one step more wraps round to the first image.
        slice->stepUp();
        QCOMPARE(stack->currentIndex, 0);

        window.SetImage(Ramp().Get(), false);
        QVERIFY(!slice->isEnabled());
        QCOMPARE(slice->maximum(), 1);
    }

    void stripsRotateAndPaint()
    {
        QVector<QRgb> table(256);
        for (int i = 0; i < 256; ++i)
            table[i] = qRgb(i, i, i);
        const QVector<QRgb> greys = table;
        TColorTableDisplayFrame strip;
        strip.resize(16, 80);
        // The strip works on the table of the caller through this pointer, so painting changes the
        // table itself and it has to outlive its use by the strip.
        strip.SetColorTable(&table);
        int rotated = 0, painted = 0;
        connect(&strip, &TColorTableFrame::colorTableEntriesChanged, [&] { ++rotated; });
        connect(&strip, &TColorTableFrame::colorTableChanged, [&] { ++painted; });
        Drag(&strip, {5, 40}, {5, 41});
        QCOMPARE(rotated, 0); // not editable

        strip.editable = true;
        Drag(&strip, {5, 40}, {5, 41}); // 3.2 entries
        // One pixel is 256 / 80 = 3.2 entries, taken as 3. The map wraps round, so the last place
        // shows entry (255 + 3) % 256 = 2.
        QCOMPARE(strip.indexMap.first(), 3);
        QCOMPARE(strip.indexMap.last(), 2);
        // The way back must restore the table exactly, with nothing left over from rounding. Each
        // drag gives one signal, hence 2.
        Drag(&strip, {5, 41}, {5, 40});
        QCOMPARE(strip.displayedColours, greys);
        QCOMPARE(rotated, 2);

        // The upper half, counted from the bottom.
        strip.setPickerColor(qRgb(255, 0, 0));
        // With Alt the drag paints in the picker colour instead of rotating. Entry 0 is at the
        // bottom, so pixels 0 to 40 of 80 cover entries 255 down to 128, and 127 must stay grey.
        Drag(&strip, {5, 0}, {5, 40}, Qt::AltModifier);
        QCOMPARE(painted, 1);
        QCOMPARE(table[127], greys[127]);
        QCOMPARE(table[128], qRgb(255, 0, 0));
        QCOMPARE(table[255], qRgb(255, 0, 0));
    }

    void clicksPickTheColourBelow()
    {
        QVector<QRgb> table{qRgb(1, 0, 0), qRgb(2, 0, 0), qRgb(3, 0, 0), qRgb(4, 0, 0)};
        TColorTableFrame strip;
        strip.resize(80, 16);
        strip.SetColorTable(&table);
        QList<int> picked;
        connect(&strip, &TColorTableFrame::colorPicked, [&](QRgb colour) { picked << qRed(colour); });
        // Four colours on 80 pixels make cells of 20, and the index is (x + 10) / 20: 5 gives 0,
        // 25 gives 1 and 35 gives 2. 79 gives 4, which is past the end, so nothing is picked.
        for (const int x : {5, 25, 35, 79}) // the right half of a cell counts for the next
            QTest::mouseClick(&strip, Qt::LeftButton, {}, {x, 5});
        QCOMPARE(picked, QList<int>({1, 2, 3}));
    }

    void transferCurve_data()
    {
        QTest::addColumn<float>("contrast");
        QTest::addColumn<float>("brightness");
        QTest::addColumn<QLineF>("line");
        // The rows fit a line of slope contrast through the point (1 - brightness, brightness),
        // cut off at the unit square. For "bright" this is (0.25, 0.75) with slope 1, so it starts
        // at (0, 0.5) and reaches the top at x = 0.5. For "steep" it is (0.5, 0.5) with slope 3,
        // which meets bottom and top at 1/3 and 2/3.
        QTest::newRow("neutral") << 1.0f << 0.5f << QLineF(0, 0, 1, 1);
        QTest::newRow("inverted") << -1.0f << 0.5f << QLineF(0, 1, 1, 0);
        QTest::newRow("steep") << 3.0f << 0.5f << QLineF(1 / 3.0, 0, 2 / 3.0, 1);
        QTest::newRow("bright") << 1.0f << 0.75f << QLineF(0, 0.5, 0.5, 1);
        QTest::newRow("flat") << 0.0f << 0.25f << QLineF(0, 0.25, 1, 0.25);
    }

    void transferCurve()
    {
        QFETCH(float, contrast);
        QFETCH(float, brightness);
        QFETCH(QLineF, line);
        const QLineF curve = TransferCurve(contrast, brightness);
        // The length of the line between two points is their distance, which leaves room for
        // rounding. The ends are compared in order, so a curve given from right to left would
        // fail.
        QVERIFY(QLineF(curve.p1(), line.p1()).length() < 1e-6);
        QVERIFY(QLineF(curve.p2(), line.p2()).length() < 1e-6);
    }
};

TAVRO_TEST(TToolWindowsTest)
#include "toolwindowstest.moc"
