/*
 * Drives the dialog as a user would, on a series of small noise images, and checks what the setup
 * holds afterwards. A test adapts the setup that init has made, hands a script to Use, which opens
 * the dialog, runs the script in it and closes it, and then reads areas, foci and flags back.
 * Chosen files and shown messages go through Recorded(), so its paths must be filled in before the
 * dialog opens.
 */
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "frame/imagewidget.h"
#include "reconstruction/customizedialog.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QComboBox>
#include <QTemporaryDir>

/// The dialog for the areas and focus values of a series.
class TCustomizeTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void focusValues();
    void typedAreas();
    void draggedAreas();
    void seriesWithoutImages();

private:
    /// Uses the dialog, and then presses OK or Cancel.
    void Use(const std::function<void(QDialog &)> &use, bool accept = true)
    {
        // CustomizeReconstruction blocks until the dialog is closed, so the script is queued first
        // and runs from the dialog's own event loop. The captured references hold because this
        // function is still waiting then. wasUsed stays false if no dialog came up.
        bool wasUsed = false;
        QTimer::singleShot(0, [&] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            use(*dialog);
            wasUsed = true;
            accept ? dialog->accept() : dialog->reject();
        });
        CustomizeReconstruction(*mSetup, nullptr);
        QVERIFY(wasUsed);
    }
    static void Click(QDialog &dialog, const char *button) { dialog.findChild<QAbstractButton *>(button)->click(); }
    static void Type(QDialog &dialog, const char *name, const QString &text)
    {
        auto *const edit = dialog.findChild<QLineEdit *>(name);
        // The old text is selected so that the keys replace it. They arrive one by one, and the
        // dialog sees the numbers on the way to the last.
        edit->selectAll();
        QTest::keyClicks(edit, text);
    }

    std::unique_ptr<TReconstructionSetup> mSetup;
};

/// Five images whose focus steps count double.
void TCustomizeTest::init()
{
    Recorded().Clear();
    mSetup = std::make_unique<TReconstructionSetup>();
    // Nominal foci are 5 · 2 = 10 apart: -100, -90, -80, -70, -60. Images are numbered 0 to 8, and
    // every second one belongs to the five of the tables.
    mSetup->microscope.startFocus = -100;
    mSetup->microscope.focusStep = 5;
    mSetup->increment = 2;
    mSetup->AllocateImageTables(5);
    mSetup->seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 9; ++i)
        mSetup->seriesStack->AddImage(new TStackImage(Noise(200, 100), mSetup->seriesStack.Get()));
    mSetup->multiImage = true;
    mSetup->lastNumber = 8;
}

