#include <limits>
#include <utility>

#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

namespace {

void readSettings(BlobReader& reader, PhysicsRecord& record, std::uint32_t version) {
    if (version >= 5) {
        record.substeps = reader.readI32();
        record.mass = reader.readF32();
        record.frequency = reader.readF32();
        record.damping = reader.readF32();
        record.sag = reader.readF32();
        record.linkFrequency = reader.readF32();
        record.linkDamping = reader.readF32();
        record.bendFrequency = reader.readF32();
        record.bendDamping = reader.readF32();
        record.settle = reader.readF32();
        return;
    }
    record.gravity = reader.readF32();
    record.substeps = reader.readI32();
    if (version >= 3) {
        record.mass = reader.readF32();
        record.drag = reader.readF32();
        record.stretch = reader.readF32();
        record.speed = reader.readF32();
    } else {
        record.speed = reader.readF32();
        record.bounce = reader.readF32();
    }
    record.bend = reader.readF32();
    record.shape = reader.readF32();
    if (version == 4) record.settle = reader.readF32();
}

void readNodeValues(BlobReader& reader, PhysicsNodeRecord& node, std::uint32_t version) {
    node.mass = reader.readF32();
    if (version >= 5) {
        node.frequency = reader.readF32();
        node.damping = reader.readF32();
        node.sag = reader.readF32();
        node.linkFrequency = reader.readF32();
        node.linkDamping = reader.readF32();
        node.bendFrequency = reader.readF32();
        node.bendDamping = reader.readF32();
        return;
    }
    if (version >= 3) {
        node.drag = reader.readF32();
        node.stretch = reader.readF32();
    } else {
        node.linkCompliance = reader.readF32();
    }
    node.speed = reader.readF32();
    node.bend = reader.readF32();
}

}  // namespace

bool readPhysics(BlobReader& reader, PhysicsRecord& record, std::uint32_t version) {
    record.layer = reader.readI32();
    record.enabled = reader.readBool();
    readSettings(reader, record, version);
    reader.readList(53, record.nodes, [&](PhysicsNodeRecord& node) {
        node.rx = reader.readF32();
        node.ry = reader.readF32();
        node.fixed = reader.readBool();
        readNodeValues(reader, node, version);
        reader.readI32List(node.links);
        reader.readList(12, node.anchors, [&](PhysicsAnchor& anchor) {
            anchor.layer = reader.readI32();
            anchor.cp = reader.readI32();
            anchor.weight = reader.readF32();
        });
        node.bx = reader.readF32();
        node.by = reader.readF32();
        reader.readList(8, node.bound, [&](PhysicsBound& bound) {
            bound.layer = reader.readI32();
            bound.cp = reader.readI32();
        });
        node.ownerLayer = reader.readI32();
        node.ownerCp = reader.readI32();
    });
    return reader.ok;
}

void upgradePhysicsSettings(PhysicsRecord& record, std::uint32_t version) {
    if (version >= 5) return;
    PhysicsRecord fresh;
    fresh.layer = record.layer;
    fresh.enabled = record.enabled;
    fresh.nodes = std::move(record.nodes);
    record = std::move(fresh);

    constexpr float kFollowLayer = std::numeric_limits<float>::quiet_NaN();
    for (PhysicsNodeRecord& node : record.nodes) {
        node.mass = node.frequency = node.damping = node.sag = kFollowLayer;
        node.linkFrequency = node.linkDamping = node.bendFrequency = node.bendDamping = kFollowLayer;
    }
}

}  // namespace Vantor::Core
