/*
 * Holds the default microscope and the list of microscopes in memory and in QSettings. Entries are
 * stored in mm and mrad; the default is kept in Å and rad, and the program-wide set-up gets the
 * entry's values as dialogs show them. Reading replaces what can't be used by built-in values.
 * Setting changes the memory first, then writes, and then syncs to learn whether the values
 * reached the disk.
 */
#include "core/report.h"
#include "documents/microscope.h"
#include "documents/reconstructionsetup.h"

#include <QSettings>

#include <algorithm>
#include <cmath>
#include <set>

TMicroscope DefaultMicroscope;
std::vector<MicroscopeEntry> MicroscopeList;

namespace {

// The numbers follow the fields of MicroscopeEntry: voltage, cs, cs5, focus spread, divergence,
// aperture.
const std::vector<MicroscopeEntry> kBuiltInList = {
    {"CM300", 300, 0.6f, 0, 20, 0.15f, 1.5f}, {"4000EX", 400, 1, 0, 80, 0.55f, 0.75f},
    {"ABT", 200, 0.3f, 0, 50, 0.5f, 1},       {"ARM", 800, 2, 0, 150, 0.85f, 1},
    {"200CX", 200, 1.2f, 0, 100, 0.65f, 0.5f}, {"2000FX", 200, 1, 0, 80, 0.5f, 0.75f},
};

// Reading, writing and IsUsable all go through this table, so a row added here takes part in the
// three. Under a changed key, values stored before are no longer found.
constexpr struct {
    const char *key;
    float MicroscopeEntry::*value;
} kNumbers[] = {
    {"mVoltage", &MicroscopeEntry::voltage},   {"mCs", &MicroscopeEntry::cs},
    {"mCs5", &MicroscopeEntry::cs5},           {"mDelta", &MicroscopeEntry::focusSpread},
    {"mTheta", &MicroscopeEntry::divergence},  {"mAperture", &MicroscopeEntry::aperture},
};

// Reads from the group that the caller has opened. A missing key leaves the default of the field;
// a text that is no number gives 0, which IsUsable refuses for voltage and aperture.
MicroscopeEntry ReadEntry(const QSettings &store)
{
    MicroscopeEntry entry;
    entry.name = store.value("mName", entry.name).toString();
    for (const auto &[key, value] : kNumbers)
        entry.*value = store.value(key, double(entry.*value)).toFloat();
    return entry;
}

void WriteEntry(QSettings &store, const MicroscopeEntry &entry)
{
    store.setValue("mName", entry.name);
    for (const auto &[key, value] : kNumbers)
        store.setValue(key, double(entry.*value));
}

// What an entry doesn't have, such as the coma or the start focus, stays as it is in the set-up
// and goes into the default from there. The conversion comes last, as it copies the whole
// microscope.
void UseAsDefault(const MicroscopeEntry &entry)
{
    TShownMicroscope &microscope = ReconstructionSetup().microscope;
    microscope.name = entry.name;
    microscope.SetHighVoltage(entry.voltage);
    microscope.cs = entry.cs;
    microscope.cs5 = entry.cs5;
    microscope.focusSpread = entry.focusSpread;
    microscope.convergence = entry.divergence;
    microscope.aperture = entry.aperture;
    DefaultMicroscope = microscope.InAngstrom();
}

void WriteList(QSettings &store)
{
    // A shorter list would leave the groups of the old one behind, and ReadMicroscopeList, which
    // goes by the groups and not by the length, would bring them back.
    store.remove("microscopes");
    store.beginWriteArray("microscopes", int(MicroscopeList.size()));
    for (int i = 0; i < int(MicroscopeList.size()); ++i) {
        store.setArrayIndex(i);
        WriteEntry(store, MicroscopeList[i]);
    }
    store.endArray();
}

/// False, after the user was told, when what was written does not reach the disk.
bool IsStored(QSettings &store, void (*tell)(const QString &text) = ShowMessage)
{
    // Values set before may still be in memory only; the status tells of the disk after this.
    store.sync();
    if (store.status() == QSettings::NoError)
        return true;
    tell("The settings could not be stored in the file\n" + store.fileName());
    return false;
}

// Leaves the group open, so anything written to the store afterwards would land in it.
void WriteDefault(QSettings &store, const MicroscopeEntry &entry)
{
    store.beginGroup("defaultMicroscope");
    WriteEntry(store, entry);
}

} // namespace

bool MicroscopeEntry::IsUsable() const
{
    const auto isNumber = [this](const auto &row) { return std::isfinite(this->*row.value); };
    return std::all_of(std::begin(kNumbers), std::end(kNumbers), isNumber) && voltage > 0 && aperture > 0;
}

void ReadMicroscopeList()
{
    QSettings store;
    std::vector<MicroscopeEntry> list;
    store.beginGroup("microscopes"); // a list whose length may be damaged: those that are there count
    // Puts the groups in the order of their numbers; as texts, 10 would come before 2.
    std::set<int> numbers;
    for (const QString &number : store.childGroups())
        numbers.insert(number.toInt());
    for (const int number : numbers) {
        store.beginGroup(QString::number(number));
        const MicroscopeEntry entry = ReadEntry(store);
        if (entry.IsUsable())
            list.push_back(entry);
        store.endGroup();
    }
    store.endGroup();
    // Has to be asked before the list is moved from.
    const bool isStored = !list.empty();
    MicroscopeList = isStored ? std::move(list) : kBuiltInList;
    if (!isStored)
        WriteList(store);
}

bool SetMicroscopeList(std::vector<MicroscopeEntry> list)
{
    MicroscopeList = std::move(list);
    QSettings store;
    WriteList(store);
    return IsStored(store);
}

// One unusable number discards the whole stored entry, so that values of two microscopes don't
// mix.
void ReadDefaultMicroscope()
{
    QSettings store;
    store.beginGroup("defaultMicroscope");
    const MicroscopeEntry entry = ReadEntry(store);
    UseAsDefault(entry.IsUsable() ? entry : MicroscopeEntry());
}

bool SetDefaultMicroscope(const MicroscopeEntry &entry)
{
    UseAsDefault(entry);
    QSettings store;
    WriteDefault(store, entry);
    return IsStored(store);
}

// The default is set first because DefaultMicroscopeEntry reads it. The program-wide set-up keeps
// its own microscope.
void KeepDefaultMicroscope(const TMicroscope &microscope)
{
    DefaultMicroscope = microscope;
    QSettings store;
    WriteDefault(store, DefaultMicroscopeEntry());
    IsStored(store, ShowNotice);
}

// Undoes InAngstrom: 6e6 Å are 0.6 mm again, 0.00015 rad are 0.15 mrad.
MicroscopeEntry DefaultMicroscopeEntry()
{
    const TMicroscope &source = DefaultMicroscope;
    return {source.name,        source.voltage,
            source.cs / kAngstromPerMillimetre, source.cs5 / kAngstromPerMillimetre,
            source.focusSpread, source.convergence * 1000,
            source.aperture};
}
