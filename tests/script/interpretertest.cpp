/*
 * Runs short scripts through RunScript() and compares what they log or which message stops them.
 * Most tests are tables: a _data slot fills the columns script and expected, and the slot of the
 * same name runs each row through CompareLog(), which also demands that no message came, while
 * errors() demands a failure with exactly one message. The last tests look at the run itself: line
 * numbers, deep nesting, stopping, a second run within the first, and what is left in memory. Log
 * and stop flag are shared by all runs, so each test clears the log before its own.
 */
#include "core/job.h"
#include "core/report.h"
#include "documents/image.h"
#include "script/interpreter.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTimer>

/// Scripts and what they write or say. Texts end with their line.
class TInterpreterTest : public QObject {
    Q_OBJECT

private slots:
    void values_data();
    void values();
    void statements_data();
    void statements();
    void functions_data();
    void functions();
    void images_data();
    void images();
    void targets_data();
    void targets();
    void surprises_data();
    void surprises();
    void errors_data();
    void errors();
    void lineNumbers();
    void deepNesting_data();
    void deepNesting();
    void stopEndsEndlessLoop();
    void secondRunIsRefused();
    void nothingStaysBehind();

private:
    /// Runs the script and compares its log, lines joined by blanks.
    void CompareLog();
};

namespace {

// CompareLog() and errors() fetch both columns by these names; expected is the log in one case and
// the message in the other.
void ScriptColumns()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("expected");
}

} // namespace

void TInterpreterTest::CompareLog()
{
    QFETCH(QString, script);
    QFETCH(QString, expected);
    // There is no init() in this class, so each row has to drop what the one before has logged.
    Recorded().Clear();
    const bool succeeded = RunScript(script);
    // Line ends become blanks here, and rows of blanks become one; expected texts are written that
    // way. The log is compared first, so that a failure shows it before the messages.
    QCOMPARE(Recorded().log.simplified(), expected);
    QCOMPARE(Recorded().messages, QStringList());
    QVERIFY(succeeded);
}

