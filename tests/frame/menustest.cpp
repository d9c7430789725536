#include "support/recordinghost.h"
#include "support/test.h"

#include "core/clipboard.h"
#include "core/object.h"
#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/menuform.h"
#include "frame/textwindow.h"
#include "frame/windowlist.h"

#include <QMenu>
#include <QPlainTextEdit>
#include <QSettings>

namespace {

/// A window that shows an image and is no image window.
class TPictureWindow : public TWindow {
public:
    explicit TPictureWindow(const TRef<TImage> &shown) : image(shown) { SetupMenuCallBacks(); }
    TImage *ShownImage() const override { return image.Get(); }

    TRef<TImage> image;
};

/// Which of the entries can be chosen.
QStringList Enabled(const TWindow &window, const QStringList &names)
{
    QStringList enabled;
    for (const QString &name : names)
        if (window.MenuAction(name)->isEnabled())
            enabled << name.mid(6);
    return enabled;
}

} // namespace

class TMenusTest : public QObject {
    Q_OBJECT

private slots:
    void cleanup()
    {
        ResetClipboard();
        QSettings().clear();
    }

    /// The table of the menu bar is complete: names are unique, and so are shortcuts,
    /// since a second one would disable both.
    void namesAndShortcutsAreUnique()
    {
        TWindow window;
        QSet<QString> names, shortcuts;
        int shortcutCount = 0;
        for (const QAction *action : window.findChildren<QAction *>()) {
            if (action->objectName().isEmpty() || action->menu())
                continue;
            QVERIFY2(!names.contains(action->objectName()), qPrintable(action->objectName()));
            QCOMPARE(window.MenuAction(action->objectName()), action);
            names << action->objectName();
            if (!action->shortcut().isEmpty()) {
                shortcuts << action->shortcut().toString();
                ++shortcutCount;
            }
        }
        QCOMPARE(shortcuts.size(), shortcutCount);
        QVERIFY(names.size() > 125);
    }

    void entriesByKindOfWindow()
    {
        const QStringList all{"actionClose", "actionSave", "actionSave_As", "actionPrint", "actionUndo",
                              "actionCut", "actionCopy", "actionPaste", "actionPasteInto", "actionDelete",
                              "actionDuplicate", "actionSelect_All", "actionCreateTable", "actionFFT",
                              "actionImageInfo", "actionAberration_Correction", "actionAnalyze_Aberrations"};
        TWindow window;
        window.SetupMenuCallBacks();
        window.UpdateMenus();
        QCOMPARE(Enabled(window, all), QStringList({"Close", "Print"}));
        SetClipboardObject(new TObject);
        window.UpdateMenus();
        QCOMPARE(Enabled(window, all), QStringList({"Close", "Print", "Paste"}));

        TTextWindow text;
        text.UpdateMenus();
        QCOMPARE(Enabled(text, {"actionSave", "actionCut", "actionCopy", "actionSelect_All"}), QStringList());
        text.editor->insertPlainText("Text");
        text.editor->selectAll();
        text.UpdateMenus();
        QCOMPARE(Enabled(text, {"actionSave", "actionCut", "actionCopy", "actionSelect_All"}),
                 QStringList({"Save", "Cut", "Copy", "Select_All"}));
        // A desktop that shows the menus in a bar of its own tells no more than this.
        text.editor->clear();
        emit text.MenuAction("menuEdit")->menu()->aboutToShow();
        QCOMPARE(Enabled(text, {"actionSave", "actionCut"}), QStringList("Save"));
    }

    /// Behind every entry stands a row of the tables of commands, or what every kind of
    /// document does in its own way. Names and codes lead to one row each.
    void everyEntryHasACommand()
    {
        TWindow window;
        QSet<QByteArray> names;
        QSet<TCode> codes;
        int rows = 0, codeCount = 0;
        for (const TCommandTable &table : CommandTables()) {
            for (const TCommand &row : table) {
                names << row.name;
                ++rows;
                if (row.code) {
                    codes << row.code;
                    ++codeCount;
                }
            }
        }
        QCOMPARE(names.size(), rows);
        QCOMPARE(codes.size(), codeCount);
        for (const QByteArray &command : TMenuForm::Commands())
            QVERIFY2(names.contains(command) || window.HasCommand(command), command);
    }

