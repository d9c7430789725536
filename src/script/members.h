#pragma once

#include "core/codes.h"
#include "script/arguments.h"

#include <span>

struct TScriptMicroscope;

/// One member function of a value class.
///
/// The handler gets the object itself and changes it in place, or reads it and gives
/// a value with "ScriptResult = …". Rows of the same code are aliases: only one of
/// them has handler and rules. When none has them, the operation is still missing and a
/// call ends the run with a message; members that do nothing have an empty handler.
///
///     {"modulus", Code("modu"), "\tnumber modulus() - Returns the modulus",
///      [](std::complex<double> &z, TScriptArguments &) { ScriptResult = std::abs(z); }},
template<typename T>
struct TScriptMember {
    const char *name; ///< compared without regard to case, the first row counts
    TCode code;
    const char *help; ///< begins with the tabs that line the listing up
    void (*handler)(T &object, TScriptArguments &arguments) = nullptr;
    int rules = 0;    ///< flags that the two functions of the table understand
};

/// All members of a value class.
template<typename T>
struct TScriptMembers {
    const char *className; ///< in "foo is not a member function of class Image"
    const char *heading;   ///< of the help listing
    std::span<const TScriptMember<T>> rows;
    /// Called around every handler: checks before, refreshing windows afterwards.
    void (*before)(T &object, int rules) = nullptr;
    void (*after)(T &object, int rules) = nullptr;
};

const TScriptMembers<std::complex<double>> &ComplexMembers(); ///< the model for others
const TScriptMembers<TImage> &ImageMembers();
const TScriptMembers<TImage3D> &Image3DMembers();
const TScriptMembers<TImageStack> &ImageStackMembers();
const TScriptMembers<Matrix> &MatrixMembers();
const TScriptMembers<TScriptMicroscope> &MicroscopeMembers();
const TScriptMembers<Vector> &VectorMembers();

bool IsImageMember(const QString &name);

/// A member call on a variable: evaluates the arguments of the call and hands them to
/// the member table of its type.
void CallMember(TScriptVariable &variable, const QString &member, TScriptVariable &result);

/// Finds and runs a member of a table with the arguments of the current call.
template<typename T>
void RunMember(const TScriptMembers<T> &members, T &object, const QString &name, TScriptVariable &result);

/// Names in lower case, in the order of the table.
template<typename T>
QStringList NamesOf(const TScriptMembers<T> &members)
{
    QStringList names;
    for (const TScriptMember<T> &row : members.rows)
        names << QString(row.name).toLower();
    return names;
}
