/*
 * Turns help texts into script calls and runs each on two copies of the same data within one
 * script: variables ending with 0 are declared pictures, those ending with 1 transforms. The
 * script compares both outcomes itself and throws "differs", which Run hands back as a message and
 * Different collects by name. Surprises then holds these names against a list of exceptions in
 * both directions, so a test fails if a new name differs and also if a listed one has stopped
 * differing. A refusal with another message doesn't count as a difference.
 */
#include "frame/windowlist.h"
#include "script/builtins/builtin.h"
#include "script/interpreter.h"
#include "script/members.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QRegularExpression>
#include <QSettings>
#include <QTemporaryDir>

#include <set>

/// A picture that is declared a transform is stored in another order, which nobody should see:
/// functions and members do with it what they do with the picture, or refuse it. Those that work
/// on frequencies or count from the zero frequency are named here, and in docs/scripts.md.
class TPictureOrderTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase();
    void functions();
    void members();
    void volumes();
    // One of the kPictures opens windows in every run, and these outlive the scripts.
    void cleanup() { CloseAll(); }

private:
    QTemporaryDir mFolder;
};

namespace {

/// A call as a help text describes it, with all arguments or with those that it needs. Variables
/// end with %1: 0 for a picture, 1 for the same as a transform.
struct TCall {
    // Reads return type, name and arguments from the help text and hands out the next unused
    // variable of each type. From "image f(image p, number x [, number y])" come f(a%1, n%1)
    // without the optional part and f(a%1, n%1, m%1) with it. For a member the object is already
    // a%1, so its image arguments begin with b%1. Arguments of another type, or beyond the
    // variables at hand, are left out.
    TCall(const QString &help, const QString &object, const char *numbers, bool withAll) : numbers(numbers)
    {
        // Of several signatures that which takes an image.
        const QRegularExpression form(object.isEmpty() ? R"((\w+) (\w+)\(([^)]*\bimage [^)]*)\))"
                                                       : R"((\w+) (\w+)\(([^)]*)\))");
        const QRegularExpressionMatch match = form.match(help);
        const QString list = withAll ? match.captured(3) : match.captured(3).section('[', 0, 0);
        QStringList values, images = {"b%1", "c%1"}, variables = {"n%1", "m%1", "k%1", "j%1", "i%1"};
        if (object.isEmpty())
            images.prepend("a%1");
        for (const QString &argument : list.split(QRegularExpression("[][,]+"), Qt::SkipEmptyParts)) {
            const QString type = argument.trimmed().section(' ', 0, 0);
            if (type == "image" && !images.isEmpty())
                values << images.takeFirst();
            else if (type == "number" && !variables.isEmpty())
                values << variables.takeFirst();
            else if (type == "bool")
                values << "1";
            else if (type == "string" || type == "microscope")
                values << (type == "string" ? "\"x\"" : "scope");
        }
        gives = match.captured(1);
        name = match.captured(2).toLower();
        text = object + name + '(' + values.join(", ") + ")\n";
    }

    // Declares the variables that text uses, so it has to stand before text in the script.
    const char *numbers;
    QString gives, name, text;
};

/// The second numbers are those of types and units too.
template<typename TRow>
void AddCalls(std::vector<TCall> &calls, const TRow &row, const QString &object)
{
    // kImages has a peak at column 20 and row 22, so a call that reads its first two numbers as a
    // position lands on it.
    calls.emplace_back(row.help, object, "number n%1 = 20, m%1 = 22, k%1 = 12, j%1 = 9, i%1 = 20\n", false);
    // The same text is worth a second run if it takes a number, as the values differ. Without n%1,
    // which is handed out first, it would just repeat the first run.
    const TCall other(row.help, object, "number n%1 = 1, m%1 = 3, k%1 = 9, j%1 = 11, i%1 = 20\n", true);
    if (other.text != calls.back().text || other.text.contains("n%1"))
        calls.push_back(other);
}

template<typename T>
std::vector<TCall> CallsOf(const TScriptMembers<T> &members)
{
    std::vector<TCall> calls;
    for (const auto &row : members.rows)
        if (row.handler) // else a second name
            AddCalls(calls, row, "a%1.");
    return calls;
}

// The tolerance grows with the values: for a volume from 10 to 70 it is 0.0008. Equal infinities
// pass by p == q, as their difference is not a number, and NaN matches NaN because only NaN
// differs from itself. One deviating pixel brings the minimum of same to 0. The pictures are
// passed by reference and converted in place, so their storage has changed afterwards.
const QString kCompare = R"(
    complexnumber zero(0, 0)
    void compare(image &p, image &q)
    {
        p.converttorealspacestorage()
        q.converttorealspacestorage()
        image same = modulus(zero + p - q) <= 0.00001*p.length() || p == q || (p != p && q != q)
        if (same.min() != 1) throw("differs")
    }
    void comparevolumes(image3d &p, image3d &q)
    {
        p.setimagespace(0)
        q.setimagespace(0)
        image3d same = modulus(zero + p - q) <= 0.00001*(abs(p.max()) + abs(p.min())) || p == q || (p != p && q != q)
        if (same.min() != 1) throw("differs")
    }
    void comparenumbers(complexnumber p, complexnumber q)
    {
        if (modulus(zero + p - q) > 0.0001*modulus(zero + p)) throw("differs")
    }
)";

