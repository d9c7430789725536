/*
 * Turns a run of numbered TIFF files into one image stack by way of the menu command and its
 * dialog, and looks through the same files in the inspection dialog. Seven small float images,
 * run_003.tif to run_009.tif, are written once to a temporary folder that the tests share. Tests
 * of the command first lay ready the path to pick and the entries for the dialog, then run it, and
 * judge by the recorded messages and the stack in front. The last test cuts one file short for
 * good, so a test that needs the whole series has to stand before it.
 */
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/commands.h"
#include "frame/imagewidget.h"
#include "reconstruction/inspectiondialog.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/imagewindows.h"

#include <QFile>
#include <QLabel>
#include <QTemporaryDir>

/// A stack from numbered files, through its dialog.
class TNewStackTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // The value carries the file number i, so a single pixel tells which file an image in the
        // stack came from.
        for (int i = 3; i <= 9; ++i)
            NewImage(8, 6, "Source", [i](int x, int) { return x + 10 * i; })->ExportScaled(Path(i), kSaveTIFFFloat);
    }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    void readsASeries()
    {
        // As long as it is: nothing is told about the ten images that are proposed.
        Recorded().paths = QStringList{Path(3)};
        AcceptDialog({{"selectImage", {}}, {"numberOfImages", "7"}});
        RunCommand("doCommandNewImageStack");
        QCOMPARE(Recorded().messages, QStringList());
        const TImageStack *const stack = FrontStack();
        QVERIFY(stack);
        QCOMPARE(stack->title, QString("run_"));
        QCOMPARE(stack->Count(), 7);
        // Index 6 is the seventh image, from file 9: at x = 2 its value is 2 + 10 * 9 = 92.
        QCOMPARE(const_cast<TImageStack *>(stack)->GetImage(6)->PixelValue(2, 3), 92.0f);
        QVERIFY(!stack->currentImage->IsModified());
    }

    void countsImagesNotNumbers()
    {
        Recorded().paths = QStringList{Path(3)};
        AcceptDialog({{"selectImage", {}}, {"numberOfImages", "5"}, {"numberIncrement", "2"}});
        RunCommand("doCommandNewImageStack");
        // Five images in steps of 2 from 3 are the files 3, 5, 7, 9 and 11. The last, 3 + 4 * 2 =
        // 11, isn't there, so no stack may appear.
        QCOMPARE(Recorded().messages,
                 QStringList("The last file run_011.tif does not exist! Error in the number (5) of images?"));
        QVERIFY(!FrontStack());
        Recorded().Clear();
        Recorded().paths = QStringList{Path(3)};
        // Four images end at 3 + 3 * 2 = 9, the last file there is.
        AcceptDialog({{"selectImage", {}}, {"numberOfImages", "4"}, {"numberIncrement", "2"}});
        RunCommand("doCommandNewImageStack");
        QCOMPARE(FrontStack() ? FrontStack()->Count() : 0, 4);
    }

    /// Its images and their transforms, as far as there are files.
    void looksThroughASeries()
    {
        TReconstructionSetup setup;
        TakeSeriesName(Path(7), setup);
        setup.fileFormat = kFromTIFF;
        setup.increment = 2;
        QStringList names;
        // InspectImageSeries returns only after its modal dialog is closed, so the clicks are
        // queued beforehand and run in the dialog's own event loop.
        QTimer::singleShot(0, [&names] {
            QWidget *const dialog = QApplication::activeModalWidget();
            const auto *const name = dialog->findChild<QLabel *>("imageName");
            const auto *const view = dialog->findChild<TImageWidget *>();
            names << name->text();
            for (const char *const button : {"nextImage", "viewFourierTransform", "nextImage", "previousImage"}) {
                dialog->findChild<QAbstractButton *>(button)->click();
                names << name->text() + (view->image->InRealSpace() ? "" : " transformed");
            }
            dialog->findChild<QAbstractButton *>("dismiss")->click();
        });
        InspectImageSeries(setup, nullptr);
        // The second "nextImage" would lead to file 7 + 2 * 2 = 11. The dialog then stays at
        // run_009.tif and leaves one message, and the transformed view lasts when going back to
        // run_007.tif.
        QCOMPARE(names, QStringList({"run_007.tif", "run_009.tif", "run_009.tif transformed",
                                     "run_009.tif transformed", "run_007.tif transformed"}));
        QCOMPARE(Recorded().messages, QStringList("The file run_011.tif does not exist!"));
    }

    void refusesADamagedSeries()
    {
        QFile damaged(Path(8));
        // The file keeps its name but only 60 bytes, so a look at which files exist finds nothing
        // amiss, and only reading it fails.
        QVERIFY(damaged.open(QIODevice::ReadWrite) && damaged.resize(60));
        Recorded().paths = QStringList{Path(3)};
        AcceptDialog({{"selectImage", {}}, {"numberOfImages", "7"}});
        RunCommand("doCommandNewImageStack");
        QCOMPARE(Recorded().messages.size(), 1);
        QVERIFY(Recorded().messages[0].startsWith("Canceled. Could not create an Image from file: run_008.tif"));
        QVERIFY(!FrontStack());

        Recorded().Clear();
        TReconstructionSetup setup;
        TakeSeriesName(Path(8), setup);
        setup.fileFormat = kFromTIFF;
        // Even when its first image can't be loaded the dialog opens, and it has to be dismissed
        // or the call below wouldn't return.
        QTimer::singleShot(0, [] {
            QApplication::activeModalWidget()->findChild<QAbstractButton *>("dismiss")->click();
        });
        InspectImageSeries(setup, nullptr);
        QCOMPARE(Recorded().messages.size(), 1);
        QVERIFY(Recorded().messages[0].startsWith("Failed to load run_008.tif\n"));
    }

private:
    QString Path(int i) const { return mFolder.filePath(QString::asprintf("run_%03d.tif", i)); }
    static TImageStack *FrontStack()
    {
        // Null when no window is in front or when its image belongs to no stack, which is how the
        // tests see that none was made.
        auto *const member = FrontImageWindow ? dynamic_cast<TStackImage *>(FrontImageWindow->ShownImage()) : nullptr;
        return member ? member->stack : nullptr;
    }

    QTemporaryDir mFolder;
};

TAVRO_TEST(TNewStackTest)
#include "newstacktest.moc"