void TInterpreterTest::values_data()
{
    ScriptColumns();
    const auto print = [](const char *expression, const char *expected) {
        // The expression itself names the row. A % in it does no harm, as arg() is called only
        // once.
        QTest::newRow(expression) << QString("print(%1)").arg(expression) << QString(expected);
    };
    // Powers go from right to left: 2**9 is 512, while (2**3)**2 would be 64.
    print("2**3**2", "512");
    // The power binds closer than the sign; (-2)**2 would be 4.
    print("-2**2", "-4");
    print("!1", "0");
    // Whole numbers divide into a fraction, shown with five digits; below 1, as in .25, six
    // decimals are shown.
    print("7/2", "3.5000");
    // The remainder takes the sign of the dividend, as in C.
    print("-7 % 3", "-1");
    print("1e-5", "1.000000e-05");
    print("1.5E+2", "150");
    print(".25", "0.250000");
    print("123456.7", "123457");
    print("8388608", "8388608");
    // The same value as in the row above, but written with a point it is shown shortened.
    print("8388608.0", "8.3886e+06");
    // From 16777216 on a float holds only even whole numbers and would make 20261200 of 20261201.
    // These rows need each digit, through calculations, functions and comparisons.
    print("-20261201 - 1", "-20261202");
    print("20261231 % 100", "31");
    print("trunc(20261299/100)", "202612");
    print("20261202/2", "10130601");
    print("int(20261202/2)", "10130601");
    print("max(abs(-20261201), 2.5)", "20261201");
    print("20261201 < 20261202 && 20261201 != 20261200", "1");
    print("'A'", "65");
    print("PI > 3 && pi < 4", "1");
    // 0.5 counts as false, since truth begins at 1.
    print("2 && 0.5", "0");
    print("0 || 3", "1");
    // Groups from the right: 1 ? 2 : (3 ? 4 : 5).
    print("1 ? 2 : 3 ? 4 : 5", "2");
    print("2.5 + \"x\"", "2.5000x");
    print("\"n = \" + 3", "n = 3");
    // The \n becomes a real line end, which the joined log shows as a blank.
    print("\"a\\nb\"", "a b");
    // Texts heed their case, although names don't.
    print("\"a\" == \"A\"", "0");
    print("tert(0, 1, 2)", "2");

    // Only storing cuts: i/2 prints 3.5, i /= 2 leaves 3, and 3 + 2.7 is stored as 5.
    QTest::newRow("int variables") << "int i = 7; print(i/2); i /= 2; print(i); i += 2.7; print(i)"
                                   << "3.5000 3 5";
    // A number that a string is declared with gets six decimals or more; assigned later, it looks
    // as if printed. An int gives its bare digits.
    QTest::newRow("first texts of numbers")
        << "string s = 2.5; print(s); s = 2.5; print(s); int i = 3; string t = i; print(t); string u = 2e-7; print(u)"
        << "2.500000 2.5000 3 0.000000200000";
    // Dates in file names need all eight digits, not 2.0261e+07.
    QTest::newRow("dates") << "for (int d = 20261203; d <= 20261204; d++) print(\"run_\" + d + \".tif\")"
                           << "run_20261203.tif run_20261204.tif";
    QTest::newRow("digits that are assigned")
        << "number a = 20261201; a++; int b = a + 1; b *= 1; print(b); b += 20000001; print(b); print(a)"
        << "20261203 40261204 20261202";
    // At 1e8 a float has steps of 8, so adding 1.5 to it 40 times would change nothing. The sums
    // have to show 60. The complex one shows 64, which is 60 rounded to such a step: only the
    // result was rounded, not each addition. n ends at 40, as next() must run once per pass.
    QTest::newRow("sums keep what a float can't hold")
        << "number next(int &n) { n++; return 1.5 }\nmain() {\n"
           "number s = 1e8, t = s, u = s, a[1]; a[0] = s; complexnumber z(0, 1e8); int n\nfor (int i = 0; i < 40; i++) "
           "{\n"
           "s += 1.5; t = t + next(n); u = 1.5 + u + 0; a[0] = a[0] + 1.5; z += complex(0, 1.5) }\n"
           "print(s - 1e8); print(t - 1e8); print(u - 1e8); print(a[0] - 1e8); print(imaginary(z) - 1e8); print(n) }"
        << "60 60 60 60 64 40";
    // From -1 to 1 in steps of 0.1 there are 21 passes, both ends included; a sum that drifted
    // above 1 would lose the last. Counting down has to end at 0 exactly, also from a pixel.
    QTest::newRow("steps that a float can't hold")
        << "int n; for (number f = -1; f <= 1; f += 0.1) n++; print(n)\nnumber f = 1; while (f > 0) f = f - 0.1; print(f)\n"
           "image a(1, 1, 0.1); f = a[0, 0]; f -= 0.1; print(f); print(f + 0.3 - 0.3)"
        << "21 0 0 0";
    // The values lie 0.1 on both sides of 1000.7, so a difference of 0.01 has to survive between
    // two numbers of about a million.
    QTest::newRow("a deviation by sums of squares")
        << "number s, q; for (int i = 0; i < 1000; i++) { number x = i % 2 ? 1000.6 : 1000.8; s += x; q += x*x }\n"
           "print(sqrt(q/1000 - (s/1000)**2))"
        << "0.100000";
    // Plain doubles make 5.6e-17 of 0.1 + 0.2 - 0.3. Such rests have to become 0, and 58.2*3.56 -
    // 206.192 has to be 1 before the int cuts it. The last term shows the limit: 9000000000000 -
    // 8999999999999 is a real 1 and stays.
    QTest::newRow("differences that are 0 or whole")
        << "number a = 0.1, b = 0.2, c = 0.9; c += 42.2\nprint(a + b - 0.3); print(a*3 - 0.3); print((a + b)*2 - 0.6)\n"
           "print(c*c - 43.1*43.1); int n = (18.5 + 39.7)*3.56 - 206.192; print(n); n = (0.3 - b)/a; print(n)\n"
           "number s, q; for (int i = 0; i < 100000; i++) { s += 1000.1; q += 1000.1**2 }\n"
           "print(q/100000 - (s/100000)**2); print(3000000*3000000 - 8999999999999)"
        << "0 0 0 0 1 1 0 1";
    // As a float 0.7 is 0.69999999. Read as 0.7, it leads from 70 to 0 in 100 steps, and the three
    // loops, with a scale, a pixel and the result of abs(), make 300; one step more in any of them
    // would show.
    QTest::newRow("values from outside stand for their shortest decimals")
        << "image a(9, 9, 0.7); a.setscale(0.7, 2); number d = a.getscale(), e = abs(-0.7), n\n"
           "for (number x = 70; x > 0; x -= d) n++; for (x = 70; x > 0; x -= a[1, 1]) n++; for (x = 70; x > 0; x -= e) n++\n"
           "print(n); print(70 - 100*d > 0); print(1 - d - 0.3); d = 1/3; a = d; print(a[1, 1] - d)"
        << "300 0 0 0";
    // n counts failures in 99 rounds. The largest pixel divided by the largest value has to be
    // exactly 1, although one comes from an image and the other from a number.
    QTest::newRow("normalized images end at 1")
        << "image a(16, 1), b; number n, lo, hi\nfor (int i = 1; i < 100; i++) { a = 100 + sin(i*icol)\n"
           "b = (a - a.min())/(a.max() - a.min()); n += b.max() != 1; b = sqrt(a)/sqrt(a.max()); n += b.max() != 1\n"
           "lo = a.min(); hi = a.max(); b = (a - lo)*(255/(hi - lo)); n += abs(b.max() - 255) > 0.0001 }\nprint(n)"
        << "0";
    // Does the same arithmetic with pixels as numbers and with whole images, and counts each
    // disagreement of ==, >= and >. int() at the end would make 0 of a result just below 1.
    QTest::newRow("equal on paper or in images")
        << "image a(99, 1), b = a, c = a, m; number n, t; a = 100 + sin(icol); b = 99 + cos(icol); c = a - b\n"
           "for (int i = 0; i < 99; i++) { n += a[i, 0]*b[i, 0] != getpixel(a*b, i, 0); t = a[i, 0] - b[i, 0]\n"
           "m = c == t; n += m[i, 0] != 1; c[i, 0] = t; m = c >= t; n += m[i, 0] != 1; m = t > c; n += m[i, 0] }\n"
           "print(n); a = 0.7; b = 0.6; print((a[0, 0] - b[0, 0])*10 == 1); print(int((a[0, 0] - b[0, 0])*10))"
        << "0 1 1";
    // Ten times 0.7 has to reach 7, as int() would cut anything below to 6; the complex sum skips
    // pass 0 because it begins with that pixel. The product of 20 pixels of 100 is 1e40, more than
    // a float can hold, and its power 0.05 is 100 again.
    QTest::newRow("pixels hold what is on paper")
        << "image a(64, 64, 0.7), t(1, 1); compleximage f = a\n"
           "for (int i = 0; i < 10; i++) { t[0, 0] += a[i, 0]; if (i) f[0, 0] += f[i, 0] }\n"
           "print(int(t[0, 0])); print(int(real(f[0, 0]))); a = 100; number p = a[0, 0]\n"
           "for (i = 1; i < 20; i++) p *= a[i, 0]; t[0, 0] = p**0.05; print(t[0, 0])\n"
           "a = 30000 + 10*sin(icol + irow); p = mean(a*a) - mean(a)**2; print(abs(mean(a/p)*p/mean(a) - 1) < 0.001)"
        << "7 7 100 1";
    // 0.9/0.15 must not end just below 6. The loop is the well-known generator with factor 16807,
    // whose value after 10000 steps from 1 is 1043618065; one inexact product on the way would
    // change it. -4 % 2 must not show as -0.
    QTest::newRow("quotients and remainders")
        << "number dose = 6*0.15, seed = 1; dose /= 0.15; print(int(dose)); print(20261231235959 % 100)\n"
           "for (int i = 0; i < 10000; i++) seed = seed*16807 % 2147483647; print(seed); print(int(1e9/3)); print(-4 % 2)"
        << "6 59 1043618065 333333333 0";
    // The argument of acos() lies one step of a double above 1, where the arc cosine would be nan.
    QTest::newRow("digits through functions")
        << "number x = 0.1*23; print(sqrt(x)**2 - x); print(acos(1.0000000000000002)); int p = 2**31 - 1; print(p)"
        << "0 0 2147483647";
    // A float can't hold the odd number 20261201, yet the pixel has to equal the number it was
    // filled with.
    QTest::newRow("pixels have the digits of a float")
        << "image a(1, 1, 20261201); print(a[0, 0] == 20261201)" << "1";
    // The right side replaces a by a new array while the left side still means an element of the
    // old one. The assignment is dropped with a line in the log, and the new a[1] is 0.
    QTest::newRow("an array that is declared anew while it is assigned")
        << "number a[3]; a[2] = number a[2]; print(a[1])"
        << "There is nothing to assign to a in line 1 0";
    // (1 + 0.5i) squared is 1 - 0.25 + 1i, that is 0.75, 1; adding 1 changes only the real part.
    QTest::newRow("complex numbers")
        << "complexnumber z(1, 0.5); print(z); z *= z; print(z); print(z == z); z += 1; print(z)"
        << "1, 0.500000 0.750000, 1 1 1.7500, 1";
    // X(7) sets the real part, whatever its case, and -> does the same as the point.
    QTest::newRow("members")
        << "complexnumber z(3, 4); print(z.modulus()); z.X(7); print(z.real()); print(z->conjugate())"
        << "5 7 7, -4";
    QTest::newRow("chained assignment") << "number a, b; a = b = 3; print(a + b)" << "6";
    QTest::newRow("increments") << "int i = 2; print(i++); print(++i); ++i; print(i)" << "2 4 5";
    // The end of these ranges is not part of them: 2 : 3 is column 2 alone, and row j gives 2 +
    // 10*j.
    QTest::newRow("rows and columns one by one")
        << "image a(4, 3); a = icol + 10*irow; for (int j = 0; j < 3; j++) print(sum(a[2 : 3, j : j + 1]))"
        << "2 12 22";
    QTest::newRow("arrays")
        << "number a[3]; a[1] = 4; a[1] += 1; a[2] = a[1]*2; print(a[0] + a[2]); a[0]++; print(a[0])"
        << "10 1";
    // A brace ends a statement, so neither a semicolon nor a blank is needed next to it.
    QTest::newRow("braces end words") << "number x;{x=1}if(x){x=2}else{x=3}print(x)" << "2";
}

void TInterpreterTest::values()
{
    CompareLog();
}

