/*
 * Checks files against a dictionary and compares the values, their status and the findings.
 * mFolder writes the texts to files and reads them: after Read() block 1 of the document holds the
 * data, while block 0 is what CheckValue() is given to check against. Tests of dictionaries
 * themselves call ReadFile() directly, for a dictionary on its own or for one that rests on
 * another read before it. Column() joins the values of a column with a bar, and Findings() gives
 * the errors and warnings of a block.
 */
#include "ciffolder.h"

#include "support/test.h"

/// What a dictionary demands of the files that are checked against it.
class TCifDictionaryTest : public QObject {
    Q_OBJECT

private slots:
    void values_data();
    void values();
    void tables_data();
    void tables();
    void laterValues();
    void unknownCategory();
    void lines();
    void saveFrames();
    void ownSaveFrames_data();
    void ownSaveFrames();
    void linkedNames();

private:
    TCifFolder mFolder;
};

void TCifDictionaryTest::values_data()
{
    QTest::addColumn<QByteArray>("item");
    QTest::addColumn<QByteArray>("value");
    QTest::addColumn<int>("status");
    QTest::addColumn<QString>("finding"); // without "Value '…' of item '…'"
    const auto row = [](const char *item, const char *value, int status = kCifPresent,
                        const char *finding = "") {
        QTest::addRow("%s %s", item, value)
            << QByteArray(item) << QByteArray(value) << status << QString(finding);
    };
    row("n", "5");
    row("n", "?", kCifUnknown);
    // The number after the pattern is the place of the first character that doesn't fit: 1 for 5x,
    // 0 for x.
    row("n", "5x", kCifNotInPattern, "does not match regular expression [+-]?[0-9]+ 1 'x'");
    row("n", "x", kCifNotInPattern, "does not match regular expression [+-]?[0-9]+ 0 'x'");
    // 0 and 10 are refused while 5 and 12 pass, so the allowed range of n has a gap at 10.
    row("n", "0", kCifNotInRange, "is out of item range");
    row("n", "10", kCifNotInRange, "is out of item range");
    row("n", "12");
    row("x", "0.01");
    row("x", "-1", kCifNotInRange, "is out of item range");
    row("on", "' NOT  yet '"); // neither the case nor the number of blanks matters
    row("on", "no", kCifNotInEnumeration, "is not in enumeration list");
    row("off", "no", kCifNotInEnumeration, "is not in enumeration list"); // by way of its parent
}

void TCifDictionaryTest::values()
{
    QFETCH(QByteArray, item);
    QFETCH(QByteArray, value);
    QFETCH(QString, finding);
    const CifDocument document = mFolder.Read("data_a _site.id s _site." + item + ' ' + value + '\n');
    const CifDataBlock &block = document.blocks[1];
    const CifDataItem *const column = block.FindColumn("site", item.constData());
    QTEST(column->values[0].status, "status");

    QStringList expected;
    if (!finding.isEmpty()) {
        // Range findings print the number with six decimals, 0 as 0.000000; the others repeat the
        // text of the file.
        const QString shown = finding.endsWith("range") ? QString::number(value.toDouble(), 'f', 6) : value;
        expected << "ERROR:\"Value '" + shown + "' of item '_site." + item + "' " + finding + '"';
    }
    QCOMPARE(Findings(block), expected);
}

