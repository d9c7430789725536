/*
 * Plays a user who picks an image series for a reconstruction, and checks what the set-up, the
 * fields and the recorded messages hold afterwards. A small dialog ties together a set-up, a form
 * and the input object under test; the tests choose a path or an open stack, type into fields,
 * call Check() and read images back through the set-up. Five numbered TIFF files and one MRC stack
 * are written at the start, with pixel values that tell the images apart. The tests share that
 * folder and what earlier ones leave in it, while recorded state and windows are cleared between
 * them.
 */
#include "core/openers.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/controls.h"
#include "frame/recordform.h"
#include "reconstruction/series.h"
#include "reconstruction/seriesinput.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <QWheelEvent>

namespace {

/// With the controls of a reconstruction.
struct TSeriesForm : QDialog {
    // The rows come first and the input object last, so that it gets a form that already has its
    // controls. The names given here are those that Edit(), Type() and Choose() look up.
    TSeriesForm()
    {
        form.Row(Named(new QPushButton, "selectImage"));
        form.Row(Named(stacks, "selectDisplayedImageStack"));
        form.Row(Named(new QLabel, "fileName"));
        form.Text("baseName", "", setup.baseName);
        form.Number("numImages", "", setup.numImages, 1, kMostSeriesImages);
        form.Number("increment", "", setup.increment, 1, kMostSeriesImages);
        form.Number("sampling", "", setup.sampling, TRecordForm::kAboveZero);
        form.Number("startingFocus", "", setup.microscope.startFocus);
        form.Number("focusStep", "", setup.microscope.focusStep);
        form.Row(Named(new QLineEdit, "startingNumber"));
        form.Row(Named(new QLineEdit, "endingNumber"));
        ok = form.Buttons()->button(QDialogButtonBox::Ok);
        input = std::make_unique<TSeriesInput>(setup, form);
    }
    // The path is laid down as the recorded answer before the click asks for it. An empty path
    // acts as Cancel.
    void Choose(const QString &path)
    {
        Recorded().paths = QStringList{path};
        findChild<QPushButton *>("selectImage")->click();
    }
    QLineEdit *Edit(const char *name) { return findChild<QLineEdit *>(name); }
    // setText() emits textChanged but not textEdited, so code that listens for the latter alone
    // would miss what the tests type.
    void Type(const char *name, const QString &text) { Edit(name)->setText(text); }
    /// The value that all pixels of the images have.
    QList<double> Values()
    {
        QList<double> values;
        for (int i = 0; i < CountSeriesImages(setup); ++i) {
            // Images come from the set-up and not from the fields, which is why the tests call
            // Check() between typing and comparing.
            const TRef<TImage> image = ReadSeriesImage(setup, i);
            // An image that can't be read leaves -1, a value that no source image has, so the
            // place in the list tells which one failed.
            values << (image ? image->PixelValue(3, 3) : -1);
        }
        return values;
    }

    // Members are destroyed in reverse order: the input object goes first, while the form and the
    // set-up that it was given still exist.
    TReconstructionSetup setup;
    TRecordForm form{this};
    QComboBox *const stacks = new QComboBox;
    QPushButton *ok;
    std::unique_ptr<TSeriesInput> input;
};

} // namespace