void TInterpreterTest::statements_data()
{
    ScriptColumns();
    // The " in the comment opens no text, and the comment signs within the text stay text.
    QTest::newRow("comments") << "number x = 1 /* one */ + 2 // \"three\n"
                                 "print(x) // }\n/* print(4)\n*/ print(\"/* 5 */ // 6\")"
                              << "3 /* 5 */ // 6";
    QTest::newRow("behind texts") << "print(\"a\") // \"b\"\nprint(\"a//b\") /* c */\nprint(\"a\" + \\\n1) // d\nprint('\"') // e"
                                  << "a a//b a1 34";
    QTest::newRow("joined lines") << "print(1 + \\ and\n 2)" << "3";
    // Three arguments don't fit the member, so the scale stays 1 and the log says so; the script
    // goes on.
    QTest::newRow("nothing changed")
        << "image a(3, 3); a.setscale(0.2, 0.3, 1); print(a.getscale())"
        << "Nothing has changed in line 1: the member takes one size and a unit 1";
    QTest::newRow("nothing to assign")
        << "image a(3, 3), b(3, 3); for (int i = 0; i < 2; i++) b = sharpen(a)\n"
           "a = sharpen(a); a = a.smooth(); print(a)\nnumber x = \"5\"; print(x)"
        << "There is nothing to assign to b in line 1 There is nothing to print in line 2 "
           "There is nothing to assign to x in line 3: \"5\" is a text 0";
    QTest::newRow("nothing to assign, and nothing changed")
        << "void f(image a) { a = 2 }\nvoid g(image &a) { a = 2 }\nmain() { image a(3, 3); a = f(a)\n"
           "a = histogram(a, 10)\na = g(a); print(a[0, 0]) }"
        << "There is nothing to assign to a in line 3 There is nothing to assign to a in line 4 2";
    // As variables these words are allowed; used as an operator or a type they end the run, see
    // errors_data(). The print without parentheses is in a branch that isn't taken.
    QTest::newRow("words of other languages as names")
        << "number and = 3, double = 4; if (0) print \"x\" else print(and + double)" << "7";
    // The whole part decides: 0.5 counts as 0 and is false, -1.5 counts as -1 and is true.
    QTest::newRow("true from 1 on") << "if (0.5) { print(1) } else print(2)\nif (-1.5) print(3)" << "2 3";
    // The outer condition is false, and the else goes with the inner if, so nothing is assigned.
    QTest::newRow("else belongs to the nearest if") << "number x; if (0) if (1) x = 1; else x = 2; print(x)"
                                                    << "0";
    QTest::newRow("else if")
        << "int i = 3\nif (i == 1) print(1)\nelse if (i == 3)\n{ print(3) }\nelse print(4)"
        << "3";
    QTest::newRow("loops")
        << "int i; for (int j = 0; j < 3; j++) i += j; while (i < 9) i++; do i--; while (i > 5)\nprint(i)"
        << "5";
    // i is 4 when the condition holds and 5 after the increment that belongs to it.
    QTest::newRow("empty parts of for") << "int i; for (;;) { if (i++ > 3) break }\nprint(i)" << "5";
    QTest::newRow("continue") << "for (int i = 0; i < 5; i++) { if (i % 2) continue; print(i) }" << "0 2 4";
    QTest::newRow("break without a for loop") << "int n; while (1) { if (n++ == 3) break }\nprint(n)" << "4";
    // k starts at 0 in each pass and is still known behind the loop. The 3000 declarations must
    // not add up, since more than 2000 local variables end a run.
    QTest::newRow("declarations in loops") << "for (int i = 0; i < 3000; i++) { int k; k++ }\nprint(k)"
                                           << "1";
    // A caught error is logged with its line before the catch block runs.
    QTest::newRow("try") << "try { throw(\"a\") } catch { print(1) }\ntry { print(2) } catch { print(3) }"
                         << "Caught in line 1: a 1 2";
    // What is thrown within a catch block belongs to the try around it.
    QTest::newRow("every try has its own catch")
        << "try { try { throw(\"a\") } catch { print(1); throw(\"b\") } } catch { print(2) }\nprint(3)"
        << "Caught in line 1: a 1 Caught in line 1: b 2 3";
    // exit() is no error: no catch block gets it, nothing after it runs, and the run counts as
    // successful.
    QTest::newRow("exit ends the run") << "try { print(1); exit() } catch { print(2) }\nprint(3)" << "1";
    QTest::newRow("end without a program to quit") << "print(1); end; print(2)" << "1";
    // A branch that isn't taken is only skipped, so what is wrong inside goes unnoticed; the
    // skipping still has to find the end of the block.
    QTest::newRow("errors in branches that are not taken")
        << "if (0)\n{ x = = 2 }\nelse print(1)\nif (0) while (1 2)\n{ print(2) }\nprint(3)"
        << "1 3";
    // The skipping stops at the else, even behind an unfinished formula.
    QTest::newRow("else behind an error") << "number x; if (0) x = 1 +* else x = 2; print(x)" << "2";
    // \r\n, \r and \n each end one line.
    QTest::newRow("carriage returns") << "print(1)\r\nprint(2)\rprint(3)" << "1 2 3";
    QTest::newRow("every character") << QString::fromUtf8("print(\"Å → α\")") << QString::fromUtf8("Å → α");
}

void TInterpreterTest::statements()
{
    CompareLog();
}

void TInterpreterTest::functions_data()
{
    ScriptColumns();
    QTest::newRow("recursion")
        << "number f(number n)\n{ if (n < 2) return 1\n return n*f(n-1) }\nmain() { print(f(10)) }"
        << "3628800";
    // f(1) to f(999) are 999 calls, and main is one more.
    QTest::newRow("1000 nested calls")
        << "number f(number n) { if (n == 999) return n; int k; return f(n+1) }\n"
           "main() { print(f(1)) }"
        << "999";
    QTest::newRow("return leaves loops")
        << "number f() { while (1) { for (;;) return 5 } }\nmain() { print(f()) }"
        << "5";
    // swap(y, x) crosses the names: its own x is the caller's y. References have to lead to the
    // variables, not to the names.
    QTest::newRow("by reference")
        << "void swap(number &x, number &y) { number t = x; x = y; y = t }\n"
           "main() { number x = 1, y = 2; swap(y, x); print(x); print(y); swap(x, y); print(x) }"
        << "2 1 1";
    // n[1] becomes 5 through the reference, n[0] and n[2] become 4 and 3 through getsize(): 12.
    // Arguments beyond the parameters are passed over with a line in the log.
    QTest::newRow("elements by reference")
        << "void f(number &x) { x = 5 }\nmain() { number n[3], w, h; image a[2]; f(n[1]); a[0] = createimage(4, 3)\n"
           "getsize(a[0], n[0], n[2]); print(n[0] + n[1] + n[2]); smooth(a[0]); f(n[2], w, h)\n"
           "string s = 0/0; print(s) }"
        << "12 f has used 1 of 3 arguments in line 3 nan";
    // i++ within the index runs once although the pixel is both read and written: 2 + 1 is 3.
    // References are handed on, so twice() raises v by 2. b[1] = a copies, so b has 2 where a
    // still has 1.
    QTest::newRow("pixels by reference")
        << "void inc(number &x) { x++ }\nvoid twice(complexnumber &z, number &n) { z = 2*z; inc(n); inc(n) }\n"
           "main() { image a(4, 4, 1), b[2]; number i; inc(a[i++, 0]); print(a[0, 0] + i); compleximage c(3, 3, 1)\n"
           "image3d v(3, 3, 3); twice(c[1, 1], v[0, 1, 2]); print(c[1, 1]); print(v[0, 1, 2]); b[1] = a; inc(b[1][2, 2])\n"
           "print(b[1][2, 2] + a[2, 2]) }"
        << "3 2, 0 2 3";
    // A script with functions starts at main, and of the rest only declarations count. n thus
    // keeps 1 and m[0] keeps 0; the log names the first line that is left out.
    QTest::newRow("statements between functions")
        << "number n = 1, m[2]\nvoid f()\n{ print(n + m[0]) }\n\nm[0] = 3; n = 5\nif (n) f()\nmain() { f() }"
        << "Line 5 is left out: it stands outside the functions and declares nothing 1";
    QTest::newRow("by value") << "void f(number x) { x = 5 }\nmain() { number x = 1; f(x); print(x) }" << "1";
    // f has no x of its own and finds the one of its caller, which it changes.
    QTest::newRow("variables of the caller") << "void f() { x = 5 }\nmain() { number x = 1; f(); print(x) }"
                                             << "5";
    // A global may be given its value by a function that is defined further down.
    QTest::newRow("globals") << "number n = twice(4)\nimage a(8, 8);\nnumber twice(number x) { return 2*x }\n"
                                "main() { a[3, 3] = n; print(a[3, 3]) }"
                             << "8";
    // Were the comment taken for a function, print(1) would stand outside of it and be left out.
    QTest::newRow("main in a comment") << "// main()\nprint(1)" << "1";
    QTest::newRow("names of statements elsewhere") << "switch(number x) { return x + 1 }\nmain() { print(switch(2)) }" << "3";
    QTest::newRow("built-in names")
        << "/* one\ntwo */ main() { print(sqrt(4)) }\nnumber Sqrt(number x) { return 5 }"
        << "The function Sqrt in line 3 is not used: a built-in one has this name 2";
    // The error comes 51 calls deep. The catch block in main has to see the n of main, 7, and not
    // one of f.
    QTest::newRow("errors inside functions")
        << "void f(number n) { if (n == 0) throw(\"x\"); f(n-1) }\n"
           "main() { number n = 7; try { f(50) } catch { print(n) }\n print(2) }"
        << "Caught in line 1: x 7 2";
    // The name goes along through parameters, with or without a reference, through copies and
    // through results.
    QTest::newRow("images keep their name")
        << "void tell(image a, number n) { a++; print(getname(a)) }\nimage copy(image &a) { image b = a; return b }\n"
           "main() { image a(\"ramp\", 4, 4); int i = 0; tell(a, i++); image b = copy(a); print(getname(b)) }"
        << "ramp ramp";
    // x is read before f() sets it to 5, so both sums are 1 + 1. Its value has to be taken at
    // once, not when the sum is made.
    QTest::newRow("arguments keep their value")
        << "number f() { x = 5; return 1 }\n"
           "number add(number a, number b) { return a + b }\n"
           "main() { number x = 1; print(add(x, f())); x = 1; print(x + f()) }"
        << "2 2";
}

