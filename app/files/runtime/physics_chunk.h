#pragma once

#include <vector>

#include <QPointF>

#include "app/animation/model/physics_tuning.h"

namespace quillo {

class RuntimeBlobWriter;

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
        NodeTuning tuning;
        std::vector<int> links;  // node indices, ascending
        std::vector<Anchor> anchors;
        QPointF bindOffset;
        std::vector<CagePoint> bound;
        CagePoint owner;  // -1, -1 for none
    };
    int layer = 0;
    bool enabled = true;
    int substeps = 6;
    BodyTuning tuning;
    double settle = 1;
    std::vector<Node> nodes;
};

/// Also what the engine takes to change the physics of a loaded model.
void writePhysicsChunk(const PhysicsChunk& chunk, RuntimeBlobWriter& out);

}  // namespace quillo
