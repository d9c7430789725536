/*
 * Tests reads from disk whose answer depends on more than the text of one file: missing files, a
 * stored copy in .ciflib, and files named by include_. Each test makes its own TCifFolder, so a
 * copy left by one cannot reach another. The cache tests flatten documents with Everything and
 * compare a first read, made from the text, with later ones that may take the copy. File times
 * take part in that choice, so the order of writing and reading matters.
 */
#include "ciffolder.h"

#include "cif/cifcache.h"
#include "support/test.h"

#include <QDir>

#include <filesystem>

/// Files beside the one that is read: its compiled copy, and those that it includes.
class TCifFilesTest : public QObject {
    Q_OBJECT

private slots:
    void unreadable();
    void broken();
    void repeatedNames();
    void cache();
    void damagedCache();
    void includes();
};

namespace {

// A row takes six values because _site.vec holds two, as in "a k 1.25(3) ? 1 2". The later rows
// break the dictionary's rules: kind m is not listed, x -1 is below the minimum 0, 'x' is no
// number, and the third row ends after five values. So the copy has findings and a text of two
// lines to carry.
const QByteArray kSites = R"(data_a
loop_ _kind.id k l
loop_ _site.id _site.kind _site.x _site.third _site.vec
a k 1.25(3) ? 1 2  b m -1 5 3 4
'c c'
;several
 lines
;
'x' 7 8
data_b _site.id ?
)";

/// Everything that a listing or a check could see.
std::string Everything(const CifDocument &document)
{
    CifString text = document.ErrorSummary();
    for (const CifDataBlock &block : document.blocks)
        for (const CifCategory &category : block.categories)
            for (const CifDataItem &item : category.items) {
                text += block.name + ' ' + category.name + ' ' + item.name + ' ' + item.keyword;
                text.AppendInteger(item.type)
                    .AppendInteger(block.dictionaryIndex)
                    .AppendInteger(item.parents.Count());
                for (const CifItemValue &value : item.values) {
                    // The bar ends the text, so that its last digits cannot run into the status.
                    text += value.rawText + '|';
                    text.AppendInteger(value.status).AppendReal(value.number).AppendInteger(value.flags);
                }
            }
    return text;
}

} // namespace

void TCifFilesTest::unreadable()
{
    const TCifFolder folder;
    CifDocument document;
    QCOMPARE(document.ReadFile(folder.Path("nothing.cif"), {}, true), int(kCifNoFile));
    QCOMPARE(document.ReadFile(folder.Path(""), {}, true), int(kCifNoFile)); // a folder
    QCOMPARE(document.blocks.Count(), 0);
}

void TCifFilesTest::broken()
{
    const TCifFolder folder;
    int result = -1;
    // The value b has no name to belong to, which fails the whole read. Reading again must give 0
    // too, so a stored copy cannot turn the failure into a success.
    folder.Read("data_a _site.id a b _site.n 1", &result);
    QCOMPARE(result, 0);
    folder.ReadAgain(&result);
    QCOMPARE(result, 0);
}

void TCifFilesTest::repeatedNames()
{
    const TCifFolder folder;
    // Block 0 is the dictionary small.dic. SMALL.dic differs from it in case alone, so it counts
    // as a repeat.
    const CifDocument document = folder.Read("data_SMALL.dic data_small.dic");
    QCOMPARE(document.blocks.Count(), 3);
    QCOMPARE(Findings(document.blocks[1]),
             QStringList("ERROR:\"Repeated datablock name at index 0 in file '"
                         + QString::fromStdString(folder.Path("small.dic")) + "'\""));
    QVERIFY(document.blocks[2].errors.IsEmpty()); // only the first name of a file is compared
}