void TInterpreterTest::functions()
{
    CompareLog();
}

void TInterpreterTest::images_data()
{
    ScriptColumns();
    // A result gets pixels of its own: a stays 2, and 1 - 2/6 is 0.666667.
    QTest::newRow("operators leave variables alone")
        << "image a(4, 4, 2); image b = a*3; print(a[0, 0]); print(b[0, 0]); b = 1 - a/b;\n"
           "print(b[3, 3]); print(a[0, 0])"
        << "2 6 0.666667 2";
    QTest::newRow("pixels")
        << "image a(4, 3); a[3, 2] = 5; a[3, 2] += 2; a[3, 2]++; print(a[3, 2]); a++; print(a[0, 0])"
        << "8 1";
    // Read, 0:9 gives the whole image here, so b[9, 9] exists; stored, it ends before 9, so a[9,
    // 9] keeps its 9. Of four numbers the second is the left edge: b[0, 0] comes from column 4.
    QTest::newRow("parts are read to the edge and stored before it")
        << "image a(10, 10); a = icol; image b = a[0:9, 0:9]; print(b[9, 9]); b = a[2, 4, 2, 4]\n"
           "print(b[0, 0])\n"
           "a[0:9, 0:9] = 50; print(a[8, 8]); print(a[9, 9])"
        << "9 4 50 9";
    // iradius counts from the middle, which is at 4, 2 in an image of 8 by 4.
    QTest::newRow("formulas")
        << "image a(8, 4); a = icol + 10*irow; print(a[7, 3]); a = iradius; print(a[0, 2]); print(a[4, 2])"
        << "37 4 0";
    // The sum of all pixels, 42, lies in the middle of the transform for a part, but at 0, 0 for a
    // single pixel: doubled by the part, it is read there as 84. Likewise 5*4*3 gives 120. Putting
    // the old part back has to leave no difference.
    QTest::newRow("parts of transforms lie where they are read")
        << "image a(7, 6, 1), b; a.fft(); b = a; b[3:4, 3:4] *= 2; print(b[0, 0]); b[2:5, 2:4] = a[2:5, 2:4]\n"
           "b = b - a; b.modulus(); print(b.max())\n"
           "image3d v(5, 4, 3, 1), w; v.fft(); w = v; w[2:3, 2:3, 1:2] *= 2; print(w[0, 0, 0])\n"
           "w[1:4, 1:3, 0:3] = v[1:4, 1:3, 0:3]; w = w - v; w.modulus(); print(w.max())"
        << "84, 0 0 120, 0 0";
    // sum() takes the edges as top, left, bottom, right: columns 1 and 2 of two rows give 6. The
    // other two don't take them and give the mean and the median of the whole image.
    QTest::newRow("arguments without an effect")
        << "image a(4, 4); a = icol; print(sum(a, 0, 1, 2, 3))\nprint(a.mean(0, 0, 1, 1))\nprint(median(a, 0, 0, 1, 1))"
        << "6 mean has used 0 of 4 arguments in line 2 1.5000 median has used 1 of 5 arguments in line 3 1.5000";
    // Complex values have no order that gives a place, so x keeps its 7.
    QTest::newRow("places of complex extremes")
        << "number x = 7, y; compleximage a(4, 4); a = complex(1, 2); print(a.max(x, y))\nprint(x)"
        << "The place is not set in line 1: the image is complex 1, 2 7";
    // Both comparisons are strict: with a = 2 the mask 2 < a is 0.
    QTest::newRow("masks")
        << "image a(4, 4); a = icol; image m = a > 1.5; print(m[1, 0] + 2*m[2, 0]); m = 2 < a; print(m[2, 0])"
        << "2 0";
    // A formula has no scale and isn't complex. Standing in front, it must not pass that on: the
    // result takes the scale 0.5 from a, and it must be complex for ifft() to lead back to a real
    // image.
    QTest::newRow("formulas in front take calibration and kind of what they meet")
        << "image a(8, 8, 2), b; a = icol; a.setscale(0.5, 2); print(getscale(1 < a)); print(getscale(iradius < a))\n"
           "a.fft(); b = (iradius < 3)*a; b.ifft(); print(getscale(b)); print(b.iscomplex())\n"
           "b = iradius < 3 ? a : 0; b.ifft(); print(getscale(b)); print(b.iscomplex())"
        << "0.500000 0.500000 0.500000 0 0.500000 0";
    // An image as condition chooses for each pixel, a number for the whole: column 0 takes b,
    // column 3 takes a.
    QTest::newRow("selection by pixels and by numbers")
        << "image a(4, 4, 1); image b(4, 4, 2); image c(4, 4); c = icol > 1 ? a : b\n"
           "print(c[0, 0]); print(c[3, 0])\n"
           "c = 0 ? a : b; print(c[3, 0]); c = tert(1, a, b); print(c[3, 0])"
        << "2 1 2 1";
    // A copy keeps the name, but a calculated image has none.
    QTest::newRow("copies keep the name")
        << "image a(\"ramp\", 4, 4); image b = a, c = a*2; print(getname(b) + \"|\" + getname(c))" << "ramp|";
    // := gives the same image a second name, so a change through one shows in the other, whether
    // at the declaration or later.
    QTest::newRow("references and copies") << "image a(4, 4); image b := a; b[0, 0] = 5; print(a[0, 0]); "
                                              "image c; c := a; c[0, 0] = 6; print(a[0, 0])"
                                           << "5 5";
    // f works on a copy, g on x itself; h returns its changed copy and leaves x alone.
    QTest::newRow("by value and by reference")
        << "void f(image a) { a = 1 }\nvoid g(image &a) { a = 2 }\nimage h(image a) { a = 3; return a }\n"
           "main() { image x(4, 4); f(x); print(x[0, 0]); g(x); print(x[0, 0]); image y := h(x)\n"
           "print(y[0, 0]); print(x[0, 0]) }"
        << "0 2 3 2";
    // (1 + 2i) squared is -3 + 4i. b becomes complex through the assignment although it was
    // declared as a real image.
    QTest::newRow("complex images")
        << "compleximage a(4, 4); complexnumber z(1, 2); a = z; a = a*z; print(a[1, 1])\n"
           "image b(4, 4, 1); b = b + z; print(b[0, 0]); a[0, 0] += 1; print(a[0, 0])"
        << "-3, 4 2, 2 -2, 4";
    // Plane 0 of w is plane 3 of v, and doubling w leaves v at 3.
    QTest::newRow("volumes") << "image3d v(3, 4, 5); v = iplane; v[0, 0, 4] += 1; print(v[0, 0, 4])\n"
                                "image3d w = v[0:2, 0:2, 3:5]; w = w*2; print(w[1, 1, 0]); print(v[1, 1, 3])"
                             << "5 6 3";
    // A variable without a size takes the first value that is added as it is, so two additions of
    // 2 give 4. sum works as a name although a function has it too.
    QTest::newRow("unset variables take the first value")
        << "image sum, a(3, 3, 2); sum += a; sum += a; print(sum[0, 0]); vector v, w(2); w = 3; v += w; print(v.at(1))"
        << "4 3";
    // An operand that doesn't fit is passed over with a line in the log, and the value on the left
    // stays.
    QTest::newRow("texts and functions without a result are passed over")
        << "image a(3, 3, 2); string s = \"a\"; s = s + a; print(s)\na = a + setname(a, \"b\"); print(a[0, 0])\n"
           "a[0 : 2, 0 : 2] = setname(a, \"b\"); print(a[0, 0])"
        << "No match for String + Image in line 1 a There is no value behind + in line 2 2 "
           "There is nothing to assign to a in line 3 2";
    // Both a number and an image are assigned to each image of the stack, not only to the first.
    QTest::newRow("all images of a stack")
        << "image a(3, 3, 2); imagestack s = a; s.addimage(a); s = 5; print(s[1, 1, 1]); s = a; print(s[1, 1, 1])"
        << "5 2";
    QTest::newRow("stacks")
        << "image a(3, 3, 1); imagestack s = a; s[1, 2, 0] = 5; print(s[1, 2, 0]); print(a[1, 2])"
        << "5 1";
}

