/*
 * Converts soft bodies to and from plain float and index arrays. One entry point copies ready-made
 * links, bends and anchors into an XpbdParts, while the other hands nodes and neighbour lists to
 * the cage builder, which derives the springs itself. Both return null for input they refuse,
 * before a body is built, and otherwise give the caller sole ownership of it. The writer uses the
 * same strides as the first reader, four floats a node, three a link or bend and five an anchor,
 * so the two must change together.
 */
#include "native/core/softbody/body_arrays.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "native/core/softbody/cage_body.h"

namespace Vantor::Core {

namespace {

void take(float& setting, float value) {
    if (!std::isnan(value)) setting = value;
}

void take(std::int32_t& setting, float value) {
    // 2^31 - 1 has no exact float and would round up to 2^31, which no longer fits the integer.
    constexpr float kLargest = 2147483520;  // the last float below 2^31
    // Casting a float that is out of the integer's range is undefined, hence the clamp: 3e9
    // becomes 2147483520, while 2.9 is merely cut to 2.
    if (!std::isnan(value)) setting = static_cast<std::int32_t>(std::clamp(value, -kLargest, kLargest));
}

// Calls `add(i)` for each of `count` rows whose `width` node indices all name a node.
template <class Add>
void forEachValid(const std::int32_t* nodes, const float* values, std::int32_t count, std::int32_t width,
                  std::int32_t nodeCount, Add add) {
    // A null array counts as an empty list, whatever `count` says.
    if (!nodes || !values) return;
    for (std::int32_t i = 0; i < count; ++i) {
        // Widened before the multiplication, so that a late row can't overflow 32 bits.
        const std::int32_t* row = nodes + std::ptrdiff_t(i) * width;
        // One bad index drops the whole row: with 4 nodes, the pair (3, 4) is skipped. Later rows
        // close the gap, so a joint's position in the body may be lower than its row number.
        if (std::all_of(row, row + width, [&](std::int32_t node) { return node >= 0 && node < nodeCount; })) add(i);
    }
}

// Serves links and bends alike; the member pointer picks the length field, which the two types
// name differently. No sizes are passed, so the caller must have room for two integers and three
// floats a joint.
template <class Joint>
void writeJoints(std::span<const Joint> joints, float Joint::*rest, std::int32_t* pairs, float* values) {
    if (!pairs || !values) return;
    for (const Joint& joint : joints) {
        *pairs++ = joint.a;
        *pairs++ = joint.b;
        *values++ = joint.*rest;
        *values++ = joint.compliance;
        *values++ = joint.damping;
    }
}

}  // namespace

std::unique_ptr<XpbdBody> bodyFromArrays(const float* settings, const float* nodes, std::int32_t nodeCount,
                                         const std::int32_t* links, const float* linkValues, std::int32_t linkCount,
                                         const std::int32_t* bends, const float* bendValues, std::int32_t bendCount,
                                         const std::int32_t* anchorNodes, const float* anchorValues,
                                         std::int32_t anchorCount) {
    if (!settings || !nodes || nodeCount < 1) return nullptr;
    XpbdParts parts;
    take(parts.settings.gravityX, settings[0]);
    take(parts.settings.gravityY, settings[1]);
    take(parts.settings.drag, settings[2]);
    take(parts.settings.substeps, settings[3]);
    take(parts.settings.sleepSpeed, settings[4]);
    take(parts.settings.sleepFrames, settings[5]);
    take(parts.settings.maxJump, settings[6]);
    take(parts.settings.maxSpeed, settings[7]);
    for (std::int32_t i = 0; i < nodeCount; ++i) {
        const float* node = nodes + 4 * std::ptrdiff_t(i);
        // This one point fills all three places in the node, so the body starts out in its rest
        // shape.
        const Vector2 place{node[0], node[1]};
        parts.nodes.push_back({place, place, node[2], node[3], place});
    }
    // The callbacks take the row as ptrdiff_t, so that products such as 3 * i are computed in the
    // wide type.
    forEachValid(links, linkValues, linkCount, 2, nodeCount, [&](std::ptrdiff_t i) {
        const float* value = linkValues + 3 * i;
        parts.links.push_back({links[2 * i], links[2 * i + 1], value[0], value[1], value[2]});
    });
    forEachValid(bends, bendValues, bendCount, 2, nodeCount, [&](std::ptrdiff_t i) {
        const float* value = bendValues + 3 * i;
        // The cage builder stores a centre node and a side sign where -1 and 0 stand here. The
        // arrays carry neither, so a bend that is written out and read back comes without them.
        parts.bends.push_back({bends[2 * i], bends[2 * i + 1], -1, value[0], value[1], value[2], 0});
    });
    forEachValid(anchorNodes, anchorValues, anchorCount, 1, nodeCount, [&](std::ptrdiff_t i) {
        const float* value = anchorValues + 5 * i;
        parts.anchors.push_back({anchorNodes[i], {value[0], value[1]}, value[2], value[3], value[4], {}, {}, false});
    });
    return std::make_unique<XpbdBody>(std::move(parts));
}

void writeBodyArrays(const XpbdBody& body, float* settings, float* nodes, std::int32_t* links, float* linkValues,
                     std::int32_t* bends, float* bendValues, std::int32_t* anchorNodes, float* anchorValues) {
    if (settings) {
        const XpbdSettings& from = body.settings();
        // The order must match the indices that bodyFromArrays reads. The two counts travel as
        // floats, which are exact up to 2^24.
        const float values[] = {from.gravityX,   from.gravityY,           from.drag,    float(from.substeps),
                                from.sleepSpeed, float(from.sleepFrames), from.maxJump, from.maxSpeed};
        std::copy(std::begin(values), std::end(values), settings);
    }
    if (nodes)
        for (const XpbdNode& node : body.nodes())
            for (float value : {node.rest.x, node.rest.y, node.inverseMass, node.drag}) *nodes++ = value;
    writeJoints(body.links(), &XpbdLink::restLength, links, linkValues);
    writeJoints(body.bends(), &XpbdBend::restDistance, bends, bendValues);
    if (!anchorNodes || !anchorValues) return;
    for (const XpbdAnchor& anchor : body.anchors()) {
        *anchorNodes++ = anchor.node;
        for (float value : {anchor.target.x, anchor.target.y, anchor.frequency, anchor.dampingRatio, anchor.sag})
            *anchorValues++ = value;
    }
}

std::unique_ptr<XpbdBody> buildFromCageArrays(const float* settings, const float* nodes, std::int32_t nodeCount,
                                             const std::int32_t* neighbourOffsets, const std::int32_t* neighbours,
                                             bool limitSpeeds) {
    if (!settings || !nodes || !neighbourOffsets || nodeCount < 1) return nullptr;
    // One entry more than there are nodes: offsets 0, 2, 3 give node 0 two neighbours and node 1
    // one.
    const std::span offsets(neighbourOffsets, std::size_t(nodeCount) + 1);
    // Guarantees that each node's slice lies within the first offsets.back() indices; the builder
    // cuts its slices without checking them again.
    if (offsets.front() != 0 || !std::is_sorted(offsets.begin(), offsets.end())) return nullptr;
    if (offsets.back() > 0 && !neighbours) return nullptr;

    // The copies below lay float arrays straight over these structs. A field added to one of them
    // has to break the build here, or it would shift the values behind it.
    static_assert(sizeof(CageBodySettings) == (2 + kPhysicsValueCount) * sizeof(float) &&
                      sizeof(CageNodeSpec) == (3 + kPhysicsValueCount) * sizeof(float),
                  "the C interface (rigbridge.h) tells which values these have");
    CageBodySettings values;
    std::memcpy(&values, settings, sizeof values);
    std::vector<CageNodeSpec> specs(nodeCount);
    std::memcpy(specs.data(), nodes, specs.size() * sizeof(CageNodeSpec));
    // Neighbour indices that name no node pass through here and are skipped by the builder. Its
    // std::length_error for too many bends reaches the caller.
    return std::make_unique<XpbdBody>(
        buildFromCage(values, specs, {offsets, {neighbours, std::size_t(offsets.back())}}, limitSpeeds));
}

}  // namespace Vantor::Core
