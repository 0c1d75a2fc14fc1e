/*
 * Holds the tables that tie a soft body's values to sliders and pads, and converts between a pad
 * position and a frequency with its damping. Each table entry carries accessors for the shared
 * parameters and, where there is one, the matching override of a single node. On the pad,
 * frequency runs logarithmically to the right of an "off" strip, and damping falls linearly as y
 * rises.
 */
#include "app/animation/panels/physics/physics_values.h"

#include <algorithm>
#include <cmath>

#include "app/l10n/collab_messages.h"
#include "app/l10n/motion_messages.h"

namespace quillo {

namespace {

constexpr double kLowest = 0.25;  // hertz, at the edge of the strip that means "off"
constexpr double kSpan = 240;     // up to 60 hertz

}  // namespace

std::span<const PhysicsSliderSpec> physicsSliderSpecs() {
    // Static, because the returned span only points at the table. Substeps are whole, so that
    // setter rounds: 3.6 becomes 4.
    static const PhysicsSliderSpec specs[] = {
        {[] { return motionMessages().sag(); }, [](const PhysicsParams& params) { return params.sag; },
         [](PhysicsParams& params, double value) { params.sag = value; }, &PhysicsNode::sag, 0, 100, 0},
        {[] { return motionMessages().settle(); }, [](const PhysicsParams& params) { return params.settle; },
         [](PhysicsParams& params, double value) { params.settle = value; }, nullptr, 0, 5, 1, 0.1},
        {[] { return motionMessages().mass(); }, [](const PhysicsParams& params) { return params.mass; },
         [](PhysicsParams& params, double value) { params.mass = value; }, &PhysicsNode::mass, 0.1, 10, 2},
        {[] { return motionMessages().substeps(); }, [](const PhysicsParams& params) { return double(params.substeps); },
         [](PhysicsParams& params, double value) { params.substeps = int(std::lround(value)); }, nullptr, 1, 16, 0},
    };
    return specs;
}

std::span<const PhysicsPadEntry> physicsPadEntries() {
    static const PhysicsPadEntry entries[] = {
        {[] { return motionMessages().anchor(); }, &PhysicsParams::frequency, &PhysicsParams::damping,
         &PhysicsNode::frequency, &PhysicsNode::damping},
        {[] { return collabMessages().linkLabel(); }, &PhysicsParams::linkFrequency, &PhysicsParams::linkDamping,
         &PhysicsNode::linkFrequency, &PhysicsNode::linkDamping},
        {[] { return motionMessages().bend(); }, &PhysicsParams::bendFrequency, &PhysicsParams::bendDamping,
         &PhysicsNode::bendFrequency, &PhysicsNode::bendDamping},
    };
    return entries;
}

double frequencyToPadX(double frequency) {
    // Written as a negation so that NaN lands at 0 too, along with zero and negative values.
    if (!(frequency > 0)) return 0;
    // Equal ratios take equal widths: 0.25 Hz gives 0.1, about 3.87 Hz gives 0.55, and 60 Hz gives
    // 1.
    const double share = std::log(std::max(frequency, kLowest) / kLowest) / std::log(kSpan);
    return kPadOff + (1 - kPadOff) * std::clamp(share, 0.0, 1.0);
}

double dampingToPadY(double damping) { return std::clamp(1 - damping / 2, 0.0, 1.0); }

FrequencyDamping padToFrequencyDamping(QPointF place) {
    // Undoes the mapping above: x = 0.55 gives about 3.87 Hz. Nothing is clamped here, so a place
    // outside the unit square yields values beyond the pad's ranges.
    const double share = (place.x() - kPadOff) / (1 - kPadOff);
    return {.frequency = place.x() < kPadOff ? 0 : kLowest * std::pow(kSpan, share), .damping = (1 - place.y()) * 2};
}

}  // namespace quillo
