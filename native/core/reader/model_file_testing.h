/*
 * Builds the byte stream in two layers. PayloadWriter appends numbers, texts and lists to a
 * growing vector, and ModelFileWriter puts each finished payload behind its tag and length, after
 * a header with the magic and the version. Fields carry no names in the file, so the order of the
 * calls is the format and has to match the chunk readers. The version chosen at construction
 * shapes the clip and physics payloads; the other chunks look the same for every version.
 * modelFile runs a ModelData through one ModelFileWriter, while physicsPayload and posePayload
 * also give their bytes without tag and length.
 */
#pragma once

// Writes small runtime model files for tests: chunk by chunk, or a whole ModelData at once. It writes
// what the records say and checks nothing, so that damaged files can be made too.

#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "native/core/reader/blob_chunks.h"
#include "native/core/reader/model_data.h"

namespace Vantor::Core {

// The little-endian values that payloads are made of.
class PayloadWriter {
public:
    std::vector<std::uint8_t> bytes;

    // The width in the file is the width of the argument's type: a std::uint8_t adds one byte, a
    // float four. Callers that pass a field directly thus tie the format to the type of that
    // field. The bytes go out as they lie in memory, which is little-endian on a little-endian
    // host.
    template <class Value>
    void value(Value value) {
        raw(&value, sizeof value);
    }
    void u8(std::uint8_t number) { value(number); }
    // Takes 64 bits so that the size of a container can be passed without a cast. Only the low 32
    // bits are written, so a count must stay below 4294967296 to come out unchanged.
    void u32(std::uint64_t number) { value(static_cast<std::uint32_t>(number)); }
    void i32(std::int32_t number) { value(number); }
    void f32(float number) { value(number); }
    template <class... Numbers>
    void f32s(Numbers... numbers) {
        (f32(numbers), ...);
    }
    // Views the settings as a plain row of floats and writes the first physicsNumbersIn(version)
    // of them. The order of the members of PhysicsTuning is therefore the order in the file, and
    // moving or inserting one changes the format.
    void tuning(const PhysicsTuning& tuning, std::uint32_t version) {
        const auto numbers = std::bit_cast<PhysicsNumbers>(tuning);
        for (const float number : std::span(numbers).first(physicsNumbersIn(version))) f32(number);
    }
    // The length counts bytes, not characters, and no terminator follows: "abc" becomes the number
    // 3 and three bytes, seven in all.
    void text(std::string_view text) {
        u32(text.size());
        raw(text.data(), text.size());
    }
    // The elements without a count.
    template <class Value>
    void array(const std::vector<Value>& list) {
        // Copies the elements as one block of memory, so Value has to be a plain type without
        // pointers or padding that would end up in the file. A reader must learn the length from
        // elsewhere, mostly from a count written before.
        raw(list.data(), list.size() * sizeof(Value));
    }
    template <class Value>
    void counted(const std::vector<Value>& list) {
        u32(list.size());
        array(list);
    }
    // The list holds x and y in turn, and the count is of pairs: 6 numbers give the count 3 and
    // then all 6. With 7 numbers the count is still 3, but all 7 are written.
    void points(const PointList& list) {
        u32(list.size() / 2);
        array(list);
    }
    // Writes the count first and then lets writeOne append each record to this same writer. Lists
    // can nest this way, as the links and anchors inside physics nodes do.
    template <class Record, class WriteOne>
    void list(const std::vector<Record>& records, WriteOne writeOne) {
        u32(records.size());
        for (const Record& record : records) writeOne(record);
    }
    void keyedPoints(const std::vector<KeyedPointList>& records) {
        list(records, [this](const KeyedPointList& entry) { i32(entry.key), points(entry.points); });
    }
    void layerValues(const std::vector<LayerValue>& records) {
        list(records, [this](const LayerValue& entry) { i32(entry.layer), f32(entry.value); });
    }
    void layerFlags(const std::vector<LayerFlag>& records) {
        list(records, [this](const LayerFlag& entry) { i32(entry.layer), u8(entry.value); });
    }

private:
    // All writes end here. The source must not lie inside `bytes` itself, since the insertion may
    // move that memory while it is being copied. A size of zero adds nothing.
    void raw(const void* data, std::size_t size) {
        const auto* first = static_cast<const std::uint8_t*>(data);
        bytes.insert(bytes.end(), first, first + size);
    }
};

// The payload of a physics chunk, which live changes of physics take as it is.
inline std::vector<std::uint8_t> physicsPayload(const PhysicsRecord& record,
                                                std::uint32_t version = kNewestBlobVersion) {
    PayloadWriter out;
    out.i32(record.layer);
    out.u8(record.enabled);
    // From version 5 on, the settings go out as one tuning block between substeps and settle.
    // Older versions list single numbers, with gravity ahead of substeps, so the two branches
    // can't share their first fields.
    if (version >= 5) {
        out.i32(record.substeps);
        out.tuning(record, version);
        out.f32(record.settle);
    } else {
        out.f32(record.gravity);
        out.i32(record.substeps);
        if (version >= 3)
            out.f32s(record.mass, record.drag, record.stretch, record.speed, record.bend, record.shape);
        else
            out.f32s(record.speed, record.bounce, record.bend, record.shape);
        // Versions 3 and 4 differ in this one number: version 4 appends settle after shape,
        // version 3 ends with shape. Version 5 has written it above already.
        if (version == 4) out.f32(record.settle);
    }
    out.list(record.nodes, [&](const PhysicsNodeRecord& node) {
        out.f32s(node.rx, node.ry);
        out.u8(node.fixed);
        // The nodes change layout at the same versions as the settings before them. Versions 3 and
        // 4 write five numbers per node, earlier ones four, with linkCompliance in the place where
        // drag and stretch came later. Both parts must follow the same version, or a reader loses
        // its place in the payload.
        if (version >= 5)
            out.tuning(node, version);
        else if (version >= 3)
            out.f32s(node.mass, node.drag, node.stretch, node.speed, node.bend);
        else
            out.f32s(node.mass, node.linkCompliance, node.speed, node.bend);
        out.counted(node.links);
        out.list(node.anchors, [&](const PhysicsAnchor& anchor) {
            out.i32(anchor.layer), out.i32(anchor.cp), out.f32(anchor.weight);
        });
        out.f32s(node.bx, node.by);
        out.list(node.bound, [&](const PhysicsBound& bound) { out.i32(bound.layer), out.i32(bound.cp); });
        out.i32(node.ownerLayer);
        out.i32(node.ownerCp);
    });
    return out.bytes;
}

// The same of a pose chunk.
inline std::vector<std::uint8_t> posePayload(const PoseSetRecord& record) {
    PayloadWriter out;
    out.i32(record.layer);
    out.list(record.keyframes, [&](const PoseKeyframeRecord& keyframe) {
        out.f32s(keyframe.dx, keyframe.dy, keyframe.roll);
        out.points(keyframe.deltas);
        out.keyedPoints(keyframe.overrides);
        out.layerValues(keyframe.opacity);
        out.layerFlags(keyframe.visible);
        out.layerFlags(keyframe.blend);
    });
    return out.bytes;
}

// A file under construction. Each add turns one record into a payload and hands it to chunk, which
// returns the writer, so calls can be chained. Chunks land in the order of the calls, and repeated
// or contradictory ones are kept as they are.
class ModelFileWriter {
public:
    // The file so far. Nothing closes a file, so after the constructor and after each chunk these
    // bytes can be taken as a finished one.
    std::vector<std::uint8_t> bytes;

