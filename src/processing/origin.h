#pragma once

#include "core/geometry.h"

#include <array>
#include <optional>

class TImage;

/// The symmetries that a plane can have, as the International Tables order them.
inline constexpr std::array kPlaneGroups{"p1", "p2",  "pm",  "pg",  "cm", "pmm",  "pmg",  "pgg", "cmm",
                                         "p4", "p4m", "p4g", "p3", "p3m1", "p31m", "p6", "p6m"};

/// The pixel of a unit cell that serves best as its origin when it has the symmetry of one
/// of the groups above: there, related coefficients of the transform have the phases that
/// the group demands. Of origins that are equally good the first one, column by column.
///
/// The image, in real space, is taken for one cell. None when the user has stopped the
/// search, and after a message for a cell whose shape the group can't have.
std::optional<DPoint> FindOriginBySymmetry(const TImage &image, int group);
