/*
 * Tests the alignment of a drifting picture, given as numbered image files or as a stack.
 * initTestCase writes five shifted images into a folder that the file tests share. Align answers
 * the dialog of the command and hands back the window with the aligned images, on which those
 * tests press buttons or save. The stack test makes its images in memory and uses the command as
 * well as AlignStack itself. The steps in Drifted tell what the alignment has to undo.
 */
#include "core/job.h"
#include "core/openers.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "frame/commands.h"
#include "frame/imagewidget.h"
#include "reconstruction/alignedimageswindow.h"
#include "reconstruction/stackalignment.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QDeadlineTimer>
#include <QLabel>
#include <QTemporaryDir>

#include <cmath>

namespace {

constexpr int kCount = 5;

/// Image i of one picture that drifts by a step from image to image.
TRef<TImage> Drifted(int i)
{
    // Each call with the same i has to give the same image, since results are compared with a
    // fresh one down to a difference of 0. The factor 1000 below lets the image survive being
    // saved as whole numbers.
    TImage noise = Noise(256, 200);
    noise.Smooth();
    noise.Smooth();
    auto image = TRef<TImage>::Adopt(new TImage(noise));
    image->Shift(-1.3f * float(i), 0.6f * float(i));
    *image *= 1000.f;
    return image;
}

TRef<TImageStack> DriftedStack()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < kCount; ++i)
        stack->AddImage(new TStackImage(*Drifted(i), stack.Get()));
    return stack;
}

float Difference(const TImage &first, const TImage &second)
{
    // Subtracts in a copy, so the images compared stay as they are. Differences from −3 to 2 give
    // 3, the largest in size.
    TImage difference(first), other(second);
    difference -= other;
    return std::max(difference.array.Max(), -difference.array.Min());
}

} // namespace