    // Writes the header at once, so it stands before any chunk. The version is also kept, because
    // the layout of clips and physics depends on it; a version unlike the layout of the payloads
    // can be had by passing those to chunk by hand.
    explicit ModelFileWriter(std::uint32_t version = kNewestBlobVersion) : version_(version) {
        PayloadWriter header;
        for (char letter : kBlobMagic) header.u8(static_cast<std::uint8_t>(letter));
        header.u32(version);
        bytes = header.bytes;
    }

    // Appends the tag, the payload's length as 32 bits and the payload. A tag of four letters with
    // 12 bytes of payload adds 4 + 4 + 12 = 20 bytes. The length covers the payload alone, and
    // tags shorter than four letters need their padding from the caller, as "DOC " shows.
    ModelFileWriter& chunk(std::string_view tag, const std::vector<std::uint8_t>& payload) {
        PayloadWriter out;
        for (char letter : tag) out.u8(static_cast<std::uint8_t>(letter));
        out.counted(payload);
        bytes.insert(bytes.end(), out.bytes.begin(), out.bytes.end());
        return *this;
    }

    ModelFileWriter& add(const DocRecord& record) {
        PayloadWriter out;
        out.i32(record.width);
        out.i32(record.height);
        out.text("");
        return chunk("DOC ", out.bytes);
    }