void TCifFilesTest::cache()
{
    QCOMPARE(CifCacheFileName("/a/b.cif", "/c/d.dic").file.c_str(), "/a/.ciflib/b.cif-d.dic.cifsav");
    QCOMPARE(CifCacheFileName("b.cif", "").file.c_str(), ".ciflib/b.cif-b.cif.cifsav");

    const TCifFolder folder;
    const std::string first = Everything(folder.Read(kSites));
    const char *const path = ".ciflib/test.cif-small.dic.cifsav";
    QByteArray cache = folder.Contents(path);
    // The count of blocks comes first, then each text behind its length: 9 for small.dic, 3 for
    // 1.5, 1 for a.
    QVERIFY(cache.startsWith("2\n 9 small.dic\n 3 1.5\n 1 a\n"));
    QCOMPARE(Everything(folder.ReadAgain()), first);

    // What a changed copy says shows whether it was used.
    folder.Write(path, cache.replace("several\n lines", "several\n words"));
    // "words" is as long as "lines", so the length stored before the text still fits.
    QVERIFY(Everything(folder.ReadAgain()).find("several\n words") != std::string::npos);
    const auto later = [&](const char *name) {
        namespace fs = std::filesystem;
        // Counting from the copy's own time makes the order certain without waiting for the clock.
        fs::last_write_time(folder.Path(name).c_str(),
                            fs::last_write_time(folder.Path(path).c_str()) + std::chrono::seconds(1));
    };
    // Here test.cif keeps its time: a newer dictionary is enough to put the copy out of use.
    later("small.dic");
    QCOMPARE(Everything(folder.ReadAgain()), first);

    // Without a compiled dictionary the copy would never be read.
    const QString library = folder.Path(".ciflib").c_str();
    CifDocument document;
    document.ReadFile(folder.Path("small.dic"), {}, true);
    QVERIFY(QDir(library).removeRecursively());
    QCOMPARE(document.ReadFile(folder.Path("test.cif"), "small.dic", true), 1);
    QVERIFY(!QDir(library).exists());
}

void TCifFilesTest::damagedCache()
{
    const TCifFolder folder;
    const std::string expected = Everything(folder.Read(kSites));
    const char *const path = ".ciflib/test.cif-small.dic.cifsav";
    const QByteArray cache = folder.Contents(path).trimmed();
    // The step grows with the length: 1 up to 20, then 2, and 11 at 200. The counts at the front
    // are thus cut at every byte, and the long rest is sampled.
    for (int length = 0; length < cache.size(); length += 1 + length / 20) {
        folder.Write(path, cache.left(length));
        QCOMPARE(Everything(folder.ReadAgain()), expected);
    }
    // Counts and lengths that no file can hold, and more text than there are blocks.
    for (const char *const text : {"2000000000\n", "1\n 2000000000 a", "1\n -5 a", "0\n x"}) {
        folder.Write(path, text);
        QCOMPARE(Everything(folder.ReadAgain()), expected);
    }
}

void TCifFilesTest::includes()
{
    const TCifFolder folder;
    // The outside file does exist, so its refusal cannot come from a missing file.
    const TCifFolder other;
    QDir(folder.Path("").c_str()).mkdir("below");
    folder.Write("below/more.cif", "loop_ _site.id b c include_ ../test.cif include_ more.cif");
    const QByteArray outside = QByteArray(other.Write("outside.cif", "_site.id d").c_str());
    const QByteArray text =
        "data_a _site.id a include_ below/more.cif include_ nothing.cif include_ " + outside;
    int result = 0;
    const CifDocument document = folder.Read(text, &result);
    QCOMPARE(Column(document.blocks[1], "site", "id"), "a|b|c");
    QCOMPARE(result, 1);
    const auto refused = [](const QByteArray &name) { return "Warning:\"The file '" + name + "' is not included\""; };
    QCOMPARE(document.blocks[1].errors.Count(), 0);
    // Warnings follow the order of reading, with those from more.cif before the rest of test.cif,
    // and they quote each name as it was written.
    QCOMPARE(Findings(document.blocks[1]),
             QStringList({refused("../test.cif"), refused("more.cif"), refused("nothing.cif"), refused(outside)}));
    // Only the included file changes, and the copy of test.cif must not hide that.
    folder.Write("below/more.cif", "_site.id e");
    QCOMPARE(Column(folder.ReadAgain().blocks[1], "site", "id"), "a|e");
}

TAVRO_TEST(TCifFilesTest)
#include "ciffilestest.moc"
