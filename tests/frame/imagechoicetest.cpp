/*
 * Checks the combo box by which a form lets the user pick an open image. The windows are shown
 * before the boxes are made, so that they can be listed. The references bound to the boxes change
 * once the form is accepted, not while the user is choosing.
 */
#include "frame/imagechoice.h"

#include "core/openers.h"
#include "documents/imagestack.h"
#include "frame/recordform.h"
#include "support/imagewindows.h"
#include "support/test.h"

#include <QComboBox>

class TImageChoiceTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup() { CloseAll(); }

    void listsOpenImages()
    {
        const auto value = [](int, int) { return 1; };
        const auto first = NewImage(8, 8, "First", value), last = NewImage(8, 8, "Last", value);
        const auto series = TRef<TImageStack>::Adopt(new TImageStack);
        series->AddImage(new TStackImage(*first, series.Get()));
        series->SetName("Series");
        first->Show();
        series->Show();
        last->Show();

        // Covers an empty reference, an image without a window and a box without entries beside
        // the plain case.
        TRef<TImage> ofAll = last, ofPlain, ofPane = NewImage(8, 8, "Pane", value), ofNone, kept = first;
        TRecordForm form("TTestDialog", "Test");
        QComboBox *const all = ImageChoice(form, "all", "", ofAll, {Code("imag"), Code("stkI")});
        QComboBox *const plain = ImageChoice(form, "plain", "", ofPlain, {Code("imag")});
        const QComboBox *const pane = ImageChoice(form, "pane", "", ofPane, {Code("stkI")});
        QCOMPARE(ImageChoice(form, "none", "", ofNone, {Code("sect")})->count(), 0);
        ImageChoice(form, "kept", "", kept, {Code("imag")})->setEnabled(false);
        QCOMPARE(all->count(), 3);
        QVERIFY(all->itemText(1).endsWith(" : Series"));
        QCOMPARE(all->currentIndex(), 2);
        // The stack is left out here. An empty reference starts on the first entry.
        QCOMPARE(plain->count(), 2);
        QCOMPARE(plain->currentIndex(), 0);
        // An image neither shown nor of the listed type is still offered if the reference holds
        // it.
        QCOMPARE(pane->currentText(), QString("Pane"));

        all->setCurrentIndex(1);
        QCOMPARE(ofAll.Get(), last.Get());
        AcceptDialog();
        QVERIFY(form.Run());
        // Choosing a stack gives its current image and not the stack.
        QCOMPARE(ofAll.Get(), static_cast<TImage *>(series->currentImage));
        QCOMPARE(ofPlain.Get(), first.Get());
        QCOMPARE(ofPane->name, QString("Pane"));
        QVERIFY(!ofNone);
        QCOMPARE(kept.Get(), first.Get());
    }
};

TAVRO_TEST(TImageChoiceTest)
#include "imagechoicetest.moc"
