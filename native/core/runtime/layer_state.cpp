/*
 * Passes a layer's cage deltas on towards its vertices and keeps count of what has changed. Deltas
 * of drivers enter through driveCage, which keeps those of a riding layer apart for the transport;
 * others reach showCage, unless a shared way holds them first. After an evaluation takeEvaluation
 * notes which deltas the vertices belong to, and writeOutput copies the vertices into the buffer
 * that isn't published. The placement functions stand apart from this and work on affine maps.
 */
#include "native/core/runtime/layer_state.h"

#include <cmath>

#include "native/core/ffd/dense_basis.h"

namespace Vantor::Core {

Placement layerPlacement(const LayerRecord& record) {
    // The texture may have been shrunk; the rectangle tells the size at which it is shown.
    const auto stretch = [](std::int32_t shown, std::uint32_t texture) {
        // Shown 400 wide from a texture of 200, a layer is stretched by 2. Without a texture or a
        // shown size it is 1.
        return texture != 0 && shown > 0 ? static_cast<float>(shown) / static_cast<float>(texture) : 1;
    };
    const float sx = stretch(record.w, record.texW) * record.scale;
    const float sy = stretch(record.h, record.texH) * record.scaleY;
    const float cosine = std::cos(record.rotation), sine = std::sin(record.rotation);
    return {sx * cosine, -sy * sine, static_cast<float>(record.x) + record.tx,
            sx * sine,   sy * cosine, static_cast<float>(record.y) + record.ty};
}

Placement invertPlacement(const Placement& placement) {
    const auto [a, b, tx, c, d, ty] = placement;
    const float determinant = a * d - b * c;
    // Written as a negated test so that a determinant that is NaN is turned away as well.
    if (!(std::abs(determinant) >= 1e-12f)) return {};
    return {d / determinant,  -b / determinant, (b * ty - d * tx) / determinant,
            -c / determinant, a / determinant,  (c * tx - a * ty) / determinant};
}

// The order matters: doubling and then shifting by 5 takes 1 to 7, the other way round to 12.
Placement composePlacements(const Placement& first, const Placement& second) {
    const auto [a, b, tx, c, d, ty] = first;
    const auto [e, f, ux, g, h, uy] = second;
    return {e * a + f * c, e * b + f * d, e * tx + f * ty + ux, g * a + h * c, g * b + h * d, g * tx + h * ty + uy};
}

void LayerState::setOwnDeltas(std::span<const float> deltas) {
    // With a way of its own the layer isn't shown here: the deltas are noted, and the way is
    // worked out anew.
    if (!way) return showCage(deltas);
    if (std::ranges::equal(deltas, way->driven)) return;
    way->driven.assign(deltas.begin(), deltas.end());
    way->renew();
}

void LayerState::showCage(std::span<const float> deltas) {
    if (std::equal(deltas.begin(), deltas.end(), ownDeltas.begin(), ownDeltas.end())) return;
    ownDeltas.assign(deltas.begin(), deltas.end());
    ++ownDeltasVersion;
    ownDeltasDirty = true;
}

void LayerState::driveCage(std::span<const float> deltas) {
    if (!ridesOnParents()) return setOwnDeltas(deltas);
    if (std::equal(deltas.begin(), deltas.end(), childDeltas.begin(), childDeltas.end())) return;
    childDeltas.assign(deltas.begin(), deltas.end());
    ++childDeltasVersion;
    // A cage that moves nothing yet, as the layer has no mesh for it, isn't composed: it stays as the artist shapes it.
    if (!basis) setOwnDeltas(deltas);
}

void LayerState::carryLooseVertices(std::span<const float> vertices) {
    thread_local PointList places;
    places.clear();
    for (const std::int32_t vertex : looseVertices)
        places.insert(places.end(), {vertices[2 * std::size_t(vertex)], vertices[2 * std::size_t(vertex) + 1]});
    if (places == carried) return;
    carried = places;
    // The cage is the same, but a new version makes cageMoved() true, so the vertices are due
    // again.
    ++ownDeltasVersion;
}

// The cage can't hold them, and left at rest they would tear off a head that turns.
void LayerState::placeLooseVertices() {
    // With a blend of 0.25, a vertex at rest at 10 and carried to 18 ends at 10 + 0.75 * 8 = 16.
    const float share = 1 - childBaseBlend;
    for (std::size_t i = 0; i < carried.size(); ++i) {
        // `carried` holds x and y in the order of looseVertices: entry 5 is the y of the third.
        const std::size_t at = 2 * std::size_t(looseVertices[i / 2]) + i % 2;
        rigVertices[at] = record->rest[at] + share * (carried[i] - record->rest[at]);
    }
}

void LayerState::takeEvaluation() {
    evaluatedOwnVersion = ownDeltasVersion;
    ++rigVerticesVersion;
    rigDirty = true;
}

void LayerState::writeOutput() {
    const std::int32_t back = 1 - frontBuffer;
    // Shaped versions are turned below 0, 4 into -5, so that they can't be taken for a version of
    // rigVertices.
    const std::int32_t version = shapedValid ? -1 - shapedVersion : rigVerticesVersion;
    if (outputVersions[back] == version) return;
    outputVertices[back] = shapedValid ? shapedVertices : rigVertices;
    outputVersions[back] = version;
}

}  // namespace Vantor::Core