/// What went wrong.
QString Run(const QString &script)
{
    // An empty result means that the script ran through, so messages of an earlier script must go
    // first.
    Recorded().Clear();
    RunScript(kCompare + "void main()\n{\nmicroscope scope\n" + script + "}\n");
    return Recorded().messages.join('\n');
}

/// The names of those that give another result. They are tried on the first three data, and on
/// others until they take one.
QStringList Different(const std::vector<TCall> &calls, const QStringList &data, const QString &compareAll)
{
    std::set<QString> names;
    for (const TCall &call : calls) {
        // endsWith accepts number and complexnumber alike. With other types there is no r%1, and
        // just the data and the numbers are compared.
        const bool givesImage = call.gives == "image", givesNumber = call.gives.endsWith("number");
        const QString result = givesImage ? "image r%1 = " : givesNumber ? "complexnumber r%1 = " : "";
        QString compare = compareAll;
        // A call may change its number arguments too. Here %10 is %1 followed by a 0, so the line
        // for n becomes comparenumbers(n0, n1).
        for (const char *const number : {"n", "m", "k", "j", "i"})
            compare += QString("comparenumbers(%10, %11)\n").replace("%1", number);
        if (givesImage || givesNumber)
            compare += givesImage ? "compare(r0, r1)\n" : "comparenumbers(r0, r1)\n";
        // Data are usable if both calls ran and agreed, or else if the call on the plain picture
        // runs by itself. So a call that refuses transforms doesn't go on to further data, while
        // one that needs something special, such as peaks, does.
        bool isUsable = false;
        for (int i = 0; i < data.size() && (i < 3 || !isUsable); ++i) {
            const QString work = data[i] + call.numbers + result + call.text;
            const QString problem = Run(work.arg(0) + work.arg(1) + compare);
            if (problem.contains("differs"))
                names.insert(call.name);
            isUsable = isUsable || problem.isEmpty() || Run(work.arg(0)).isEmpty();
        }
    }
    return {names.begin(), names.end()};
}

/// What the list of exceptions doesn't say.
QString Surprises(const QStringList &different, QStringList exceptions)
{
    // The exceptions are a copy from which names are struck off. With fft and sq differing and fft
    // and wf expected, the text is "sq differs. wf is the same. "
    QString text;
    for (const QString &name : different)
        if (!exceptions.removeOne(name))
            text += name + " differs. ";
    for (const QString &name : exceptions)
        text += name + " is the same. ";
    return text;
}

