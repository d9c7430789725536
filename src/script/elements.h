#pragma once

#include "script/syntaxtree.h"

#include <array>

// Pixels, voxels and parts of images, volumes and stacks, written with indexes in
// brackets.

/// Evaluated indexes, to the nearest whole number.
struct TIndexes {
    int count = 0;
    std::array<int, 6> at{};
    bool ranges = false; ///< [x1 : x2, y1 : y2 …], else [y1, x1, …, y2, x2, …]
    bool IsOne() const { return count < 4; } ///< a pixel or voxel, no part
};
TIndexes ReadIndexes(const TExpression &expression);

/// The value that stands there: a number or complex number, or a copy of a part.
TScriptVariable ReadElements(const TScriptVariable &variable, const TIndexes &indexes);
/// Puts a value there; parts take a number or an object of their size.
void StoreElements(TScriptVariable &variable, const TIndexes &indexes, const TScriptVariable &value);