    ModelFileWriter& add(const LayerRecord& record) {
        PayloadWriter out;
        out.i32(record.id);
        out.u8(record.kind);
        out.text(record.name);
        for (std::int32_t side : {record.x, record.y, record.w, record.h}) out.i32(side);
        out.f32s(record.scale, record.scaleY, record.rotation, record.opacity);
        out.u8(record.visible);
        out.u8(record.blend);
        out.f32s(record.tx, record.ty);
        out.counted(record.clipTargets);
        out.counted(record.parents);
        out.counted(record.members);
        out.points(record.rest);
        // The uvs carry no count, because there must be as many numbers as in rest, whose count
        // stands just before. The same goes for nodeRegion after the cage below: its length isn't
        // in the chunk.
        out.array(record.uvs);
        out.counted(record.indices);
        out.u32(record.texW);
        out.u32(record.texH);
        out.counted(record.texture);
        out.points(record.cageRest);
        out.counted(record.basis);
        out.array(record.nodeRegion);
        return chunk("LAYR", out.bytes);
    }

    ModelFileWriter& add(const DepthRecord& record) {
        PayloadWriter out;
        out.i32(record.layer);
        out.u32(record.w);
        out.u32(record.h);
        out.counted(record.pixels);
        return chunk("DPTH", out.bytes);
    }

    ModelFileWriter& add(const std::vector<AtlasRecord>& atlases, const std::vector<AtlasPlacement>& placements) {
        PayloadWriter out;
        out.list(atlases, [&](const AtlasRecord& atlas) {
            out.u32(atlas.w), out.u32(atlas.h);
            out.counted(atlas.color);
            out.counted(atlas.depth);
        });
        out.list(placements, [&](const AtlasPlacement& placement) {
            // The number counts from the first atlas of the whole file, since the parser compares
            // it with all atlases read so far. After a chunk with two atlases, the first atlas of
            // the next chunk is number 2.
            out.i32(placement.layer), out.u32(placement.atlas);
            out.f32s(placement.u0, placement.v0, placement.u1, placement.v1);
            out.u8(placement.hasDepth);
        });
        return chunk("ATLS", out.bytes);
    }

    ModelFileWriter& add(const BaseRecord& record) {
        PayloadWriter out;
        out.i32(record.layer);
        out.points(record.deltas);
        return chunk("BASE", out.bytes);
    }

    ModelFileWriter& add(const TransportPairRecord& record) {
        PayloadWriter out;
        out.i32(record.child);
        out.i32(record.parent);
        out.points(record.bindPose);
        // Neither array has a count of its own, so their lengths must fit the points of bindPose
        // for the chunk to be read back.
        out.array(record.tri);
        out.array(record.w3);
        return chunk("TRAN", out.bytes);
    }

    ModelFileWriter& add(const MemberBindingRecord& record) {
        PayloadWriter out;
        out.i32(record.unified);
        out.i32(record.member);
        // tri3 holds three entries per bound vertex, and the count is of such triples: 12 entries
        // give 4. w3 then goes out whole, whatever its length.
        out.u32(record.tri3.size() / 3);
        out.array(record.tri3);
        out.array(record.w3);
        return chunk("MEMB", out.bytes);
    }

    ModelFileWriter& add(const PoseSetRecord& record) { return chunk("POSE", posePayload(record)); }

    ModelFileWriter& add(const EyeSetRecord& record) {
        PayloadWriter out;
        out.i32(record.layer);
        out.list(record.keyframes, [&](const EyeKeyframeRecord& keyframe) {
            out.f32s(keyframe.hx, keyframe.hy, keyframe.gx, keyframe.gy);
            out.points(keyframe.deltas);
        });
        return chunk("EYEP", out.bytes);
    }

    ModelFileWriter& add(const ExpressionRecord& record) {
        PayloadWriter out;
        const auto writePair = [&](const PairCurve& pair) { out.text(pair.source), out.points(pair.curve); };
        out.text(record.id);
        out.text(record.name);
        out.keyedPoints(record.deltas);
        out.layerValues(record.opacity);
        out.layerFlags(record.visible);
        out.layerFlags(record.blend);
        out.list(record.clips, [&](const ClipTargets& entry) { out.i32(entry.layer), out.counted(entry.targets); });
        out.points(record.weightCurve);
        out.points(record.opacityCurve);
        out.f32s(record.visibilityThreshold, record.blendThreshold, record.clipThreshold);
        out.list(record.pairWeight, writePair);
        out.list(record.pairOpacity, writePair);
        return chunk("EXPR", out.bytes);
    }

    ModelFileWriter& add(const ParameterRecord& record) {
        PayloadWriter out;
        out.text(record.id);
        out.text(record.name);
        out.i32(record.region);
        out.f32(record.easeMs);
        // samplePositions is left out on purpose of the format: the parser rebuilds it from px and
        // py of the samples.
        out.list(record.samples, [&](const ParameterSample& sample) {
            out.u8(sample.ownsPose);
            out.text(sample.exprId);
            out.f32s(sample.px, sample.py);
            out.keyedPoints(sample.deltas);
        });
        return chunk("PARM", out.bytes);
    }

