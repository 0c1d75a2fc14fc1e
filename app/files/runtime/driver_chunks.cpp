/*
 * Writes the chunks that move a rig into a blob, field by field. The order and width of the writes
 * are the format itself, so adding, dropping or swapping a line shifts what a reader finds after
 * it. Small helpers write the parts that chunks share, such as points and looks, so a change in
 * one of them reaches each chunk that uses it. The kernel chunk also checks its sample arrays
 * against the counts it writes before them.
 */
#include "app/files/runtime/driver_chunks.h"

#include <limits>

#include "app/files/runtime/runtime_blob_writer.h"

namespace quillo {

namespace {

// A visibility is written as 0 or 1 and can't be mistaken for this. No blend mode may ever get the
// value 255.
constexpr quint8 kUnchanged = 255;  // for the visibility and blend mode of a clip lane
constexpr int kLocalPointsPerRegion = 40;

// Coordinates are doubles in memory and are narrowed to 32-bit floats here.
void writePoint(QPointF point, RuntimeBlobWriter& out) {
    out.writeF32(point.x());
    out.writeF32(point.y());
}

// The three lists are independent: a layer may appear in one and be missing from the others. A
// std::map is walked by ascending key, so equal looks give entries in the same order. The comma
// operator guarantees that the id goes out before its value.
void writeLooks(const std::map<int, double>& opacity, const std::map<int, bool>& visible,
                const std::map<int, LayerBlendMode>& blend, RuntimeBlobWriter& out) {
    out.writeList(opacity, [&](const auto& entry) { out.writeU32(entry.first), out.writeF32(entry.second); });
    out.writeList(visible, [&](const auto& entry) { out.writeU32(entry.first), out.writeBool(entry.second); });
    out.writeList(blend, [&](const auto& entry) { out.writeU32(entry.first), out.writeU8(quint8(entry.second)); });
}

void writeLists(const std::map<int, std::vector<int>>& lists, RuntimeBlobWriter& out) {
    out.writeList(lists, [&](const auto& entry) { out.writeU32(entry.first), out.writeCountedI32s(entry.second); });
}

void writePairCurves(const std::map<QString, std::vector<QPointF>>& curves, RuntimeBlobWriter& out) {
    out.writeList(curves, [&](const auto& entry) { out.writeString(entry.first), out.writePointList(entry.second); });
}

// Fields that aren't set are still written, with a marker, so a lane keeps its layout. A lane that
// only hides its layer has NaN for the opacity, 0 for the visibility and 255 for the blend mode.
// An opacity of 0 is a real value, which is why NaN marks the missing one; a reader has to test
// for it with isnan, since NaN equals nothing.
void writeLane(int layer, const ClipChunk::Lane& lane, RuntimeBlobWriter& out) {
    out.writeU32(layer);
    out.writePointList(lane.deltas);
    out.writeF32(lane.opacity.value_or(std::numeric_limits<double>::quiet_NaN()));
    out.writeU8(lane.visible ? quint8(*lane.visible) : kUnchanged);
    out.writeU8(lane.blend ? quint8(*lane.blend) : kUnchanged);
}

}  // namespace

void writePoseChunk(const PoseChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.layer);
    out.writeList(chunk.keyframes, [&](const PoseChunk::Keyframe& keyframe) {
        writePoint(keyframe.direction, out);
        out.writeF32(keyframe.roll);
        out.writePointList(keyframe.deltas);
        // These are deltas for layers other than chunk.layer, so they carry layer ids, unlike the
        // plain list before them.
        out.writeIndexedPointLists(keyframe.overrides);
        writeLooks(keyframe.opacity, keyframe.visible, keyframe.blend, out);
    });
}

void writeEyePoseChunk(const EyePoseChunk& chunk, RuntimeBlobWriter& out) {
    out.writeU32(chunk.layer);
    out.writeList(chunk.keyframes, [&](const EyePoseChunk::Keyframe& keyframe) {
        writePoint(keyframe.head, out);
        writePoint(keyframe.gaze, out);
        out.writePointList(keyframe.deltas);
    });
}

