/*
 * Runs the edit commands of image windows by name and checks what arrives on the internal
 * clipboard, on the system clipboard and in the windows. A test opens a small image whose pixel
 * values tell their own place, selects a part or some objects, copies, and pastes into the same
 * window or another. The recording host stands in for the user: answers, file paths and dialog
 * results are queued before the command that asks for them, and messages are counted afterwards.
 * Windows, clipboard and host are shared by the tests, so they are cleared around each one.
 */
#include "core/clipboard.h"
#include "core/lists.h"
#include "core/openers.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/textwindow.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QClipboard>
#include <QPlainTextEdit>
#include <QTemporaryDir>

namespace {

// The value gives the place away: 2615 can only come from x = 15, y = 26 while the image is at
// most 100 pixels wide. Wider images repeat values, as (100, 0) equals (0, 1).
TRef<TImage> Ramp(int width, int height)
{
    return NewImage(width, height, "Ramp", [](int x, int y) { return x + 100 * y; });
}

// The places come in the order of the list, with the newest object last, so a test can compare
// them with the old places followed by the added ones.
QList<QRect> PlacesOfObjects(const TImageWindow &window)
{
    QList<QRect> places;
    for (TObject *object : *window.displayObjects)
        places << object->bounds;
    return places;
}

} // namespace

