/*
 * Tests the way from characters to tables, from the bottom up: text and number helpers, positions
 * in a file, single values, tokens, categories, and joins of categories. The token and category
 * tests are tables of short CIF texts with the expected result written as one string. Token rows
 * go straight through CifFileIo, while category rows are read with the dictionary of TCifFolder
 * and so depend on its keys, aliases and lists.
 */
#include "ciffolder.h"

#include "cif/ciffileio.h"
#include "cif/cifquery.h"
#include "support/test.h"

/// The text of a file: its tokens, and the tables that they make.
class TCifReaderTest : public QObject {
    Q_OBJECT

private slots:
    void texts();
    void positions();
    void values();
    // QtTest runs the slot named tokens once for each row that tokens_data adds; categories works
    // the same way.
    void tokens_data();
    void tokens();
    void categories_data();
    void categories();
    void plainLoops();
    void queries();
};

void TCifReaderTest::texts()
{
    CifString text("  A \t b  ");
    text.NormalizeSpace();
    QCOMPARE(text.c_str(), "A b");
    QCOMPARE(text.CompareNoCase("a B"), 0);
    QCOMPARE(text.Compare("A b2"), -1);
    // The underscore is 95, between S at 83 and s at 115, so folding to small letters would turn
    // the sign around.
    QCOMPARE(CifString("atom_site").CompareNoCase("atomsite"), 1); // as capitals
    // The last % of "% b%" matches nothing at all, and "b%" fails because a pattern must fit from
    // the first letter.
    QVERIFY(text.MatchWildcard("A%") && text.MatchWildcard("% b%") && !text.MatchWildcard("b%"));
    QCOMPARE(CifString(" +12abc").ToInteger(), 12);
    // Numbers beyond the range of int stop at its limit instead of wrapping round.
    QCOMPARE(CifString("-99999999999").ToInteger(), std::numeric_limits<int>::min());
    // Reading ends at the bracket, so the uncertainty (3) does not enter the number.
    QCOMPARE(CifString("-1.25(3)").ToReal(), -1.25);
    QCOMPARE(CifString("-1.5e999").ToReal(), -std::numeric_limits<double>::infinity());
    QCOMPARE(CifString("1.5e-999").ToReal(), 0.0);
    QCOMPARE(CifString().AppendReal(0.5).c_str(), "0.500000");
}

void TCifReaderTest::positions()
{
    const TCifFolder folder;
    FileIo file;
    QCOMPARE(file.Open(folder.Write("text.cif", "a\nb\n")), 1);
    // Seek returns the distance really moved, which is 0 at the start of the file.
    QCOMPARE(file.Seek(-1), 0);
    QCOMPARE(file.Seek(3), 3);
    QCOMPARE(file.GetLine(), 2);
    // From offset 3 back to 1, in front of the first line end, so the line count has to go down
    // again.
    QCOMPARE(file.Seek(-2), -2);
    QCOMPARE(file.GetLine(), 1);
    file.Seek(100, FileIo::kFromStart);
    // The file has four bytes, and a target past them stops at the last one, offset 3. One
    // character can still be read before -1.
    QCOMPARE(file.GetChar(), int('\n'));
    QCOMPARE(file.GetChar(), -1);
    file.Seek(1, FileIo::kFromEnd);
    // Distances from the end count back from the last byte: 3 - 1 = 2, the b.
    QCOMPARE(file.GetChar(), int('b'));
}

