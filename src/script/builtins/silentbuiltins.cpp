/*
 * Registers script names that run without doing any work, so that a script calling them carries on
 * instead of failing on an unknown name. The table pairs each name with one of two handlers: one
 * leaves everything alone, the other sets ScriptResult to 0 for calls whose value a script reads.
 * SilentBuiltins hands the table out as a span. Neither handler looks at its arguments, so their
 * kinds and values make no difference here.
 */
#include "script/builtins/builtin.h"

// Names that old scripts may call and that have no effect.

namespace {

// Leaves ScriptResult as it was, so it suits names whose help text starts with "void". An
// expression that reads a value needs GiveZero instead.
void DoNothing(TScriptArguments &)
{
}

/// For conditions, such as "while (!spacedown())".
void GiveZero(TScriptArguments &)
{
    // The number has to be set explicitly, because a condition reads ScriptResult after the call.
    // With 0, "if (shiftdown())" skips its branch and "if (!shiftdown())" takes it.
    ScriptResult = 0;
}

// The handler has to match the help text: entries described as "number" use GiveZero, those
// described as "void" use DoNothing. Keep the two together when an entry changes. The handlers
// return at once, so delay(60) does not pause the script, and setpixelphase leaves the image as it
// is.
const TScriptBuiltin kBuiltins[] = {
    {"addimagetomovie", 2, DoNothing,
     "void AddImageToMovie(image source [, number frameDuration])\n"
     "\tAccepted for old scripts, without an effect"},
    {"addwindowtomovie", 2, DoNothing,
     "void AddWindowToMovie(image source [, number frameDuration])\n"
     "\tAccepted for old scripts, without an effect"},
    {"analyzebackpropagatedexitwave", 3, DoNothing,
     "void AnalyzeBackPropagatedExitWave()\n\tAccepted for old scripts, without an effect"},
    {"analyzepropagatedcolumns", 3, DoNothing,
     "void AnalyzePropagatedColumns()\n\tAccepted for old scripts, without an effect"},
    {"calculateatomicscatteringfactors", kAnyArguments, DoNothing,
     "void CalculateAtomicScatteringFactors()\n\tAccepted for old scripts, without an effect"},
    {"calculateexitwave", kAnyArguments, DoNothing,
     "void CalculateExitWave()\n\tAccepted for old scripts, without an effect"},
    {"calculateimage", kAnyArguments, DoNothing,
     "void CalculateImage()\n\tAccepted for old scripts, without an effect"},
    {"calculatepotential", kAnyArguments, DoNothing,
     "void CalculatePotential()\n\tAccepted for old scripts, without an effect"},
    {"closemovie", 0, GiveZero,
     "number CloseMovie()\n"
     "\tAccepted for old scripts; gives 0"},
    {"commanddown", 0, GiveZero,
     "number CommandDown()\n"
     "\tAccepted for old scripts; gives 0"},
    {"createnewmovie", 1, DoNothing,
     "void CreateNewMovie(string name)\n\tAccepted for old scripts, without an effect"},
    {"datestamp", 0, DoNothing,
     "void DateStamp()\n\tAccepted for old scripts, without an effect"},
    {"delay", 1, DoNothing,
     "void Delay(number sixtiethOfSeconds)\n\tAccepted for old scripts, without an effect"},
    {"displaycrystalfile", 1, DoNothing,
     "void DisplayCrystalFile(string fileName)\n\tAccepted for old scripts, without an effect"},
    {"getkey", 0, GiveZero,
     "number GetKey()\n"
     "\tAccepted for old scripts; gives 0"},
    {"openlogwindow", kAnyArguments, DoNothing,
     "void OpenLogWindow()\n\tAccepted for old scripts, without an effect"},
    {"openresultswindow", kAnyArguments, DoNothing,
     "void OpenResultsWindow()\n\tAccepted for old scripts, without an effect"},
    {"optiondown", 0, GiveZero,
     "number OptionDown()\n"
     "\tAccepted for old scripts; gives 0"},
    {"printimage", 1, DoNothing,
     "void PrintImage(image source)\n\tAccepted for old scripts, without an effect"},
    {"propagatewave", kAnyArguments, DoNothing,
     "void PropagateWave()\n\tAccepted for old scripts, without an effect"},
    {"setannotationface", 1, DoNothing,
     "void SetAnnotationFace(number value)\n\tAccepted for old scripts, without an effect"},
    {"setannotationfont", 1, DoNothing,
     "void SetAnnotationFont(string name)\n\tAccepted for old scripts, without an effect"},
    {"setannotationjustification", 1, DoNothing,
     "void SetAnnotationJustification(number value)\n\tAccepted for old scripts, without an effect"},
    {"setannotationsize", 1, DoNothing,
     "void SetAnnotationSize(number size)\n\tAccepted for old scripts, without an effect"},
    {"setpixelamplitude", kAnyArguments, DoNothing,
     "void SetPixelAmplitude(image source, number x, number y, number value)\n"
     "\tAccepted for old scripts, without an effect"},
    {"setpixelphase", kAnyArguments, DoNothing,
     "void SetPixelPhase(image source, number x, number y, number value)\n"
     "\tAccepted for old scripts, without an effect"},
    {"shiftdown", 0, GiveZero,
     "number ShiftDown()\n"
     "\tAccepted for old scripts; gives 0"},
    {"spacedown", 0, GiveZero,
     "number SpaceDown()\n"
     "\tAccepted for old scripts; gives 0"},
};

} // namespace

std::span<const TScriptBuiltin> SilentBuiltins()
{
    // The span only points to the table and does not copy it. That works because kBuiltins has
    // static storage; a table local to this function would be gone by the time the caller reads
    // it.
    return kBuiltins;
}
