#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace quillo {

/// The outlines of a triangle mesh as loops of its vertices, each in the direction of its triangles; -1
/// stands between two loops.
std::vector<int> boundaryLoops(std::span<const std::uint16_t> indices);

}  // namespace quillo
