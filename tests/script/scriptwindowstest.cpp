/*
 * Runs scripts against open windows, which a script addresses by tag: an image with windowTag 5 is
 * A5. The tests either show an image made in C++ or let a script open a window by assigning to an
 * unused tag, then compare what the script prints with the pixels, display and linked windows on
 * the C++ side. Tags and windows are shared by the whole program, so each test closes what it
 * opened before the next one uses the same tag. Where the display or a closing window follows
 * through the event loop, the checks wait with QTRY macros.
 */
#include "app/windowopeners.h"
#include "core/lists.h"
#include "core/programstate.h"
#include "displayobjects/lattice.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/window.h"
#include "frame/windowlist.h"
#include "imagewindow/imagewindow.h"
#include "script/interpreter.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>

#include <cmath>

/// Scripts and the images of open windows.
class TScriptWindowsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { FillWindowOpeners(); }
    void tagNamesTheShownImage();
    void newTagOpensWindow();
    void windowFollowsReplacedImage();
    void windowOutlivesTheScript();
    void membersReachTheWindow();
    void writesToPartsReachTheWindow();
    void linkedImagesTakeTheScale();
    void choosesTwoImages();
    void lattices();
    void averagesOverLattices();
    void measuresWhatIsSelected();
    void tagsAreToldFromVariables();
    void drawnObjectsGoWithTheShape();
    void moviesAreWholeWhenTheScriptGoesOn();

private:
    QString Log(const QString &script)
    {
        // Gives the printed text with line breaks turned into single blanks, or the messages if
        // the script failed, so one comparison covers both outcomes.
        Recorded().Clear();
        return RunScript(script) ? Recorded().log.simplified() : Recorded().messages.join('|');
    }
    /// In the next dialog: events run before the script opens it.
    static void Press(QDialogButtonBox::StandardButton button)
    {
        // The timer fires once an event loop runs, which may be before the dialog is up; it then
        // sets itself again until there is a modal widget. So Press has to come before the script,
        // which blocks while the dialog is open.
        QTimer::singleShot(0, [button] {
            if (const QWidget *const dialog = QApplication::activeModalWidget())
                dialog->findChild<QDialogButtonBox *>()->button(button)->click();
            else
                Press(button);
        });
    }
    void Close(const QString &tag)
    {
        // There must be a window with this tag. It disappears through the event loop, and a test
        // that went on at once could still find the old image under the tag.
        dynamic_cast<TWindow *>(FindImageByTag(tag)->widget)->CloseWindow();
        QTRY_VERIFY(!FindImageByTag(tag));
    }
};

void TScriptWindowsTest::tagNamesTheShownImage()
{
    const TRef<TImage> image = TRef<TImage>::Adopt(new TImage(8, 8));
    image->windowTag = 5;
    image->Show();
    // The case of the tag doesn't matter. The operations change the shown image itself, whereas
    // copy is a new image with 2*2 = 4.
    QCOMPARE(Log("A5 += 2; a5[1, 0] = 7; print(A5[1, 0]); image copy = A5*2; print(copy[0, 0])"),
             QString("7 4"));
    QCOMPARE(image->PixelValue(0, 0), 2.0f);
    QCOMPARE(image->PixelValue(1, 0), 7.0f);
    Close("A5");

    const TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(4, 4, 4, TArray::kReal));
    volume->windowTag = 6;
    volume->Show();
    QCOMPARE(Log("A6[1, 2, 3] = 5; print(A6[1, 2, 3])"), QString("5"));
    QCOMPARE(volume->VoxelValue(1, 2, 3), 5.0f);
    Close("A6");
}

void TScriptWindowsTest::newTagOpensWindow()
{
    // Assigning to an unused tag copies the image, so writing to A7 leaves a at 3.
    QCOMPARE(Log("image a(8, 8, 3); A7 = a; A7[0, 0] = 4; print(a[0, 0])"), QString("3"));
    TImage *const shown = FindImageByTag("A7");
    QVERIFY(shown);
    QCOMPARE(shown->name, QString("untitled"));
    QCOMPARE(shown->PixelValue(0, 0), 4.0f);
    Close("A7");
}