    ModelFileWriter& add(const ClipRecord& record) {
        PayloadWriter out;
        // Serves both the key and the lane, which share these four fields by name. visible and
        // blend go through value and so take the width of their own types.
        const auto writeAppearance = [&](const auto& target) {
            out.points(target.deltas);
            out.f32(target.opacity);
            out.value(target.visible);
            out.value(target.blend);
        };
        out.text(record.id);
        out.text(record.name);
        out.i32(record.layer);
        out.u8(record.loop);
        out.points(record.timing);
        out.list(record.keys, [&](const ClipKeyRecord& key) {
            out.f32(key.timeMs);
            out.u8(key.easing);
            // Before version 2 a key holds one appearance directly, without a count or a layer.
            // From version 2 on it holds a list of lanes, each with its layer in front. Lanes of a
            // key are thus not written for version 1.
            if (version_ < 2) return writeAppearance(key);
            out.list(key.lanes, [&](const ClipKeyRecord::ClipLane& lane) {
                out.i32(lane.layer), writeAppearance(lane);
            });
        });
        return chunk("CLIP", out.bytes);
    }

    ModelFileWriter& add(const KernelRecord& record) {
        PayloadWriter out;
        out.text(record.source);
        out.list(record.features, [&](const std::string& name) { out.text(name); });
        out.u32(record.cloudPoints);
        out.list(record.layout, [&](const KernelLayoutEntry& entry) {
            out.i32(entry.layer), out.u32(entry.floatCount);
        });
        out.counted(record.nodeRegion);
        out.u32(record.regionCount);
        out.u32(record.localPointsPerRegion);
        out.list(record.overrides, [&](const KernelOverride& entry) {
            out.i32(entry.region), out.counted(entry.points);
        });
        out.list(record.samples, [&](const KernelSampleRecord& sample) {
            out.text(sample.name);
            out.text(sample.exprId);
            // The three arrays go out without counts, so a reader has to work out their lengths
            // from what the chunk said before the samples.
            out.array(sample.cloud);
            out.array(sample.features);
            out.array(sample.deltas);
        });
        out.counted(record.fit);
        out.u8(record.transitions);
        out.list(record.regionNames, [&](const KernelRegionName& entry) { out.i32(entry.id), out.text(entry.name); });
        return chunk("KERN", out.bytes);
    }

    ModelFileWriter& add(const PhysicsRecord& record) { return chunk("PHYS", physicsPayload(record, version_)); }

private:
    std::uint32_t version_;
};

// The whole model as a file, with its chunks in the order in which the studio writes them.
inline std::vector<std::uint8_t> modelFile(const ModelData& model, std::uint32_t version = kNewestBlobVersion) {
    ModelFileWriter file(version);
    // The type of the record picks the overload of add, so a new kind of record needs its own add
    // before it can be listed below.
    const auto addAll = [&](const auto& records) {
        for (const auto& record : records) file.add(record);
    };
    file.add(DocRecord{model.width, model.height});
    addAll(model.layers);
    // The LAYR chunk has no atlas fields. They are gathered here from the layers and travel as
    // placements in the ATLS chunk, which has to come after the layers, since a placement reaches
    // only layers that stand before it.
    std::vector<AtlasPlacement> placements;
    for (const LayerRecord& layer : model.layers) {
        // Depth pixels also travel apart from their layer. The parser drops a DPTH chunk whose
        // layer it hasn't met yet, so these must follow the layers too.
        if (!layer.depthPixels.empty()) file.add(DepthRecord{layer.id, layer.depthW, layer.depthH, layer.depthPixels});
        // A negative index means that the layer has no place in an atlas. The check has to come
        // before the cast below, which would turn -1 into 4294967295.
        if (layer.atlasIndex < 0) continue;
        const auto& [u0, v0, u1, v1] = layer.atlasRect;
        const auto atlas = static_cast<std::uint32_t>(layer.atlasIndex);
        placements.push_back({layer.id, atlas, u0, v0, u1, v1, layer.atlasHasDepth});
    }
    // Without atlases the gathered placements are dropped as well, as they would have nothing to
    // point to.
    if (!model.atlases.empty()) file.add(model.atlases, placements);
    addAll(model.bases);
    addAll(model.transportPairs);
    addAll(model.memberBindings);
    addAll(model.poseSets);
    addAll(model.expressions);
    addAll(model.parameters);
    addAll(model.clips);
    if (model.hasKernel) file.add(model.kernel);
    addAll(model.eyeSets);
    addAll(model.physics);
    return file.bytes;
}

}  // namespace Vantor::Core