void TCifDictionaryTest::tables_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QByteArray>("item");
    QTest::addColumn<QString>("values");
    QTest::addColumn<QStringList>("findings");
    const auto row = [](const char *name, const QByteArray &text, const char *item, const QString &values,
                        const QStringList &findings = {}) {
        QTest::newRow(name) << text << QByteArray(item) << values << findings;
    };
    const QString missing = "ERROR:\"Category key value of item '_site.id' is missing\"";
    // The digits in brackets go to x_esd as written: 3 from 1.25(3), not 0.03, and ? for a value
    // without any.
    row("uncertainties", "loop_ _site.id _site.x a 1.25(3) b 2 c 1.5(12)", "x_esd", "3|?|12");
    // The 4 that the file gives wins over the 3 from the brackets, with a warning.
    row("uncertainty that is there", "loop_ _site.id _site.x _site.x_esd a 1.25(3) 4", "x_esd", "4",
        {"Warning:\"Duplicate Values '4' and '3' of item '_site.x_esd'\""});
    row("no item for uncertainties", "_site.id a _site.n 1(2)", "n", "1(2) (10020)",
        {"ERROR:\"Value '1(2)' of item '_site.n' does not match regular expression [+-]?[0-9]+ 1 '('\"",
         "Warning:\"Value '1(2)' of '_site.n' does not have 'associated_esd' related item\""});
    row("defaults", "loop_ _site.id _site.third a ? b 5 c .", "third", "3|5|3");
    // A missing key is an error with dotted names, but not with plain ones.
    row("key missing", "_site.n 1", "n", "1", {"ERROR:\"Category key '_site.id' is missing\""});
    row("key missing among plain names", "_site_x 1", "x", "1");
    // Another category in between does not end the row of plain names; a name that comes again
    // starts a second row, as in the next case.
    row("plain names that go on with a row", "_site_label a _kind.id k _site_x 1", "x", "1");
    row("plain names of another row", "_site_label a _site_x 1 _kind.id k _site_x 2", "x", "1|2",
        {"ERROR:\"Repeated category 'site'\""});
    // The third row agrees with the first in all known values, so the two become one. Its 7 fills
    // the ? before the default 3 could, hence 7|2 and not 3|2.
    row("equal rows", "loop_ _site.id _site.n _site.third a 1 ? b 2 2 a 1 7", "third", "7|2",
        {"Warning:\"Duplicate key values 'a' of item 'id' are detected\"",
         "Warning:\"Duplicate key values 'a' of item 'datablock_id' are detected\""});
    const QString duplicate = "Warning:\"Duplicate key values 'a' of item '_site.id' are detected\"";
    // The rows with key a differ in n and all stay; the second and the third of them cause a
    // warning each.
    row("equal keys of other values", "loop_ _site.id _site.n a 1 b 2 a 3 a 4", "n", "1|2|3|4",
        {duplicate, duplicate});
    // The second table adds to the first: its row b fills the unknown n with 3 and third with 4,
    // while row a takes the default 3 for third.
    row("equal keys in a second table", "loop_ _site.id _site.n a 1 b ? _site.id b _site.n 3 _site.third 4",
        "third", "3|4",
        {"ERROR:\"Repeated category 'site' at item name '_site.id'\"",
         "Warning:\"Duplicate key values 'b' of item 'id' are detected\"",
         "Warning:\"Duplicate key values 'a' of item 'datablock_id' are detected\""});
    row("unknown keys", "loop_ _site.id _site.n ? 1 ? 2 ? 3", "n", "1|2|3", // none is lost
        QStringList({missing, missing, missing}));
    // Keys are compared with regard to case, so a and A are two rows without a warning.
    row("keys of another case", "loop_ _site.id _site.n a 1 A 2", "n", "1|2");
    row("parent", "loop_ _kind.id k l loop_ _site.id _site.kind a k b m", "kind", "k|m (1001)",
        {"Warning:\"Missing the parent item '_kind.id' of item '_site.kind' with value 'm'\""});
    // _site.next has two parents. The value a is found only in _site.id and k only in _kind.id, so
    // each gets one warning that names the other parent; ? gets none.
    row("two parents", "loop_ _kind.id k l loop_ _site.id _site.next a a b k c ?", "next", "a (1001)|k (1001)|?",
        {"Warning:\"Missing the parent item '_kind.id' of item '_site.next' with value 'a'\"",
         "Warning:\"Missing the parent item '_site.id' of item '_site.next' with value 'k'\""});
    row("in no parent", "_kind.id k _site.id a _site.next z", "next", "z (10007)",
        {"ERROR:\"Value 'z' of item '_site.next' does not exist in any parent item\"",
         "Warning:\"Missing the parent item '_site.id' of item '_site.next' with value 'z'\"",
         "Warning:\"Missing the parent item '_kind.id' of item '_site.next' with value 'z'\""});
}

void TCifDictionaryTest::tables()
{
    QFETCH(QByteArray, text);
    QFETCH(QByteArray, item);
    const CifDocument document = mFolder.Read("data_a " + text + '\n');
    QTEST(Column(document.blocks[1], "site", item.constData()), "values");
    QTEST(Findings(document.blocks[1]), "findings");
}