void writeExpressionChunk(const ExpressionChunk& chunk, RuntimeBlobWriter& out) {
    out.writeString(chunk.id);
    out.writeString(chunk.name);
    out.writeIndexedPointLists(chunk.deltas);
    writeLooks(chunk.opacity, chunk.visible, chunk.blend, out);
    writeLists(chunk.clips, out);
    out.writePointList(chunk.weightCurve);
    out.writePointList(chunk.opacityCurve);
    out.writeF32(chunk.visibilityThreshold);
    out.writeF32(chunk.blendThreshold);
    out.writeF32(chunk.clipThreshold);
    // The curves for particular previous expressions follow the general ones and are keyed by the
    // id of the expression being left.
    writePairCurves(chunk.pairWeight, out);
    writePairCurves(chunk.pairOpacity, out);
}

void writeParameterChunk(const ParameterChunk& chunk, RuntimeBlobWriter& out) {
    out.writeString(chunk.id);
    out.writeString(chunk.name);
    out.writeU32(chunk.region);
    out.writeF32(chunk.easeMs);
    out.writeList(chunk.samples, [&](const ParameterChunk::Sample& sample) {
        out.writeBool(false);  // a sample takes its pose from the expression, never from deltas of its own
        out.writeString(sample.expressionId);
        writePoint(sample.position, out);
        // Holds the place of a sample's own deltas, in step with the false flag above.
        out.writeIndexedPointLists({});
    });
}

void writeClipChunk(const ClipChunk& chunk, RuntimeBlobWriter& out) {
    out.writeString(chunk.id);
    out.writeString(chunk.name);
    out.writeU32(chunk.layer);
    out.writeBool(chunk.loop);
    out.writePointList(chunk.timing);
    // Keys go out in the order of the vector; nothing here sorts them by time.
    out.writeList(chunk.keys, [&](const ClipChunk::Key& key) {
        out.writeF32(key.timeMs);
        out.writeU8(quint8(key.easing));
        out.writeList(key.lanes, [&](const auto& entry) { writeLane(entry.first, entry.second, out); });
    });
}

void writeKernelChunk(const KernelChunk& chunk, RuntimeBlobWriter& out) {
    quint64 deltasPerSample = 0;
    // Gives the number of deltas that each sample must hold: layers with 8 and 6 floats make 14.
    // The sum has 64 bits so that it can't wrap as a 32-bit one could. A negative count turns into
    // a huge one through quint32, so it can't cancel out another layer's count and slip past the
    // check below.
    for (const KernelChunk::LayoutEntry& entry : chunk.layout) deltasPerSample += quint32(entry.floatCount);

    out.writeString(chunk.source);
    out.writeList(chunk.features, [&](const QString& name) { out.writeString(name); });
    out.writeU32(chunk.cloudPoints);
    out.writeList(chunk.layout, [&](const KernelChunk::LayoutEntry& entry) {
        out.writeU32(entry.layer);
        out.writeU32(entry.floatCount);
    });
    out.writeCountedI32s(chunk.nodeRegion);
    out.writeU32(chunk.regionCount);
    // This number comes from the constant and not from the chunk, so changing it affects each
    // kernel written from then on.
    out.writeU32(kLocalPointsPerRegion);
    writeLists(chunk.overrides, out);
    out.writeList(chunk.samples, [&](const KernelChunk::Sample& sample) {
        // A sample is checked before its own first field is written, but after the earlier parts
        // of the chunk have gone to the writer. The cast comes before the multiplication, so that
        // 3 * cloudPoints is worked out in 64 bits.
        runtimeBlobLayoutCheck("KERN.samples.cloud", sample.cloud.size(), 3 * quint64(quint32(chunk.cloudPoints)));
        runtimeBlobLayoutCheck("KERN.samples.features", sample.features.size(), chunk.features.size());
        runtimeBlobLayoutCheck("KERN.samples.deltas", sample.deltas.size(), deltasPerSample);
        out.writeString(sample.name);
        out.writeString(sample.expressionId);
        out.writeF32Array(sample.cloud);
        out.writeF32Array(sample.features);
        // Layers follow one another in the order of the layout, with nothing between them. With 8
        // and 6 floats, the first layer has places 0 to 7 and the second 8 to 13.
        out.writeF32Array(sample.deltas);
    });
    out.writeCountedF32s(chunk.fit);
    out.writeBool(chunk.transitions);
    out.writeList(chunk.regionNames, [&](const auto& entry) { out.writeU32(entry.first), out.writeString(entry.second); });
}

}  // namespace quillo
