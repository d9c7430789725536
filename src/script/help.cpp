/*
 * Answers the help command of scripts in the log window. A topic is looked up among the built-in
 * functions first, by its full name or by the part before a "*", and then among the names of
 * types, whose members are listed. If neither knows it, a line says so.
 */
#include "core/host.h"
#include "script/builtins/builtin.h"
#include "script/members.h"

namespace {

template<typename T>
void ListMembers(const TScriptMembers<T> &members)
{
    // The heading is written as it stands, so it must bring its own line break.
    WriteToLog(members.heading);
    for (const TScriptMember<T> &row : members.rows)
        WriteToLog(QString("\t%1\t\t%2\n").arg(row.name, row.help));
}

void WriteHelp(const TScriptBuiltin &builtin)
{
    WriteToLog(QString(builtin.help) + '\n');
}

/// Each form of the function with that name.
bool DescribeFunction(const QString &name)
{
    // The search goes on after a find, since each form of a function has its own entry in the
    // table.
    bool isFound = false;
    for (const TScriptBuiltin *const builtin : BuiltinTable()) {
        if (name.compare(builtin->name, Qt::CaseInsensitive) != 0)
            continue;
        WriteHelp(*builtin);
        isFound = true;
    }
    return isFound;
}

/// All functions with the prefix; a single one with its description.
bool ListByPrefix(const QString &prefix)
{
    const TScriptBuiltin *last = nullptr;
    int count = 0;
    for (const TScriptBuiltin *const builtin : BuiltinTable()) {
        if (!QString(builtin->name).startsWith(prefix, Qt::CaseInsensitive))
            continue;
        WriteToLog(QString(builtin->name) + '\n');
        last = builtin;
        // Counts entries, so two forms of one name count as two and are listed without a
        // description.
        ++count;
    }
    if (count == 1)
        WriteHelp(*last);
    return count > 0;
}

void ListNames(const QString &heading)
{
    WriteToLog(heading);
    for (const TScriptBuiltin *const builtin : BuiltinTable())
        WriteToLog(QString("\t%1\n").arg(builtin->name));
}

} // namespace

void ScriptHelp(const QString &topic)
{
    OpenLogWindow();
    if (topic.isEmpty()) {
        WriteToLog("Syntax: help function\n");
        WriteToLog("\tUse of wild card is allowed as in  help func* or help * \n");
        return;
    }

    // What follows the first "*" is ignored: "Func*x" becomes "func", and "*" alone becomes empty,
    // which asks for all names.
    const QString word = topic.toLower().section('*', 0, 0);
    if (topic.contains('*')) {
        if (word.isEmpty())
            return ListNames("------  Available function Names ---------\n");
        // Without a match the word may still be a type, so "microscope*" can reach the members
        // below.
        if (ListByPrefix(word))
            return;
    } else if (DescribeFunction(word)) {
        return;
    }

    // Complex types share the list of their real counterparts. The word is in lower case here, so
    // these names must be too.
    if (word == "image" || word == "compleximage")
        ListMembers(ImageMembers());
    else if (word == "image3d" || word == "compleximage3d")
        ListMembers(Image3DMembers());
    else if (word == "imagestack")
        ListMembers(ImageStackMembers());
    else if (word == "cmplx" || word == "complexnumber" || word == "complex")
        ListMembers(ComplexMembers());
    else if (word == "matrix" || word == "complexmatrix")
        ListMembers(MatrixMembers());
    else if (word == "vector" || word == "complexvector")
        ListMembers(VectorMembers());
    else if (word == "microscope")
        ListMembers(MicroscopeMembers());
    else if (word == "library")
        ListLibraryFunctions();
    else
        WriteToLog("No matching Function Names\n");
}

// Writes the same names as "help *", under another heading.
void ListLibraryFunctions()
{
    ListNames("Available Library Functions:\n");
}
