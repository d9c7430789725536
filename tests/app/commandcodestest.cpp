/*
 * Sends the command codes to each kind of window and checks that the window outlives them. Each
 * entry of kKinds gives two test rows, one that cancels dialogs and one that accepts them. A fresh
 * window is opened for each code and all windows are deleted after it, so that no code meets
 * windows that an earlier one left.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "app/application.h"
#include "app/commands.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/textwindow.h"

#include <QDialog>
#include <QPlainTextEdit>
#include <QTimer>

namespace {

TWindow *OpenText()
{
    auto *const window = new TTextWindow;
    window->editor->insertPlainText("Text");
    window->show();
    return window;
}

// Relies on Show() bringing the new window to the front, as it returns FrontWindow. The image is
// marked modified so that closing has a reason to ask.
TWindow *OpenImage(bool isComplex, bool realSpace)
{
    const int type = isComplex ? kComplex64 : kFloat32;
    const auto image = TRef<TImage>::Adopt(new TImage(16, 16, nullptr, 90, type));
    image->SetRealSpace(realSpace);
    image->SetName("Document");
    image->Show();
    image->modified = true;
    return FrontWindow;
}

const struct {
    const char *name;
    TWindow *(*open)();
} kKinds[] = {
    {"text", OpenText},
    {"image", [] { return OpenImage(false, true); }},
    {"complex image", [] { return OpenImage(true, true); }},
    {"transform", [] { return OpenImage(true, false); }},
};

void CloseAllWindows()
{
    while (!WindowList.isEmpty())
        delete WindowList.last();
}

} // namespace

class TCommandCodesTest : public QObject {
    Q_OBJECT

private slots:
    void cleanup() { CloseAllWindows(); }

    // Guards the big test below, which would pass with an empty or shortened list.
    void allCodes() { QVERIFY(CommandCodes().size() >= 137); }

    /// Every code goes to every kind of window, with all dialogs cancelled or
    /// accepted. Nothing may crash, and the document of the window stays.
    void everyCodeInEveryWindow_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<bool>("accept");
        for (int kind = 0; kind < int(std::size(kKinds)); ++kind) {
            QTest::addRow("%s, cancelled", kKinds[kind].name) << kind << false;
            QTest::addRow("%s, accepted", kKinds[kind].name) << kind << true;
        }
    }
    void everyCodeInEveryWindow()
    {
        QFETCH(int, kind);
        QFETCH(bool, accept);
        // With interval 0 it fires whenever an event loop is idle, also in the nested loop of a
        // modal dialog, which would otherwise wait for a user.
        QTimer dialogs;
        dialogs.callOnTimeout([accept] {
            if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                dialog->done(accept ? QDialog::Accepted : QDialog::Rejected);
        });
        dialogs.start(0);

        for (const TCode code : CommandCodes()) {
            if (code == Code("prnt") && accept)
                continue; // there may be a printer
            // Becomes null when the window is destroyed, which the check below reads.
            const QPointer<TWindow> window = kKinds[kind].open();
            window->activateWindow();
            Recorded().Clear();
            // Cancelling keeps a modified document open on the code clos.
            Recorded().saveAnswers = {TSaveAnswer::kCancel};
            static_cast<TTavroApplication *>(qApp)->handleCommand(int(code));
            QCoreApplication::processEvents();
            // Transforms can be made again and close unasked.
            QVERIFY2(window || code == Code("clos"), QByteArray::number(code, 16));
            CloseAllWindows();
        }
    }
};

TAVRO_TEST(TCommandCodesTest)
#include "commandcodestest.moc"
