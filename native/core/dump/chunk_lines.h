/*
 * Declares one function for each kind of chunk, which writes that chunk from its opening to its
 * end. They return nothing, so a chunk that can't be read has to be turned away before the call.
 */
#pragma once

// The line that a dump gives each kind of chunk. Clips and physics show what their file's version holds.

#include <cstdint>
#include <vector>

#include "native/core/dump/dump_writer.h"
#include "native/core/reader/model_data.h"

namespace Vantor::Core {

void dumpDoc(DumpWriter& writer, const DocRecord& record);
void dumpLayer(DumpWriter& writer, const LayerRecord& record);
void dumpDepth(DumpWriter& writer, const DepthRecord& record);
void dumpAtlases(DumpWriter& writer, const std::vector<AtlasRecord>& atlases,
                 const std::vector<AtlasPlacement>& placements);
void dumpBase(DumpWriter& writer, const BaseRecord& record);
void dumpTransportPair(DumpWriter& writer, const TransportPairRecord& record);
void dumpMemberBinding(DumpWriter& writer, const MemberBindingRecord& record);
void dumpPoseSet(DumpWriter& writer, const PoseSetRecord& record);
void dumpEyeSet(DumpWriter& writer, const EyeSetRecord& record);
void dumpExpression(DumpWriter& writer, const ExpressionRecord& record);
void dumpParameter(DumpWriter& writer, const ParameterRecord& record);
// `version` must be the one the record was read with: below 2 the lanes are left out, from 2 on
// the key's own appearance is.
void dumpClip(DumpWriter& writer, const ClipRecord& record, std::uint32_t version);
void dumpKernelFit(DumpWriter& writer, const KernelRecord& record);
// The members change at versions 3, 4 and 5.
void dumpPhysics(DumpWriter& writer, const PhysicsRecord& record, std::uint32_t version);

}  // namespace Vantor::Core
