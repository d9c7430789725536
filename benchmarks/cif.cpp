// Crystallographic files: the dictionaries, and a structure of 100,000 atoms that is
// read, checked and listed in the log window.

#include "cif/cifdocument.h"
#include "cif/dumpcif.h"
#include "core/host.h"
#include "frame/logwindow.h"
#include "frame/resources.h"
#include "frame/windowhost.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>

#include <cstdio>
#include <functional>

namespace {

// Runs the work exactly once and prints seconds. That matters to main, which reports the same work
// twice to tell a first run from one that finds the results of the first.
void Report(const char *name, double most, const std::function<void()> &run)
{
    QElapsedTimer timer;
    timer.start();
    run();
    std::printf("%-32s %6.2f s  (at most %g)\n", name, timer.nsecsElapsed() / 1e9, most);
}

// Writes one block with a single loop: 15 item names, then a row of 15 values for each atom. The
// file is closed when the function returns, so that a reader then finds it complete.
void WriteStructure(const QString &path, int atoms)
{
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write("data_large\n_entry.id large\nloop_\n");
    // The order of these names has to match the order of the values in the format string below, as
    // a loop assigns its values to items by position.
    for (const char *const item :
         {"group_PDB", "id", "type_symbol", "label_atom_id", "label_alt_id", "label_comp_id", "label_asym_id",
          "label_entity_id", "label_seq_id", "Cartn_x", "Cartn_y", "Cartn_z", "occupancy", "B_iso_or_equiv",
          "auth_seq_id"})
        file.write("_atom_site." + QByteArray(item) + '\n');
    for (int i = 1; i <= atoms; ++i) {
        // The three moduli are different primes, so that a position recurs only after about a
        // billion atoms. Atom 1 gets x = 0.143, y = -69.857 and z = 0.143; x stays within 0 to
        // 144, and y within -70 to 74.6.
        const double x = i % 1009 / 7., y = i % 1013 / 7. - 70, z = i % 1019 / 7.;
        // Residues take eight atoms each, except that the first has seven because i starts at 1:
        // atoms 1 to 7 are in residue 1, atoms 8 to 15 in residue 2.
        file.write(QString::asprintf("ATOM %d C CA . GLY A 1 %d %.3f %.3f %.3f 1.00 %.2f %d\n", i, i / 8 + 1,
                                     x, y, z, 10 + x / 10, i / 8 + 1)
                       .toLatin1());
    }
}

/// As structures of small molecules are written.
void WriteSmallBlocks(const QString &path, int blocks)
{
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    // The running number gives each block a name of its own, from data_0 on. A block carries its
    // own cell, formula, symmetry and two atoms, so that the work per block outweighs the work per
    // atom.
    for (int i = 0; i < blocks; ++i)
        file.write("data_" + QByteArray::number(i)
                   + "\n_cell_length_a 4\n_cell_length_b 4\n_cell_length_c 4\n_chemical_formula_sum Al\n"
                     "_symmetry_space_group_name_H-M 'F m -3 m'\n"
                     "loop_ _atom_site_label _atom_site_fract_x\nAl1 0\nAl2 0.5\n");
}

} // namespace

int main(int argc, char **argv)
{
    // Qt chooses its platform when the application object is constructed, so this has to come
    // first. Offscreen needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    InitResources();
    QApplication application(argc, argv);
    TWindowHost host;
    InstallHost(&host);
    const QTemporaryDir folder;

    const QDir program(QCoreApplication::applicationDirPath());
    // Works on copies in a new temporary folder, so that the first reading finds nothing there
    // that an earlier run of the program left. The path of the copy is returned.
    const auto copy = [&](const char *name) {
        QFile::copy(program.filePath(name), folder.filePath(name));
        return CifString(folder.filePath(name).toStdString());
    };
    const CifString core = copy("ddl_core"), macromolecular = copy("cif_mm.dic");
    // The second dictionary is read with the name of the first block of the first, so the order is
    // fixed, and the first reading has to yield at least one block.
    const auto readDictionaries = [&] {
        CifDocument document;
        document.ReadFile(core, {}, true);
        document.ReadFile(macromolecular, document.blocks[0].name, true);
    };
    Report("dictionaries", 2, readDictionaries);
    Report("dictionaries, compiled", 0.3, readDictionaries);

    const QString structure = folder.filePath("large.cif"), atom = folder.filePath("atom.cif");
    WriteStructure(structure, 100000);
    // One atom is enough to have the dictionaries read before the clock starts, which keeps their
    // cost out of the times for the large structure.
    WriteStructure(atom, 1);
    DumpCifFile(atom); // leaves the dictionaries beside the program compiled
    // The flush is part of the measured work, so that text still waiting for the log window is
    // counted too.
    const auto dump = [&] {
        DumpCifFile(structure);
        TLogWindow::Instance()->Flush();
    };
    Report("100,000 atoms listed", 5, dump);
    Report("100,000 atoms, compiled", 5, dump);

    const QString many = folder.filePath("many.cif");
    WriteSmallBlocks(many, 1000);
    Report("1,000 small blocks listed", 1, [&] { DumpCifFile(many); });
    // The host is a local object, so it's taken out before it is destroyed.
    InstallHost(nullptr);
}
