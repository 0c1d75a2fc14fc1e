#pragma once

#include <optional>
#include <span>

#include <QPointF>
#include <QString>

#include "app/animation/model/physics_model.h"

namespace quillo {

/// A value of the soft body that has a slider.
struct PhysicsSliderSpec {
    QString (*label)();
    double (*get)(const PhysicsParams&);
    void (*set)(PhysicsParams&, double);
    std::optional<double> PhysicsNode::*own;  // of single nodes; null for what only the whole body has
    double min;
    double max;
    int decimals;
    double offBelow = 0;  // values below it mean "off"
};
std::span<const PhysicsSliderSpec> physicsSliderSpecs();

/// A frequency with its damping: a point on the pad.
struct PhysicsPadEntry {
    QString (*label)();
    double PhysicsParams::*frequency;
    double PhysicsParams::*damping;
    std::optional<double> PhysicsNode::*ownFrequency;
    std::optional<double> PhysicsNode::*ownDamping;
};
std::span<const PhysicsPadEntry> physicsPadEntries();

/// The pad is the unit square, y upwards. Left of this a frequency is off.
inline constexpr double kPadOff = 0.1;
double frequencyToPadX(double frequency);
double dampingToPadY(double damping);
struct FrequencyDamping {
    double frequency;
    double damping;
};
FrequencyDamping padToFrequencyDamping(QPointF place);

}  // namespace quillo
