#include "script/builtins/builtin.h"

// Functions whose operations are still to come. A row moves to the table of its family
// together with its handler.

namespace {

const TScriptBuiltin kBuiltins[] = {
    // Sinograms and phases
    {"filtersinogram", kAnyArguments, nullptr,
     "image FilterSinogram(image sinogram [, number filter = 0])\n"
     "\tFilters projections before they are projected back"},
    {"sinogram", kAnyArguments, nullptr,
     "image Sinogram([string fileName])\n\tReads projections from a text file"},
    {"backproject", kAnyArguments, nullptr,
     "image BackProject(image sinogram [, number size [, number blockSize = 128 [, number splitSize = "
     "256]]])\n"
     "\tProjects a sinogram back"},
    // Graphs, tables and 3-D views
    // Wave optics
    {"correctaberrations", kAnyArguments, nullptr,
     "void CorrectAberrations(image wave [, number sampling = 0.15 [, number voltage = 300]])\n"
     "\tCorrects the aberrations of a wave"},
    // Least squares
    {"solveaxequalb", kAnyArguments, nullptr,
     "vector SolveAXequalB(matrix A, vector b)\n\tSolution of A x = b by least squares"},
};

} // namespace

std::span<const TScriptBuiltin> LaterBuiltins()
{
    return kBuiltins;
}
