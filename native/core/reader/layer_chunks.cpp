/*
 * Decodes the document size, layers, depth pictures, atlases and base offsets. Each function fills
 * its record in the file's byte order and reports once, at the end, whether the payload sufficed.
 * Some arrays carry no count and take their length from a list read just before, so moving a read
 * would change both the position and the size of what follows. Ids, indices and picture sizes are
 * stored as read, without a check against each other.
 */
#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

bool readDoc(BlobReader& reader, DocRecord& record) {
    record.width = reader.readI32();
    record.height = reader.readI32();
    // The string is dropped, but it must be present and whole for the record to count as read.
    reader.readString();
    return reader.ok;
}

bool readLayer(BlobReader& reader, LayerRecord& record) {
    record.id = reader.readI32();
    record.kind = reader.readU8();
    record.name = reader.readString();
    record.x = reader.readI32();
    record.y = reader.readI32();
    record.w = reader.readI32();
    record.h = reader.readI32();
    record.scale = reader.readF32();
    record.scaleY = reader.readF32();
    record.rotation = reader.readF32();
    record.opacity = reader.readF32();
    record.visible = reader.readBool();
    record.blend = reader.readU8();
    record.tx = reader.readF32();
    record.ty = reader.readF32();
    reader.readI32List(record.clipTargets);
    reader.readI32List(record.parents);
    reader.readI32List(record.members);

    reader.readPointList(record.rest);
    // Sized by `rest`: 4 vertices give 8 floats there, hence 8 here.
    reader.readF32Array(record.rest.size(), record.uvs);
    reader.readI32List(record.indices);

    record.texW = reader.readU32();
    record.texH = reader.readU32();
    reader.readByteList(record.texture);

    reader.readPointList(record.cageRest);
    reader.readF32List(record.basis);
    // One region for each cage node, so half the float count: 6 floats in `cageRest` mean 3
    // regions.
    reader.readI32Array(record.cageRest.size() / 2, record.nodeRegion);
    return reader.ok;
}

bool readDepth(BlobReader& reader, DepthRecord& record) {
    record.layer = reader.readI32();
    record.w = reader.readU32();
    record.h = reader.readU32();
    reader.readByteList(record.pixels);
    return reader.ok;
}

bool readAtlases(BlobReader& reader, std::vector<AtlasRecord>& atlases, std::vector<AtlasPlacement>& placements) {
    // Two sizes and two byte counts, 4 bytes each, make 16 for an atlas without pixels.
    reader.readList(16, atlases, [&](AtlasRecord& atlas) {
        atlas.w = reader.readU32();
        atlas.h = reader.readU32();
        reader.readByteList(atlas.color);
        reader.readByteList(atlas.depth);
    });
    // A placement has a fixed size: two 4-byte integers, four floats and one flag byte, 25 in all.
    // If the atlases ran short, this list comes out empty.
    reader.readList(25, placements, [&](AtlasPlacement& placement) {
        placement.layer = reader.readI32();
        placement.atlas = reader.readU32();
        placement.u0 = reader.readF32();
        placement.v0 = reader.readF32();
        placement.u1 = reader.readF32();
        placement.v1 = reader.readF32();
        placement.hasDepth = reader.readBool();
    });
    return reader.ok;
}

bool readBase(BlobReader& reader, BaseRecord& record) {
    record.layer = reader.readI32();
    reader.readPointList(record.deltas);
    return reader.ok;
}

}  // namespace Vantor::Core
