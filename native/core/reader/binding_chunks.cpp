/*
 * Decodes the payloads that bind layers to meshes and hold their pose and eye keyframes. Fields
 * are taken in the file's byte order, so the calls cannot be reordered. No read is checked singly:
 * after a short one the rest yield zeros and empty lists, and the returned `ok` covers the whole
 * record.
 */
#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

bool readTransportPair(BlobReader& reader, TransportPairRecord& record) {
    record.child = reader.readI32();
    record.parent = reader.readI32();
    reader.readPointList(record.bindPose);
    // Neither array stores a count of its own: 4 bound points (8 floats) mean 4 triangles and 12
    // weights.
    const std::uint64_t points = record.bindPose.size() / 2;
    reader.readI32Array(points, record.tri);
    reader.readF32Array(3 * points, record.w3);
    return reader.ok;
}

bool readMemberBinding(BlobReader& reader, MemberBindingRecord& record) {
    record.unified = reader.readI32();
    record.member = reader.readI32();
    const std::uint64_t entries = reader.readU32();
    // `entries` is 64 bits wide, so tripling a stored 32-bit count cannot wrap.
    reader.readI32Array(3 * entries, record.tri3);
    reader.readF32Array(3 * entries, record.w3);
    return reader.ok;
}

bool readPoseSet(BlobReader& reader, PoseSetRecord& record) {
    record.layer = reader.readI32();
    // The smallest keyframe has three floats (12 bytes) and five empty lists' counts (20 bytes).
    reader.readList(32, record.keyframes, [&](PoseKeyframeRecord& keyframe) {
        keyframe.dx = reader.readF32();
        keyframe.dy = reader.readF32();
        keyframe.roll = reader.readF32();
        reader.readPointList(keyframe.deltas);
        reader.readKeyedPointLists(keyframe.overrides);
        reader.readLayerValues(keyframe.opacity);
        reader.readLayerFlags(keyframe.visible);
        reader.readLayerFlags(keyframe.blend);
    });
    return reader.ok;
}

bool readEyeSet(BlobReader& reader, EyeSetRecord& record) {
    record.layer = reader.readI32();
    // Four floats and one list count.
    reader.readList(20, record.keyframes, [&](EyeKeyframeRecord& keyframe) {
        keyframe.hx = reader.readF32();
        keyframe.hy = reader.readF32();
        keyframe.gx = reader.readF32();
        keyframe.gy = reader.readF32();
        reader.readPointList(keyframe.deltas);
    });
    return reader.ok;
}

}  // namespace Vantor::Core
