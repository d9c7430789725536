/*
 * Types keys into both kinds of number box and checks that a box left without a number returns to
 * the last one it had. The data function lists the keys and the expected value, and the test plays
 * them on each box with keyboard tracking on and off, starting from a selected 650 each time.
 */
#include "frame/controls.h"
#include "frame/numberbox.h"
#include "support/test.h"

class TNumberBoxTest : public QObject {
    Q_OBJECT

private slots:
    void keepsItsNumber_data()
    {
        QTest::addColumn<QList<int>>("keys");
        QTest::addColumn<double>("value");
        // Delete removes the whole number at once because it starts selected. End drops the
        // selection, so three backspaces then take the digits of 650 one by one.
        const QList<int> empty{Qt::Key_Delete},
            piecemeal{Qt::Key_End, Qt::Key_Backspace, Qt::Key_Backspace, Qt::Key_Backspace};
        QTest::newRow("emptied") << empty << 650.0;
        QTest::newRow("emptied digit by digit") << piecemeal << 650.0;
        QTest::newRow("a sign") << QList<int>{Qt::Key_Minus} << 650.0;
        QTest::newRow("a point") << QList<int>{Qt::Key_Period} << 650.0;
        QTest::newRow("one digit, taken back") << QList<int>{Qt::Key_7, Qt::Key_Backspace} << 650.0;
        QTest::newRow("emptied, then an arrow") << piecemeal + QList<int>{Qt::Key_Up} << 651.0;
        QTest::newRow("another number") << piecemeal + QList<int>{Qt::Key_7} << 7.0;
        // Return makes 7 the number to come back to and selects it, so Delete empties the box and
        // 7 returns, not 650.
        QTest::newRow("two numbers") << QList<int>{Qt::Key_7, Qt::Key_Return, Qt::Key_Delete} << 7.0;
        QTest::newRow("an arrow, then emptied") << QList<int>{Qt::Key_7, Qt::Key_Up, Qt::Key_Delete} << 8.0;
    }

    /// Left without a number, whether it counts while it is typed or afterwards.
    void keepsItsNumber()
    {
        QFETCH(const QList<int>, keys);
        QFETCH(const double, value);
        TCountBox count;
        TNumberBox number;
        // Without decimals the text is "650", as in the count box, so the same keys empty both.
        number.setDecimals(0);
        const auto leavesItAt = [&](auto &box, bool tracks, QEvent &&leave) {
            box.setKeyboardTracking(tracks);
            box.setRange(-1000, 1000);
            box.setValue(650);
            box.selectAll();
            for (const int key : keys)
                QTest::keyClick(&box, Qt::Key(key));
            QCoreApplication::sendEvent(&box, &leave);
            // The text is compared too, since a box may hold the right value behind an empty
            // field.
            return box.value() == value && box.text() == QString::number(value);
        };
        for (const bool tracks : {true, false}) {
            QVERIFY(leavesItAt(count, tracks, QFocusEvent(QEvent::FocusOut)));
            QVERIFY(leavesItAt(number, tracks, QFocusEvent(QEvent::FocusOut)));
            QVERIFY(leavesItAt(number, tracks, QKeyEvent(QEvent::KeyPress, Qt::Key_Return, {})));
        }
    }

    void shortFieldsShowSigns()
    {
        const std::unique_ptr<QLineEdit> field(ShortField("field"));
        QVERIFY(field->width() > field->fontMetrics().horizontalAdvance("-0.0123456"));
    }
};

TAVRO_TEST(TNumberBoxTest)
#include "numberboxtest.moc"
