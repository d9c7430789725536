#pragma once

#include "script/arguments.h"

#include <span>

/// One built-in function.
///
/// The handler gets its arguments, and gives a value with "ScriptResult = …".
///
///     {"getwidth", 1, GetWidth, "number GetWidth(image theImage)"},
///
/// Each family of functions lies in a file of its own with one table; the model is that
/// of images. A family is added to the list of all families, where its names come into
/// one order.
/// Aliases are rows with the same handler. A name that stands twice keeps two rows in the
/// order of their help texts; the first one is called.
struct TScriptBuiltin {
    const char *name; ///< lower case
    int most;         ///< arguments at most; more are a syntax error
    void (*handler)(TScriptArguments &arguments);
    const char *help; ///< signature, then a description
    /// Which argument, from 1, it changes besides giving something else: "a = align(b, a)" aligns a.
    /// One that gives nothing changes the first, unless it says kNoArgument.
    int changed = 0;
};
constexpr int kNoArgument = -1;

/// For functions that are called with whatever was written.
constexpr int kAnyArguments = 1000;
/// The handler evaluates its arguments itself, with EvaluateNext.
constexpr int OneByOne(int most) { return -most; }

// The families. Further ones are declared here, and go into the list of all.
std::span<const TScriptBuiltin> ImageBuiltins();
std::span<const TScriptBuiltin> WindowBuiltins();
std::span<const TScriptBuiltin> GraphBuiltins();
std::span<const TScriptBuiltin> TableBuiltins();
std::span<const TScriptBuiltin> PeakListBuiltins(); ///< lattices too
std::span<const TScriptBuiltin> AnnotationBuiltins();
std::span<const TScriptBuiltin> View3DBuiltins();
std::span<const TScriptBuiltin> FileBuiltins();
std::span<const TScriptBuiltin> LogBuiltins();
std::span<const TScriptBuiltin> DialogBuiltins();
std::span<const TScriptBuiltin> MathBuiltins();    ///< element by element
std::span<const TScriptBuiltin> SpecialBuiltins(); ///< special functions, random numbers
std::span<const TScriptBuiltin> MatrixBuiltins();
std::span<const TScriptBuiltin> FilterBuiltins(); ///< transforms and masks too
std::span<const TScriptBuiltin> GeometryBuiltins();
std::span<const TScriptBuiltin> CorrelationBuiltins();
std::span<const TScriptBuiltin> ProjectionBuiltins();
std::span<const TScriptBuiltin> StatisticsBuiltins();
std::span<const TScriptBuiltin> WaveBuiltins(); ///< images laid onto each other too
std::span<const TScriptBuiltin> FitBuiltins();
std::span<const TScriptBuiltin> PeakBuiltins(); ///< searches, averages, backgrounds
std::span<const TScriptBuiltin> SilentBuiltins(); ///< without an effect

/// All functions in the order of the listings: alphabetical, but for two names.
const std::vector<const TScriptBuiltin *> &BuiltinTable();
/// The first row of that name, whatever its case, or none.
const TScriptBuiltin *LookupBuiltin(const QString &name);
