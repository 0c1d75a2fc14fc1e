#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "app/base/json_fwd.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

using FaceEdge = std::array<int, 2>;  // indices of points, the smaller one first

/// The mesh whose corners a tracker's points are.
class FaceTopology {
public:
    /// {"vertexCount", "triangleIndices"}: three indices a triangle. Throws JsonError.
    explicit FaceTopology(const Json& json);

    int vertexCount() const { return vertexCount_; }
    const std::vector<FaceEdge>& edges() const { return edges_; }
    /// The rims of its holes and its outer one, each point by point.
    const std::vector<std::vector<int>>& boundaryLoops() const { return loops_; }

private:
    int vertexCount_;
    std::vector<FaceEdge> edges_;
    std::vector<std::vector<int>> loops_;
};

/// Of the tracker in use; none where it isn't known, which is no fault.
void setFaceTopology(std::optional<FaceTopology> topology);

/// The edges to draw between the points of a face. Without a topology for as many points they are guessed from the
/// first such face, once.
const std::vector<FaceEdge>& faceWires(std::span<const TrackerFrame::Point> points);

/// The points around the left and the right eye; none without a topology for as many points.
struct EyeLoops {
    std::vector<int> left;
    std::vector<int> right;
};
const EyeLoops* eyeLoops(std::span<const TrackerFrame::Point> points);

}  // namespace quillo
