/*
 * Stores the last direction of each layer and raises the revision with every set() and clear(),
 * even for equal values. Live reports pass a rounding test first.
 */
#include "app/rig/model/live/pose_direction_state.h"

#include <cmath>
#include <numbers>

namespace quillo {

namespace {

constexpr double kRounding = 1e-5;  // the engine tells directions and radians in single precision
constexpr double kRadians = std::numbers::pi / 180;

}  // namespace

void PoseDirectionState::set(int layer, PoseDirection direction) {
    directions_.set(layer, direction);
    revision_.set(revision_.value() + 1);
}

bool PoseDirectionState::setLiveDirection(int layer, PoseDirection direction) {
    if (const PoseDirection* stored = find(layer)) {
        const QPointF way = direction.direction - stored->direction;
        // The roll is compared in radians: 0.0005 degrees are about 0.0000087 and count as
        // rounding, 0.001 degrees are about 0.0000175 and get stored.
        if (std::hypot(way.x(), way.y()) < kRounding && std::abs(direction.roll - stored->roll) * kRadians < kRounding)
            return false;
    }
    set(layer, direction);
    return true;
}

void PoseDirectionState::clear() {
    directions_.clear();
    revision_.set(revision_.value() + 1);
}

}  // namespace quillo