void TCifReaderTest::values()
{
    CifItemValue value;
    QCOMPARE(value.SetValue(kCifText, kCifPresent, "1.5"), int(kCifPresent));
    value.ConvertType(kCifReal);
    QCOMPARE(value.number, 1.5);
    value.ConvertType(kCifText);
    // The text is made anew from the number, so the spelling 1.5 is lost.
    QCOMPARE(value.rawText.c_str(), "1.500000");
    QCOMPARE(value.AssignSameType(CifItemValue(3)), int(kCifWrongType));

    CifDataItem item;
    item.SetNames("site", "vec", {});
    item.type = kCifInteger;
    item.elementCount = 2;
    QCOMPARE(item.AppendValue(CifItemValue(kCifInteger, 2, true)), 1);
    // A list fills from the front. Element 1 is refused while element 0 is not set, and accepted
    // afterwards.
    QCOMPARE(item.SetElement(0, CifItemValue(7), 1), int(kCifNoRow)); // the first comes first
    QCOMPARE(item.SetElement(0, CifItemValue(7), 0), int(kCifPresent));
    QCOMPARE(item.SetElement(0, CifItemValue(8), 1), int(kCifPresent));
    CifString text;
    QCOMPARE(CifDataItem(item).GetValueText(0, 1, text), int(kCifPresent)); // a copy has its own list
    QCOMPARE(text.c_str(), "8");
    QCOMPARE(item.GetValueText(0, 2, text), int(kCifNoRow));
    QCOMPARE(item.InsertValue(2, CifItemValue(7)), int(kCifNoRow));
    // Place 1, just behind the single row, is allowed, so here the type is what fails; place 2
    // would leave a gap.
    QCOMPARE(item.InsertValue(1, CifItemValue(true, "x")), int(kCifWrongType));
}

void TCifReaderTest::tokens_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QString>("tokens");
    QTest::addColumn<QStringList>("findings");
    const auto row = [](const char *name, const QByteArray &text, const QString &tokens,
                        const QStringList &findings = {}) {
        QTest::newRow(name) << text << tokens << findings;
    };
    // Expected tokens are written as code, null mark, blank and text, with 101 for a name and 1
    // for a value. A # inside a word starts no comment.
    row("names and values", "_a.b 1.5\n_c\td#e", "101 _a.b,1 1.5,101 _c,1 d#e");
    // A quote closes only before white space, which is why it's stays whole.
    row("quote inside quotes", "'it's' \"a \"b\"c\"\n", "1 it's,1 a \"b\"c");
    row("quote at the end of the text", "'a'", "1 a'", {"ERROR:\"Unmatched '\""});
    row("two quotes", "'a'' b", "1 a',1 b");
    row("backslash before a quote", "'a\\' b' c", "1 a\\'b,1 c");
    // The line end closes the text with an error, and b' is then read as a plain word.
    row("quote at the end of a line", "'a\nb' c", "1 a,1 b',1 c", {"ERROR:\"Unmatched '\""});
    row("text field", ";one\n two;three\n; x", "1 one\n two;three,1 x");
    row("text field on lines of its own", ";\none\n;\nx", "1 one,1 x");
    row("text fields without text", ";\n; ;\n;", "1 ,1 ");
    // A semicolon opens a field wherever a token may begin, but closes one only at the start of a
    // line.
    row("text field inside a line", "a ;b\n;", "1 a,1 b");
    row("text field without end", ";one\ntwo", "1 one\ntwo", {"ERROR:\"Unmatched ;\""});
    row("byte order mark", "\xef\xbb\xbf_a", "101 _a");
    row("comments", "#x\n'a' # 'b'\nc #", "1 a,1 c");
    // Quoting makes a difference: '?' is a text with a question mark, the bare one a null value.
    row("null values", "? . '?' ?x", "1? ,1. ,1 ?,1 ?x");
    row("line ends of other systems", "a\r\n'b'\r\n", "1 a,1 b");
    row("line ends of old systems", "a\r'b'\r;c\r;", "1 a,1 b,1 c");
    row("bytes above the letters", "\xff\xc3\xa5", QString("1 ") + QString::fromLatin1("\xff\xc3\xa5"));
    row("reserved words", "data_global_ LOOP_x global_ include_ save_a save_ save__a.b",
        "103 data_global_,110 LOOP_x,102 global_,108 include_,106 save_a,105 save_,107 save__a.b");
    // The first save_ has no frame to close, and save_b begins while save_a is still open. Both
    // are reported, and all three tokens still come through.
    row("save frames out of order", "save_ save_a save_b", "105 save_,106 save_a,106 save_b",
        {"ERROR:\"Reserved word 'save' redundent\"", "ERROR:\"Reserved word 'save_' missing\""});
}