/// A finished block knows the parents of its items when another value comes.
void TCifDictionaryTest::laterValues()
{
    CifDocument document = mFolder.Read("data_a _kind.id k _site.id a _site.next a");
    CifDataBlock &block = document.blocks[1];
    const CifCategoryIndex next = block.FindItemIndex("_site.next");
    CifItemValue inOneParent(true, "k"), inNone(true, "z");
    const auto check = [&](CifItemValue &value) {
        return block.CheckValue(document.blocks[0], value, next.categoryIndex, next.itemIndex, -1);
    };
    QCOMPARE(check(inOneParent), int(kCifMissingInParent));
    // This outcome shows in the status of the value and not in the result, which is 0; a caller
    // has to look at both.
    QCOMPARE(check(inNone), 0);
    QCOMPARE(inNone.status, int(kCifNotInParents));
}

/// It has no keys, so that no row can be taken for another.
void TCifDictionaryTest::unknownCategory()
{
    // Three equal rows stay three here, whereas in a category with keys equal rows are merged.
    const CifDocument document = mFolder.Read("data_a loop_ _shelf.a _shelf.b 1 x 1 x 1 x");
    const CifDataBlock &block = document.blocks[1];
    QCOMPARE(Column(block, "shelf", "b"), "x|x|x");
    QCOMPARE(block.errors.Count(), 2); // one for each column
    QCOMPARE(Findings(block)[0],
             "ERROR:\"item_type.code  for item '_shelf.a' aliasname '' is not recognized\"");
}

/// Findings lead to the value or to its row.
void TCifDictionaryTest::lines()
{
    // The row of a and 3 starts on the fifth line of the text and ends on the sixth; the finding
    // names its start. Errors are listed before warnings, hence 4 and 3 before 5.
    const CifDocument document = mFolder.Read("data_a loop_ _site.id _site.n\na 1\nb x\n? 2\na\n3\nc 4\n");
    const CifDataBlock &block = document.blocks[1];
    QStringList lines;
    for (const auto *const list : {&block.errors, &block.warnings})
        for (const CifString &finding : *list)
            lines << QString::fromStdString(finding).section("(line ", 1).section(')', 0, 0);
    QCOMPARE(lines, QStringList({"4", "3", "5"})); // key missing, no number, key twice
}

/// Dictionaries leave out the name of an item that is the name of its save frame. The core
/// says which items those are.
void TCifDictionaryTest::saveFrames()
{
    const CifString core = mFolder.Write("core.dic", R"(data_core.dic
loop_ _item_type_list.code _item_type_list.primitive_code _item_type_list.construct
code char '.*'  name uchar '_.*'
loop_ _item_linked.parent_name _item_linked.child_name
'_item.name' '_item_type.name'  '_item.name' '_item_structure.name'  '_category.id' '_item.category_id'
save__category.id
_item.name '_category.id' _item.category_id category _item.mandatory_code yes _item_type.code code
save_
save__item.name
loop_ _item.name _item.category_id _item.mandatory_code
'_item.name' item implicit  '_item_type.name' item_type implicit
'_item_structure.name' item_structure implicit
_item_type.code name
save_
save__item.category_id _item.category_id item _item.mandatory_code implicit save_
save__item_type.code _item.category_id item_type _item.mandatory_code yes _item_type.code code save_
)");
    const CifString shapes = mFolder.Write("shapes.dic", R"(data_shapes.dic
loop_ _item_type_list.code _item_type_list.primitive_code _item_type_list.construct
int numb 'a\tb\101'
loop_ _item_structure_list.code _item_structure_list.dimension _item_structure_list.index  matrix 3 2
save_shape _category.id shape save_
save__shape.Size _item.mandatory_code no _item_type.code int _item_structure.organization columnwise
_item_structure.code matrix save_
save_empty save_
)");
    CifDocument document;
    QCOMPARE(document.ReadFile(core, {}, true), 1);
    // Four frames, but three names: the frame of _item.category_id gives no type and so no row.
    // The names are taken from the frames, save__item_type.code giving _item_type.code.
    QCOMPARE(Column(document.blocks[0], "item_type", "name"), "_category.id|_item.name|_item_type.code");

    QCOMPARE(document.ReadFile(shapes, "core.dic", true), 1);
    const CifDataBlock &block = document.blocks[1];
    QCOMPARE(block.dictionaryTitle.c_str(), "core.dic");
    // Neither is written in the frame: the name comes from save__shape.Size with its case kept,
    // the category from the part before the point.
    QCOMPARE(Column(block, "item", "name"), "_shape.Size");
    QCOMPARE(Column(block, "item", "category_id"), "shape");
    // The reader resolves the escapes, which the raw string leaves alone: \t is a tab and \101,
    // octal for 65, is A.
    QCOMPARE(block.typeConstructs[0].c_str(), "a\tbA");
    // Names are found without regard to case.
    const CifNameAttribute *const size = block.definitions.Find("_SHAPE.size");
    QVERIFY(size);
    QCOMPARE(size->type, int(kCifInteger));
    // The matrix with dimension 3 and index 2 counts as 3 times 3 elements.
    QCOMPARE(size->elementCount, 9);
    // fileOffset counts from 1, while mid() counts from 0.
    QCOMPARE(mFolder.Contents("shapes.dic").mid(size->fileOffset - 1, 11), "save__shape");
    QVERIFY(Findings(block).contains("ERROR:\"Item name or reserved word 'loop_' is expected\""));
}