// The list gives 1, 2.5 and -3 and ends at the word, so the 4 behind it is not used and the fourth
// image keeps its nominal -70. Four clicks lead to the fifth, which gets 7.25 and a lock.
void TCustomizeTest::focusValues()
{
    QTemporaryDir folder;
    QFile file(folder.filePath("foci.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("1\n 2.5\t-3 end 4") > 0);
    file.close();
    Recorded().paths = QStringList(file.fileName());
    const std::vector<float> nominal = mSetup->foundFocusTable;
    const auto edit = [](QDialog &dialog) {
        Click(dialog, "readFocii");
        for (int i = 0; i < 4; ++i)
            Click(dialog, "nextImage");
        Type(dialog, "currentFocus", "7.25");
        Click(dialog, "lockFocus");
    };
    // Cancel must leave table and flag as they were, though the script has read a list and typed a
    // focus.
    Use(edit, false);
    QCOMPARE(mSetup->foundFocusTable, nominal);
    QVERIFY(!mSetup->useCustomFocii);
    Recorded().paths = QStringList(file.fileName());
    Use(edit);
    QCOMPARE(mSetup->foundFocusTable, std::vector<float>({1, 2.5f, -3, -70, 7.25f}));
    QCOMPARE(mSetup->focusLockedTable, std::vector<char>({0, 0, 0, 0, 1}));
    QVERIFY(mSetup->useCustomFocii);
    QCOMPARE(Recorded().messages.last(), QString("The file foci.txt tells the focus of 3 of 5 images: \"end\" is no "
                                                 "number. The others keep theirs"));

    Use([](QDialog &dialog) { Click(dialog, "customizeFocus"); });
    QCOMPARE(mSetup->foundFocusTable, nominal);
    QVERIFY(!mSetup->useCustomFocii);

    // A list with a headline tells nothing, and changes nothing.
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("Focus\n1\n2\n3\n4\n5") > 0);
    file.close();
    Recorded().Clear();
    Recorded().paths = QStringList(file.fileName());
    Use([](QDialog &dialog) { Click(dialog, "readFocii"); });
    QVERIFY(!mSetup->useCustomFocii);
    QCOMPARE(Recorded().messages.size(), 1);
}

void TCustomizeTest::typedAreas()
{
    Use([](QDialog &dialog) {
        Type(dialog, "width", "5000");
        Type(dialog, "height", "20");
        QVERIFY(dialog.findChild<QAbstractButton *>("useEntireImage")->isChecked());
        dialog.findChild<QComboBox *>("areaBox")->setCurrentIndex(1);
        QCOMPARE(dialog.findChild<QLineEdit *>("width")->text(), QString("100"));
        Type(dialog, "height", "64");
    });
    QCOMPARE(mSetup->reconstructionRect, DRect(0, 0, 1, 1));
    // DRect takes top, left, bottom and right as parts of the image. 64 of 100 rows around the
    // middle run from 0.18 to 0.82, and 100 of 200 columns from 0.25 to 0.75.
    QCOMPARE(mSetup->alignmentRect, DRect(0.18, 0.25, 0.82, 0.75));
    // An area of nothing is none, and one outside of the outer one gets all of that.
    mSetup->reconstructionRect = DRect(0, 0, 0.5, 0.2);
    // The second area still has columns 0.25 to 0.75, beyond the outer 0.2, so it gets 0 to 0.2.
    // Its rows overlap and are just cut from 0.82 to 0.5.
    mSetup->normalizationRect = DRect(0.3, 0.3, 0.3, 0.3);
    Use([](QDialog &) {});
    QCOMPARE(mSetup->alignmentRect, DRect(0.18, 0, 0.5, 0.2));
    QCOMPARE(mSetup->normalizationRect, mSetup->reconstructionRect);

    // What is typed on the way to a number leaves the other areas alone.
    mSetup->seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    mSetup->seriesStack->AddImage(new TStackImage(Noise(1200, 64), mSetup->seriesStack.Get()));
    mSetup->reconstructionRect = mSetup->normalizationRect = DRect(0, 0, 1, 1);
    // On the way to 1100 the typed width is 1, 11 and 110. Were the third area cut at each key, it
    // would stay that narrow instead of ending at 1100 of 1200.
    Use([](QDialog &dialog) { Type(dialog, "width", "1100"); });
    QVERIFY(std::abs(mSetup->normalizationRect.Width() - 1100.0 / 1200) < 1e-6);
}

/// The lower right corner of the outer area leaves the others behind, which follow when
/// they are dragged.
void TCustomizeTest::draggedAreas()
{
    Use([](QDialog &dialog) {
        auto *const view = dialog.findChild<TImageWidget *>("imageView");
        const auto drag = [view](DPoint from, DPoint to) {
            const TMapping mapping = view->Mapping().OfEdges();
            const QPoint start = mapping.ToScreen(from).ToPointF().toPoint(), end = mapping.ToScreen(to).ToPointF().toPoint();
            QTest::mousePress(view, Qt::LeftButton, {}, start);
            // A move event names the button that changed, here none, apart from those held down,
            // so the widget takes it as a drag.
            QMouseEvent move(QEvent::MouseMove, end, view->mapToGlobal(end), Qt::NoButton, Qt::LeftButton, {});
            QApplication::sendEvent(view, &move);
            QTest::mouseRelease(view, Qt::LeftButton, {}, end);
        };
        drag({200, 100}, {100, 60});
        QCOMPARE(dialog.findChild<QComboBox *>("areaBox")->currentIndex(), 0);
        drag({50, 40}, {0, 0}); // the left side of the second area
        QCOMPARE(dialog.findChild<QComboBox *>("areaBox")->currentIndex(), 1);
        drag({25, 20}, {190, 90});
    });
    const auto isNear = [](const DRect &a, const DRect &b) {
        return std::abs(a.top - b.top) + std::abs(a.left - b.left) + std::abs(a.bottom - b.bottom)
                   + std::abs(a.right - b.right) < 0.05;
    };
    QVERIFY(isNear(mSetup->reconstructionRect, DRect(0, 0, 0.6, 0.5)));
    QVERIFY(isNear(mSetup->alignmentRect, DRect(0.25, 0.25, 0.6, 0.5)));
    QCOMPARE(mSetup->normalizationRect, mSetup->reconstructionRect);
}

void TCustomizeTest::seriesWithoutImages()
{
    mSetup->seriesStack = TRef<TImageStack>::Adopt(new TImageStack);
    // No dialog may open here, as nothing would close it. Each of the two calls must leave one
    // message instead.
    CustomizeReconstruction(*mSetup, nullptr);
    mSetup->multiImage = false;
    mSetup->seriesDirectory = "/";
    CustomizeReconstruction(*mSetup, nullptr);
    QCOMPARE(Recorded().messages.size(), 2);
}

TAVRO_TEST(TCustomizeTest)
#include "customizetest.moc"