void TInterpreterTest::images()
{
    CompareLog();
}

/// Formulas and random() follow the assignment at work, whatever happens within it. Scripts
/// print 1 for each thing that is as it should be.
void TInterpreterTest::targets_data()
{
    ScriptColumns();
    // The script prints count ones, which is what the log has to hold.
    const auto holds = [](const char *name, const char *script, int count = 1) {
        QTest::newRow(name) << QString(script) << QStringList(QVector<QString>(count, "1").toList()).join(' ');
    };
    // Helpers that could lead the formulas of the caller astray: f, for one, assigns an image of 9
    // by 9 while the caller still works on 64 by 32. The text opens main, and calls() adds the
    // closing brace.
    const char *const functions =
        "number f(number n) { number x = n; image b(9, 9); b = icol; return x }\n"
        "image field() { return icol*10 }\nimage times(image x) { return x*icol }\n"
        "image noise() { return random() }\nnumber pick() { return random() }\nmain() { image a(64, 32, 1)\n";
    const auto calls = [&](const char *name, const char *body, int count = 1) {
        holds(name, qPrintable(QString(functions) + body + " }"), count);
    };
    // The assignment inside f must not leave its width of 9 behind: column 63 has to be 3*63 =
    // 189.
    calls("a function assigns", "a = f(3)*icol; print(a[63, 0] == 189); print(getwidth(a) == 64)", 2);
    calls("random pixels behind a function", "a = f(3)*random(); print(a.min() != a.max())");
    // field() has no image of its own, so icol follows a, which is being assigned, not b, which
    // was declared last.
    calls("formulas of functions", "image b(8, 8); a = field(); print(a[63, 0] == 630)");
    calls("formulas of parameters", "image b(8, 8); b = times(a); print(getwidth(b) == 64)");
    // The declared result decides: random() in a function that returns an image gives each pixel
    // its own number, in one that returns a number it gives one for all.
    calls("functions give what they declare",
          "a = noise(); print(a.min() != a.max()); a = 1; a = a*pick(); print(a.min() == a.max())", 2);
    // No assignment is at work here, so icol takes the size of the last image, the one inside f.
    calls("the last image, in whatever function", "f(1); print(getwidth(icol) == 9)");
    // exprsize() sets a size for its own formula only: its width 3 plus column 7 is 10.
    holds("exprsize", "image a(8, 4); a = getwidth(exprsize(3, 3, icol)) + icol; print(a[7, 0] == 10)");
    holds("an inner assignment", "image a(8, 4), b(2, 2); number x; a = (x = 3)*icol; print(a[7, 3] == 21)");
    // Where a single number is wanted, as in a pixel, an element, a condition or an index,
    // random() and iwidth give one.
    holds("numbers among images",
          "image a(8, 4); number n[2]; a[3, 3] = random(); n[1] = random(); print(a[3, 3]*n[1] > 0)\n"
          "if (random() < 2) print(1); while (random() > 2) print(2); print(a[random()*7, 0] == 0)\n"
          "a[7, 0] = iwidth; print(a[7, 0] == 8)", 4);
    // The formula follows the operand a, since m doesn't exist yet.
    holds("declared images", "image a(64, 64, 2); number x = 5; image m = a*(iradius < 10); print(m[32, 32] == 2)");
    // iplane needs the volume although an image was declared after it.
    holds("declared images and volumes",
          "image3d v(8, 8, 4, 1); image a(5, 5, 1); image3d w = v*iplane; print(w[0, 0, 3] == 3)\n"
          "image b = a*icol; print(b[4, 0] == 4)", 2);
    // Counts by the size after repeat(), 16, not by the declared 8.
    holds("an image that was resized", "image a(8, 8, 1); a.repeat(2, 2); image b = a*icol; print(b[15, 0] == 15)");
    holds("the value of a declared image", "image a(8, 8, icol); print(a[7, 0] == 7)");
}

void TInterpreterTest::targets()
{
    CompareLog();
}

