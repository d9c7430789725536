#include "support/recordinghost.h"
#include "support/test.h"

#include "core/clipboard.h"
#include "core/object.h"
#include "frame/textwindow.h"
#include "frame/windowlist.h"

#include <QMenu>
#include <QPlainTextEdit>
#include <QSettings>

namespace {

/// A kind of window with one command from the menus.
class TSharpener : public TWindow {
    Q_OBJECT

public:
    TSharpener() { SetupMenuCallBacks(); }
    int sharpened = 0;

public slots:
    void doSharpen() { ++sharpened; }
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
        QCOMPARE(Enabled(window, all), QStringList({"Close", "Print", "Copy", "Duplicate"}));
        SetClipboardObject(new TObject);
        window.UpdateMenus();
        QCOMPARE(Enabled(window, all),
                 QStringList({"Close", "Print", "Copy", "Paste", "PasteInto", "Duplicate"}));

        TTextWindow text;
        text.UpdateMenus();
        QCOMPARE(Enabled(text, {"actionSave", "actionCut", "actionCopy", "actionSelect_All"}), QStringList());
        text.editor->insertPlainText("Text");
        text.editor->selectAll();
        text.UpdateMenus();
        QCOMPARE(Enabled(text, {"actionSave", "actionCut", "actionCopy", "actionSelect_All"}),
                 QStringList({"Save", "Cut", "Copy", "Select_All"}));
    }

    /// An entry finds its command in the window by name. Nothing can enable one
    /// that has none.
    void commandsAreFoundByName()
    {
        TSharpener window;
        window.EnableActions({"menuSpatial_Filters", "actionSharpen", "actionSmooth"}, true);
        QVERIFY(window.MenuAction("actionSharpen")->isEnabled());
        QVERIFY(!window.MenuAction("actionSmooth")->isEnabled());
        window.MenuAction("actionSharpen")->trigger();
        QCOMPARE(window.sharpened, 1);
        window.EnableActions({"actionSharpen"}, false);
        QVERIFY(!window.MenuAction("actionSharpen")->isEnabled());
        QVERIFY(!window.RunCommand("doSmooth"));
    }

    /// After a command the menus are up to date without having been opened, so that
    /// the shortcut of Paste works after a copy.
    void commandsRefreshTheMenus()
    {
        TSharpener window;
        window.UpdateMenus();
        SetClipboardObject(new TObject);
        QVERIFY(!window.MenuAction("actionPaste")->isEnabled());
        window.MenuAction("actionSharpen")->trigger();
        QVERIFY(window.MenuAction("actionPaste")->isEnabled());
    }

    void recentFiles()
    {
        TSharpener window;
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