void TScriptWindowsTest::windowFollowsReplacedImage()
{
    RunScript("image a(8, 8, 3); A7 = a");
    TView *const window = FindImageByTag("A7")->widget;
    const int windows = QApplication::topLevelWidgets().size();
    RunScript("image b(4, 2, 6); A7 = b");
    // The window is reused: no further top-level widget appears, and the same view shows an image
    // of another size and then even a volume.
    QCOMPARE(QApplication::topLevelWidgets().size(), windows);
    QCOMPARE(FindImageByTag("A7")->widget, window);
    QCOMPARE(FindImageByTag("A7")->width, 4);
    QCOMPARE(FindImageByTag("A7")->name, QString("untitled"));

    RunScript("image3d v(3, 3, 3, 1); A7 = v");
    QCOMPARE(FindImageByTag("A7")->widget, window);
    QCOMPARE(Log("print(A7[2, 2, 2])"), QString("1"));
    Close("A7");
}

void TScriptWindowsTest::windowOutlivesTheScript()
{
    const int images = TImage::imageCount;
    // With := b is the shown image and not a copy. The undeclared x ends the run with an error,
    // after which the window must still have its image.
    QVERIFY(!RunScript("image a(8, 8, 3); A7 = a; image b := A7; b[0, 0] = 5; x = 1"));
    QCOMPARE(FindImageByTag("A7")->PixelValue(0, 0), 5.0f);
    Close("A7");
    // Back at the earlier count, neither the script nor the window has kept a reference.
    QTRY_COMPARE(TImage::imageCount.load(), images);
}

void TScriptWindowsTest::membersReachTheWindow()
{
    // fft() puts its result into a new window that comes to the front, so A7 stays real and
    // iscomplex() gives 0.
    QCOMPARE(Log("image a(8, 8); a = icol; A7 = a; A7.fft(); print(A7.iscomplex())"), QString("0"));
    TImage *const shown = FindImageByTag("A7");
    TWindow *const transform = FrontWindow;
    QVERIFY(transform->ShownImage() != shown);
    transform->SetModified(false);
    transform->CloseWindow();

    // A deep copy, which later drawing into the display can't reach.
    const QImage before = shown->displayImage.copy();
    QVERIFY(RunScript("A7.setpixel(0, 0, 99); A7.update()"));
    QVERIFY(shown->displayImage != before);
    const float black = shown->displayMin;
    QVERIFY(RunScript("A7.setimagespace(1)")); // which shows the range of a spectrum
    QVERIFY(shown->displayMin != black);
    QVERIFY(RunScript("A7.setimagespace(0)"));
    QCOMPARE(shown->displayMin, black);
    QVERIFY(RunScript("A7.resize(200, 100)"));
    QCOMPARE(shown->displayImage.size(), QSize(200, 100));
    QVERIFY(!shown->frameChanged); // the window has followed

    Recorded().Clear();
    // /dev/null is no folder, so saving must fail, and with exactly one message.
    QVERIFY(!RunScript("A7.save(\"/dev/null/a.tif\")"));
    QCOMPARE(Recorded().messages.size(), 1);
    Close("A7");
}

/// However many there were, and whatever follows the image.
void TScriptWindowsTest::writesToPartsReachTheWindow()
{
    const TRef<TImage> image = TRef<TImage>::Adopt(new TImage(16, 16));
    image->windowTag = 5;
    image->Show();
    // Fills eight strips of two rows each. With factor 1 the last strip, rows 14 and 15, holds 7,
    // the maximum, and is therefore shown with index 255.
    const QString fill = "for (int i = 0; i < 8; i++) { A5[0 : 16, 2*i : 2*i + 2] = %1*i }";
    QVERIFY(RunScript(fill.arg(1)));
    QTRY_COMPARE(image->dataMax, 7.0f);
    QCOMPARE(image->displayImage.pixelIndex(0, 15), 255);
    // Row 15 now holds 2*7 = 14, half of the range from 0 to 28, hence index 128. Writing 28 to a
    // corner must not disturb the limits.
    QVERIFY(RunScript(fill.arg(2) + "; setlimits(A5, 0, 28); A5[0 : 1, 0 : 1] = 28"));
    QTRY_COMPARE(image->dataMax, 28.0f);
    QCOMPARE(image->displayImage.pixelIndex(0, 15), 128);
    // The script breaks off after the write, which still has to reach the window.
    QVERIFY(!RunScript("A5[0 : 1, 0 : 1] = 30; fail"));
    QTRY_COMPARE(image->dataMax, 30.0f);
    QVERIFY(RunScript("A5[0, 0] = 40")); // single pixels after the run
    QTRY_COMPARE(image->dataMax, 40.0f);

    image->widget->SetSelectionRect({0, 0, 16, 16});
    dynamic_cast<TWindow *>(image->widget)->RunCommand("doCommandLinked_Fourier_Transform");
    FrontImageWindow->AssignWindowTag(6);
    // The linked transform has followed by the time the script ends, without waiting: its zero
    // frequency is the sum of 16*16 pixels of 3, which is 768.
    QVERIFY(RunScript("A5[0 : 16, 0 : 16] = 3"));
    QCOMPARE(FindImageByTag("A6")->PixelValue(0, 0), 768.0f);
    Close("A6");
    Close("A5");

    const TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(4, 4, 4, TArray::kReal));
    volume->windowTag = 6;
    volume->Show();
    // Each section gets its own value, so the maximum tells whether the window shows its current
    // section and not the one written last.
    QVERIFY(RunScript("for (int z = 0; z < 4; z++) { A6[0 : 2, 0 : 2, z : z + 1] = z + 5 }"));
    QTRY_COMPARE(volume->SectionImage()->dataMax, volume->currentSection + 5.0f);
    QVERIFY(RunScript("image a(4, 4, 9); for (int z = 0; z < 4; z++) { A6.setimage(a*(z + 1), z) }"));
    QCOMPARE(volume->SectionImage()->dataMax, 9.0f * (volume->currentSection + 1));
    QVERIFY(RunScript(QString("A6[0, 0, %1] = 99").arg(volume->currentSection)));
    QTRY_COMPARE(volume->SectionImage()->dataMax, 99.0f);
    Close("A6");
}