/// Series and stacks from their dialogs to their results.
class TAlignSeriesTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        SetWindowOpener(kPicture, OpenImageWindow);
        for (int i = 0; i < kCount; ++i)
            QCOMPARE(Drifted(i)->SaveAsType(Path("sr_", 1 + 2 * i, ".tif"), kFloat32, false, kSaveTIFFFloat),
                     TSaveResult::kWritten);
    }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    void alignsFiles_data()
    {
        QTest::addColumn<QString>("method");
        QTest::newRow("cross correlation") << "alignCrossCorrelation";
        QTest::newRow("phase correlation") << "alignPhaseCorrelation";
    }

    void alignsFiles()
    {
        QFETCH(QString, method);
        TAlignedImagesWindow *const window = Align({{method, {}}, {"exportImageShifts", {}}});
        QVERIFY(window);
        QCOMPARE(Recorded().messages, QStringList());
        QFile shifts(mFolder.filePath("sr__ImageShifts.txt"));
        QVERIFY(shifts.open(QIODevice::ReadOnly));
        const QList<QByteArray> lines = shifts.readAll().split('\n');
        // The file ends with a line break, so splitting gives one empty piece more than there are
        // images.
        QCOMPARE(lines.size(), kCount + 1);
        QCOMPARE(lines[0], QByteArray("0.0000\t0.0000"));
        const auto shift = [&](int i, int axis) { return lines[i].split('\t')[axis].toDouble(); };
        for (int i = 1; i < kCount; ++i) {
            // The shifts undo the drift of −1.3 and 0.6 per image, so from line to line they grow
            // by 1.3 and fall by 0.6.
            QVERIFY(std::abs(shift(i, 0) - shift(i - 1, 0) - 1.3) < 0.1);
            QVERIFY(std::abs(shift(i, 1) - shift(i - 1, 1) + 0.6) < 0.1);
        }
    }

    void looksThrough()
    {
        TAlignedImagesWindow *const window = Align({});
        QVERIFY(window);
        const auto name = [&] { return window->findChild<QLabel *>("imageName")->text(); };
        const auto press = [&](const char *button) { window->findChild<QPushButton *>(button)->click(); };
        QCOMPARE(name(), QString("sr_001.tif"));
        QTRY_COMPARE(Recorded().changedImage, window->CommandView()->ShownImage());
        press("nextImage");
        QCOMPARE(name(), QString("sr_003.tif"));
        press("previousImage");
        press("previousImage"); // out of use
        QCOMPARE(name(), QString("sr_001.tif"));
        window->findChild<QLineEdit *>("delayTime")->setText("1");
        press("playMovie");
        const auto comesTo = [&](const char *image) { // looked at after each step, which takes a millisecond
            // Turns the event loop by hand for up to 10 seconds and returns the name reached, so a
            // failure shows where the movie stood. A check at longer intervals could miss an image
            // shown so briefly.
            for (QDeadlineTimer deadline(10000); name() != image && !deadline.hasExpired();)
                QCoreApplication::processEvents();
            return name();
        };
        QCOMPARE(comesTo("sr_009.tif"), QString("sr_009.tif"));
        QCOMPARE(comesTo("sr_001.tif"), QString("sr_001.tif")); // and round again

        const QString movie = mFolder.filePath("sr.mpg");
        Recorded().paths = QStringList{movie};
        press("createMovie");
        // Playing is out of use while the movie is recorded; that it can be used again marks the
        // end, when five frames must be in the log.
        QVERIFY(!window->findChild<QPushButton *>("playMovie")->isEnabled());
        QTRY_VERIFY(window->findChild<QPushButton *>("playMovie")->isEnabled());
        QCOMPARE(Recorded().log.count("Recording frame"), kCount);
        QVERIFY(QFileInfo(movie).size() > 1000);

        // Closing ends a movie, and the loop.
        Recorded().paths = QStringList{movie};
        press("createMovie");
        window->close();
        // Carries out the pending deletion of the closed window here, so that the log is complete
        // when the next line reads it.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(Recorded().log.endsWith("Stopping\n"));
    }

    /// To find out how many images there are, one looks through them.
    void inspectsUnfinishedSeries()
    {
        QString shown;
        Recorded().paths = QStringList{Path("sr_", 1, ".tif")};
        // Queued before the command, because RunCommand doesn't return while its modal dialog is
        // open; the step runs in the dialog's own event loop. The inspection is a second modal
        // dialog, so its step too is queued before the button is pressed.
        QTimer::singleShot(0, [&shown] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            dialog->findChild<QPushButton *>("selectImage")->click();
            // Neither 50 images nor the other base name fit the files. The inspection must still
            // open, with the selected image and without a message.
            dialog->findChild<QLineEdit *>("numberOfImages")->setText("50");
            dialog->findChild<QLineEdit *>("baseName")->setText("other");
            QTimer::singleShot(0, [&shown] {
                auto *const inspection = qobject_cast<QDialog *>(QApplication::activeModalWidget());
                shown = inspection->findChild<QLabel *>("imageName")->text();
                inspection->accept();
            });
            dialog->findChild<QPushButton *>("checkImageSeries")->click();
            dialog->reject();
        });
        RunCommand("doCommandAlignImageSeries");
        QCOMPARE(Recorded().messages, QStringList());
        QCOMPARE(shown, QString("sr_001.tif"));
    }

    void writesFiles()
    {
        TAlignedImagesWindow *const window = Align({});
        QVERIFY(window);
        const auto *const view = window->findChild<TImageWidget *>("imageWidget");
        window->saveImages();
        // The numbers go 1, 3, 5, so number 5 is the third image, at index 2 in the window.
        const TRef<TImage> saved = OpenImageFile(Path("sr_aligned_", 5, ".tif"));
        QVERIFY(saved);
        QVERIFY(Difference(*saved, *view->images[2]) <= 1); // whole numbers
        // Experimental images may lie there.
        Recorded().answers = QList<bool>{false};
        window->saveImages();
        QCOMPARE(Recorded().questions.size(), 1);

        Recorded().paths = QStringList{mFolder.filePath("raw_")};
        window->exportImages();
        // Bare floats without a header: 256 · 200 pixels of 4 bytes.
        QCOMPARE(QFileInfo(Path("raw_", 9, ".raw")).size(), qint64(256 * 200 * 4));

        // Of weak images whole numbers would leave nothing.
        for (const TRef<TImage> &image : view->images)
            *image *= 0.001f;
        // The factor takes back the 1000 of Drifted. The saved values must now agree to a
        // millionth, which whole numbers couldn't give.
        window->saveImages();
        QCOMPARE(Recorded().messages, QStringList());
        const TRef<TImage> weak = OpenImageFile(Path("sr_aligned_", 5, ".tif"));
        QVERIFY(weak && Difference(*weak, *view->images[2]) < 1e-6f);
    }

    void refusesOddImages()
    {
        const QString path = Path("sr_", 5, ".tif"), kept = mFolder.filePath("kept");
        // Other tests read the same folder, so the real image is set aside here and put back at
        // the end.
        QVERIFY(QFile::rename(path, kept));
        Noise(20, 20).SaveAsType(path, kFloat32, false, kSaveTIFFFloat);
        QVERIFY(!Align({}));
        QCOMPARE(Recorded().messages,
                 QStringList("The image sr_005.tif has another size or type than the series"));
        // Cut to 60 bytes, the file still exists but can't be read as an image.
        QVERIFY(QFile::resize(path, 60));
        QVERIFY(!Align({}));
        QVERIFY(Recorded().messages.last().startsWith("Canceled. Could not open file sr_005.tif\n"));
        QVERIFY(QFile::remove(path) && QFile::rename(kept, path));
    }

    void alignsStacks()
    {
        const TRef<TImageStack> inMemory = DriftedStack();
        const QString path = mFolder.filePath("stack.mrc");
        // Saved before the alignment, so the file keeps the drifting images for the part on disk
        // below.
        QCOMPARE(inMemory->SaveAsMRC(path), TSaveResult::kWritten);
        inMemory->Show();
        TImageWindow *const window = WaitFor(inMemory->window);
        QVERIFY(window);
        ReconstructionSetup().phaseCorrelationCutoff = 2.5f; // of a series, in 1/Å, which this stack doesn't know
        // Queued ahead of AcceptDialog, to see what the dialog proposes before 0.5 is typed: 0.67,
        // and not the 2.5 of the setup.
        QTimer::singleShot(0, [] {
            QCOMPARE(QApplication::activeModalWidget()->findChild<QLineEdit *>("cutoff")->text(), QString("0.67"));
        });
        AcceptDialog({{"cutoff", "0.5"}});
        window->RunCommand("doAlignStack");
        QVERIFY(inMemory->currentImage->IsModified());
        // The first and fifth image lie four steps of drift apart; the alignment must leave less
        // than 0.3 of that difference.
        QVERIFY(Difference(*inMemory->GetImage(4), *inMemory->GetImage(0))
                < 0.3f * Difference(*Drifted(4), *Drifted(0)));

        // Stopped, it stays as it is.
        const TRef<TImageStack> stopped = DriftedStack();
        {
            const TJobGuard job;
            // Set within the job and taken back before its end, as the flag is global and would
            // stop the alignments below.
            StopFlag = true;
            QVERIFY(!AlignStack(*stopped, 1, 0.5f));
            StopFlag = false;
        }
        QCOMPARE(Difference(*stopped->GetImage(4), *Drifted(4)), 0.f);

        // What the user changes meanwhile stays changed, and is laid onto the others too.
        struct TUser : Host {
            explicit TUser(TImage &changed) : image(changed), before(InstallHost(this)) {}
            ~TUser() override { InstallHost(before); }
            void Log(const QString &text) override
            {
                // The image to be changed is the fourth, at index 3. When the log comes to number
                // 5 it has had its turn, but the stack isn't finished.
                if (!text.contains("image # 5 ")) // after the one that changes
                    return;
                image *= 3;
                image.ValuesChanged();
            }
            TImage &image;
            Host *const before;
        };
        const TRef<TImageStack> changed = DriftedStack();
        {
            const TUser user(*changed->GetImage(3));
            QVERIFY(AlignStack(*changed, 1, 0.5f));
        }
        // inMemory was aligned with the same cutoff of 0.5, so three times its fourth image is
        // what the changed one must look like after its shift.
        TImage brighter(*inMemory->GetImage(3));
        brighter *= 3;
        QVERIFY(Difference(*changed->GetImage(3), brighter) < 0.1f);

        // Of one on disk the result is a new file.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        // With a memory size of 1 the stack counts as too large to load and stays on disk. The
        // true size is put back at once, before the result is opened.
        const auto onDisk = TRef<TImageStack>::Adopt(new TImageStack(path));
        PhysicalMemorySize = memory;
        QVERIFY(onDisk->fileBacked);
        QVERIFY(AlignStack(*onDisk, 1, 0.5f));
        const QString result = onDisk->MakeOutputName("Align");
        // Its images are compared after the file is removed, so they must be in memory by then.
        const auto aligned = TRef<TImageStack>::Adopt(new TImageStack(result));
        QFile::remove(result);
        QCOMPARE(aligned->Count(), kCount);
        for (int i = 0; i < kCount; ++i)
            QCOMPARE(Difference(*aligned->GetImage(i), *inMemory->GetImage(i)), 0.f);
    }

private:
    QString Path(const QString &baseName, int number, const char *extension) const
    {
        return mFolder.filePath(baseName + QString::asprintf("%03d", number) + extension);
    }
    /// The window that the command opens, or none.
    TAlignedImagesWindow *Align(const QList<QPair<QString, QString>> &answers)
    {
        // The dialog is modal, so the path and the answers have to be ready before the command
        // runs. Selecting the first image comes first; 5 images in steps of 2 then mean the
        // numbers 1, 3, 5, 7 and 9, and the caller's answers follow.
        Recorded().paths = QStringList{Path("sr_", 1, ".tif")};
        AcceptDialog(QList<QPair<QString, QString>>{{"selectImage", {}}, {"numberOfImages", QString::number(kCount)},
                                                    {"numberIncrement", "2"}}
                     + answers);
        RunCommand("doCommandAlignImageSeries");
        // A refused series opens no window, and the tests of refusals rely on the null they get
        // then.
        return WindowList.isEmpty() ? nullptr : dynamic_cast<TAlignedImagesWindow *>(WindowList.last());
    }

    QTemporaryDir mFolder;
};

TAVRO_TEST(TAlignSeriesTest)
#include "alignseriestest.moc"
