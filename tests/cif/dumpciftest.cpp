/*
 * Writes small texts to one file, runs DumpCifFile on them and compares the listing and messages
 * that the recording host has collected. Log does the writing and dumping and takes the log away
 * with it, so that one call does not see the listing of the call before. Messages are not taken
 * away: they pile up over the calls of a test until init clears them. The command itself is tested
 * by queueing a path and running it by name.
 */
#include "ciffolder.h"

#include "frame/commands.h"
#include "cif/dumpcif.h"
#include "support/recordinghost.h"
#include "support/test.h"

/// The command, with the published dictionaries that lie beside the program.
class TDumpCifTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function. What is recorded is shared, so without it the
    // exact comparisons of messages would see those of earlier tests.
    void init() { Recorded().Clear(); }
    void listing();
    void structure();
    void failures();
    void command();

private:
    QString Log(const QByteArray &text)
    {
        // The name is the same each time, so a new text replaces the old one, and the tests can
        // work out the path that messages must contain.
        DumpCifFile(QString::fromStdString(mFolder.Write("test.cif", text)));
        return std::exchange(Recorded().log, {});
    }
    TCifFolder mFolder;
};

void TDumpCifTest::listing()
{
    const QByteArray text = "data_x\nloop_ _citation.id _citation.details\n"
                            "1 ? 'it's' \n;two\nlines\n;\n3";
    const QString expected = "\nNumber of data blocks: 1\n\n"
                             "Block Data Name: x\n\n"
                             "\nNumber of categories: 1\n\n"
                             "\nCategory # 1\n\n"
                             "\t\t\t itemName: _citation.id\t   itemKeyWord: id\n\n"
                             "\t\t\t 1\t  1\n"
                             "\t\t\t 2\t  it's\n"
                             "\t\t\t 3\t  3\n"
                             "\t\t\t itemName: _citation.details\t   itemKeyWord: details\n\n"
                             "\t\t\t 1\t  \n"
                             "\t\t\t 2\t  two\nlines\n"
                             "\t\t\t 3\t  \n"
                             "\t\t\t itemName: _citation.datablock_id\t   itemKeyWord: datablock_id\n\n"
                             "\t\t\t 1\t  x\n"
                             "\t\t\t 2\t  x\n"
                             "\t\t\t 3\t  x\n";
    const QString path = QString::fromStdString(mFolder.Path("test.cif"));
    const QString findings = "\nThere are 1 errors in block x [2]\n\n"
                             "ERROR: File["
                             + path
                             + "(line 7)] Datablock(x) "
                               "\"Number of item values does not match number of item names\"\n"
                               "\nThere are 0 warnings in block x [2]\n\n";
    QCOMPARE(Log(text), expected + findings);
    QCOMPARE(Log(text), expected + findings); // from the compiled copy
    QCOMPARE(Log("# nothing"), "\nNumber of data blocks: 0\n\n");
    // The same letter, U+00C5, once as two bytes of UTF-8 and once as a single byte of Latin-1.
    // Both must be read as one character.
    for (const char *const encoded : {"\xc3\x85", "\xc5"})
        QVERIFY(Log("data_" + QByteArray(encoded) + " _cell.entry_id a")
                    .contains(QString("Name: ") + QChar(0xc5)));
}

