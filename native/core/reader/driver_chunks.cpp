/*
 * Decodes expressions, parameters, clips and the kernel fit, reading fields strictly in file order
 * into the caller's record. Nested lists are read by lambdas that share the one reader, so a
 * failure deep inside stops the loops around it and shows in the returned `ok`. Clips alone depend
 * on the version: `readClip` keeps the old shape of a version 1 key, and `upgradeClipLanes` must
 * run afterwards to give it a lane.
 */
#include <utility>

#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

namespace {

// The minimum of 8 bytes is the string's length plus the curve's point count, both possibly zero.
void readPairCurves(BlobReader& reader, std::vector<PairCurve>& list) {
    reader.readList(8, list, [&](PairCurve& pair) {
        pair.source = reader.readString();
        reader.readPointList(pair.curve);
    });
}

}  // namespace

bool readExpression(BlobReader& reader, ExpressionRecord& record) {
    record.id = reader.readString();
    record.name = reader.readString();
    reader.readKeyedPointLists(record.deltas);
    reader.readLayerValues(record.opacity);
    reader.readLayerFlags(record.visible);
    reader.readLayerFlags(record.blend);
    // A layer id and the count of its targets make 8 bytes at least.
    reader.readList(8, record.clips, [&](ClipTargets& entry) {
        entry.layer = reader.readI32();
        reader.readI32List(entry.targets);
    });
    reader.readPointList(record.weightCurve);
    reader.readPointList(record.opacityCurve);
    record.visibilityThreshold = reader.readF32();
    record.blendThreshold = reader.readF32();
    record.clipThreshold = reader.readF32();
    readPairCurves(reader, record.pairWeight);
    readPairCurves(reader, record.pairOpacity);
    return reader.ok;
}

bool readParameter(BlobReader& reader, ParameterRecord& record) {
    record.id = reader.readString();
    record.name = reader.readString();
    record.region = reader.readI32();
    record.easeMs = reader.readF32();
    // Smallest sample: a flag (1), an empty string's length (4), two floats (8) and a list count
    // (4), 17 bytes in all.
    reader.readList(17, record.samples, [&](ParameterSample& sample) {
        sample.ownsPose = reader.readBool();
        sample.exprId = reader.readString();
        sample.px = reader.readF32();
        sample.py = reader.readF32();
        reader.readKeyedPointLists(sample.deltas);
    });
    return reader.ok;
}

bool readClip(BlobReader& reader, ClipRecord& record, std::uint32_t version) {
    record.id = reader.readString();
    record.name = reader.readString();
    record.layer = reader.readI32();
    record.loop = reader.readBool();
    reader.readPointList(record.timing);

    // Generic because a version 1 key and a lane carry the same four fields in the same byte
    // order.
    const auto readAppearance = [&](auto& target) {
        reader.readPointList(target.deltas);
        target.opacity = reader.readF32();
        // The byte is taken as signed, so 255 in the file becomes -1, which is `kUnchanged`.
        target.visible = static_cast<std::int8_t>(reader.readU8());
        target.blend = static_cast<std::int8_t>(reader.readU8());
    };
    // A key with no lanes takes 9 bytes: time, easing and lane count. A version 1 key takes at
    // least 15, so the bound holds for it too.
    reader.readList(9, record.keys, [&](ClipKeyRecord& key) {
        key.timeMs = reader.readF32();
        key.easing = reader.readU8();
        if (version < 2) {
            readAppearance(key);
            return;
        }
        // Layer id, point count and opacity take 4 bytes each, the two flags one each: 14.
        reader.readList(14, key.lanes, [&](ClipKeyRecord::ClipLane& lane) {
            lane.layer = reader.readI32();
            readAppearance(lane);
        });
    });
    return reader.ok;
}

// Run this once for each record: a second call with version 1 would append another lane to every
// key, with empty deltas.
void upgradeClipLanes(ClipRecord& record, std::uint32_t version) {
    if (version >= 2) return;
    for (ClipKeyRecord& key : record.keys) {
        // The deltas are moved out, not copied, and the key's own list is left empty. The lane
        // takes the clip's layer, since a version 1 key names none.
        key.lanes.push_back({record.layer, std::exchange(key.deltas, {}), key.opacity, key.visible, key.blend});
    }
}

bool readKernelFit(BlobReader& reader, KernelRecord& record) {
    record.source = reader.readString();
    reader.readStrings(reader.readU32(), record.features);
    record.cloudPoints = reader.readU32();
    // Sums the layout's float counts, which gives the length of every sample's `deltas`. It is 64
    // bits wide because several 32-bit counts can add up to more than 32 bits hold.
    std::uint64_t deltaCount = 0;
    reader.readList(8, record.layout, [&](KernelLayoutEntry& entry) {
        entry.layer = reader.readI32();
        entry.floatCount = reader.readU32();
        deltaCount += entry.floatCount;
    });
    reader.readI32List(record.nodeRegion);
    record.regionCount = reader.readU32();
    record.localPointsPerRegion = reader.readU32();
    reader.readList(8, record.overrides, [&](KernelOverride& entry) {
        entry.region = reader.readI32();
        reader.readI32List(entry.points);
    });
    // Only the two string lengths are sure to be there: the three arrays have no counts and may be
    // empty. Their lengths come from `cloudPoints`, `features` and `layout`, so those must be read
    // before the samples.
    reader.readList(8, record.samples, [&](KernelSampleRecord& sample) {
        sample.name = reader.readString();
        sample.exprId = reader.readString();
        // Widened before multiplying: 2,000,000,000 points need 6,000,000,000 floats, which would
        // wrap in 32 bits and pass the bounds check with a wrong count.
        reader.readF32Array(std::uint64_t{3} * record.cloudPoints, sample.cloud);
        reader.readF32Array(record.features.size(), sample.features);
        reader.readF32Array(deltaCount, sample.deltas);
    });
    reader.readF32List(record.fit);
    record.transitions = reader.readBool();
    reader.readList(8, record.regionNames, [&](KernelRegionName& entry) {
        entry.id = reader.readI32();
        entry.name = reader.readString();
    });
    return reader.ok;
}

}  // namespace Vantor::Core