void TCifReaderTest::tokens()
{
    QFETCH(QByteArray, text);
    const TCifFolder folder;
    CifFileIo file;
    QCOMPARE(file.Open(folder.Write("text.cif", text)), 1);
    CifDataBlock block;
    QStringList found;
    while (file.NextToken(block, nullptr) != CifFileIo::kEnd) {
        // A null value shows as its mark without text, so "1? " is an unknown value and "1 ?" a
        // quoted question mark.
        const char *const mark = file.valueStatus == kCifUnknown ? "?" : file.valueStatus ? "." : "";
        const QString shown = file.valueStatus ? "" : QString::fromLatin1(file.token.c_str());
        found << QString::number(file.code) + mark + ' ' + shown;
    }
    QTEST(found.join(','), "tokens");
    QTEST(Findings(block), "findings");
    // CR LF must count as one line end: two of them give max(2, 2) + 1 = 3. With CR alone the
    // other count is 0.
    QCOMPARE(file.GetLine(), 1 + std::max(text.count('\n'), text.count('\r')));
}

void TCifReaderTest::categories_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QString>("ids");
    QTest::addColumn<QString>("numbers");
    QTest::addColumn<QStringList>("findings");
    const auto row = [](const char *name, const QByteArray &text, const QString &ids, const QString &numbers,
                        const QStringList &findings = {}) {
        QTest::newRow(name) << text << ids << numbers << findings;
    };
    row("pairs", "_site.id a _SITE.n 5", "a", "5");
    row("loop", "loop_ _site.id _site.n a 1 b 2 c ? ", "a|b|c", "1|2|?");
    // The missing number of row c is filled with an unknown value, and the row is kept.
    row("last row incomplete", "loop_ _site.id _site.n a 1 b 2 c", "a|b|c", "1|2|?",
        {"ERROR:\"Number of item values does not match number of item names\""});
    row("value missing", "_site.id _site.n 5 _site.kind .", "?", "5",
        {"ERROR:\"Item value expected\"", "ERROR:\"Category key value of item '_site.id' is missing\""});
    // The third column is dropped, but its values are still taken from the text. Otherwise b would
    // become the id of the second row.
    row("name twice", "loop_ _site.id _site.n _site.ID a 1 b c 2 d", "a|c", "1|2",
        {"ERROR:\"Duplicate item names\""});
    row("name of another category", "loop_ _site.id _kind.id _site.n a b 1", "a", "1",
        {"ERROR:\"Item name '_kind.id' is not in the same category group 'site'\""});
    row("category twice", "_site.id a _site.n 1 loop_ _site.id b", "a|b", "1|?",
        {"ERROR:\"Repeated category 'site' at item name '_site.id'\""});
    row("names of small molecules", "loop_ _site_label _site.n a 1 b 2", "a|b", "1|2");
    // A first row of nulls is left out, while the later one stays and is reported for its missing
    // key.
    row("first empty row", "loop_ _site.id _site.n ? . a 1 ? ?", "a|?", "1|?",
        {"ERROR:\"Category key value of item '_site.id' is missing\""});
    // The structure "pair" gives _site.vec two values in each row, so a row is four tokens long.
    row("lists", "loop_ _site.id _site.vec _site.n a 7 8 1 b 7 8 2", "a|b", "1|2");
    // Without the kind from the global section the site would lack its parent.
    row("global section", "global_ _kind.id k data_b _site.id a _site.kind k _site.n 1", "a", "1");
}

