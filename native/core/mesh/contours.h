// Closed lines at one height of a grid of values.
#pragma once

#include <vector>

#include "native/core/mesh/edge_distance.h"
#include "native/core/triangulation/predicates.h"

namespace Vantor::Core {

using Contour = std::vector<PlanePoint>;

// The loops along which the grid passes through `level`; x counts columns, y rows. Lines that leave
// the grid are left out.
std::vector<Contour> traceIsoContours(const FloatGrid& grid, double level);

// The closed contour with points at even steps of about `spacing`, from its first point on. Empty
// when the contour is shorter than one step.
Contour resampleContour(const Contour& contour, double spacing);

}  // namespace Vantor::Core