/// What means something else here than in other languages stays so, but the log tells it. Next to each
/// case stands one that is meant as written.
void TInterpreterTest::surprises_data()
{
    ScriptColumns();
    const QString sharedName = "N and n are one variable in line %1: names ignore case ";
    // The second declaration takes the variable of the first, so both names give 5.
    QTest::newRow("names side by side") << "number N = 3, n = 5\nprint(n)\nprint(N)" << "5 " + sharedName.arg(1) + "5";
    QTest::newRow("global names side by side") << "number N = 3\nnumber n = 5\nmain() {\nprint(n) }"
                                               << "n and N are one variable in line 2: names ignore case 3";
    // The n of the loop hides the global N, so n < N compares n with itself and the loop never
    // runs.
    QTest::newRow("hidden globals") << "number N = 3\nmain()\n{ for (int n = 0; n < N; n++) print(n)\n print(1) }"
                                    << sharedName.arg(3) + "1";
    // A called function sees the variables of its caller: within f the N of g() is f's n, 1;
    // afterwards it is the global 3 again.
    QTest::newRow("hidden by a parameter of a caller")
        << "number N = 3\nvoid g() { print(N) }\nvoid f(number n) { g() }\nmain() { g(); f(1); g() }"
        << "3 " + sharedName.arg(3) + "1 3";
    QTest::newRow("names one after the other")
        << "number N = 3; print(N); number n = 5; print(n)\nfor (int i = 0; i < 2; i++) { number N = i; print(n) }"
        << "3 5 " + QString("n and N are one variable in line 2: names ignore case 0 1");
    // iRow hides the formula irow, so the comparison is 1 for all 9 pixels in each of 3 passes:
    // 27, where a mask of one row would give 9.
    QTest::newRow("names of formulas")
        << "image a(3, 3)\nfor (int iRow = 0; iRow < 3; iRow++) a = a + (irow == iRow)\nprint(a.sum())"
        << "irow and iRow are one variable in line 2: names ignore case 27";
    QTest::newRow("names that don't meet")
        << "number N = 3\nnumber f(number n) { return 2*n }\nmain() { number X = f(N); print(x + f(X)) }" << "18";

    const QString inForLoop = " in line 2: with for (; condition; ) in place of while or do it ";
    // The break ends the for loop in its first pass, so n is 1; leaving only the while loop would
    // give 3.
    QTest::newRow("break") << "int n; for (int i = 0; i < 3; i++) { while (1) { n++\n break } }\nprint(n)"
                           << "break has left the outer for loop" + inForLoop + "leaves the inner one 1";
    QTest::newRow("continue") << "int n; for (int i = 0; i < 3; i++) { do { n++\n if (n) continue } while (1) }\nprint(n)"
                              << "continue has gone on with the outer for loop" + inForLoop + "goes on with the inner one 3";
    // Silent: the loops in f have no for loop of f around them, and the break in main belongs to
    // the inner for. n goes to 5, 6 and 7 in the three passes.
    QTest::newRow("break of its own loop")
        << "void f() { while (1) break; do { continue } while (0) }\nint n; \n"
           "main() { for (int i = 0; i < 3; i++) { f(); for (; n < 9; ) { n++; if (n > 4) break } }\nprint(n) }"
        << "7";

    const QString raised = "log has first raised all values by %1 in line %2: log10 and log2 take them as they are ";
    // An image with values below 1 is lifted until its smallest is 1. 0.75 needs 0.25; log1 then
    // gives 0.56 from the 0.75 that a still has, which needs 0.44. The images of the stack, 0 and
    // -1, need 1 and 2, hence "up to". 1 - 0.5 in log1 needs 0.5.
    QTest::newRow("logarithms")
        << "image a(3, 3, 0.75), b = log(a)\na.log1()\na.log()\nimagestack s = b; s.addimage(b - 1)\ns.log()\n"
           "a = 0 - 0.5; a = log1(a)\nprint(a.max())"
        << raised.arg(0.25).arg(1) + raised.arg(0.44).arg(3) + QString(raised).replace("by", "by up to").arg(2).arg(5) + raised.arg(0.5).arg(6) + "0";
    // No lift is reported for values of 1 or only a trace below, nor for complex images, volumes,
    // log10 and single numbers.
    QTest::newRow("logarithms of what they can take")
        << "image a(3, 3, 1), b = log(a)\na = log(a*0.9999999)\na.log1()\ncompleximage c(3, 3, 0.5); c = log(c)\n"
           "image3d v(3, 3, 3, 0.5); v = log(v); a = log10(a + 0.1); print(log(1))"
        << "0";

    const QString missing = "A } is missing for the { in line %1: what follows its block runs inside it ";
    QTest::newRow("open block") << "for (int i = 0; i < 2; i++) {\n\tif (i > 0) {\n\t\tprint(i)\n\tprint(5)\n}\nprint(7)"
                                << missing.arg(2) + "7 1 5 7";
    QTest::newRow("open block without indentation") << "/* two\nlines */ if (0) {\nprint(1)\nprint(2)" << missing.arg(2).trimmed();
    // Nothing follows the open blocks that could run inside them by mistake, so the log stays
    // silent.
    QTest::newRow("text that just ends") << "for (int i = 0; i < 2; i++)\n{\n\tif (i)\n\t{\n\t\tprint(i)" << "1";

    const QString leftOut = "An operator without a value in front of it is left out in line %1: "
                            "\\ at the end of the line before joins both ";
    // A new line begins a new statement, so + 2 and - 2 stand alone and a stays 1.
    QTest::newRow("formula over two lines") << "number a = 1 // one\n\t+ 2\na = a\n\n - 2; print(a)"
                                            << leftOut.arg(2) + leftOut.arg(5) + "1";
    QTest::newRow("formula over joined lines") << "number a = 1 \\\n + 2 /*\n*/ + 3; -a; { -a }\nprint(a)" << "6";

    const QString same = "%1 has given all pixels the same number in line %2: random() gives each its own ";
    // ran1() and its kin give one number, which shifts or scales all pixels alike, so the
    // deviation is 0.
    QTest::newRow("noise of one number")
        << "image noisy(image a) { return a + 0.1*ran1() }\nmain() { image a(3, 3, 1), b = noisy(a)\n"
           "b = a + sqrt(a)*gaussianrandom(1)\nb += uniformrandom()\nprint(b.sigma()) }"
        << same.arg("ran1").arg(1) + same.arg("gaussianrandom").arg(3) + same.arg("uniformrandom").arg(4) + "0";
    // Silent where one number can be meant: as an argument, as a factor, added to a formula, in a
    // pixel or through a variable.
    QTest::newRow("numbers by chance")
        << "f() { return ran1() }\nmain() { image a(9, 9, 1), b = shift(a, gaussianrandom(1), f())\n"
           "b = a*(1 + ran1()); b = a + b*ran1(); b = cos(icol + ran1()); b = icol - ran1(); b[1, 1] = ran1()\n"
           "number n = ran1(); b = a + n + random(); print(b.sigma() > 0) }"
        << "1";

    // The divisor is cut to its whole part, 2*pi to 6 and 2.5 to 2; 4.0 loses nothing and passes
    // silently.
    QTest::newRow("remainders") << "print(7 % 4.0)\nprint(7 % (2*pi))\nimage a(3, 3, 7); a = a % 2.5; print(a[0, 0])"
                                << "3 % has divided by 6 in line 2: it knows whole numbers only 1 "
                                   "% has divided by 2 in line 3: it knows whole numbers only 1";
    // ! calculates 1 minus the value, so 2 becomes -1, which is true again. It is the opposite
    // only for 0 and 1.
    QTest::newRow("not a truth value")
        << "for (int i = 0; i < 3; i++) if (!i) print(i); print(!(2 > 1))\nprint(!2)"
        << "0 ! has made -1 of 2 in line 1: write == 0 2 0 ! has made -1 of 2 in line 2: write == 0 -1";
    // The if governs nothing but the colon, so print(x) runs although x is not above 3. The colon
    // that belongs to a ? is silent.
    QTest::newRow("blocks of other languages")
        << "number x = 1\nif (x > 3):\n\tprint(x)\nprint(x > 3 ? 1 :\\\n 2)"
        << "A : holds nothing together in line 2: { } stand around what belongs to an if or a loop 1 2";
    // Without the ~ the mask stays as it was, 0, where its opposite would be 1.
    QTest::newRow("masks of other languages") << "image a(3, 3, 2), m = ~(a > 5)\nprint(m[0, 0])"
                                              << "~ is left out in line 1: the opposite of a mask is 1 - mask 0";
    // The code behind the # runs and prints 2. A # in a text, in a comment or in a row of its own
    // kind tells nothing.
    QTest::newRow("comments of other languages") << "print(\"#\") // #\n# print(2)\n#####\nprint(3)"
                                                 << "What stands behind # runs in line 2: // begins a comment # 2 3";
    // Reading stops at the first letter that doesn't fit. The suffixes f, L and UL, the form 0x
    // and an exponent do fit: 3.5 + 10 + 2 + 16 + 100 + 2 is 133.5. The long number loses digits
    // and is logged; 1e16 written out loses none.
    QTest::newRow("numbers with letters")
        << "print(2j*2)\nprint(2pi)\nprint(1_000)\nprint(3.5f + 10L + 2UL + 0x10 + 1e2 + 2.)\n"
           "print(20261231235959123)\nprint(10000000000000000)"
        << "2j is read as 2 in line 1: the square root of -1 is complex(0, 1) 2pi is read as 2 in line 2: a product "
           "needs its * 1_000 is read as 1 in line 3 20261231235959123 is rounded in line 5: numbers have 15 digits, texts "
           "have all 4 2 1 133.50 2.0261e+16 1.0000e+16";
    // A plain number behind the = is suspicious, as the condition would then never change. With a
    // call or a calculation behind it, as in the last two lines, the log stays silent.
    QTest::newRow("conditions that change values")
        << "number x = 1\nif (x = 5) print(x)\nif (x ~= 3) print(x)\nif (x = abs(-7)) print(x)\nwhile (x = x - 7) print(x)"
        << "The = of a condition changes a value in line 2: == compares ~= changes a value in line 3: != compares 5 3 "
           "7";
    // Called as functions, sqrt and shift leave a as it was, so a result that isn't stored is
    // lost. The member a.sqrt(), show, setname and rotate with its target b do have an effect.
    QTest::newRow("functions of which nothing is kept")
        << "image a(4, 4, 2), b = a\nsqrt(a)\na.sqrt(); b = sqrt(a); show(a); setname(a, \"a\"); rotate(a, 90, "
           "b)\nshift(a, 1, 0)"
        << "sqrt has changed nothing in line 2: write a = sqrt(a) shift has changed nothing in line 4: write a = "
           "shift(a, ...)";
    // += runs over to 3e9 - 2**32 = -1294967296, while an assignment stops at the largest int.
    // Reaching that value, or turning its neighbour negative, is no overflow.
    QTest::newRow("ints beyond their range")
        << "int n = 2e9, m = 0/0; n += 1e9\nprint(n)\nn = 3e9; print(n)\nn++\nn = 2147483647; n--; n *= -1; print(n)"
        << "An int has run over in line 1: it ends at 2147483647, a number doesn't -1294967296 "
           "An int has run over in line 3: it ends at 2147483647, a number doesn't 2147483647 "
           "An int has run over in line 4: it ends at 2147483647, a number doesn't -2147483646";
    // The same 0.2 is accepted by the function, and by the member while the unit is 1; with unit 0
    // the member has taken it for less than one pixel.
    QTest::newRow("cut-offs in pixels")
        << "image a(16, 16, 2), b = lowpassfilter(a, 0.2); a.lowpassfilter(3); a.setscale(1, 1); a.lowpassfilter(0.2)\n"
           "a.setscale(1, 0); a.lowpassfilter(0.2)"
        << "The cut-off lies below one pixel of the transform in line 2: lowpassfilter(a, 0.2) and its kin take a "
           "part of the highest frequency";
    // A real phase gives the modulus 1, printed as 100. A complex random() would bring a real part
    // into the exponent and change the modulus too.
    QTest::newRow("complex noise") << "compleximage w(4, 4); w = random(); w = exp(complex(0, 1)*real(random())); "
                                      "print(round(modulus(w[1, 1])*100))\n"
                                      "w = exp(complex(0, 1)*0.05*random())"
                                   << "100 random() is complex in line 2: for a phase write real(random())";
    // The stack has made 1/4 of 4, where an image would give -4. adjustsampling(1) is a plain yes
    // and stays silent.
    QTest::newRow("members that aren't those of images")
        << "image a(8, 8, 4); imagestack s = a; s.addimage(a); s.invert(); a = s.getimage(1); print(a[0, 0])\ns.wf(1)\n"
           "image3d v(4, 4, 4, 1); v.adjustsampling(1)\nv.adjustsampling(0.4)"
        << "invert has made 1/v of each value v of a stack in line 1: that of an image makes -v 0.250000 "
           "wf has filtered a single image in line 2: wienerfilter(1) filters all "
           "adjustsampling has taken 0.400000 for a yes in line 4: adjustsampling(v, 0.400000) sets a sampling";
    // An image divided by 0 keeps its pixels, but a single number becomes inf. The divisor 0.5 of
    // % is cut to 0.
    QTest::newRow("division by 0") << "image a(3, 3, 4); number n; a = a/n\na = 1/a\nprint(a[0, 0]/n)\na = a % 0.5"
                                   << "A division by 0 has changed nothing in line 1 inf "
                                      "A division by 0 has changed nothing in line 4";
}

