/*
 * Turns records that have already been read into dump text. Each dump function opens a chunk under
 * its four-character tag, writes its members and closes it again. Scalars and plain lists go
 * through a helper that picks the writer call by type, and lists of structures go through one that
 * brackets each entry and leaves its content to a callback. The order of the calls is the order of
 * the text, and values are written without being checked against each other.
 */
#include "native/core/dump/chunk_lines.h"

#include <bit>
#include <type_traits>

namespace Vantor::Core {

namespace {

// One member, in the form that its type has in a dump. Flags and bytes are integers.
template <class Value>
void member(DumpWriter& writer, std::string_view key, const Value& value) {
    // The key has to come first, since the value calls below don't take one.
    writer.writeKey(key);
    // The type is chosen at compile time, and bool counts as integral, so a flag comes out as 0 or
    // 1. A type that no branch names lands in the last one and compiles only if
    // writeKeyedFloatLists accepts it.
    if constexpr (std::is_integral_v<Value>)
        writer.writeInt(value);
    else if constexpr (std::is_same_v<Value, float>)
        writer.writeFloat(value);
    else if constexpr (std::is_same_v<Value, std::string>)
        writer.writeText(value);
    else if constexpr (std::is_same_v<Value, std::vector<std::uint8_t>>)
        writer.writeByteList(value);
    else if constexpr (std::is_same_v<Value, std::vector<std::int32_t>>)
        writer.writeIntList(value);
    else if constexpr (std::is_same_v<Value, std::vector<float>>)
        writer.writeFloatList(value);
    else if constexpr (std::is_same_v<Value, std::vector<std::string>>)
        writer.writeTextList(value);
    else
        writer.writeKeyedFloatLists(value);
}

// Key, value, key, value, …
template <class Value, class... Rest>
void members(DumpWriter& writer, std::string_view key, const Value& value, const Rest&... rest) {
    // Writes one pair and recurses on the rest, which therefore starts with a key again. A key
    // without a value matches no overload and doesn't compile.
    member(writer, key, value);
    // This must be a compile-time test: with nothing left, the recursive call would have no
    // overload to go to, even if it were never run.
    if constexpr (sizeof...(rest) > 0) members(writer, rest...);
}

// The callback runs once for each entry, between the calls that open and close the record, so it
// should write members only. It may call this function again for a nested list, as keyframes and
// physics nodes do. An empty list never reaches the callback but still shows its key, as in
// clips=[].
template <class Record, class WriteMembers>
void records(DumpWriter& writer, std::string_view key, const std::vector<Record>& list, WriteMembers writeMembers) {
    writer.writeKey(key);
    writer.beginList();
    for (const Record& record : list) {
        writer.beginRecord();
        writeMembers(record);
        writer.endRecord();
    }
    writer.endList();
}

// Lists of `LayerValue` or `LayerFlag`; what they call the layer differs from chunk to chunk.
template <class Record>
void layerEntries(DumpWriter& writer, std::string_view key, std::string_view layerKey,
                  const std::vector<Record>& list) {
    // With the layer key "layer", an entry for layer 2 with value 255 becomes {layer=2,value=255}.
    // Poses pass "child" instead.
    records(writer, key, list, [&](const Record& entry) {
        members(writer, layerKey, entry.layer, "value", entry.value);
    });
}

// Both pair lists of an expression share this form, so a change here alters pairWeight and
// pairOpacity together.
void pairCurves(DumpWriter& writer, std::string_view key, const std::vector<PairCurve>& list) {
    records(writer, key, list, [&](const PairCurve& pair) {
        members(writer, "source", pair.source, "curve", pair.curve);
    });
}

}  // namespace

// The space in the tag belongs to it: tags are four characters wide, and the line starts "DOC {".
void dumpDoc(DumpWriter& writer, const DocRecord& record) {
    writer.beginChunk("DOC ");
    members(writer, "width", record.width, "height", record.height);
    writer.endChunk();
}

// Splitting the members over several calls doesn't show in the text, because they all continue the
// same chunk. Their order does show, and moving a pair changes the dump of every layer.
void dumpLayer(DumpWriter& writer, const LayerRecord& record) {
    writer.beginChunk("LAYR");
    members(writer, "id", record.id, "kind", record.kind, "name", record.name);
    members(writer, "x", record.x, "y", record.y, "w", record.w, "h", record.h);
    members(writer, "scale", record.scale, "scaleY", record.scaleY, "rotation", record.rotation);
    members(writer, "opacity", record.opacity, "visible", record.visible, "blend", record.blend);
    members(writer, "tx", record.tx, "ty", record.ty);
    members(writer, "clipTargets", record.clipTargets, "parents", record.parents, "members", record.members);
    members(writer, "rest", record.rest, "uvs", record.uvs, "indices", record.indices);
    members(writer, "texW", record.texW, "texH", record.texH, "texture", record.texture);
    members(writer, "cageRest", record.cageRest, "basis", record.basis, "nodeRegion", record.nodeRegion);
    writer.endChunk();
}

// The size and the pixels are written independently. A 9 by 9 record with a single pixel shows
// w=9,h=9,pixels=[1].
void dumpDepth(DumpWriter& writer, const DepthRecord& record) {
    writer.beginChunk("DPTH");
    members(writer, "layer", record.layer, "w", record.w, "h", record.h, "pixels", record.pixels);
    writer.endChunk();
}

// Both lists share one chunk, atlases first. A placement's atlas is written as the bare number and
// not looked up, so 7 appears even when the first list is empty.
void dumpAtlases(DumpWriter& writer, const std::vector<AtlasRecord>& atlases,
                 const std::vector<AtlasPlacement>& placements) {
    writer.beginChunk("ATLS");
    records(writer, "atlases", atlases, [&](const AtlasRecord& atlas) {
        members(writer, "w", atlas.w, "h", atlas.h, "colour", atlas.color, "depth", atlas.depth);
    });
    records(writer, "placements", placements, [&](const AtlasPlacement& placement) {
        members(writer, "layer", placement.layer, "atlas", placement.atlas);
        members(writer, "u0", placement.u0, "v0", placement.v0, "u1", placement.u1, "v1", placement.v1);
        members(writer, "hasDepth", placement.hasDepth);
    });
    writer.endChunk();
}

void dumpBase(DumpWriter& writer, const BaseRecord& record) {
    writer.beginChunk("BASE");
    members(writer, "layer", record.layer, "deltas", record.deltas);
    writer.endChunk();
}

void dumpTransportPair(DumpWriter& writer, const TransportPairRecord& record) {
    writer.beginChunk("TRAN");
    members(writer, "child", record.child, "parent", record.parent);
    members(writer, "bindPose", record.bindPose, "tri", record.tri, "w3", record.w3);
    writer.endChunk();
}

void dumpMemberBinding(DumpWriter& writer, const MemberBindingRecord& record) {
    writer.beginChunk("MEMB");
    members(writer, "unified", record.unified, "member", record.member, "tri3", record.tri3, "w3", record.w3);
    writer.endChunk();
}

// Overrides are written as records with "child" and "deltas", although the fields behind them are
// called key and points. The three lists after them use "child" for the layer too.
void dumpPoseSet(DumpWriter& writer, const PoseSetRecord& record) {
    writer.beginChunk("POSE");
    members(writer, "layer", record.layer);
    records(writer, "keyframes", record.keyframes, [&](const PoseKeyframeRecord& keyframe) {
        members(writer, "dx", keyframe.dx, "dy", keyframe.dy, "roll", keyframe.roll, "deltas", keyframe.deltas);
        records(writer, "overrides", keyframe.overrides, [&](const KeyedPointList& entry) {
            members(writer, "child", entry.key, "deltas", entry.points);
        });
        layerEntries(writer, "opacity", "child", keyframe.opacity);
        layerEntries(writer, "visible", "child", keyframe.visible);
        layerEntries(writer, "blend", "child", keyframe.blend);
    });
    writer.endChunk();
}

void dumpEyeSet(DumpWriter& writer, const EyeSetRecord& record) {
    writer.beginChunk("EYEP");
    members(writer, "layer", record.layer);
    records(writer, "keyframes", record.keyframes, [&](const EyeKeyframeRecord& keyframe) {
        members(writer, "hx", keyframe.hx, "hy", keyframe.hy, "gx", keyframe.gx, "gy", keyframe.gy);
        members(writer, "deltas", keyframe.deltas);
    });
    writer.endChunk();
}

// The deltas here take the compact keyed form, such as deltas=[5:[],-7:[f3f800000,f00000000]], in
// which each list follows its key. The clips further down are ordinary records.
void dumpExpression(DumpWriter& writer, const ExpressionRecord& record) {
    writer.beginChunk("EXPR");
    members(writer, "id", record.id, "name", record.name, "deltas", record.deltas);
    layerEntries(writer, "opacity", "layer", record.opacity);
    layerEntries(writer, "visible", "layer", record.visible);
    layerEntries(writer, "blend", "layer", record.blend);
    records(writer, "clips", record.clips, [&](const ClipTargets& entry) {
        members(writer, "layer", entry.layer, "targets", entry.targets);
    });
    members(writer, "weightCurve", record.weightCurve, "opacityCurve", record.opacityCurve);
    members(writer, "visibilityThreshold", record.visibilityThreshold, "blendThreshold", record.blendThreshold);
    members(writer, "clipThreshold", record.clipThreshold);
    pairCurves(writer, "pairWeight", record.pairWeight);
    pairCurves(writer, "pairOpacity", record.pairOpacity);
    writer.endChunk();
}

// Each sample shows its exprId, position and deltas whatever ownsPose says, so the reader of the
// dump has to weigh that flag.
void dumpParameter(DumpWriter& writer, const ParameterRecord& record) {
    writer.beginChunk("PARM");
    members(writer, "id", record.id, "name", record.name, "region", record.region, "easeMs", record.easeMs);
    records(writer, "samples", record.samples, [&](const ParameterSample& sample) {
        members(writer, "ownsPose", sample.ownsPose, "exprId", sample.exprId);
        members(writer, "px", sample.px, "py", sample.py, "deltas", sample.deltas);
    });
    writer.endChunk();
}

void dumpClip(DumpWriter& writer, const ClipRecord& record, std::uint32_t version) {
    // Takes a key or a lane, as both have these four fields. Which of the two is passed depends on
    // the version.
    const auto appearance = [&](const auto& target) {
        members(writer, "deltas", target.deltas, "opacity", target.opacity);
        members(writer, "visible", target.visible, "blend", target.blend);
    };
    writer.beginChunk("CLIP");
    members(writer, "id", record.id, "name", record.name, "layer", record.layer);
    members(writer, "loop", record.loop, "timing", record.timing);
    records(writer, "keys", record.keys, [&](const ClipKeyRecord& key) {
        members(writer, "timeMs", key.timeMs, "easing", key.easing);
        // Version 1 shows the appearance on the key itself, later ones show it for each lane. The
        // return leaves only this callback, so the record is still closed and the next key
        // follows.
        if (version < 2) {
            appearance(key);
            return;
        }
        records(writer, "lanes", key.lanes, [&](const ClipKeyRecord::ClipLane& lane) {
            members(writer, "layer", lane.layer);
            appearance(lane);
        });
    });
    writer.endChunk();
}

// The layout, overrides, samples and region names are lists of records, while the fit and the
// transitions are plain members. Counts such as regionCount are shown as stored and not worked out
// from the lists.
void dumpKernelFit(DumpWriter& writer, const KernelRecord& record) {
    writer.beginChunk("KERN");
    members(writer, "source", record.source, "features", record.features, "cloudPoints", record.cloudPoints);
    records(writer, "layout", record.layout, [&](const KernelLayoutEntry& entry) {
        members(writer, "layer", entry.layer, "floatCount", entry.floatCount);
    });
    members(writer, "nodeRegion", record.nodeRegion, "regionCount", record.regionCount);
    members(writer, "localPointsPerRegion", record.localPointsPerRegion);
    records(writer, "overrides", record.overrides, [&](const KernelOverride& entry) {
        members(writer, "region", entry.region, "points", entry.points);
    });
    records(writer, "samples", record.samples, [&](const KernelSampleRecord& sample) {
        members(writer, "name", sample.name, "exprId", sample.exprId);
        members(writer, "cloud", sample.cloud, "features", sample.features, "deltas", sample.deltas);
    });
    members(writer, "fit", record.fit, "transitions", record.transitions);
    records(writer, "regionNames", record.regionNames, [&](const KernelRegionName& entry) {
        members(writer, "id", entry.id, "name", entry.name);
    });
    writer.endChunk();
}

void dumpPhysics(DumpWriter& writer, const PhysicsRecord& record, std::uint32_t version) {
    // The layer's settings and a node's own ones share these from version 5 on.
    static constexpr const char* kTuning[] = {"mass",          "frequency",   "damping",       "sag",
                                              "linkFrequency", "linkDamping", "bendFrequency", "bendDamping"};
    // The names are paired with the numbers by position, so both must have the same length. A
    // physics value added without a name stops the build here.
    static_assert(std::size(kTuning) == std::tuple_size_v<PhysicsNumbers>, "dumps have no name for a physics value");
    const auto springs = [&](const PhysicsTuning& tuning) {
        // Views the structure as an array, which makes its field order decide which name a number
        // gets. Swapping two fields in PhysicsTuning without swapping the names would compile and
        // label both values wrongly. bit_cast itself insists on equal sizes.
        const auto numbers = std::bit_cast<PhysicsNumbers>(tuning);
        // The version decides how many of the leading numbers are written, so new ones belong at
        // the end of the names.
        for (std::size_t i = 0; i < physicsNumbersIn(version); ++i) member(writer, kTuning[i], numbers[i]);
    };
    writer.beginChunk("PHYS");
    members(writer, "layer", record.layer, "enabled", record.enabled);
    // The settings have four shapes. Below version 3 they hold speed and bounce, version 3 has
    // mass, drag, stretch and speed in their place, version 4 adds settle, and from version 5 on
    // the shared tuning replaces gravity, bend and shape as well.
    if (version >= 5) {
        members(writer, "substeps", record.substeps);
        springs(record);
        members(writer, "settle", record.settle);
    } else {
        members(writer, "gravity", record.gravity, "substeps", record.substeps);
        if (version >= 3) {
            members(writer, "mass", record.mass, "drag", record.drag, "stretch", record.stretch, "speed", record.speed);
        } else {
            members(writer, "speed", record.speed, "bounce", record.bounce);
        }
        members(writer, "bend", record.bend, "shape", record.shape);
        // Version 5 and later wrote settle in the branch above, and version 3 has none, so only 4
        // is left.
        if (version == 4) members(writer, "settle", record.settle);
    }
    records(writer, "nodes", record.nodes, [&](const PhysicsNodeRecord& node) {
        members(writer, "rx", node.rx, "ry", node.ry, "fixed", node.fixed);
        // The nodes change at versions 3 and 5 but not at 4. These tests must stay in step with
        // those for the settings, or one line would mix two versions.
        if (version >= 5)
            springs(node);
        else if (version >= 3)
            members(writer, "mass", node.mass, "drag", node.drag, "stretch", node.stretch, "speed", node.speed, "bend",
                    node.bend);
        else
            members(writer, "mass", node.mass, "linkCompliance", node.linkCompliance, "speed", node.speed, "bend",
                    node.bend);
        members(writer, "links", node.links);
        records(writer, "anchors", node.anchors, [&](const PhysicsAnchor& anchor) {
            members(writer, "layer", anchor.layer, "cp", anchor.cp, "weight", anchor.weight);
        });
        members(writer, "bx", node.bx, "by", node.by);
        records(writer, "bound", node.bound, [&](const PhysicsBound& bound) {
            members(writer, "layer", bound.layer, "cp", bound.cp);
        });
        members(writer, "ownerLayer", node.ownerLayer, "ownerCp", node.ownerCp);
    });
    writer.endChunk();
}

}  // namespace Vantor::Core
