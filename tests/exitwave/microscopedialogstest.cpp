/*
 * Works the dialogs for the list of microscopes and for the default one as a user would, and
 * checks what reaches the global list, the default and the stored settings. Use starts a command
 * and acts in its dialog from a timer, because the command doesn't return while the dialog is
 * open. The tests then empty the globals and read them again, so that they see what was stored and
 * not what was left in memory.
 */
#include "documents/reconstructionsetup.h"
#include "frame/commands.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTableWidget>
#include <QToolButton>

class TMicroscopeDialogsTest : public QObject {
    Q_OBJECT
private slots:
    void cleanupTestCase();
    void list();
    void defaultMicroscope();

private:
    /// Runs the command, and does something in its dialog, which then has to be closed.
    void Use(const char *command, const std::function<void(QDialog &, QTableWidget &)> &use)
    {
        bool wasUsed = false;
        // The timer fires in the event loop of the dialog. Capturing by reference works because
        // RunCommand is still running then.
        QTimer::singleShot(0, [&] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            use(*dialog, *dialog->findChild<QTableWidget *>("tableWidget"));
            wasUsed = true;
            // A dialog left open would block RunCommand for good. A failing QVERIFY inside use
            // returns from use alone, so this is reached then too.
            if (dialog->isVisible())
                dialog->reject();
        });
        QVERIFY(RunCommand(command));
        QVERIFY(wasUsed);
    }
    static void PressOK(QDialog &dialog)
    {
        dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
    }
};

void TMicroscopeDialogsTest::cleanupTestCase()
{
    // The globals and the stored settings outlast this class, so both are put back.
    SetMicroscopeList({});
    ReadMicroscopeList();
    SetDefaultMicroscope({});
}

void TMicroscopeDialogsTest::list()
{
    SetMicroscopeList({{"first"}, {"second", 200, 1.2345678f}});
    Use("doCommandShowMicroscopes", [](QDialog &dialog, QTableWidget &table) {
        QVERIFY(!dialog.findChild<QToolButton *>("deleteRow")->isEnabled());
        dialog.findChild<QToolButton *>("addRow")->click();
        QCOMPARE(table.item(2, 0)->text(), QString("Name"));
        // Cells show six digits, but the stored value keeps all of them, as the check after
        // reading shows: an untouched cell must not be written back rounded.
        QCOMPARE(table.item(1, 2)->text(), QString("1.23457"));
        // Text, zero, negative and infinite voltages each keep the dialog open.
        for (const char *const voltage : {"abc", "0", "-5", "inf"}) {
            table.item(2, 1)->setText(voltage);
            PressOK(dialog);
            QVERIFY(dialog.isVisible());
        }
        // What is still being typed counts.
        table.setCurrentCell(2, 1);
        table.editItem(table.item(2, 1));
        // The line edit exists while the cell is being edited. OK has to commit it first, and
        // "80,5" with a decimal comma counts as 80.5.
        auto *const editor = table.findChild<QLineEdit *>();
        editor->selectAll();
        QTest::keyClicks(editor, "80,5");
        PressOK(dialog);
        QVERIFY(!dialog.isVisible());
    });
    MicroscopeList.clear();
    ReadMicroscopeList();
    QCOMPARE(MicroscopeList.size(), std::size_t(3));
    QCOMPARE(MicroscopeList[1].cs, 1.2345678f);
    QCOMPARE(MicroscopeList[2].voltage, 80.5f);

    // The default counts at once, also when the list is then cancelled.
    Use("doCommandShowMicroscopes", [](QDialog &dialog, QTableWidget &table) {
        table.selectRow(1);
        // Makes the second microscope the default and then deletes its row. Use cancels the
        // dialog, so the list keeps its three entries while the new default stays.
        dialog.findChild<QPushButton *>("pushButton")->click();
        dialog.findChild<QToolButton *>("deleteRow")->click();
        QCOMPARE(table.rowCount(), 2);
    });
    QCOMPARE(MicroscopeList.size(), std::size_t(3));
    DefaultMicroscope = {};
    ReadDefaultMicroscope();
    QCOMPARE(DefaultMicroscope.name, QString("second"));
    QCOMPARE(ReconstructionSetup().microscope.voltage, 200.f);
}

void TMicroscopeDialogsTest::defaultMicroscope()
{
    SetDefaultMicroscope({"mine", 200, 1.2345678f, 0, 30, 0.2f, 2});
    Use("doCommandShowDefaultMicroscope", [](QDialog &dialog, QTableWidget &table) {
        QCOMPARE(table.item(5, 0)->text(), QString("0.2"));
        // Each field has a row of its own here. An aperture of 0 is refused, and the dialog stays
        // open for another try.
        table.item(6, 0)->setText("0");
        PressOK(dialog);
        QVERIFY(dialog.isVisible());
        table.item(6, 0)->setText("1.8");
        table.item(4, 0)->setText("44");
        PressOK(dialog);
    });
    const MicroscopeEntry expected{"mine", 200, 1.2345678f, 0, 44, 0.2f, 1.8f};
    QCOMPARE(DefaultMicroscopeEntry().focusSpread, 44.f);
    // The spherical aberration was not touched and must come back with all its digits.
    QCOMPARE(DefaultMicroscopeEntry().cs, expected.cs);
    QCOMPARE(ReconstructionSetup().microscope.aperture, 1.8f);
}

TAVRO_TEST(TMicroscopeDialogsTest)
#include "microscopedialogstest.moc"
