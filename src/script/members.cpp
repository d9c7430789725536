/*
 * Carries a member call from a script variable to the handler in the table of its type. CallMember
 * picks the table, Call makes sure that there is an object and keeps it alive, and RunMember
 * evaluates the arguments, finds the row and runs it. Handlers leave their value in the shared
 * ScriptResult, from where it moves to the caller, and CurrentObject tells the arguments whose
 * member is running.
 */
#include "script/members.h"

#include "script/evaluator.h"

#include <QScopeGuard>

namespace {

constexpr int kMostArguments = 10;

/// The variable whose member runs, for TScriptArguments::owner.
TScriptVariable *CurrentObject = nullptr;

template<typename T>
const TScriptMember<T> *FindMember(const TScriptMembers<T> &members, const QString &name)
{
    // The first match wins: where a table holds a name twice, as the microscope's does with
    // lensfunction, the later row is not reached from here.
    for (const TScriptMember<T> &row : members.rows) {
        if (name.compare(QLatin1String(row.name), Qt::CaseInsensitive) == 0)
            return &row;
    }
    return nullptr;
}

/// The row that tells what a member does: of its aliases the one with a handler.
template<typename T>
const TScriptMember<T> *FindHandler(const TScriptMembers<T> &members, const TScriptMember<T> &member)
{
    if (member.handler)
        return &member;
    // An alias such as resize of a matrix, with the code cret, gets to the row of create here.
    for (const TScriptMember<T> &row : members.rows) {
        if (row.code == member.code && row.handler)
            return &row;
    }
    return nullptr;
}

/// Runs a member on the object of the variable, which must be there.
template<typename T>
void Call(TScriptVariable &variable, const TScriptMembers<T> &members, T *object, const char *missing,
          const QString &name, TScriptVariable &result)
{
    if (!object)
        ScriptError(QString(missing).arg(variable.Name()));
    // Arguments can hold member calls of their own, which come through here again, so the outer
    // variable is put back on every way out, exceptions included.
    TScriptVariable *const outer = std::exchange(CurrentObject, &variable);
    const auto restore = qScopeGuard([outer] { CurrentObject = outer; });
    // The copy holds on to the object, as RunMember still uses the bare pointer after the
    // arguments have been evaluated.
    const TScriptVariable::TObjectOfValue kept = variable.object; // arguments may assign to the variable
    RunMember(members, *object, name, result);
}

} // namespace

template<typename T>
void RunMember(const TScriptMembers<T> &members, T &object, const QString &name, TScriptVariable &result)
{
    TScriptArguments arguments;
    arguments.owner = CurrentObject;
    // Evaluated before the name is looked up, so the effects of the arguments happen even when the
    // member turns out not to exist.
    ParseArguments(kMostArguments, arguments);
    ResetVariable(result);

    const TScriptMember<T> *const member = FindMember(members, name);
    if (!member) {
        const QString text = QString("%1 is not a member function of class %2").arg(name.toLower(), members.className);
        // The variable may have been meant for images, and the file that it got holds a volume.
        if ((std::is_same_v<T, TImage3D> || std::is_same_v<T, TImageStack>) && FindMember(ImageMembers(), name))
            throw TScriptException{text};
        ScriptError(text);
    }
    const TScriptMember<T> *const row = FindHandler(members, *member);
    if (!row)
        ScriptError(QString("The member function %1 is not available in this version").arg(member->name));
    // LogUnread follows the handler, since which arguments stay unread is known only then. A
    // handler that throws skips both LogUnread and after.
    RunOperation([&] {
        if (members.before)
            members.before(object, row->rules);
        row->handler(object, arguments);
        arguments.LogUnread(name);
        if (members.after)
            members.after(object, row->rules);
    });
    // Emptied in the same step, or a later member that gives nothing would return this value
    // again.
    result = std::exchange(ScriptResult, TScriptVariable());
}

// The body of the template is in this file, so callers elsewhere link to these instances.
template void RunMember(const TScriptMembers<Matrix> &, Matrix &, const QString &, TScriptVariable &);
template void RunMember(const TScriptMembers<Vector> &, Vector &, const QString &, TScriptVariable &);

bool IsImageMember(const QString &name)
{
    return FindMember(ImageMembers(), name);
}

// Real and complex variants of a type share one table, so a handler has to ask the object itself
// which it is.
void CallMember(TScriptVariable &variable, const QString &member, TScriptVariable &result)
{
    switch (variable.type) {
    case kComplexType:
        return Call(variable, ComplexMembers(), &variable.number, "", member, result);
    case kImageType:
    case kComplexImageType:
        return Call(variable, ImageMembers(), variable.Image(), "The Image %1 does not exist", member,
                    result);
    case kMatrixType:
    case kComplexMatrixType:
        return Call(variable, MatrixMembers(), variable.GetMatrix(), "The Matrix %1 does not exist", member,
                    result);
    case kVectorType:
    case kComplexVectorType:
        return Call(variable, VectorMembers(), variable.GetVector(), "The Vector %1 does not exist", member,
                    result);
    case kStackType:
        return Call(variable, ImageStackMembers(), variable.Stack(), "The imagestack %1 does not exist",
                    member, result);
    case kVolumeType:
    case kComplexVolumeType:
        return Call(variable, Image3DMembers(), variable.Volume(), "The 3D image %1 does not exist", member,
                    result);
    case kMicroscopeType:
        return Call(variable, MicroscopeMembers(), variable.Microscope(), "The Microscope %1 does not exist",
                    member, result);
    }
    ScriptError(QString("%1 has no member functions").arg(variable.Name()));
}