/// From every function that sets one.
void TScriptWindowsTest::linkedImagesTakeTheScale()
{
    const TRef<TImage> image = TRef<TImage>::Adopt(new TImage(16, 16));
    image->windowTag = 5;
    image->Show();
    dynamic_cast<TWindow *>(image->widget)->RunCommand("doCommandLinked_Fourier_Transform");
    FrontImageWindow->AssignWindowTag(6);
    const auto scaleOf = [](const QString &tag) { return QString("; print(getscale(%1) + getunitstring(%1))").arg(tag); };
    // The scales of an image and its transform belong together as 1/(16 * scale) for 16 pixels:
    // 0.25 gives 0.25, and 0.125 below gives 0.5.
    QCOMPARE(Log("setscale(A6, 0.25)" + scaleOf("A5")), QString("0.250000Pixels"));
    QCOMPARE(Log("setcalibrationunit(A6, 5)" + scaleOf("A5")), QString("0.250000nm"));
    QCOMPARE(Log("setunitstring(A6, \"1/mrad\")" + scaleOf("A5")), QString("0.250000mrad"));
    QCOMPARE(Log("A6.setcalibration(0.125, 4)" + scaleOf("A5")), QString("0.500000A"));
    QCOMPARE(Log("setcalibration(A5, 0.25, \"nm\")" + scaleOf("A6")), QString("0.2500001/nm"));
    FrontImageWindow->SetModified(false);
    // The transform's angle is 180 - 30 = 150, and its scale is divided by the sine as well: 1/(16
    // * 0.25 * sin 30°) = 0.5. The linked window counts as modified though the script named just
    // A5.
    QCOMPARE(Log("A5.setgamma(30); print(A6.getgamma())" + scaleOf("A6")), QString("150 0.5000001/nm"));
    QVERIFY(FrontImageWindow->IsModified());
    // acos(1.1) has no real value. The statement throws and the angle of A5 stays 30; right(3)
    // skips whatever else was logged.
    QCOMPARE(Log("try { A6.setgamma(acos(1.1)) } catch { print(A5.getgamma()) }").right(3), QString(" 30"));
    // acos(0) is 1.5708, taken here as degrees, so the other angle is 180 - 1.5708 = 178.43.
    QCOMPARE(Log("A5.setgamma(acos(0)); print(A5.getgamma() + \" \" + A6.getgamma())"), QString("1.5708 178.43"));
    QCOMPARE(Log("A6.setgamma(90); A6.setcalibration(0.125, 5); print(A5.getgamma())" + scaleOf("A5")),
             QString("90 0.500000nm"));
    Close("A6");
    Close("A5");
}