// Unequal sides and scattered peaks let swapped or reversed axes show. The blank in "% 3" keeps
// QString::arg from taking it for a place marker.
const QString kImages = R"(
    image a%1(60, 52)
    a%1 = 10 + 3*cos(icol*0.7) + 2*cos(irow*0.9) + (icol*7 + irow*5) % 3 + 60*exp(-((icol - 20)**2 + (irow - 22)**2)/10)
    a%1 = a%1 + 50*exp(-((icol - 42)**2 + (irow - 16)**2)/10) + 70*exp(-((icol - 18)**2 + (irow - 41)**2)/10)
    image b%1 = shift(a%1, 3, 2)
    image c%1 = b%1*1.1 + 2
)";
// Follows the formulas, so that both copies have been filled in the same way before one of them is
// declared a transform.
const QString kInSpace = "a%1.setimagespace(%1)\n b%1.setimagespace(%1)\n c%1.setimagespace(%1)\n";
/// Real and complex pictures, waves beside others, lines, and a picture in a window, with peaks.
const QStringList kPictures = {
    kImages + kInSpace,
    kImages + "a%1 = complex(a%1, b%1)\n b%1 = complex(b%1, c%1)\n" + kInSpace,
    kImages + "a%1 = complex(a%1, b%1)\n b%1.setimagespace(%1)\n c%1.setimagespace(%1)\n",
    kImages + "a%1 = a%1[0 : 60, 20 : 21]\n b%1 = b%1[0 : 60, 20 : 21]\n" + kInSpace,
    kImages + kInSpace + R"(
        setname(a%1, "shown%1")
        show(a%1)
        a%1 := getnamedimage("shown%1")
        findpeaks(a%1, 0.5, 6)
    )",
};
// The arguments are compared as well as the object, since a call may write to them.
const QString kComparePictures = R"(
    compare(a0, a1)
    compare(b0, b1)
    compare(c0, c1)
    if (haspeaklist(a0)) {
        image p = getpeaklist(a0), q = getpeaklist(a1)
        compare(p, q)
    }
)";

// b and c have the size of one section of a, for members that take an image.
const QString kVolumes = R"(
    image3d a%1(20, 18, 14)
    a%1 = 10 + 3*cos(icol*0.7) + 2*cos(irow*0.9) + 60*exp(-((icol - 6)**2 + (irow - 5)**2 + (iplane - 4)**2)/10)
    image b%1(20, 18), c%1(20, 18)
    b%1 = icol + irow*irow
)";

} // namespace

void TPictureOrderTest::initTestCase()
{
    // Must be set before LoadOpenDirectory. What a call saves under the name "x" then lands in the
    // temporary folder.
    QSettings().setValue("images/opendirectory", mFolder.path());
    LoadOpenDirectory();
}

void TPictureOrderTest::functions()
{
    std::vector<TCall> calls;
    std::set<void (*)(TScriptArguments &)> known; // by other names
    for (const TScriptBuiltin *const row : BuiltinTable()) {
        const bool opensDialog = QString(row->name).startsWith("gettwo");
        // Looking behind the first bracket leaves out functions that merely return an image. Of
        // several names for one handler the first in the table is tried, and the exceptions have
        // to use that one.
        const bool takesImage = QString(row->help).section('(', 1).contains("image ");
        if (takesImage && !opensDialog && known.insert(row->handler).second)
            AddCalls(calls, *row, "");
    }
    // In lower case, as TCall turns the names of the help texts into it.
    const QStringList exceptions = {
        "adjustsampling", "annularhighpassfilter", "annularlowpassfilter", "butterworthfilter", "fft",
        "fliphorizontal", "flipvertical", "gaussianhighpassfilter", "gaussianlowpassfilter", "getpixel",
        "ifft", "noisespectrum", "repeat", "resize", "rotate", "rotateleft", "rotateright", "scale",
        "setpixel", "wf"};
    QCOMPARE(Surprises(Different(calls, kPictures, kComparePictures), exceptions), QString());
}

void TPictureOrderTest::members()
{
    const QStringList exceptions = {
        "annularhighpassfilter", "annularlowpassfilter", "bgs", "butterworth", "fft", "fliphorizontal",
        "flipvertical", "gaussianhighpassfilter", "gaussianlowpassfilter", "getpixel", "ifft", "magnify",
        "max", "min", "noisespectrum", "padwithmean", "padwithzero", "repeat", "rotate", "rotateleft",
        "rotateright", "setpixel", "thf", "wf"};
    QCOMPARE(Surprises(Different(CallsOf(ImageMembers()), kPictures, kComparePictures), exceptions), QString());
}

void TPictureOrderTest::volumes()
{
    // The imaginary part is the square of the real one, so that mixing them up would show.
    const QStringList data = {kVolumes + kInSpace, kVolumes + "a%1 = complex(a%1, a%1*a%1)\n" + kInSpace};
    const QStringList exceptions = {
        "fft", "fft2", "getimage", "getvoxel", "highpassfilter", "ifft", "ifft2", "lowpassfilter", "max",
        "min", "repeat", "rotatex", "rotatey", "rotatez", "setimage", "setvoxel", "wilsonfilter"};
    QCOMPARE(Surprises(Different(CallsOf(Image3DMembers()), data, "comparevolumes(a0, a1)\n"), exceptions), QString());
}

TAVRO_TEST(TPictureOrderTest)
#include "pictureordertest.moc"
