#pragma once

#include <optional>
#include <vector>

#include <QPointF>

namespace quillo {

class RuntimeBlobWriter;

/// Settings that a layer's physics has as a whole and each node may replace.
template <class Number>
struct PhysicsTuning {
    Number mass{};
    Number frequency{};  // Hz, as the other frequencies
    Number damping{};
    Number sag{};
    Number linkFrequency{};
    Number linkDamping{};
    Number bendFrequency{};
    Number bendDamping{};
};

/// The soft body of one layer.
struct PhysicsChunk {
    struct CagePoint {
        int layer = -1;
        int point = -1;  // index among the layer's cage nodes
    };
    struct Anchor {
        CagePoint at;
        double weight = 1;
    };
    struct Node {
        QPointF rest;
        bool fixed = false;
        PhysicsTuning<std::optional<double>> tuning;  // unset: the layer's setting
        std::vector<int> links;                       // node indices, ascending
        std::vector<Anchor> anchors;
        QPointF bindOffset;
        std::vector<CagePoint> bound;
        CagePoint owner;  // -1, -1 for none
    };
    int layer = 0;
    bool enabled = true;
    int substeps = 6;
    PhysicsTuning<double> tuning{1.0, 1.41421356, 0.5, 10.0, 60.0, 1.0, 6.0, 0.7};
    double settle = 1;
    std::vector<Node> nodes;
};

/// Also what the engine takes to change the physics of a loaded model.
void writePhysicsChunk(const PhysicsChunk& chunk, RuntimeBlobWriter& out);

}  // namespace quillo