void TCifDictionaryTest::ownSaveFrames_data()
{
    QTest::addColumn<QByteArray>("code");
    QTest::addColumn<QString>("names");
    QTest::addColumn<QStringList>("findings");
    const QString subject = "ERROR:\"Value for mandatory item '_item_type.name' ";
    QTest::newRow("implicit") << QByteArray("implicit") << "_a.x|_a.y|." // "." is no name to be replaced
                              << QStringList("ERROR:\"Value for implicit mandatory item '_item_type.name' "
                                             "specified as n.a.\"");
    // With yes nothing is replaced and each of the three rows is reported, the rows being counted
    // from 0.
    QTest::newRow("yes") << QByteArray("yes") << "?|?|."
                         << QStringList({subject + "is missing at row0\"", subject + "is missing at row1\"",
                                         subject + "specified as an n.a. at row2\""});
    QTest::newRow("no") << QByteArray("no") << "?|?|." << QStringList();
    QTest::newRow("other") << QByteArray("never") << "?|?|."
                           << QStringList("ERROR:\"Mandatory code 'never' for item '_item_type.name' "
                                          "is not recognized\"");
}

/// A dictionary that describes itself says only at its end which names come from save frames.
void TCifDictionaryTest::ownSaveFrames()
{
    QFETCH(QByteArray, code);
    CifDocument document;
    // The raw text is cut in two to put the mandatory code between. The three frames give no name,
    // the name ? and the name . in this order, which is the order of the rows expected.
    document.ReadFile(mFolder.Write("own.dic", R"(data_own.dic
loop_ _item_linked.parent_name _item_linked.child_name '_item.name' '_item_type.name'
loop_ _category_key.id _category_key.name item_type '_item_type.name'
_item.name '_item_type.name' _item.mandatory_code )"
                                                   + code + R"(
save__a.x _item_type.code int save_
save__a.y _item_type.name ? _item_type.code real save_
save__a.z _item_type.name . _item_type.code real save_)"),
                      {}, false);
    QTEST(Column(document.blocks[0], "item_type", "name"), "names");
    QTEST(Findings(document.blocks[0]), "findings");
}

void TCifDictionaryTest::linkedNames()
{
    CifDocument document;
    // The links make the circle a, b, c, a, with d hanging from a and a last child that is no
    // name.
    document.ReadFile(mFolder.Write("links.dic", R"(data_links.dic
loop_ _item_linked.parent_name _item_linked.child_name
'_a.x' '_b.x'  '_b.x' '_c.x'  '_a.x' '_d.x'  '_c.x' '_a.x'  '_a.x' . )"),
                      {}, true);
    const CifDataBlock &block = document.blocks[0];
    const auto joined = [](const std::vector<CifString> &names) {
        QStringList texts;
        for (const CifString &name : names)
            texts << name.c_str();
        return texts.join(' ');
    };
    // Goes down each branch to its end before the next, so c comes before d; the start and the
    // child . are left out.
    QCOMPARE(joined(block.GetDescendantNames("_a.x")), "_b.x _c.x _d.x"); // the circle ends
    QCOMPARE(joined(block.GetAncestorNames("_d.x")), "_a.x _c.x _b.x");
    // This parent comes without any link in the file, from the name datablock_id alone.
    QCOMPARE(joined(block.GetAncestorNames("_q.datablock_id")), "_datablock.id");
}

TAVRO_TEST(TCifDictionaryTest)
#include "cifdictionarytest.moc"