/// A structure as the archive of macromolecules writes it has nothing to be reported.
void TDumpCifTest::structure()
{
    const QString log = Log(R"(data_1ABC
_entry.id 1ABC
_cell.entry_id 1ABC
_cell.length_a 58.390
_cell.length_b 86.700(12)
_cell.length_c 46.270
_cell.angle_alpha 90.00
_cell.angle_beta 90.00
_cell.angle_gamma 90.00
_cell.Z_PDB 4
_symmetry.entry_id 1ABC
_symmetry.space_group_name_H-M 'P 21 21 2'
_symmetry.Int_Tables_number 18
loop_ _atom_type.symbol  N C O
loop_ _entity.id _entity.type  1 polymer  2 water
_entity_poly.entity_id 1
_entity_poly.type polypeptide(L)
_entity_poly.pdbx_seq_one_letter_code
;GA
;
loop_ _struct_asym.id _struct_asym.entity_id  A 1  B 2
loop_ _entity_poly_seq.entity_id _entity_poly_seq.num _entity_poly_seq.mon_id  1 1 GLY  1 2 ALA
loop_ _chem_comp.id _chem_comp.type
GLY 'peptide linking'  ALA 'L-peptide linking'  HOH non-polymer
loop_
_atom_site.group_PDB _atom_site.id _atom_site.type_symbol _atom_site.label_atom_id
_atom_site.label_alt_id _atom_site.label_comp_id _atom_site.label_asym_id _atom_site.label_entity_id
_atom_site.label_seq_id _atom_site.Cartn_x _atom_site.Cartn_y _atom_site.Cartn_z
_atom_site.occupancy _atom_site.B_iso_or_equiv _atom_site.auth_seq_id _atom_site.auth_asym_id
ATOM   1 N N  . GLY A 1 1 10.123 4.500 -3.201 1.00 12.5 1 A
ATOM   2 C CA . GLY A 1 1 11.001 5.100 -3.001 1.00 13.5 1 A
ATOM   3 C C  . ALA A 1 2 11.901 5.900 -2.001 1.00 11.5 2 A
HETATM 4 O O  . HOH B 2 . 21.901 5.900 -2.001 1.00 11.5 9 A
)");
    // The counts of errors and warnings are printed under this heading, so its absence means that
    // there were none. A failure shows the log from the first finding on.
    QVERIFY2(!log.contains("There are"), qPrintable(log.mid(log.indexOf("There are"))));
    // 86.700(12) is split in two: the value, and the digits in brackets as an item of their own.
    // These digits are taken as they stand, 12 and not 0.012.
    QVERIFY(log.contains("itemName: _cell.length_b\t   itemKeyWord: length_b\n\n\t\t\t 1\t  86.700000\n"));
    QVERIFY(log.contains(
        "itemName: _cell.length_b_esd\t   itemKeyWord: length_b_esd\n\n\t\t\t 1\t  12.000000\n"));
    // The item name is in small letters while the key word keeps its capitals, and a whole number
    // is listed without decimals.
    QVERIFY(log.contains("itemName: _cell.z_pdb\t   itemKeyWord: Z_PDB\n\n\t\t\t 1\t  4\n"));
}

void TDumpCifTest::failures()
{
    // The item already has its value, so the 2 on the next line belongs to nothing and reading
    // ends there. The block has been opened by then, so the finding can name it.
    QVERIFY(Log("data_a _cell.entry_id a\n2").contains("(line 2)] Datablock(a) \"Reading ends at '2'\"\n"));
    // Here reading ends before there is a block, so nothing is listed and only the message
    // remains.
    QCOMPARE(Log("2"), "");
    const QString message = "Parse error in file " + QString::fromStdString(mFolder.Path("test.cif"));
    // Both messages are here, in the order of the two calls, since Log empties the log alone.
    QCOMPARE(Recorded().messages,
             QStringList({message + "\nLine 2: Reading ends at '2'", message + "\nLine 1: Reading ends at '2'"}));
}

void TDumpCifTest::command()
{
    // The queued path stands for the user's choice of a file, so it has to be there before the
    // command runs.
    const auto choose = [](const QString &path) {
        Recorded().paths << path;
        RunCommand("doCommandDumpCIFFile");
    };
    // An empty path means that no file was chosen, which must pass without a message.
    choose("");
    QCOMPARE(Recorded().messages.size(), 0);
    choose("/nothing.cif");
    QVERIFY(Recorded().messages.value(0).startsWith("Unable to open file"));
    choose(QString::fromStdString(mFolder.Write("empty.cif", "")));
    // The log was not emptied in between, so this also shows that the two earlier choices listed
    // nothing.
    QCOMPARE(Recorded().log, QString("\nNumber of data blocks: 0\n\n"));
}

TAVRO_TEST(TDumpCifTest)
#include "dumpciftest.moc"
