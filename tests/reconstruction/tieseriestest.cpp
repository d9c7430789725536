/*
 * Drives the dialog that chooses a focal series, with a recording host supplying the chosen path
 * and keeping the messages. Five numbered TIFF files, 7 to 11, are written once; the tests pick
 * the first and let the dialog work out the rest. Input that the dialog accepts must arrive in the
 * set-up, and input that it refuses must make ChooseTIESeries return false.
 */
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "reconstruction/tieseriesdialog.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QTemporaryDir>

/// The dialog before a reconstruction by the transport of intensity.
class TTIESeriesTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase()
    {
        // The pixel values tell the files apart: x = 3 in file 11 holds 3 + 110 = 113.
        for (int i = 7; i <= 11; ++i)
            NewImage(64, 48, "Source", [i](int x, int) { return x + 10 * i; })->ExportScaled(Path(i), kSaveTIFFFloat);
    }
    void init() { Recorded().Clear(); }

    void takesASeries()
    {
        TReconstructionSetup setup;
        setup.numImages = 3;
        Recorded().paths = QStringList(Path(7));
        AcceptDialog({{"selectImage", {}}, {"numImages", "5"}, {"focusStep", "-500"}, {"voltage", "200"},
                      {"sampling", "0.5"}, {"showAlignedImages", {}}});
        QVERIFY(ChooseTIESeries(setup));
        QCOMPARE(Recorded().messages, QStringList());
        // Five images from number 7 on end at 11; the 3 set before the dialog is overridden.
        QCOMPARE(std::make_pair(setup.firstNumber, setup.lastNumber), std::make_pair(7, 11));
        QVERIFY(setup.showAlignedImages);
        QCOMPARE(setup.microscope.wavelength, float(ElectronWavelength(200)));
        QCOMPARE(setup.phaseCorrelationCutoff, 0.67f);
        QCOMPARE(setup.foundFocusTable.size(), std::size_t(5));
        // Four steps of -500 lie between five images.
        QCOMPARE(setup.foundFocusTable[4] - setup.foundFocusTable[0], -2000.f);
        QCOMPARE(ReadSeriesImage(setup, 4)->PixelValue(3, 2), 113.f);
    }

    /// What was decided about each image belongs to the job.
    void keepsCustomFoci()
    {
        TReconstructionSetup setup;
        setup.numImages = 3;
        Recorded().paths = QStringList(Path(7));
        // Both dialogs block in their own event loops, so timers must do the work inside them. The
        // inner timer is queued before the click that opens the second dialog, since that click
        // returns only once the second dialog is closed.
        QTimer::singleShot(0, [] {
            QWidget *const dialog = QApplication::activeModalWidget();
            dialog->findChild<QAbstractButton *>("selectImage")->click();
            QTimer::singleShot(0, [] {
                auto *const customize = qobject_cast<QDialog *>(QApplication::activeModalWidget());
                customize->findChild<QAbstractButton *>("customizeFocus")->click();
                auto *const focus = customize->findChild<QLineEdit *>("currentFocus");
                // Selected text is replaced by the typed keys; otherwise -77 would be added to the
                // old number.
                focus->selectAll();
                QTest::keyClicks(focus, "-77");
                customize->accept();
            });
            dialog->findChild<QAbstractButton *>("customizeReconstruction")->click();
            qobject_cast<QDialog *>(dialog)->accept();
            // Ends the dialog even if accept was refused, so that a failure can't leave the test
            // waiting.
            dialog->close();
        });
        QVERIFY(ChooseTIESeries(setup));
        QVERIFY(setup.useCustomFocii);
        QCOMPARE(setup.foundFocusTable[0], -77.f);
    }

    void staysOpenWithoutTheLastImage()
    {
        TReconstructionSetup setup;
        Recorded().paths = QStringList(Path(7));
        // Six images from 7 on need number 12, which was never written.
        AcceptDialog({{"selectImage", {}}, {"numImages", "6"}});
        QVERIFY(!ChooseTIESeries(setup));
        QCOMPARE(Recorded().messages.size(), 1);
        QVERIFY(Recorded().messages[0].contains("img_0012.tif"));
        Recorded().Clear();
        Recorded().paths = QStringList(Path(7));
        AcceptDialog({{"selectImage", {}}, {"voltage", "0"}});
        QVERIFY(!ChooseTIESeries(setup));
    }

private:
    QString Path(int i) const { return mFolder.filePath(QString::asprintf("img_%04d.tif", i)); }

    QTemporaryDir mFolder;
};

TAVRO_TEST(TTIESeriesTest)
#include "tieseriestest.moc"
