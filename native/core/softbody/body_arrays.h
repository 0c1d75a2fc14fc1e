// Soft bodies as the flat arrays of the C interface.
#pragma once

#include <cstdint>
#include <memory>

#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

// Eight settings in XpbdSettings' order, of which NaN keeps the default. For each node x, y, inverse mass and
// drag; for each link and bend two nodes, and rest length, compliance and damping; for each anchor a node, and
// target x, target y, frequency, damping ratio and sag. What names no node is left out.
//
// Null without settings or nodes.
std::unique_ptr<XpbdBody> bodyFromArrays(const float* settings, const float* nodes, std::int32_t nodeCount,
                                         const std::int32_t* links, const float* linkValues, std::int32_t linkCount,
                                         const std::int32_t* bends, const float* bendValues, std::int32_t bendCount,
                                         const std::int32_t* anchorNodes, const float* anchorValues,
                                         std::int32_t anchorCount);

// The inverse: writes what `bodyFromArrays` takes, nodes at rest. Every array may be null; those that belong
// together are only written together.
void writeBodyArrays(const XpbdBody& body, float* settings, float* nodes, std::int32_t* links, float* linkValues,
                     std::int32_t* bends, float* bendValues, std::int32_t* anchorNodes, float* anchorValues);

// `buildFromCage` for ten settings and eleven floats a node. Null when an array is missing, there is no node or
// the offsets do not ascend from 0.
std::unique_ptr<XpbdBody> buildFromCageArrays(const float* settings, const float* nodes, std::int32_t nodeCount,
                                             const std::int32_t* neighbourOffsets, const std::int32_t* neighbours,
                                             bool limitSpeeds);

}  // namespace Vantor::Core
