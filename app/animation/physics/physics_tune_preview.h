#pragma once

#include <limits>
#include <span>
#include <utility>
#include <vector>

#include <QPointF>

#include "app/animation/model/physics_model.h"
#include "app/base/rig_enums.h"

namespace quillo {

class EngineBindings;

/// One test: distance in the layer's pixels, speed in pixels a second.
struct TuneMotion {
    PreviewInput signal = PreviewInput::step;
    PreviewDirection direction = PreviewDirection::across;
    double amplitude = 0;
    double speed = 0;

    friend bool operator==(const TuneMotion&, const TuneMotion&) = default;
};

/// How a group of linked nodes answered, frame by frame; empty when there was nothing to test.
struct PhysicsTuneResult {
    std::vector<double> input = {};     // how far the driven nodes were moved
    std::vector<double> response = {};  // how far the node that tells most went
    double lag = std::numeric_limits<double>::quiet_NaN();  // seconds; NaN: there is none to tell
    double overshoot = 1;                                   // 1: none
    double settle = std::numeric_limits<double>::quiet_NaN();
    int oscillations = 0;
    int nodes = 0;
    std::vector<std::vector<QPointF>> frames = {};   // of all nodes of the group
    std::vector<std::pair<int, int>> links = {};     // places in the group, like the next
    std::vector<int> driven = {};
};

/// Tests the nodes that hang together with this one.
PhysicsTuneResult physicsTunePreview(const EngineBindings& engine, const PhysicsModel& model, int selectedNode,
                                     const TuneMotion& motion);

/// What suits the size and the stiffness of the group.
struct TuneRanges {
    double amplitude = 0;  // by default
    double maxAmplitude = 0;
    double speed = 0;  // by default
    double minSpeed = 0;
    double maxSpeed = 0;
};
TuneRanges tuneRanges(const PhysicsModel& model, int selectedNode);

// ---- The parts of it ----

/// The nodes that can be reached over links, ascending; empty for a node that isn't there.
std::vector<int> physicsComponent(const PhysicsModel& model, int start);
/// The places in the group that are moved: its fixed nodes, else the first one.
std::vector<int> drivenNodes(const PhysicsModel& model, std::span<const int> group);
/// The place farthest from what is moved; the selected node where several are. -1 for none.
int pickProbeNode(const PhysicsModel& model, std::span<const int> group, std::span<const int> driven, int selectedNode);

double tuneLag(std::span<const double> response, std::span<const double> input);
double tuneOvershoot(std::span<const double> response);
double tuneSettleTime(std::span<const double> response);
int tuneOscillations(std::span<const double> response);

}  // namespace quillo