/// The rectangle around an ellipse has other pixels, and other peaks.
void TScriptWindowsTest::measuresWhatIsSelected()
{
    // The default circle has its centre at 32.5 and a radius of 15.5, within the disk of 200s that
    // the first script draws.
    const auto selectCircle = [](const DRect &rect = {17, 17, 48, 48}) {
        TView *const view = FindImageByTag("A7")->widget;
        auto *const oval = new TOvalSelection(QPoint(), view);
        oval->imageRect = rect;
        oval->SyncScreenRect();
        view->SetSelection(oval);
    };
    for (const bool isTransform : {false, true}) {
        // The 900 at (20, 20) lies in the rectangle but about 17 pixels from the centre, outside
        // the circle, and would raise the mean if it counted. 210 and 190 lie inside and cancel
        // out, so the mean stays 200. As a transform the same picture is stored in another order,
        // and the results must not change.
        RunScript("image a(64, 64, 10); a = iradius < 16 ? 200 : a; a[20, 20] = 900; a[32, 32] = 210; a[30, 25] = 190\n"
                  + QString(isTransform ? "a.setimagespace(1); a.converttoreciprocalspacestorage()\n" : "") + "A7 = a");
        selectCircle();
        QCOMPARE(Log("print(round(A7.mean()*100)); print(A7.stdv() < 1); print(A7.rms() < 201)"), QString("20000 1 1"));
        Close("A7");
    }
    // The strongest peak, 90, is again outside the circle; 8 and 9 are inside, so the list has two
    // rows.
    RunScript("image a(64, 64); a[20, 20] = 90; a[32, 32] = 8; a[28, 40] = 9; A7 = a");
    selectCircle();
    QCOMPARE(Log("image p = findpeaks(A7); print(getheight(p)); print(getheight(getpeaklist(A7)))"), QString("2 2"));
    // No middle of a pixel is inside this small circle, so the pixel around its centre counts
    // alone: (32, 32) with 8, and no spread.
    selectCircle({31.45, 31.45, 32.6, 32.6}); // between the middles of pixels
    QCOMPARE(Log("print(A7.mean()); print(A7.sigma())"), QString("8 0"));
    Close("A7");
}

void TScriptWindowsTest::tagsAreToldFromVariables()
{
    RunScript("image a(8, 8, 3); A7 = a");
    // An undeclared a7 means the window, but is reported in the log in case a variable was meant;
    // A7 in capitals is filled without a word. The 2.5000 is the printed pixel.
    QCOMPARE(Log("a7 = 2.5\nprint(A7[1, 1]); A7 = 1"),
             QString("The window A7 has been filled with a number in line 1: a7 is not declared 2.5000"));
    QVERIFY(!RunScript("image a7 = A7*2"));
    QVERIFY(Recorded().log.contains("A7 and a7 are one variable in line 1"));
    // Once declared, a7 is the number and no longer the window.
    QCOMPARE(Log("A7 = 4; number a7 = 5; a7 = 6; print(a7)"), QString("6"));
    Close("A7");
}

/// Places mean nothing in a picture of another shape.
void TScriptWindowsTest::drawnObjectsGoWithTheShape()
{
    const char *const image = "image a(64, 64, 3); A7 = a", *const volume = "image3d v(64, 64, 4, 3); A7 = v",
                     *const stack = "image a(64, 64, 3); imagestack s = a; s.addimage(a); A7 = s";
    // Pairs of a script that opens A7 and one that changes its shape. Turning a square picture
    // keeps its size, yet places in it move, so this counts too.
    const std::pair<const char *, const char *> cases[] = {
        {image, "A7.resize(20, 20)"},     {image, "A7.rotateleft()"},  {image, "resize(A7, 20, 20)"},
        {image, "image b(9, 9); A7 = b"}, {volume, "A7.rotatez(90)"}, {stack, "A7.rotateleft()"},
        {stack, "A7.repeat(2, 1)"},
    };
    for (const auto &[start, change] : cases) {
        RunScript(start);
        TView *const window = FindImageByTag("A7")->widget;
        window->AddDisplayObject(new TLattice);
        window->SetSelectionRect({30, 30, 50, 50});
        // A change of values alone must leave the lattice and the selection in place; otherwise
        // the check after the change would prove nothing.
        QVERIFY(RunScript("A7.round()"));
        QVERIFY(window->CurrentSelection() && window->DisplayObjects()->Count() == 1);
        QVERIFY2(RunScript(change), change);
        QVERIFY2(!window->CurrentSelection() && window->DisplayObjects()->Count() == 0, change);
        Close("A7");
    }
}

void TScriptWindowsTest::moviesAreWholeWhenTheScriptGoesOn()
{
    QTemporaryDir folder;
    // The file is checked right after the run, without waiting, since the script may go on only
    // when the movie is finished. The 2 at the end is the number of images.
    const QString script = R"(image a(32, 32); imagestack s = a; s.addimage(a + 1); A9 = s
                              A9.saveasmovie("%1/run"); print(A9.getnumberofimages()))";
    QVERIFY(Log(script.arg(folder.path())).endsWith("Stopping 2"));
    QVERIFY(QFileInfo(folder.filePath("run.mpg")).size() > 100);
    Close("A9");
}

