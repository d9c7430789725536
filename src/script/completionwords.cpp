/*
 * Builds the word list for completion from the fixed language words, the table of built-in
 * functions and five member tables. Functions are gone through before members, because their names
 * keep members of the same name out of the list. Sorting comes last and mixes the three sources.
 */
#include "script/completionwords.h"

#include "script/builtins/builtin.h"
#include "script/members.h"

#include <QSet>

namespace {

// Names that exist and aren't offered: short ones, which are typed faster than chosen,
// and some that only old scripts use.
const char *const kHiddenFunctions[] = {
    "correctaberrations", "createcircleannotation", "createfilledboxannotation", "createfilledovalannotation",
    "fillcircle", "fillrect", "findaveragepeakmotif", "findfittedpeaksalonglattice", "findpeaksalonglattice",
    "framecircle", "framerect", "openstack", "oversample", "plotcomplexpeaks", "ran1", "solveaxequalb",
};
// One list serves all member tables, so a name put here disappears for images, volumes, stacks,
// complex numbers and microscopes alike.
const char *const kHiddenMembers[] = {
    "beginfill", "bgs", "butterworth", "chi", "circularmask", "converttorealspacestorage",
    "converttoreciprocalspacestorage", "cs", "cs5", "ctf", "depth", "edit", "endfill", "fillfromprojection",
    "getdepth", "imag", "iscomplex", "pixel", "set", "setx", "sety", "sfft", "sort", "thf", "update", "x", "y",
};
const char *const kLanguageWords[] = {
    "cols", "compleximage", "compleximage3d", "complexmatrix", "complexnumber", "complexvector", "continue",
    "else", "file", "getcurrentsimulation", "getsimulation", "icol", "idepth", "iheight", "image", "image3d",
    "imagestack", "iplane", "ipoints", "iradius", "irow", "itheta", "iwidth", "matrix", "microscope", "number",
    "opensimulation", "rows", "simulation", "size", "string", "tert", "vector", "while",
};

// Takes any of the arrays above by reference, which keeps its length for the loop.
template<typename T>
QSet<QString> Words(const T &names)
{
    QSet<QString> words;
    for (const char *name : names)
        words.insert(name);
    return words;
}

} // namespace

QStringList CompletionWords()
{
    const QSet<QString> hiddenFunctions = Words(kHiddenFunctions), hiddenMembers = Words(kHiddenMembers);
    QStringList words;
    QSet<QString> known;
    for (const char *word : kLanguageWords)
        words << word;
    // A function of two forms has two rows, here as in the listings.
    for (const TScriptBuiltin *function : BuiltinTable()) {
        // Entered before the test, so that a hidden function also keeps a member of its name from
        // being offered.
        known << function->name;
        if (!hiddenFunctions.contains(function->name))
            words << function->name;
    }
    const QStringList members = NamesOf(ImageMembers()) + NamesOf(Image3DMembers())
                                + NamesOf(ImageStackMembers()) + NamesOf(ComplexMembers())
                                + NamesOf(MicroscopeMembers());
    for (const QString &member : members) {
        // A member that several tables share, for example one of both images and volumes, is added
        // at its first appearance only.
        if (!hiddenMembers.contains(member) && !known.contains(member))
            words << member;
        known << member;
    }
    words.sort(Qt::CaseInsensitive);
    return words;
}
