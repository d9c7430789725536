/*
 * Builds a field, a button and a check box from one table, then drives them both as widgets, found
 * by name, and through the responder, addressed by id. The steps run in sequence on the same
 * controls, so later checks rely on the state that earlier ones left.
 */
#include "propagation/dialogresponder.h"
#include "support/test.h"

#include <QAbstractButton>
#include <QLineEdit>

class TDialogResponderTest : public QObject {
    Q_OBJECT
private slots:
    void controls();
};

/// Operations for another kind of control, and ids that nothing has, do nothing.
void TDialogResponderTest::controls()
{
    const TControl table[] = {{3, "voltage", TControlKind::kField, "300"},
                              {7, "run", TControlKind::kButton, "Run"},
                              {9, "showPeaks", TControlKind::kCheckBox, "Show"}};
    QWidget parent;
    std::vector<int> clicked;
    TDialogResponder controls;
    controls.CreateControls(table, [&](int id) { clicked.push_back(id); });
    for (const TControl &control : table)
        controls.Control(control.id)->setParent(&parent);

    parent.findChild<QAbstractButton *>("run")->click();
    parent.findChild<QAbstractButton *>("showPeaks")->click();
    QCOMPARE(clicked, (std::vector<int>{7, 9}));
    QVERIFY(controls.IsChecked(9));
    // The click above has checked the box; 2 must clear it and not count as true.
    controls.SetChecked(9, 2);
    controls.SetChecked(7, 1); // can't be checked
    QVERIFY(!controls.IsChecked(9) && !controls.IsChecked(7) && !controls.IsChecked(3) && !controls.IsChecked(4));

    QString text = "before";
    QVERIFY(!controls.GetText(4, text) && !controls.GetText(7, text));
    QCOMPARE(text, QString("before"));
    auto *const voltage = parent.findChild<QLineEdit *>("voltage");
    // A decimal comma between blanks, a typographic minus and an exponent are all understood.
    for (const auto &[typed, number] : {std::pair(" -2,5 ", -2.5), {"−20", -20}, {"1e3", 1000}}) {
        controls.SetText(3, typed);
        QVERIFY(controls.HoldNumbers({3}));
        QCOMPARE(controls.Number(3), number);
    }
    for (const char *const typed : {"10 nm", "", "abc", "nan"}) {
        controls.SetText(3, typed);
        // Takes away a former selection, so that a marked text can only come from HoldNumbers.
        voltage->deselect();
        QVERIFY(!controls.HoldNumbers({3}));
        QCOMPARE(voltage->selectedText(), QString(typed)); // marked
    }
    controls.DisableControl(3);
    controls.DisableControl(4);
    QVERIFY(!controls.Control(3)->isEnabled() && !controls.Control(4));
}

TAVRO_TEST(TDialogResponderTest)
#include "dialogrespondertest.moc"