/// All roads into a series.
class TSeriesInputTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        SetWindowOpener(kPicture, OpenImageWindow);
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // The numbers 3, 5, 7, 9 and 11 serve as file number and pixel value at once. Their gaps
        // of two make a series that needs an increment of 2.
        for (int i = 3; i <= 11; i += 2) {
            const TRef<TImage> image = NewImage(8, 6, "Source", [i](int, int) { return i; });
            // 0.05 nm is 0.5 Angstrom, the sampling that stacks() expects to see in the form.
            image->SetCalibration(0.05, 0.05, kNanometre);
            image->SaveAsType(Path(i), kFloat32, false, kSaveTIFFFloat);
            stack->AddImage(new TStackImage(*image, stack.Get()));
        }
        QCOMPARE(stack->SaveAsMRC(mFolder.filePath("all.mrc")), TSaveResult::kWritten);
    }
    void init() { Recorded().Clear(); }
    // A window left open could add its stack to the list in the next dialog, and the tests count
    // on the length and order of that list.
    void cleanup() { CloseAll(); }

    // With first number 3 and increment 2, six images would end at 3 + 5 * 2 = 13, for which there
    // is no file; five end at 11 and pass.
    void numberedFiles()
    {
        TSeriesForm dialog;
        QVERIFY(!dialog.ok->isEnabled() && !dialog.input->Check());
        dialog.Type("increment", "2"); // before the choice
        dialog.Choose(Path(3));
        QVERIFY(dialog.ok->isEnabled());
        QCOMPARE(dialog.Edit("baseName")->text(), QString("img_"));
        dialog.Type("numImages", "6");
        QVERIFY(!dialog.input->Check());
        dialog.Type("numImages", "5");
        QVERIFY(dialog.input->Check());
        QCOMPARE(dialog.Values(), (QList<double>{3, 5, 7, 9, 11}));
        QCOMPARE(dialog.setup.lastNumber, 11);
        dialog.Type("baseName", "img");
        QVERIFY(!dialog.input->Check());
        // There are just two messages although Check() has failed three times: the first call,
        // before a series was chosen, failed silently.
        QCOMPARE(Recorded().messages,
                 (QStringList{"The last file img_013.tif does not exist! Error in the number (6) of images?",
                              "The first file img005.tif does not exist! Error in the base name?"}));
        // Neither Cancel nor a senseless number changes the series.
        dialog.Type("baseName", "img_");
        dialog.Choose({});
        QVERIFY(dialog.input->Check());
        // The field allows 1 and more. Check() refuses 0 and the set-up keeps the 5 it had.
        dialog.Type("numImages", "0");
        QVERIFY(!dialog.input->Check());
        QCOMPARE(dialog.setup.numImages, 5);
        // A file that can't be read does.
        dialog.Type("numImages", "5");
        // The temporary QFile creates the file and closes it at the end of the statement, so an
        // empty file with a numbered name is left to choose.
        QFile(mFolder.filePath("bad_1.tif")).open(QIODevice::WriteOnly);
        dialog.Choose(mFolder.filePath("bad_1.tif"));
        QVERIFY(!dialog.ok->isEnabled());
    }

    // These ways lead to the same five images, so stacks() can ask for the same sampling, values
    // and folder after each of them.
    void stacks_data()
    {
        QTest::addColumn<QString>("kind");
        for (const char *const kind : {"file", "file of another name", "shown", "set-up"})
            QTest::newRow(kind) << kind;
    }

    void stacks()
    {
        QFETCH(QString, kind);
        const QString file = mFolder.filePath(kind == "file of another name" ? "all.st" : "all.mrc");
        // QFile::copy() doesn't overwrite. Where the target is all.mrc itself the call changes
        // nothing; it makes a new file for all.st alone.
        QFile::copy(mFolder.filePath("all.mrc"), file);
        TRef<TImageStack> shown;
        if (kind == "shown") {
            shown = TRef<TImageStack>::Adopt(new TImageStack(file));
            shown->Show();
            QVERIFY(WaitFor(shown->window));
        }
        TSeriesForm dialog;
        if (kind == "shown") {
            QCOMPARE(dialog.stacks->count(), 2);
            dialog.stacks->setCurrentIndex(1);
            // setCurrentIndex() doesn't emit activated(), which Qt reserves for a choice by the
            // user, so the test has to send it.
            emit dialog.stacks->activated(1);
        } else {
            dialog.Choose(kind == "set-up" ? SetupTextFor(file) : file);
        }
        QCOMPARE(Recorded().messages + Recorded().questions, QStringList());
        QVERIFY(!shown || shown->GetImage(4)->unitCode == kAngstrom);
        // The file itself tells how many images a stack has, so that field is locked, unlike with
        // numbered files.
        QVERIFY(dialog.ok->isEnabled() && !dialog.Edit("numImages")->isEnabled());
        QCOMPARE(dialog.Edit("sampling")->text(), QString("0.5"));
        QVERIFY(dialog.input->Check());
        QCOMPARE(dialog.Values(), (QList<double>{3, 5, 7, 9, 11}));
        QCOMPARE(QDir(dialog.setup.seriesDirectory), QDir(mFolder.path()));
        // Numbers within a stack start at 1. An end at 6 is beyond the five images and gives one
        // message; 2 to 4 takes the values 5, 7 and 9, and the focus table shrinks to three
        // entries.
        dialog.Type("startingNumber", "2");
        dialog.Type("endingNumber", "6");
        QVERIFY(!dialog.input->Check());
        QCOMPARE(Recorded().messages.size(), 1);
        dialog.Type("endingNumber", "4");
        QVERIFY(dialog.input->Check());
        QCOMPARE(dialog.Values(), (QList<double>{5, 7, 9}));
        QCOMPARE(dialog.setup.foundFocusTable.size(), size_t(3));

        // Once its last image is removed, the stack must no longer be offered, though its window
        // is still open.
        while (shown && shown->Count() > 0)
            shown->Remove(shown->GetImage(0));
        QCOMPARE(TSeriesForm().stacks->count(), 1); // the window shows an image of no stack
    }

    /// Copies of the set-up keep it only then. Its text names no file of raw data, whose layout isn't known any more.
    void unsavedStack()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(mFolder.filePath("all.mrc")));
        stack->Show();
        QVERIFY(WaitFor(stack->window));
        // A saved stack can be read again from its file, so a copy of the set-up drops it. With
        // unsaved changes, or an origin that isn't known, the copy has to hold on to the stack
        // itself.
        enum TCase { kSaved, kChanged, kRaw };
        for (const TCase now : {kSaved, kChanged, kRaw}) {
            stack->currentImage->SetModified(now == kChanged);
            stack->currentImage->origin.sourceFormat = now == kRaw ? kFromNowhere : kFromMRC;
            TSeriesForm dialog;
            dialog.stacks->setCurrentIndex(1);
            emit dialog.stacks->activated(1);
            QCOMPARE(bool(TReconstructionSetup(dialog.setup).seriesStack), now != kSaved);
            QCOMPARE(QFileInfo(dialog.setup.seriesPath).isFile(), now != kRaw);
            // Choosing a file replaces the stack in all three cases, so that images of the earlier
            // choice can't linger in a copy.
            dialog.Choose(mFolder.filePath("all.mrc"));
            QVERIFY(!TReconstructionSetup(dialog.setup).seriesStack);
        }
    }

    /// It begins where the user has said, also when it is read again.
    void partOfRawFile()
    {
        const QString path = mFolder.filePath("all.raw");
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        // Six images of 8 x 6 pixels follow each other, one byte a pixel, filled with 0 to 5.
        // Counted from 1, images 3 to 5 therefore hold 2, 3 and 4.
        for (char value = 0; value < 6; ++value)
            file.write(QByteArray(6 * 8, value));
        file.close();
        // The call runs when the modal import dialog has started its event loop, inside
        // SetupTextFor(). Until then there is no active modal widget to find.
        QTimer::singleShot(0, [] {
            QWidget *const dialog = QApplication::activeModalWidget();
            // Entries of the list start at 0 and the type numbers at 1, hence the difference of
            // one.
            dialog->findChild<QComboBox *>("dataType")->setCurrentIndex(kUInt8 - 1);
            dialog->findChild<QGroupBox *>("multiImageFile")->setChecked(true);
        });
        AcceptDialog({{"imageWidth", "8"}, {"imageHeight", "6"}, {"readFrom", "3"}, {"readTo", "5"}});
        const QString text = SetupTextFor(path);
        TSeriesForm dialog;
        // No further answers for an import dialog are prepared, so the layout and the range must
        // be known from before.
        dialog.Choose(text);
        QCOMPARE(dialog.Values(), (QList<double>{2, 3, 4}));
    }

    /// Its text names the folder where it was.
    void movedSeries()
    {
        QFile text(SetupTextFor(mFolder.filePath("all.mrc")));
        QVERIFY(text.open(QIODevice::ReadOnly));
        const QByteArray lines = text.readAll();
        QTemporaryDir other;
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // The value 20 occurs in no image of the first folder, so a single pixel tells which of
        // the two files was read.
        for (int i = 0; i < 5; ++i)
            stack->AddImage(new TStackImage(*NewImage(8, 6, "Source", [](int, int) { return 20; }), stack.Get()));
        QCOMPARE(stack->SaveAsMRC(other.filePath("all.mrc")), TSaveResult::kWritten);
        // A failed check inside the lambda returns from the lambda alone. The log line is then
        // missing, and the counts at the end notice it.
        const auto choose = [&](const QString &namedFolder) {
            QFile moved(other.filePath("Reconstruction.txt"));
            QVERIFY(moved.open(QIODevice::WriteOnly));
            moved.write(QByteArray(lines).replace(mFolder.path().toUtf8(), namedFolder.toUtf8()));
            moved.close();
            TSeriesForm dialog;
            dialog.Choose(moved.fileName());
            QVERIFY(dialog.input->Check());
            const bool isBeside = dialog.Values()[0] == 20;
            QCOMPARE(QDir(dialog.setup.seriesDirectory), QDir(isBeside ? other.path() : mFolder.path()));
            Recorded().log += isBeside ? "beside\n" : "named\n";
        };
        // If the named folder is gone, or is the one where the text lies, there is nothing to
        // decide and no question may come.
        choose(mFolder.filePath("gone"));
        choose(other.path());
        QCOMPARE(Recorded().questions, QStringList());
        // Now both folders have the file. The first answer takes the one beside the text and the
        // second the named one, which makes three times "beside" and a last "named".
        Recorded().answers = {true, false};
        choose(mFolder.path());
        choose(mFolder.path());
        QCOMPARE(Recorded().questions.size(), 2);
        QCOMPARE(Recorded().log.count("beside\n"), 3);
        QVERIFY(Recorded().log.endsWith("named\n"));
    }

    /// A list has the name of the series; that of its files goes on.
    void companionList()
    {
        for (int i = 12; i <= 13; ++i) {
            QFile file(mFolder.filePath(QString("si_f%1.dat").arg(i)));
            QVERIFY(file.open(QIODevice::WriteOnly));
            file.write(QByteArray(32 * 32 * 2, '\1'));
        }
        QFile list(mFolder.filePath("si.mal"));
        QVERIFY(list.open(QIODevice::WriteOnly));
        list.write("si\nf\n-\n0,32,0\n0.02\n-\n-\n-\n-\n200\n1\n0.3\n4\n15\n-\n2\n-200\n10\n12\n-\n-\n-\n-\n-\n-\nON\n");
        list.close();
        TSeriesForm dialog;
        // The question about the list is answered with yes, and the import dialog for the raw file
        // is accepted as it stands.
        Recorded().answers = {true};
        AcceptDialog();
        dialog.Choose(mFolder.filePath("si_f12.dat"));
        QCOMPARE(Recorded().questions, QStringList("Do you want to use existing MAL file ?"));
        QCOMPARE(dialog.setup.microscope.voltage, 200.f);
        QVERIFY(dialog.input->Check());
        QCOMPARE(SeriesImageName(dialog.setup, 1), QString("si_f13.dat"));
    }

    /// A number that can't be is corrected before anything else is chosen.
    void senselessNumber()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(mFolder.filePath("all.mrc")));
        stack->Show();
        QVERIFY(WaitFor(stack->window));
        TSeriesForm dialog;
        dialog.Choose(Path(3));
        // Sampling must be above zero, so this entry blocks the choice of a stack below: the list
        // goes back to its first entry and the numbered files stay.
        dialog.Type("sampling", "0");
        dialog.Type("increment", "2");
        dialog.stacks->setCurrentIndex(1);
        emit dialog.stacks->activated(1);
        QCOMPARE(dialog.stacks->currentIndex(), 0);
        QVERIFY(!dialog.setup.multiImage);
        QCOMPARE(dialog.Edit("increment")->text(), QString("2"));
        // The wheel chooses nothing either, while the keyboard is elsewhere.
        QWheelEvent wheel({1, 1}, {1, 1}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        // A turn by -120 is one notch towards the next entry. sendEvent() delivers it at once, so
        // the index can be compared right after it.
        QCoreApplication::sendEvent(dialog.stacks, &wheel);
        QCOMPARE(dialog.stacks->currentIndex(), 0);
    }

    /// As long as the same images take part.
    void keepsFocusSetByHand()
    {
        TSeriesForm dialog;
        dialog.Choose(mFolder.filePath("all.mrc"));
        // The third image is two steps from the first, so its focus is the start focus plus 2 *
        // -50.
        dialog.Type("focusStep", "-50");
        QVERIFY(dialog.input->Check());
        QCOMPARE(dialog.setup.foundFocusTable[2], dialog.setup.microscope.startFocus - 100);
        dialog.setup.foundFocusTable[2] = 7;
        dialog.setup.focusLockedTable[2] = true;
        dialog.setup.useCustomFocii = true;
        // The set-up was changed behind the back of the fields, so they have to be filled again.
        // Check() must then take "N/A" as no entry and keep the step of -50.
        dialog.input->ShowSeries();
        QCOMPARE(dialog.Edit("focusStep")->text(), QString("N/A"));
        QVERIFY(dialog.input->Check());
        QCOMPARE(dialog.setup.foundFocusTable[2], 7.f);
        QCOMPARE(dialog.setup.microscope.focusStep, -50.f);
        // Leaving out the first image makes entry 2 of the table belong to another image, so the
        // focus and the lock set by hand must go.
        dialog.Type("startingNumber", "2");
        QVERIFY(dialog.input->Check());
        QVERIFY(!dialog.setup.useCustomFocii && !dialog.setup.focusLockedTable[2]);
        QVERIFY(dialog.Edit("focusStep")->isEnabled());
    }

    /// Nobody could switch it off in a dialog without a control for it.
    void backgroundOfOtherSeries()
    {
        TSeriesForm dialog;
        dialog.Choose(SetupTextFor(mFolder.filePath("all.mrc")));
        QVERIFY(dialog.setup.subtractBackground);
        dialog.Choose(Path(3));
        QVERIFY(!dialog.setup.subtractBackground);
        QCOMPARE(dialog.setup.backgroundValue, 0.f);
    }

private:
    QString Path(int i) const { return mFolder.filePath(QString::asprintf("img_%03d.tif", i)); }
    /// As a job on the file has left it.
    QString SetupTextFor(const QString &file) const
    {
        // Returns an empty path if the series isn't accepted, which makes a later Choose() act as
        // Cancel. Each call overwrites the same file, so the result of an earlier call must be
        // used before.
        TSeriesForm job;
        job.Choose(file);
        if (!job.input->Check())
            return {};
        job.setup.subtractBackground = true;
        job.setup.backgroundValue = 2;
        ShowReconstructionLog("Reconstruction.txt", job.setup);
        // The log window was opened last, so it is at the end of the list. It stays open until
        // cleanup().
        const QString text = WindowList.last()->findChild<QPlainTextEdit *>()->toPlainText();
        const QString path = mFolder.filePath("Reconstruction.txt");
        QFile saved(path);
        saved.open(QIODevice::WriteOnly);
        saved.write(text.toUtf8());
        return path;
    }

    QTemporaryDir mFolder;
};

TAVRO_TEST(TSeriesInputTest)
#include "seriesinputtest.moc"
