#pragma once

// What moves the rig of a document, as runtime models hold it.

#include <optional>
#include <vector>

#include "app/files/runtime/driver_chunks.h"

namespace quillo {

class DocumentState;
class EyeKeyframeStore;
class KeyPackageList;
struct LayerChunk;

/// The head poses of a layer; none without keyframes.
std::optional<PoseChunk> poseRecord(DocumentState& document, int layer);
// By ascending layer. Only layers of the model have poses there.
std::vector<PoseChunk> poseRecords(DocumentState& document, const std::vector<LayerChunk>& layers);
std::vector<EyePoseChunk> eyePoseRecords(const EyeKeyframeStore& poses, const std::vector<LayerChunk>& layers);

std::vector<ExpressionChunk> expressionRecords(DocumentState& document);
std::vector<ParameterChunk> parameterRecords(const KeyPackageList& packages);
/// Layer after layer, in the order of the model.
std::vector<ClipChunk> clipRecords(DocumentState& document, const std::vector<LayerChunk>& layers);

}  // namespace quillo
