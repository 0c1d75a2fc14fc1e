/*
 * Reads a vertex's role from its weight: 0.5 up to 1.5 is cageAnchor, 1.5 and more interior.
 */
#include "app/base/tool_enums.h"

namespace quillo {

FfdBindRole ffdBindRole(std::span<const float> weights, std::size_t vertex) {
    if (vertex >= weights.size()) return FfdBindRole::outside;
    if (weights[vertex] >= 1.5f) return FfdBindRole::interior;
    return weights[vertex] >= 0.5f ? FfdBindRole::cageAnchor : FfdBindRole::outside;
}

}  // namespace quillo
