/*
 * Writes the document, its layers, their pictures and the bindings between meshes into a blob,
 * field by field in a fixed order that readers depend on. Where several flat arrays describe the
 * same vertices or nodes, one count is worked out from the first array, the others are checked
 * against it, and the count is written ahead of them. Those checks come before the first write of
 * their chunk, so a refused chunk has put nothing into the writer.
 */
#include "app/files/runtime/layer_chunks.h"

#include "app/files/runtime/runtime_blob_writer.h"

namespace quillo {

void writeDocChunk(const DocChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.width);
    out.writeU32(chunk.height);
    out.writeString({});  // a text that readers skip
}

// Placement and visibility come from `look`, and `chunk.look` isn't read at all. A caller can so
// pass adjusted values, such as scales that make up for pictureScale(), without changing the
// chunk.
void writeLayerChunk(const LayerChunk& chunk, const LayerChunkLook& look, RuntimeBlobWriter& out) {
    // The array holds x and y in turn, so 8 floats are 4 vertices, and `uvs` must then hold 8
    // floats too.
    const quint64 vertices = runtimeBlobLayoutMultipleCheck("LAYR.rest", chunk.rest.size(), 2);
    runtimeBlobLayoutCheck("LAYR.uvs", chunk.uvs.size(), 2 * vertices);
    // Works the same way for the cage: 6 floats are 3 nodes, which need 3 entries in nodeRegion.
    const quint64 nodes = runtimeBlobLayoutMultipleCheck("LAYR.cageRest", chunk.cageRest.size(), 2);
    runtimeBlobLayoutCheck("LAYR.nodeRegion", chunk.nodeRegion.size(), nodes);

    out.writeU32(chunk.id);
    out.writeU8(quint8(chunk.kind));
    out.writeString(chunk.name);
    out.writeU32(look.x);
    out.writeU32(look.y);
    out.writeU32(chunk.w);
    out.writeU32(chunk.h);
    out.writeF32(look.scale);
    out.writeF32(look.scaleY);
    out.writeF32(look.rotation);
    out.writeF32(look.opacity);
    out.writeBool(look.visible);
    out.writeU8(quint8(look.blend));
    out.writeF32(look.tx);
    out.writeF32(look.ty);
    out.writeCountedI32s(look.clipTargets);
    out.writeCountedI32s(chunk.parents);
    out.writeCountedI32s(chunk.members);
    // One count serves both `rest` and `uvs`, which have two floats for each vertex.
    out.writeU32(qint64(vertices));
    out.writeF32Array(chunk.rest);
    out.writeF32Array(chunk.uvs);
    out.writeCountedI32s(chunk.indices);
    out.writeU32(chunk.texW);
    out.writeU32(chunk.texH);
    // The texture may be empty, so its length can't be taken from texW and texH alone.
    out.writeCountedBytes(chunk.texture);
    // This count covers cageRest and also nodeRegion, which comes after the basis. The basis has a
    // count of its own because it may be empty while the cage has nodes.
    out.writeU32(qint64(nodes));
    out.writeF32Array(chunk.cageRest);
    out.writeCountedF32s(chunk.basis);
    out.writeI32Array(chunk.nodeRegion);
}

void writeDepthChunk(const DepthChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.layer);
    out.writeU32(chunk.w);
    out.writeU32(chunk.h);
    out.writeCountedBytes(chunk.pixels);
}

void writeAtlasChunk(const AtlasChunk& chunk, RuntimeBlobWriter& out) {
    out.writeList(chunk.atlases, [&](const AtlasChunk::Atlas& atlas) {
        out.writeU32(atlas.w);
        out.writeU32(atlas.h);
        out.writeCountedBytes(atlas.color);
        // Written even when empty, so that the next atlas begins where a reader expects it.
        out.writeCountedBytes(atlas.depth);
    });
    out.writeList(chunk.placements, [&](const AtlasChunk::Placement& placement) {
        out.writeU32(placement.layer);
        out.writeU32(placement.atlas);
        out.writeF32(placement.left);
        out.writeF32(placement.top);
        out.writeF32(placement.right);
        out.writeF32(placement.bottom);
        out.writeBool(placement.hasDepth);
    });
}

void writeBaseChunk(const BaseChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.layer);
    out.writePointList(chunk.deltas);
}

// Each bound vertex has two floats, one parent triangle and three weights. A child with 4 vertices
// has arrays of 8, 4 and 12 entries under the single count of 4. A vertex without a triangle keeps
// its place with -1, or the later ones would shift.
void writeTransformChunk(const TransformChunk& chunk, RuntimeBlobWriter& out) {
    const quint64 points = runtimeBlobLayoutMultipleCheck("TRAN.bindPose", chunk.bindPose.size(), 2);
    runtimeBlobLayoutCheck("TRAN.tri", chunk.tri.size(), points);
    runtimeBlobLayoutCheck("TRAN.w3", chunk.w3.size(), 3 * points);

    out.writeU32(chunk.child);
    out.writeU32(chunk.parent);
    out.writeU32(qint64(points));
    out.writeF32Array(chunk.bindPose);
    out.writeI32Array(chunk.tri);
    out.writeF32Array(chunk.w3);
}

// The count comes from the indices, three for each member vertex: 12 indices are 4 vertices and
// need 12 weights. Unbound vertices take up their three places as well, since position alone ties
// an entry to its vertex.
void writeMembersChunk(const MembersChunk& chunk, RuntimeBlobWriter& out) {
    const quint64 vertices = runtimeBlobLayoutMultipleCheck("MEMB.tri3", chunk.tri3.size(), 3);
    runtimeBlobLayoutCheck("MEMB.w3", chunk.w3.size(), 3 * vertices);

    out.writeU32(chunk.unified);
    out.writeU32(chunk.member);
    out.writeU32(qint64(vertices));
    out.writeI32Array(chunk.tri3);
    out.writeF32Array(chunk.w3);
}

}  // namespace quillo
