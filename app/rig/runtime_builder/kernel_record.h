#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/files/runtime/driver_chunks.h"
#include "app/rig/model/common/layer_values.h"
#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {

class KernelRegionSet;

/// An expression kernel that is ready for use, as its trainer gives it to runtime models.
struct TrainedKernel {
    /// A tracked face that it was trained on.
    struct Keyframe {
        QString name{};
        QString faceId{};               // of the captured keyframe
        QString expressionId{};         // empty for none
        std::vector<float> cloud{};     // x, y, z of each point
        std::vector<float> features{};  // one value for each feature of the schema
        LayerDeltas target{};           // what the rig was to do
    };
    KernelSchema schema{};
    std::vector<KernelChunk::LayoutEntry> layout{};
    std::vector<int> nodeRegion{};  // for each cage node of the layout
    int regionCount = 0;
    std::map<int, std::vector<int>> cloudPoints{};  // that a region looks at; without an entry the engine chooses
    std::vector<Keyframe> keyframes{};
    std::vector<float> fit{};
    bool transitions = false;
    int training = 0;  // KernelWeightsRequest::training of the weights that it takes
};

/// The offsets of the layout's layers one after another, as the engine takes them; none when the target doesn't fit the
/// layout.
std::optional<std::vector<float>> packKernelSampleDeltas(const LayerDeltas& target,
                                                         const std::vector<KernelChunk::LayoutEntry>& layout);

/// None for a kernel without a fit. Keyframes that lack a layer of the layout are left out, and the fit with them.
std::optional<KernelChunk> kernelRecord(const TrainedKernel& kernel, const KernelRegionSet& regions);

}  // namespace quillo
