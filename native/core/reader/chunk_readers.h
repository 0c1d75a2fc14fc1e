#pragma once

// One reader for each kind of chunk. Each expects a fresh record and returns false when the payload
// does not hold a whole one. Only clips and physics changed over the versions: their records keep
// the file's own shape until the upgrade beside the reader is run.

#include <cstdint>
#include <vector>

#include "native/core/reader/blob_reader.h"
#include "native/core/reader/model_data.h"

namespace Vantor::Core {

bool readDoc(BlobReader& reader, DocRecord& record);
bool readLayer(BlobReader& reader, LayerRecord& record);
bool readDepth(BlobReader& reader, DepthRecord& record);
bool readAtlases(BlobReader& reader, std::vector<AtlasRecord>& atlases, std::vector<AtlasPlacement>& placements);
bool readBase(BlobReader& reader, BaseRecord& record);

bool readTransportPair(BlobReader& reader, TransportPairRecord& record);
bool readMemberBinding(BlobReader& reader, MemberBindingRecord& record);
bool readPoseSet(BlobReader& reader, PoseSetRecord& record);
bool readEyeSet(BlobReader& reader, EyeSetRecord& record);

bool readExpression(BlobReader& reader, ExpressionRecord& record);
bool readParameter(BlobReader& reader, ParameterRecord& record);
bool readKernelFit(BlobReader& reader, KernelRecord& record);

bool readClip(BlobReader& reader, ClipRecord& record, std::uint32_t version);
// Gives every key of a version 1 clip its one lane.
void upgradeClipLanes(ClipRecord& record, std::uint32_t version);

bool readPhysics(BlobReader& reader, PhysicsRecord& record, std::uint32_t version);
// Settings from before version 5 mean nothing to today's solver: they go back to the defaults, and
// the nodes follow the layer.
void upgradePhysicsSettings(PhysicsRecord& record, std::uint32_t version);

}  // namespace Vantor::Core