void TInterpreterTest::surprises()
{
    CompareLog();
}

void TInterpreterTest::errors_data()
{
    ScriptColumns();
    // Below the line number a message quotes the source line up to where reading stopped, so an
    // expected text often ends in the middle of the script.
    const auto fails = [](const char *script, const char *message) {
        QTest::newRow(qPrintable(QString(script).simplified())) << script << message;
    };
    fails("x = 5", "Error:  'x' is not defined in line 1 \nx");
    fails("vector v(2); v[0] = 1", "Error: Elements of v are read by v.at() and written by v.set() in line 1 \n"
                                   "vector v(2); v[0] = 1");
    fails("f(3)", "Error:  'f' is not a defined function in line 1 \nf(3)");
    fails("number x = 1 2", "semicolon expected in line 1 \nnumber x = 1 2");
    fails("print(\"a\nb\")", "Error: The \" behind a text is missing in line 1 \nprint(\"a");
    fails("print(\"a", "Error: The \" behind a text is missing in line 1 \nprint(\"a");
    fails("print(1, 2)", "Error: print takes one argument in line 1 \nprint(1,");
    fails("do { } until (1)", "while expected in line 1 \ndo { } until");
    for (const char *const x : {"1", "-1"}) // whatever the condition
        fails(qPrintable(QString("number x = %1\nif (x > 0) x = 1 else x = 2").arg(x)),
              "semicolon expected in line 2 \nif (x > 0) x = 1 else");
    fails("++sqrt(2)", "not a variable in line 1 \n++sqrt(2)");
    fails("number x = 1 +", "no expression present in line 1 \nnumber x = 1 +");
    fails("print()", "Wrong number of arguments to Print(string) in line 1 \nprint()");
    fails("throw(\"own text\")", "own text in line 1 \nthrow(\"own text\")");
    fails("throw(5)", "Error: Code: 5 in line 1 \nthrow(5)");
    fails("break", "break in line 1 \nbreak");
    // Numbers give inf instead, but an int has no such value.
    fails("int i = 5; i /= 0", "Division of an int by 0 in line 1 \nint i = 5; i /= 0");
    fails("number a[3]; a[3] = 1", "Outside of Array bounds in line 1 \nnumber a[3]; a[3]");
    fails("image a(3, 3); a[3, 0] = 1", "Outside Image bounds in line 1 \nimage a(3, 3); a[3, 0] = 1");
    fails("image a(3, 3); a = a*\"x\"",
          "Error: A string cannot be assigned to an image in line 1 \nimage a(3, 3); a = a*\"x\"");
    // A number tells no size, so an image without one can't take it; another image can be taken,
    // size and all.
    fails("image a; a = 1",
          "Error: Invalid assignment. The Image a does not exist in line 1 \nimage a; a = 1");
    // The position is nan, for which each comparison with a bound is false, so it has to be
    // refused explicitly.
    fails("image3d v(3, 3, 3); v.getimage(0/0)",
          "Position of image to retrieve is out of range [0 - 2] in line 1 \nimage3d v(3, 3, 3); v.getimage(0/0)");
    fails("image a(8, 8); align(a, a, 2)",
          "Error: Invalid type for method for clculating image shifts. Must be 0 or 1 in line 1 \n"
          "image a(8, 8); align(a, a, 2)");
    fails("image a(0, 3)", "The dimensions must be numbers above 0 in line 1 \nimage a(0, 3)");
    fails("image a(1e6, 1e6)",
          "The dimensions are too large for the memory in line 1 \nimage a(1e6, 1e6)");
    fails("image a(3, 3); image b(4, 4); a = a < b",
          "Image sub-expressions are of different sizes in line 1 \n"
          "image a(3, 3); image b(4, 4); a = a < b");
    // Pairs without a meaning
    const auto ends = [&fails](const char *script, const char *text) {
        // For errors that show only at the end of the script, so all of it is quoted. Both texts
        // go into one arg() call, so a % in one of them isn't filled by the other.
        fails(script, qPrintable(QString("Error: %1 in line 1 \n%2").arg(text, script)));
    };
    ends("imagestack s = createimage(3, 3); s = s*2", "No match for ImageStack * Number");
    ends("image3d v(3, 3, 3); image a(3, 3); v *= a", "No match for Image3D * Image");
    ends("number a[3]; a[0] = 1; a = a*2", "No match for Array * Number");
    ends("number a[3], b[3]; a = b", "No match for Array = Array");
    ends("image a(3, 3), b; a = a + b", "The Image b does not exist");
    ends("image a(3, 3), b; a = b > 2", "The Image b does not exist");
    ends("matrix q; q = q + 1", "Matrix is not Defined");
    // The result of the comparison fits no image, so the run ends instead of logging a line and
    // going on.
    ends("image a(3, 3); imagestack s = a; a = s > 2", "No match for ImageStack > Number");
    ends("image a(3, 3); number m = a.mean", "mean needs parentheses");
    ends("complexnumber z(1, 2); number x = z", "No match for Number = ComplexNumber");
    fails("image a(3, 3); print((a - 1).max())",
          "Error: A member needs the name of a variable in front in line 1 \nimage a(3, 3); print((a - 1).");
    // end stops a run and so can't be a name, unlike and or double, which can.
    fails("number end = 5", "Error: end is a word of the language in line 1 \nnumber end");
    // Words of other languages
    fails("print(2^3)", "Error: There is no ^: write ** in line 1 \nprint(2^");
    fails("if (1 and 2) print(1)", "Error: There is no and: write && in line 1 \nif (1 and");
    fails("number x = 1 OR 2", "Error: There is no or: write || in line 1 \nnumber x = 1 OR");
    fails("print(not 1)", "Error: There is no not: write ! in line 1 \nprint(not 1");
    fails("double x = 3", "Error: There is no double: write number in line 1 \ndouble x");
    fails("var x = 3", "Error: There is no var: write number in line 1 \nvar x");
    ends("print \"hello\"", "print needs parentheses");
    fails("# open it\nprint(1)", "Error: There is no #: write // in line 1 \n# open it");
    // The quotation stops at the ', behind which no text could be read.
    fails("# that's the mean\nprint(1)", "Error: There is no #: write // in line 1 \n# that'");
    fails("# mean\nprint(1)", "Error: There is no #: write // in line 1 \n# mean");
    fails("number x = 5 # five", "Error: There is no #: write // in line 1 \nnumber x = 5 # five");
    fails("if (1 > 2 & 3 > 2) print(1)", "Error: There is no &: write && in line 1 \nif (1 > 2 &");
    fails("if (1 > 2 | 3 > 2) print(1)", "Error: There is no |: write || in line 1 \nif (1 > 2 | 3");
    fails("print(max(1,\n 2))", "Error: A ) is missing, or a \\ at the end of the line in line 1 \nprint(max(1,");
    fails("number x = [1, 2, 3]", "Error: There are no lists: number a[3] declares an array in line 1 \nnumber x = [");
    ends("image a(3, 1), b = a[2]", "A pixel of a is a[x, y]");
    ends("imagestack s = createimage(3, 3); image a = s[0]", "The first image of s is s.getimage(0)");
    fails("image s(9, 1); s.setscale(10, 6)",
          "A spectrum takes setcalibration(s, 10, \"eV\") in line 1 \nimage s(9, 1); s.setscale(10, 6)");
    for (const char *const script : {"image a(3, 3), p = getpeaklist(a)", "image a(3, 3), p = a.getpeaklist()"})
        fails(script, qPrintable(QString("The Image a has no peaks defined in line 1 \n%1").arg(script)));
    ends("image a(3, 3); setcalibrationunit(a, 8)", "Units are numbers from 0 to 7");
    fails("void f(number n) { }\nmain() { f() }", "Error: f takes 1 argument in line 2 \nmain() { f()");
    // A script that defines a function needs main; the call below does not start it.
    fails("void f() { }\nf()", "Error: The function main is missing in line 1 \nvoid f(");
    // The } that is there closes the inner block, but the line named is that of the { which the
    // layout leaves open.
    fails("void f()\n{\n if (1) {\n}\nmain() { f() }", "Error: A } is missing for this { in line 3 \n if (1) {");
    // A function of one's own may be called switch, see functions_data(); here none is defined.
    fails("number x; switch (x) { }", "Error: There is no switch: write if ... else if in line 1 \nnumber x; switch (");
    fails("print('hello')", "Error: Texts stand between \", not between ' in line 1 \nprint('");
    fails("image a(3, 3); print(smooth(a)[1, 1])",
          "Error: Brackets need the name of a variable in front in line 1 \nimage a(3, 3); print(smooth(a)[");
    fails("a = 5", "Error:  'a' is not defined in line 1 \na");
    // Endless recursion has to end with a message before the stack of the program is used up.
    fails("number f(number n) { return f(n) }\nmain() { f(1) }",
          "too many nested function calls in line 1 \nnumber f(number n) { return f(n)");
    QString locals;
    for (int i = 0; i <= 2000; ++i)
        locals += QString("int i%1\n").arg(i);
    QTest::newRow("too many locals") << locals << "too many local variables in line 2001 \nint i2000";
}

