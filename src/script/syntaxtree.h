#pragma once

#include "script/interpreter.h"
#include "script/tokenizer.h"

#include <deque>
#include <memory>
#include <vector>

// A parsed script. Functions are parsed when they are first called; what is wrong in a
// statement is told when the run reaches it.

struct TScriptBuiltin;
struct TUserFunction;

/// What a name stands for at this moment.
struct TScriptMeaning {
    TScriptVariable *variable = nullptr;
    const QString *written = nullptr; ///< the name as its declaration in the script has it
    /// As that of another variable does, which can't be reached: N and n are one name.
    const QString *otherwise = nullptr;
    int meeting = 0; ///< position of the declaration that brought this about
};

/// A name in the running script. Each exists once, so that names are compared by
/// address and lead straight to the variable that they mean.
struct TScriptName : TScriptMeaning {
    QString text; ///< lower case
    QString tag;  ///< of the window that it also names
};
TScriptName *ScriptName(const QString &text); ///< whatever its case

struct TExpression;
using TExpressionPtr = std::unique_ptr<TExpression>;

/// A part of an expression with the function that computes it.
struct TExpression {
    /// The result is an empty value before.
    using TEvaluate = void (*)(const TExpression &expression, TScriptVariable &result);

    TEvaluate evaluate = nullptr;
    int end = 0;    ///< position in the text behind it, for messages
    int joiner = 0; ///< operator or separator between this part and the one before it
    int symbol = 0; ///< operator; type of a declaration; formula that a name stands for
    /// May change variables, so that values read before it must be kept.
    bool changesVariables = false;
    /// May depend on what it is computed for (TExpressionTarget).
    bool readsTarget = false;
    bool isAngle = false;      ///< a call in the argument of exp, sin or cos
    double number = 0;
    bool isWhole = false; ///< the number is written as one
    QString text; ///< strings, and names of functions and members as written
    TScriptName *name = nullptr;
    const TScriptBuiltin *builtin = nullptr;
    TUserFunction *function = nullptr;
    std::vector<TExpressionPtr> parts; ///< operands, indexes, arguments (none for an empty one)
};

/// What follows a statement.
enum class TFlow { kNext, kBreak, kContinue, kReturn };

struct TStatement;
using TStatementPtr = std::unique_ptr<TStatement>;

struct TStatement {
    using TExecute = TFlow (*)(const TStatement &statement);

    TExecute execute = nullptr;
    int end = 0;
    std::vector<TExpressionPtr> expressions; ///< condition, or the three parts of a for loop
    std::vector<TStatementPtr> statements;   ///< of a block, or the bodies; none for an empty one
    bool insideFor = false; ///< of while and do: a for loop of the function surrounds it
    int error = 0;          ///< TSyntaxError
    QString text;           ///< topic of help; text of an error that has none in the table
};

/// A function of the script.
struct TUserFunction {
    struct TParameter {
        TScriptName *name;
        bool byReference;
        int type;
        QString written;
        int end; ///< position behind the name
    };

    QString name;      ///< as written
    int start = 0;     ///< behind the "(" of the parameters
    int type = kVoidType; ///< that the function gives, as far as it says so
    bool isParsed = false;
    std::vector<TParameter> parameters;
    TStatementPtr body;
};

/// The functions and global declarations of a script. A text without a main function
/// is the body of one.
class TScriptProgram {
public:
    explicit TScriptProgram(const QString &source);

    /// The first one of exactly that name, or none.
    TUserFunction *FindUserFunction(const QString &name);
    /// Reads parameters and body, once. Errors in the parameters are thrown.
    void Parse(TUserFunction &function);

    QString text; ///< without comments
    std::vector<TStatementPtr> globals;

private:
    std::vector<int> Prescan();
    int FunctionStart(TTokenizer tokens) const;

    std::deque<TUserFunction> mFunctions;
    int mLeftOut = -1; ///< position of the first statement between functions, where none runs
};

/// What the parser throws; within statements it becomes a statement that raises it.
struct TParseError {
    int error; ///< TSyntaxError
    int position;
    QString text; ///< instead of the one from the table
};
