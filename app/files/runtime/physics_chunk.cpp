/*
 * Puts the soft body of a layer into the runtime format: the settings of the whole body first,
 * then a counted list of nodes that carry counted lists of their own. The fields have no tags, so
 * the order of the calls is itself the layout.
 */
#include "app/files/runtime/physics_chunk.h"

#include "app/files/runtime/runtime_blob_writer.h"

namespace quillo {

namespace {

void writeCagePoint(const PhysicsChunk::CagePoint& at, RuntimeBlobWriter& out) {
    out.writeU32(at.layer);
    out.writeU32(at.point);
}

void writeNode(const PhysicsChunk::Node& node, RuntimeBlobWriter& out) {
    out.writeF32(node.rest.x());
    out.writeF32(node.rest.y());
    out.writeBool(node.fixed);
    out.writeF32Array(numbersOf(node.tuning));
    out.writeCountedI32s(node.links);
    out.writeList(node.anchors, [&](const PhysicsChunk::Anchor& anchor) {
        writeCagePoint(anchor.at, out);
        out.writeF32(anchor.weight);
    });
    out.writeF32(node.bindOffset.x());
    out.writeF32(node.bindOffset.y());
    out.writeList(node.bound, [&](const PhysicsChunk::CagePoint& at) { writeCagePoint(at, out); });
    // A node without an owner has -1, -1 here, which writeU32 turns into eight bytes of FF.
    writeCagePoint(node.owner, out);
}

}  // namespace

void writePhysicsChunk(const PhysicsChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.layer);
    out.writeBool(chunk.enabled);
    out.writeU32(chunk.substeps);
    out.writeF32Array(numbersOf(chunk.tuning));
    out.writeF32(chunk.settle);
    out.writeList(chunk.nodes, [&](const PhysicsChunk::Node& node) { writeNode(node, out); });
}

}  // namespace quillo