void TScriptWindowsTest::lattices()
{
    const TRef<TImage> image = TRef<TImage>::Adopt(new TImage(60, 60));
    image->windowTag = 6;
    image->Show();
    QVERIFY(Log("getlattice(A6)").contains("has no lattice defined"));
    auto *const lattice = new TLattice;
    // Slightly too long on purpose: the true spacings are 10 and 20. At the last column the error
    // has grown to 29 * 0.2 = 5.8 pixels, more than half a spacing, so counting points with this
    // lattice would give a wrong index there.
    lattice->U = {10.2, 0};
    lattice->V = {0, 20.5};
    image->widget->AddDisplayObject(lattice);
    // Of 30 by 30 columns, each 10 and 20 pixels from the next, the far ones lie between the points.
    QCOMPARE(Log("image rows(3, 900); for (int i = 0; i < 900; i++) { rows[0, i] = 1 + 10*(i % 30);"
                 "rows[1, i] = 20*trunc(i/30) }; setpeaklist(A6, rows); number off = fitlattice(A6, 0.2);"
                 "image l = getlattice(A6); print(haslattice(A6)); print(l[0, 0]); print(l[0, 1]); print(l[1, 2]);"
                 "print(off < 0.0001)"),
             QString("1 1 10 20 1"));
    Close("A6");
}

/// Atoms on a lattice of 20 × 16 pixels.
void TScriptWindowsTest::averagesOverLattices()
{
    const TRef<TImage> image = TRef<TImage>::Adopt(new TImage(120, 100));
    // The pointer runs through the pixels row by row, so y has to be the outer loop.
    float *pixel = image->array.Write();
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 120; ++x)
            *pixel++ = float(10 * std::exp(-(std::pow(x % 20 - 10, 2) + std::pow(y % 16 - 8, 2)) / 9));
    image->windowTag = 6;
    image->Show();
    auto *const lattice = new TLattice;
    lattice->origin = {10, 8};
    lattice->U = {20, 0};
    lattice->V = {0, 16};
    image->widget->AddDisplayObject(lattice);
    QVERIFY(Log("findaveragemotif(A6)").contains("has no peaklist associated with it"));
    // The peaks must be found first, as the averages need a peak list; without one the call above
    // fails. Atoms at x = 10 to 110 and y = 8 to 88 make 6 * 6 = 36 peaks. The motif is one cell
    // of 20 by 16 with its atom at (10, 8), and the average peak has its maximum at (6, 6).
    QCOMPARE(Log("findpeaksalonglattice(A6, 2); print(getheight(getpeaklist(A6)));"
                 "image m = findaveragemotif(A6); print(getwidth(m) + \" x \" + getheight(m) + \": \" + m[10, 8]);"
                 "image p = findaveragepeak(A6); print(getwidth(p) + \": \" + p[6, 6]);"
                 "image q = findaveragepeakmotif(A6); print(getwidth(q));"
                 "findfittedpeaksalonglattice(A6, p, 0.9); print(getheight(getpeaklist(A6)))"),
             QString("36 20 x 16: 10 12: 10 20 36"));
    Close("A6");
}

void TScriptWindowsTest::choosesTwoImages()
{
    // Different sizes tell the images apart: a width of 9 means A2.
    const TRef<TImage> images[] = {TRef<TImage>::Adopt(new TImage(8, 8)), TRef<TImage>::Adopt(new TImage(9, 9))};
    for (int i = 0; i < 2; ++i) {
        images[i]->windowTag = i + 1;
        images[i]->Show();
    }
    // b has no image until the dialog is accepted, so it may be written to only if chosen is 1.
    // After Cancel, a is still A2.
    const QString script = R"(image a := A2; image b; number chosen
                              chosen = gettwoimageswithprompt("Which?", "Images", a, b); print(chosen)
                              a[0, 0] = 5; print(a.getwidth()); if (chosen) b[0, 0] = 7)";
    Press(QDialogButtonBox::Ok);
    QCOMPARE(Log(script), QString("1 9"));
    QCOMPARE(images[0]->PixelValue(0, 0), 7.0f); // the first one, as b had none
    QCOMPARE(images[1]->PixelValue(0, 0), 5.0f);
    Press(QDialogButtonBox::Cancel);
    QCOMPARE(Log(script), QString("0 9"));
    Close("A1");
    Close("A2");
    Press(QDialogButtonBox::Ok);
    // With no windows left there is nothing to choose, and a keeps its own image of width 3.
    QCOMPARE(Log("image a(3, 3); image b(3, 3); print(gettwoimages(a, b) + \" \" + getwidth(a))"), QString("0 3"));
}

TAVRO_TEST(TScriptWindowsTest)
#include "scriptwindowstest.moc"