void TCifReaderTest::categories()
{
    QFETCH(QByteArray, text);
    const TCifFolder folder;
    int result = 0;
    const CifDocument document = folder.Read("data_test " + text, &result);
    // The findings in this table do not make the read fail.
    QCOMPARE(result, 1);
    // A text may begin further blocks, as the global section does, so the last one is checked.
    const CifDataBlock &block = document.blocks[document.blocks.Count() - 1];
    QTEST(Column(block, "site", "id"), "ids");
    QTEST(Column(block, "site", "n"), "numbers");
    QTEST(Findings(block), "findings");
}

/// Names without a point that no dictionary knows are items of their loop.
void TCifReaderTest::plainLoops()
{
    const TCifFolder folder;
    const CifDocument document = folder.Read("data_a loop_ _site_order _site_label 1 a 2 b loop_ _my_x _my_y 3 4 5 6");
    const CifDataBlock &block = document.blocks[1];
    // _site_label is an alias of _site.id, which places the loop in the category site. The unknown
    // _site_order joins it under its full name.
    QCOMPARE(Column(block, "site", "id"), QString("a|b"));
    QCOMPARE(Column(block, "site", "_site_order"), QString("1|2"));
    // With no known name in the loop, the category is called after the first item, without its
    // underscore.
    QCOMPARE(Column(block, "my_x", "_my_x"), QString("3|5"));
    QCOMPARE(Column(block, "my_x", "_my_y"), QString("4|6"));
    QCOMPARE(Findings(block).size(), 3);
    QCOMPARE(Findings(block).filter("is not recognized").size(), 3);
}

void TCifReaderTest::queries()
{
    const TCifFolder folder;
    const CifDocument document =
        folder.Read("data_a loop_ _kind.id _kind.n a 1 b 2 c ? loop_ _site.id _site.kind x a y b");
    const CifDataBlock &block = document.blocks[1];

    // kind.id = site.kind or kind.n is unknown and site.id matches "%x%"
    CifQuery query;
    query.AddSelection("site", "id");
    query.AddSelection("kind", "id");
    query.AddCategory("kind");
    query.AddCategory("site");
    query.AddCondition(CifJoinCondition::kAnd, "kind", "id", CifJoinCondition::kEqual, {});
    // AddCondition compares with a constant. The other column is filled in afterwards, while this
    // condition is still the last one.
    query.conditions.Last().secondCategory = "site";
    query.conditions.Last().secondItem = "kind";
    query.AddCondition(CifJoinCondition::kOr, "kind", "n", CifJoinCondition::kIsUnknown, {});
    query.AddCondition(CifJoinCondition::kAnd, "site", "id", CifJoinCondition::kMatches,
                       CifItemValue(true, "%x%"));

    std::optional<CifCategory> result = block.JoinCategories(query);
    QVERIFY(result);
    QCOMPARE(result->name.c_str(), "kind.site");
    QCOMPARE(result->items.Count(), 4);
    // Each of 3 kinds meets each of 2 sites, and no condition is applied yet. All four items are
    // there, not just the two selected.
    QCOMPARE(result->RowCount(), 6);
    result->FilterRows(query);
    QStringList rows;
    for (int row = 0; row < result->RowCount(); ++row)
        rows << QString::fromStdString(result->items[result->FindItem("_kind.id")].values[row].rawText
                                       + result->items[result->FindItem("_site.id")].values[row].rawText);
    // And binds before or: taken from left to right, the last condition would remove "by". The
    // first category runs fastest, in the order ax, bx, cx, ay, by, cy, which puts cx before by.
    QCOMPARE(rows, QStringList({"ax", "cx", "by"}));

    query.AddCategory("nothing");
    // One unknown category leaves the whole join without a result, rather than with an empty one.
    QVERIFY(!block.JoinCategories(query));
}

TAVRO_TEST(TCifReaderTest)
#include "cifreadertest.moc"
