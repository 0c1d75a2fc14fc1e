/*
 * Reads the physics of one layer from a model file and brings settings from before version 5 to
 * today's form. readPhysics takes the fields in file order, with the parts that differ by version
 * left to readSettings and readNodeValues. Since each read moves the reader on, a changed order or
 * a wrong version branch shifts everything behind it. upgradePhysicsSettings belongs after
 * reading: it keeps the nodes of an old record and drops its tuning.
 */
#include <bit>
#include <span>
#include <utility>

#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

namespace {

// What the version doesn't have yet stays as it is.
void readTuning(BlobReader& reader, PhysicsTuning& tuning, std::uint32_t version) {
    // The numbers are read in the order of the struct's fields. The version must be at least 5, as
    // the table of counts starts there; version 5 fills all 8.
    auto numbers = std::bit_cast<PhysicsNumbers>(tuning);
    for (float& number : std::span(numbers).first(physicsNumbersIn(version))) number = reader.readF32();
    tuning = std::bit_cast<PhysicsTuning>(numbers);
}

void readSettings(BlobReader& reader, PhysicsRecord& record, std::uint32_t version) {
    if (version >= 5) {
        record.substeps = reader.readI32();
        readTuning(reader, record, version);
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
    if (version >= 5) return readTuning(reader, node, version);
    node.mass = reader.readF32();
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
    // 53 bytes is the smallest node, from versions 1 and 2: 9 for position and flag, 16 for
    // values, 12 for three empty lists, 16 for bx, by and owner. Version 5 needs at least 69.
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

    // Assigning through the base type replaces just the eight tuning values with NaN; links,
    // anchors and the remaining fields of the node stay.
    for (PhysicsTuning& node : record.nodes) node = kTuningOfTheBody;
}

}  // namespace Vantor::Core
