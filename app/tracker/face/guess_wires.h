#pragma once

#include <span>
#include <vector>

#include "app/tracker/face/face_mesh.h"

namespace quillo {

/// Joins the points of a face, seen from the front, to triangles, and leaves the eyes and the mouth open.
std::vector<FaceEdge> guessWires(std::span<const TrackerFrame::Point> points);

}  // namespace quillo
