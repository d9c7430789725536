#include "script/builtins/builtin.h"

// Functions whose operations are still to come. A row moves to the table of its family
// together with its handler.

namespace {

const TScriptBuiltin kBuiltins[] = {
    // Graphs, tables and 3-D views
    // Wave optics
    {"correctaberrations", kAnyArguments, nullptr,
     "void CorrectAberrations(image wave [, number sampling = 0.15 [, number voltage = 300]])\n"
     "\tCorrects the aberrations of a wave"},
};

} // namespace

std::span<const TScriptBuiltin> LaterBuiltins()
{
    return kBuiltins;
}
