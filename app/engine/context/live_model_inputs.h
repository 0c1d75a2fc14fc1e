#pragma once

#include <vector>

#include <QPointF>

#include "app/files/runtime/runtime_blob.h"

namespace quillo {

/// What a runtime model file says of the inputs that a loaded model takes directly as well. A live rig
/// sends only what has changed since.
struct LiveModelInputs {
    struct Layer {
        int id = 0;
        LayerChunkLook look{};
        QSizeF pictureScale{1, 1};    // which `look` makes up for
        std::vector<QPointF> cage{};  // how far each point of its cage is moved
        std::vector<float> cageRest{};
    };
    std::vector<Layer> layers{};
    // The generations of the keyframes that the model knows.
    qint64 poseKeyframes = 0;
    qint64 eyeKeyframes = 0;
    std::vector<PhysicsChunk> physics{};
    int training = 0;  // KernelWeightsRequest::training of the weights that the model takes
};

LiveModelInputs liveInputsOf(const std::vector<RuntimeChunk>& chunks);

}  // namespace quillo