/// Copying, pasting and deleting in image windows.
class TEditCommandsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    // The count is taken after the clipboard is emptied. An image still held there would be
    // counted now and be gone in cleanup, and the comparison would fail for no reason of the
    // test's own.
    void init()
    {
        Recorded().Clear();
        ResetClipboard();
        mImages = TImage::imageCount;
    }
    // Windows and the clipboard both keep images alive, so they let go before the count is
    // compared. A command that leaks an image, or releases one too often, fails here, after the
    // test's own body.
    void cleanup()
    {
        CloseAll();
        ResetClipboard();
        QCOMPARE(int(TImage::imageCount), mImages);
    }

    /// Other programs get all of an image, however much of it the window shows.
    void pictureForOthers()
    {
        // At zoom 0.5 the window shows 100 × 50 pixels and at 3 it would need 600 × 300, yet the
        // picture must be 200 × 100 both times. The last pixel, (199, 99), shows that nothing is
        // cut off.
        TImageWindow *const window = Open(Ramp(200, 100));
        for (const double zoom : {0.5, 3.0}) {
            window->ShowAtZoom(zoom);
            window->RunCommand("doCommandCopy");
            const QImage picture = QGuiApplication::clipboard()->image();
            QCOMPARE(picture.size(), QSize(200, 100));
            QCOMPARE(picture.pixel(3, 50), window->image->displayImage.pixel(3, 50));
            QCOMPARE(picture.pixel(199, 99), window->image->displayImage.pixel(199, 99));
        }
    }

    // One window goes through copy, paste, duplicate and cut, and each step starts from the
    // selection that the step before left behind. Inserting a command in between changes the
    // places expected further down.
    void objects()
    {
        TImageWindow *const window = Open(Ramp(200, 200));
        for (const int x : {10, 60}) {
            auto *const object = new TObject;
            object->SetBounds({x, 30, 8, 8});
            object->SetSelected(true);
            window->AddDisplayObject(object);
        }
        window->RunCommand("doCommandCopy");
        QCOMPARE(InternalClipboard.Count(), 2);
        QVERIFY(!QGuiApplication::clipboard()->image().isNull());
        window->RunCommand("doCommandPaste");
        // Pasting moves the copies by (20, 20), from (10, 30) to (30, 50), and appends them to the
        // list. The originals stay where they are but lose their selection to the copies.
        const QList<QRect> copied{{10, 30, 8, 8}, {60, 30, 8, 8}}, pasted{{30, 50, 8, 8}, {80, 50, 8, 8}};
        QCOMPARE(PlacesOfObjects(*window), copied + pasted);
        QVERIFY(!window->displayObjects->ItemAt(0)->IsSelected());
        QCOMPARE(window->currentObject, window->displayObjects->NewestItem());

        window->RunCommand("doCommandDuplicate"); // of the two pasted ones
        QCOMPARE(window->displayObjects->Count(), 6);
        QCOMPARE(window->displayObjects->CountSelected(), 2);
        // Duplicating moves by (10, 10), half as far as pasting: the newest goes from (80, 50) to
        // (90, 60).
        QCOMPARE(window->displayObjects->NewestItem()->bounds, QRect(90, 60, 8, 8));

        // A selection goes first, alone.
        window->SetSelectionRect({20, 20, 40, 40});
        // The two duplicates are still selected here, but the selected area takes precedence: the
        // clipboard gets an image, 40 − 20 = 20 pixels wide, and all six objects stay. With the
        // area gone, the same command takes the two objects next, which leaves four.
        window->RunCommand("doCommandCut");
        QVERIFY(!window->selection);
        QCOMPARE(window->displayObjects->Count(), 6);
        const auto *const part = dynamic_cast<TImage *>(InternalClipboard.ItemAt(0));
        QVERIFY(part && part->width == 20);
        window->RunCommand("doCommandCut");
        QCOMPARE(PlacesOfObjects(*window), copied + pasted);
        QVERIFY(!window->currentObject);
        window->RunCommand("doCommandPaste");
        // The offset counts from where the object was when it was cut: (90, 60) becomes (110, 80).
        QCOMPARE(window->displayObjects->NewestItem()->bounds, QRect(110, 80, 8, 8));
    }

    /// Copies belong to the image that they come to, also when their source is gone.
    void objectsOfAnotherWindow()
    {
        TImageWindow *const source = Open(Ramp(200, 200));
        // The order of the tools settles the order in the list, on which the indexes 1 and 2 below
        // rely. Adding the tool's number to y keeps the drags from starting at the same point.
        for (const int tool : {kRulerTool, kLineTraceTool, kSpotMaskTool}) {
            SetCurrentTool(tool);
            Drag(source, {40, 50 + tool}, {90, 60 + tool});
        }
        source->RunCommand("doCommandSelectAll");
        source->RunCommand("doCommandCopy");
        source->close();
        // Closing may leave the deletion of Qt objects to the event loop, which doesn't run here.
        // Sending the pending deletions makes sure that the source is gone before the paste.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        TImageWindow *const window = Open(Ramp(200, 200));
        window->RunCommand("doCommandPaste");
        // Drawing the window uses the copies once, so one that still pointed to its old image or
        // window would show it here.
        window->Widget()->grab();
        QCOMPARE(window->displayObjects->Count(), 3);
        auto *const trace = dynamic_cast<TLineTrace *>(window->displayObjects->ItemAt(1));
        // A copied trace has to point to the image of its new window and listen for its events
        // again. The pointer of the original would lead to an image that has been closed.
        QVERIFY(trace && trace->image == window->image.Get() && trace->HasListenerFor(Code("cMrk")));
        auto *const mask = dynamic_cast<TMask *>(window->displayObjects->ItemAt(2));
        QVERIFY(mask && mask->HasListenerFor(Code("cMsk")));
    }

    void partOfAnImage()
    {
        TImageWindow *const window = Open(Ramp(200, 200));
        auto *const triangle = new TPolygonSelection(QPoint(10, 20), window);
        // The last vertex repeats the first and closes the triangle. Its corners (10, 20), (50,
        // 20) and (10, 60) span 40 × 40 pixels, which is the size of the pasted image.
        for (const QPoint &vertex : {QPoint(50, 20), QPoint(10, 60), QPoint(10, 20)})
            triangle->AddVertex(vertex);
        window->SetSelection(triangle);
        window->RunCommand("doCommandCopy");
        window->close();

        TImageWindow *const other = Open(Ramp(100, 100));
        const TImage *const pasted = Result(other, "doCommandPaste");
        QCOMPARE(pasted->name, QString("untitled"));
        QCOMPARE(QSize(pasted->width, pasted->height), QSize(40, 40));
        // Pixel (5, 6) lies inside the triangle, since 5 + 6 < 40, and comes from (15, 26): 15 +
        // 2600 = 2615. Pixel (35, 36) lies beyond the slanted side and is 0, although the source
        // has 5645 there.
        QCOMPARE(pasted->PixelValue(5, 6), 2615.0f);
        QCOMPARE(pasted->PixelValue(35, 36), 0.0f);

        // The four numbers are edges, not a width and height. The duplicate starts at (2, 3),
        // hence 2 + 300 = 302, and it takes the name of its source, unlike a pasted image.
        other->SetSelectionRect({2, 3, 12, 13});
        const TImage *const duplicate = Result(other, "doCommandDuplicate");
        QCOMPARE(duplicate->name, QString("Ramp"));
        QCOMPARE(duplicate->PixelValue(0, 0), 302.0f);
    }

    /// The copy outlives its source.
    /// The log takes text; a copied image opens in a window, by the shortcut too.
    void imagesPastedIntoTheLog()
    {
        TTextWindow text;
        text.show();
        // The shortcut only reaches a window that is active, so the key must not be sent earlier.
        QVERIFY(QTest::qWaitForWindowActive(&text));
        SetClipboardObject(new TImage(30, 20));
        SyncSystemClipboard();
        const int before = WindowList.size();
        QTest::keyClick(text.editor, Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(WindowList.size(), before + 1);
        QCOMPARE(FrontImageWindow->image->width, 30);
        // Text from outside replaces the copied image as what is pasted: the words go into the
        // editor and the number of windows stays at before + 1.
        QGuiApplication::clipboard()->setText("words");
        text.doCommandPaste();
        QCOMPARE(text.editor->toPlainText(), QString("words"));
        QCOMPARE(WindowList.size(), before + 1);
    }

    void stacksAndVolumes_data()
    {
        // isVolume selects the kind of document, and whole whether all three layers are copied or
        // just the shown one.
        QTest::addColumn<bool>("isVolume");
        QTest::addColumn<bool>("whole");
        QTest::newRow("stack") << false << true;
        QTest::newRow("image of a stack") << false << false;
        QTest::newRow("volume") << true << true;
        QTest::newRow("section") << true << false;
    }
    void stacksAndVolumes()
    {
        QFETCH(bool, isVolume);
        QFETCH(bool, whole);
        TImageWindow *window = nullptr;
        if (isVolume) {
            // The 7 in the first and last layers marks the corner of the later selection. The 9e4
            // is in the last layer alone, so a bright spot in the picture proves that the shown
            // layer was copied.
            const auto volume = TRef<TImage3D>::Adopt(new TImage3D(150, 150, 3, TArray::kReal));
            volume->SetVoxel(20, 30, 0, 7);
            volume->SetVoxel(20, 30, 2, 7);
            volume->SetVoxel(22, 30, 2, 9e4);
            volume->Show();
            volume->SetSection(2);
            window = WaitFor(volume->widget);
        } else {
            const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
            // The same marks as in the volume, so that both kinds share the checks below. The ramp
            // would have 3020 at (20, 30), which can't be mistaken for 7.
            for (int i = 0; i < 3; ++i)
                stack->AddImage(new TStackImage(*Ramp(150, 150), stack.Get()));
            stack->GetImage(0)->SetPixel(20, 30, 7);
            stack->GetImage(2)->SetPixel(20, 30, 7);
            stack->GetImage(2)->SetPixel(22, 30, 9e4);
            stack->Show();
            stack->SetCurrentImage(2);
            window = WaitFor(stack->window);
        }
        // A cancelled question must leave the clipboard as it was, empty since init.
        CancelDialog();
        window->RunCommand("doCommandCopy");
        QCOMPARE(InternalClipboard.Count(), 0);

        window->SetSelectionRect({20, 30, 40, 50});
        // Accepting without answers keeps what the dialog proposes, which is the whole document;
        // copyImage picks the shown image alone.
        AcceptDialog(whole ? QList<QPair<QString, QString>>() : QList<QPair<QString, QString>>{{"copyImage", {}}});
        window->RunCommand("doCommandCopy");
        const QImage picture = QGuiApplication::clipboard()->image(); // for other programs, of the shown one
        // The selection starts at (20, 30), so the mark at (22, 30) comes to (2, 0) and the 7 to
        // (0, 0).
        QVERIFY(picture.width() == 20 && picture.pixelColor(2, 0).red() > picture.pixelColor(0, 0).red() + 100);
        TImageWindow *const other = Open(Ramp(100, 100));
        window->image->modified = false;
        window->close();

        // Pasting twice shows that the clipboard keeps its content, and that it doesn't depend on
        // the closed source.
        for (int times = 0; times < 2; ++times) {
            TImage *const pasted = Result(other, "doCommandPaste");
            QCOMPARE(pasted->name, QString("untitled"));
            QCOMPARE(pasted->width, 20);
            QCOMPARE(pasted->PixelValue(0, 0), 7.0f);
            const auto *const section = dynamic_cast<TSectionImage *>(pasted);
            const auto *const member = dynamic_cast<TStackImage *>(pasted);
            // A volume counts its sections and a stack its members; an image that is neither
            // counts as 1, which is what a copy of one layer must be.
            QCOMPARE(section ? section->volume->nz : member ? member->stack->Count() : 1, whole ? 3 : 1);
            QCOMPARE(pasted->GetType(), whole ? isVolume ? Code("sect") : Code("stkI") : Code("imag"));
        }
    }

    /// A pasted image floats over the window's own, at the same pixels whatever the zoom.
    void pasteInto()
    {
        const auto below = Ramp(200, 200), piece = Ramp(20, 10);
        TImageWindow *const source = Open(piece), *const window = Open(below);
        source->RunCommand("doCommandCopy");
        // Pasting at a quarter of the size must not shrink the piece: back at zoom 1 it measures
        // 20 × 10 again.
        window->zoom = 0.25;
        window->PlacePicture();
        window->RunCommand("doCommandPasteInto");
        window->ResetZoom();
        window->Widget()->grab();
        TObject *const floating = window->displayObjects->NewestItem();
        QCOMPARE(floating->bounds, QRect(0, 0, 20, 10));
        QVERIFY(floating == window->currentObject && floating->IsSelected());
        floating->MoveBy(30, 40);
        window->zoom = 3;
        window->PlacePicture();
        window->Widget()->grab();
        // Bounds are in pixels of the window, so at zoom 3 the place (30, 40) and the size 20 × 10
        // are tripled. The window is drawn after each change of zoom before they are read.
        QCOMPARE(floating->bounds, QRect(90, 120, 60, 30));
        // Three pixels of the window at zoom 3 are one of the image, hence 31 once the zoom is
        // reset.
        floating->MoveBy(3, 0);
        window->ResetZoom();
        window->Widget()->grab();
        QCOMPARE(floating->bounds, QRect(31, 40, 20, 10));
        window->RunCommand("doCommandDuplicate");
        window->zoom = 3;
        window->PlacePicture();
        window->Widget()->grab();
        // The duplicate is offset by 10 pixels of the image, not of the window: (31 + 10) · 3 =
        // 123 and (40 + 10) · 3 = 150.
        QCOMPARE(window->displayObjects->NewestItem()->bounds, QRect(123, 150, 60, 30));

        // The file doesn't hold it, which the user hears.
        QTemporaryDir folder;
        // The first save meets the floating piece and gives one message. The piece is deleted at
        // the end of that round, so the second save gives none.
        for (const int count : {1, 0}) {
            Recorded().messages.clear();
            Recorded().paths << folder.filePath("a.tif");
            window->RunCommand("doCommandSaveAs");
            QVERIFY(!window->IsModified());
            QCOMPARE(Recorded().messages.size(), count);
            window->RunCommand("doCommandSelectAll");
            window->DeleteSelectedObjects();
        }
    }

    /// Copies can be reached, in a smaller image too, and don't hide their original.
    void copiesOfLines()
    {
        TImageWindow *const source = Open(Ramp(200, 200)), *const window = Open(Ramp(60, 60));
        auto *const line = new TLine(150, 170, 199, 199, source);
        source->AddDisplayObject(line);
        line->SetSelected(true);
        source->RunCommand("doCommandDuplicate");
        const auto newest = [](TImageWindow *view) { return static_cast<TLine *>(view->displayObjects->NewestItem()); };
        // An offset of +10 would take the end at (199, 199) out of the image, so the copy moves by
        // −10 instead. The second duplicate starts from the first and must not land on the
        // original again, hence 179.
        QCOMPARE(newest(source)->imageEnd, DPoint(189, 189));
        source->RunCommand("doCommandDuplicate");
        QCOMPARE(newest(source)->imageEnd, DPoint(179, 179));
        source->RunCommand("doCommandCopy");
        window->RunCommand("doCommandPaste");
        const TLine &copy = *newest(window);
        QCOMPARE(copy.imageEnd - copy.imageStart, DPoint(49, 29));
        // At its old place the line would be outside the 60 × 60 image. It is moved but not
        // shortened, and its extent of 49 × 29 fits. Pixel centres have whole coordinates, so the
        // image reaches from −0.5 to 59.5.
        for (const DPoint &end : {copy.imageStart, copy.imageEnd})
            QVERIFY(end.x >= -0.5 && end.y >= -0.5 && end.x <= 59.5 && end.y <= 59.5);
    }

    /// Nothing is lost on any way out of a window.
    void saving()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("slope.tif");
        const auto ramp = Ramp(100, 100);
        TImageWindow *const window = Open(ramp);
        window->SetModified(true);
        const QString title = window->windowTitle();
        const auto isUnsaved = [&] { return window->IsModified() && window->windowTitle() == title; };

        // No path is queued, which counts as cancelling the file dialog. That is no error, so no
        // message appears.
        window->RunCommand("doCommandSave"); // cancelled
        QVERIFY(isUnsaved() && Recorded().messages.isEmpty());
        // An ordinary file takes the place of the folder in the path, so writing below it must
        // fail. This gives a message, and the window stays modified under its old title.
        QFile(folder.filePath("file")).open(QIODevice::WriteOnly);
        Recorded().paths << folder.filePath("file/below.tif");
        window->RunCommand("doCommandSaveAs");
        QVERIFY(isUnsaved() && Recorded().messages.size() == 1);
        Recorded().saveAnswers << TSaveAnswer::kSave; // and cancelled again
        // The user wants to save but then gives no path, so the window must refuse to close.
        QVERIFY(!window->close());
        QVERIFY(isUnsaved() && !QFile::exists(path));

        Recorded().paths << path;
        window->RunCommand("doCommandSaveAs");
        QVERIFY(!window->IsModified() && QFile::exists(path));
        QCOMPARE(window->windowTitle(), window->tagText + " : slope");
        // With the file removed, finding it again after the close proves that closing wrote it.
        QFile::remove(path);
        window->SetModified(true);
        Recorded().saveAnswers << TSaveAnswer::kSave; // unasked into its own file
        QVERIFY(window->close());
        QVERIFY(QFile::exists(path));
    }

private:
    // Images alive when the current test began.
    int mImages = 0;
};

TAVRO_TEST(TEditCommandsTest)
#include "editcommandstest.moc"
