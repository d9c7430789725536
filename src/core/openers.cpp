/*
 * Keeps one window-opening function per display type in a fixed table; types outside 0 to 7 are
 * ignored when set and yield null when asked for.
 */
#include "core/openers.h"

#include <array>

namespace {
std::array<TWindowOpener, 8> Openers{};
}

void SetWindowOpener(int displayType, TWindowOpener opener)
{
    if (displayType >= 0 && displayType < int(Openers.size()))
        Openers[displayType] = opener;
}

TWindowOpener WindowOpenerFor(int displayType)
{
    return displayType >= 0 && displayType < int(Openers.size()) ? Openers[displayType] : nullptr;
}
