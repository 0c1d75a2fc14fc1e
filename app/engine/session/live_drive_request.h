#pragma once

#include <optional>
#include <vector>

#include <QHashFunctions>
#include <QPointF>
#include <QString>

#include "app/base/ordered_map.h"
#include "app/base/rig_enums.h"
#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {

struct ClipRequest {
    ClipEventKind kind = ClipEventKind::play;
    QString clipId{};
    double fromMs = 0;  // where a clip begins to play
};

/// One tracked face.
struct KernelSample {
    KernelSchema schema{};
    std::vector<float> features{};     // one value for each feature of the schema; 0 for one that the tracker lacks
    std::vector<float> cloudPoints{};  // x, y, z of each point
};

/// One tracked face together with what a trained kernel made of it.
struct KernelWeightsRequest {
    QString schemaId{};
    std::vector<float> features{};
    std::vector<std::vector<float>> regionWeights{};  // for each region, one weight per trained keyframe
    int training = 0;                                 // whose regions and keyframes these are; 0 when nobody tells
};

/// Everything that drives a live model from outside its document. What is not set stays as it is.
struct LiveDriveRequest {
    std::optional<QPointF> headDirection{};
    double headRoll = 0;  // goes with the direction
    std::optional<QPointF> gaze{};
    std::optional<KernelSample> kernelSample{};
    std::optional<KernelWeightsRequest> kernelWeights{};
    OrderedMap<QString, double> expressions{};
    bool isWholeFace = false;  // the expressions say how every layer looks, also those that none of them moves
    OrderedMap<QString, double> parameters{};
    OrderedMap<QString, QPointF> parameterDirections{};
    std::vector<ClipRequest> clips{};
};

/// What is left for a rig that doesn't follow the face of who sends it.
inline LiveDriveRequest withoutFace(const LiveDriveRequest& drive) {
    return {.parameters = drive.parameters, .parameterDirections = drive.parameterDirections, .clips = drive.clips};
}

}  // namespace quillo