void TInterpreterTest::errors()
{
    QFETCH(QString, script);
    QFETCH(QString, expected);
    Recorded().Clear();
    QVERIFY(!RunScript(script));
    // Exactly one message. The log isn't compared, as a script may have written to it before.
    QCOMPARE(Recorded().messages, QStringList(expected));
}

void TInterpreterTest::lineNumbers()
{
    // As in the editor, with every kind of line end, comments and joined lines.
    Recorded().Clear();
    RunScript("/* one\n two */\r\nnumber x = 1 \\\n + 2\n\n\nmain() {\n\tx = y\n}");
    QCOMPARE(Recorded().messages, QStringList("Error:  'y' is not defined in line 8 \n\tx = y"));

    Recorded().Clear();
    RunScript(QString("print(%1 z)").arg(QString(400, ' ')));
    // A long message is cut to 255 characters, and it keeps its end, where the error is.
    QCOMPARE(Recorded().messages.value(0).size(), 255);
    QVERIFY(Recorded().messages.value(0).endsWith(" z"));
}

void TInterpreterTest::deepNesting_data()
{
    QTest::addColumn<QString>("part");
    for (const char *const part :
         {"(", "{", "[", "-(", "1 + (", "f(", "a[", "x = ", "1 ? ", "if (1) ", "while (1) {", "try ", "2**"})
        QTest::newRow(part) << part;
}

void TInterpreterTest::deepNesting()
{
    QFETCH(QString, part);
    Recorded().Clear();
    // How these runs end is left open. They have to return without exhausting the stack, first
    // with the part as a statement, then within a formula, and the short script afterwards has to
    // work as usual.
    RunScript("number x\nx = 0; " + part.repeated(30'000));
    RunScript("number x\nx = " + part.repeated(30'000));
    Recorded().Clear();
    QVERIFY(RunScript("print(1)"));
    QCOMPARE(Recorded().log, QString("1\n"));
}

void TInterpreterTest::stopEndsEndlessLoop()
{
    Recorded().Clear();
    // The timer can fire only because a running script lets events through; otherwise the loop
    // would never end.
    QTimer::singleShot(0, this, [] { StopFlag = true; });
    QVERIFY(!RunScript("int i; while (1) i++"));
    // The run has taken the flag back, so the next one isn't stopped at its start. Stopping counts
    // as a failure but gives no message.
    QVERIFY(!StopFlag);
    QCOMPARE(Recorded().messages, QStringList());
}

void TInterpreterTest::secondRunIsRefused()
{
    Recorded().Clear();
    bool refused = false;
    QTimer::singleShot(0, this, [&refused] {
        // Runs inside the first script, from its event handling. The stop comes after it, so the
        // first run is surely still at work.
        refused = !RunScript("print(2)");
        StopFlag = true;
    });
    RunScript("int i; while (1) i++");
    QVERIFY(refused);
    // print(2) has not run; the one message is that of the refusal, since a stop gives none.
    QCOMPARE(Recorded().log, QString());
    QCOMPARE(Recorded().messages.size(), 1);
}

void TInterpreterTest::nothingStaysBehind()
{
    // Compared with the count after two runs that break off, so that images of earlier tests don't
    // matter.
    const int images = TImage::imageCount;
    // x is not defined, so the run ends inside f, with a global, a parameter and a local image
    // alive.
    RunScript("image g(9, 9)\nimage f(image a) { image b = a*2; x = 1; return b }\nmain() { image c = f(g)\n"
              "image d[3] }");
    // Ends by throw() while a reference, a volume and a stack exist; an image with two names must
    // be released once.
    RunScript("image a(9, 9); image b := a; image3d v(3, 3, 3); imagestack s = a; throw(\"x\")");
    QCOMPARE(TImage::imageCount.load(), images);
    // Variables go with their run, or the next script would find an a that it never declared.
    QVERIFY(!FindVariable("a"));
}

TAVRO_TEST(TInterpreterTest)
#include "interpretertest.moc"