    /// Rows run on every window that shows an image. What they need, they say; entries
    /// without it are grey, and so are submenus without a usable entry.
    void rowsRunOnEveryImage()
    {
        const auto image = TRef<TImage>::Adopt(new TImage(4, 3));
        image->SetPixel(1, 1, 9);
        TPictureWindow window(image);
        const QStringList entries{"actionSmooth", "actionFFT", "actionReal_Part", "actionMin_and_Max",
                                  "action_New"};
        QCOMPARE(Enabled(window, entries), QStringList({"Smooth", "Min_and_Max", "_New"}));
        QVERIFY(window.MenuAction("menuSpatial_Filters")->isEnabled());
        QVERIFY(!window.MenuAction("menuComplex_Display_Mode")->isEnabled());

        Recorded().Clear();
        window.MenuAction("actionMin_and_Max")->trigger();
        image->SetRealSpace(false); // places are those of the picture
        window.MenuAction("actionMin_and_Max")->trigger();
        image->SetRealSpace(true);
        const QString text = "Min = 0.000000 at (0,0)\nMax = 9.000000 at (1,1)\n";
        QCOMPARE(Recorded().log, text + text);
        image->MakeComplex();
        window.UpdateMenus();
        QCOMPARE(Enabled(window, entries), QStringList({"Real_Part", "Min_and_Max", "_New"}));
        QVERIFY(window.MenuAction("complexModulus")->isChecked());
        window.MenuAction("complexPhase")->trigger();
        QCOMPARE(image->complexDisplayMode, int(kShowPhase));
        QVERIFY(window.MenuAction("complexPhase")->isChecked());
        QVERIFY(!window.MenuAction("complexModulus")->isChecked());

        TWindow empty;
        empty.SetupMenuCallBacks();
        QCOMPARE(Enabled(empty, entries), QStringList("_New"));
        QVERIFY(!empty.MenuAction("menuSpatial_Filters")->isEnabled());
        QVERIFY(!empty.RunCommand("doReportMinMax"));
        QVERIFY(!RunCommand(TCommand{"doLater"}, &window)); // to come
    }

    /// After a command the menus are up to date without having been opened, so that
    /// the shortcut of Paste works after a copy.
    void commandsRefreshTheMenus()
    {
        TPictureWindow window(TRef<TImage>::Adopt(new TImage(4, 3)));
        window.UpdateMenus();
        SetClipboardObject(new TObject);
        QVERIFY(!window.MenuAction("actionPaste")->isEnabled());
        window.MenuAction("actionMin_and_Max")->trigger();
        QVERIFY(window.MenuAction("actionPaste")->isEnabled());
    }

    void recentFiles()
    {
        TWindow window;
        window.SetupMenuCallBacks();
        const auto texts = [&window] {
            QStringList visible;
            for (const QAction *action : window.MenuAction("menuOpen_Recent")->menu()->actions())
                if (action->isVisible())
                    visible << action->text();
            return visible;
        };
        QCOMPARE(texts(), QStringList());
        AddRecentFile("/data/a & b.tif");
        AddRecentFile("/data/second.dm3");
        AddRecentFile("/data/a & b.tif");
        QCOMPARE(texts(), QStringList({"&1 a && b.tif", "&2 second.dm3"}));
        for (int i = 1; i <= 9; ++i)
            AddRecentFile(QString("/data/%1.mrc").arg(i));
        QCOMPARE(texts().size(), 8);
        QCOMPARE(texts().first(), QString("&1 9.mrc"));
        QCOMPARE(texts().last(), QString("&8 2.mrc"));
        QCOMPARE(window.recentFileActions[7]->data().toString(), QString("/data/2.mrc"));
    }
};

TAVRO_TEST(TMenusTest)
#include "menustest.moc"
