/*
 * Turns the bytes of a runtime blob into a ModelData, or into a text that says why it was refused.
 * walkBlobChunks splits the blob and hands each chunk to ChunkDispatch, which reads it by its tag
 * and checks what can be judged from that chunk and those before it. Atlas places are only
 * collected on the way and given to the layers after the walk. Then modelFault checks sizes,
 * counts and indices across the finished model. parseBlob wraps all this, so that running out of
 * memory also ends as an error text.
 */
#include "native/core/reader/parse_blob.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <new>
#include <string_view>
#include <utility>

#include "native/core/reader/blob_chunks.h"
#include "native/core/reader/chunk_readers.h"

namespace Vantor::Core {

namespace {

// Drivers of one kind share 24 bits of the mixer's contributor ids.
constexpr std::size_t kMostDrivers = (1u << 24) - 1;
// Pixels; the largest texture that hosts can rely on.
constexpr std::uint32_t kLargestPictureSide = 16384;

// One parse: reads each chunk into the model data.
class ChunkDispatch {
public:
    // Keeps a reference and fills the model in place, so the model has to outlive the dispatch and
    // should start out empty.
    explicit ChunkDispatch(ModelData& model) : model_(model) {}

    std::uint32_t version = 0;  // set before the first chunk
    bool sawDoc = false;

    // Returns false when a chunk can't be accepted. Most kinds may occur many times and are
    // appended in file order.
    bool dispatchChunk(std::string_view tag, BlobReader& reader) {
        if (tag == "DOC ") return takeDoc(reader);
        if (tag == "LAYR") return takeLayer(reader);
        if (tag == "TRAN") return append(model_.transportPairs, reader, readTransportPair);
        if (tag == "MEMB") return append(model_.memberBindings, reader, readMemberBinding);
        if (tag == "POSE") return append(model_.poseSets, reader, readPoseSet);
        if (tag == "EXPR") return append(model_.expressions, reader, readExpression);
        if (tag == "PARM") return takeParameter(reader);
        if (tag == "CLIP") return takeClip(reader);
        // The assignment is meant: the result of the read becomes the flag and the return value at
        // once.
        if (tag == "KERN") return model_.hasKernel = readKernelFit(reader, model_.kernel);
        if (tag == "PHYS") return takePhysics(reader);
        if (tag == "EYEP") return append(model_.eyeSets, reader, readEyeSet);
        if (tag == "DPTH") return takeDepth(reader);
        if (tag == "ATLS") return takeAtlases(reader);
        if (tag == "BASE") return append(model_.bases, reader, readBase);
        // A chunk with an unknown tag counts as accepted, and its payload stays unread.
        return true;
    }

    // Gives the layers their places in the atlases. A place reaches the layers that stood before it
    // in the file, and the last one counts.
    void placeLayers() {
        for (std::size_t i = 0; i < model_.layers.size(); ++i) {
            LayerRecord& layer = model_.layers[i];
            const auto found = places_.find(layer.id);
            // If the place was read after three layers, layersBefore is 3: the layers at 0, 1 and
            // 2 can take it, one at 3 with the same id can't.
            if (found == places_.end() || i >= found->second.layersBefore) continue;
            const AtlasPlacement& placement = found->second.placement;
            layer.atlasIndex = static_cast<std::int32_t>(placement.atlas);
            layer.atlasRect = {placement.u0, placement.v0, placement.u1, placement.v1};
            // The flag holds only if the atlas really has depth pixels. The index is in range
            // here, because takeAtlases compared it with a list that only grows.
            layer.atlasHasDepth = placement.hasDepth && !model_.atlases[placement.atlas].depth.empty();
        }
    }

private:
    // A placement together with the number of layers that had been read when it came.
    struct Place {
        AtlasPlacement placement;
        std::size_t layersBefore = 0;
    };

    template <class Record>
    static bool append(std::vector<Record>& list, BlobReader& reader, bool (*read)(BlobReader&, Record&)) {
        // Reads into a local record first, so a failed read leaves the list as it was.
        Record record;
        if (!read(reader, record)) return false;
        list.push_back(std::move(record));
        return true;
    }

    bool takeDoc(BlobReader& reader) {
        DocRecord record;
        if (!readDoc(reader, record)) return false;
        model_.width = record.width;
        model_.height = record.height;
        sawDoc = true;
        return true;
    }

    bool takeLayer(BlobReader& reader) {
        LayerRecord record;
        if (!readLayer(reader, record)) return false;
        if (record.w < 0 || record.h < 0) return false;
        // Has to come before the test of the scales: NaN <= 0 is false, so a NaN would pass there.
        for (float value : {record.scale, record.scaleY, record.rotation, record.opacity, record.tx, record.ty})
            if (!std::isfinite(value)) return false;
        if (record.scale <= 0 || record.scaleY <= 0) return false;
        // emplace keeps an existing entry, so of several layers with one id the first is
        // remembered. It must run before push_back, while the size is still the index of the
        // coming layer.
        firstLayer_.emplace(record.id, model_.layers.size());
        model_.layers.push_back(std::move(record));
        return true;
    }

    // Whether `bytes` are w × h RGBA8 pixels. Multiplying by four could wrap around, dividing can't.
    static bool holdsPicture(const std::vector<std::uint8_t>& bytes, std::uint32_t w, std::uint32_t h) {
        // A 2 × 2 picture needs 16 bytes, and 17 fail on the remainder, which the division alone
        // would lose. With both sides at 2^31, four times the area would be 2^64 and wrap to 0, so
        // an empty picture would match.
        return bytes.size() % 4 == 0 && bytes.size() / 4 == std::uint64_t{w} * h;
    }

    bool takeDepth(BlobReader& reader) {
        DepthRecord record;
        if (!readDepth(reader, record) || !holdsPicture(record.pixels, record.w, record.h)) return false;
        const auto found = firstLayer_.find(record.layer);
        // Depth for a layer that hasn't been read yet is ignored, not refused, though its picture
        // must still have the right size.
        if (found == firstLayer_.end()) return true;
        LayerRecord& layer = model_.layers[found->second];
        layer.depthW = record.w;
        layer.depthH = record.h;
        layer.depthPixels = std::move(record.pixels);
        return true;
    }

    bool takeAtlases(BlobReader& reader) {
        std::vector<AtlasRecord> atlases;
        std::vector<AtlasPlacement> placements;
        if (!readAtlases(reader, atlases, placements)) return false;
        for (AtlasRecord& atlas : atlases) {
            if (!holdsPicture(atlas.color, atlas.w, atlas.h)) return false;
            if (!atlas.depth.empty() && !holdsPicture(atlas.depth, atlas.w, atlas.h)) return false;
            model_.atlases.push_back(std::move(atlas));
        }
        for (const AtlasPlacement& placement : placements) {
            // Counts the atlases of earlier ATLS chunks too, so the index runs through the whole
            // file. The atlases of this chunk have to be added first for its own placements to
            // pass.
            if (placement.atlas >= model_.atlases.size()) return false;
            places_[placement.layer] = {placement, model_.layers.size()};
        }
        return true;
    }

    bool takeParameter(BlobReader& reader) {
        if (!append(model_.parameters, reader, readParameter)) return false;
        ParameterRecord& record = model_.parameters.back();
        // Lays the positions out flat, x and y in turn: samples at (0, 1) and (2, 3) give 0, 1, 2,
        // 3.
        record.samplePositions.reserve(2 * record.samples.size());
        for (const ParameterSample& sample : record.samples) {
            record.samplePositions.push_back(sample.px);
            record.samplePositions.push_back(sample.py);
        }
        return true;
    }

    bool takeClip(BlobReader& reader) {
        ClipRecord record;
        if (!readClip(reader, record, version)) return false;
        // The version that chose the layout for reading also steers the upgrade, which runs before
        // the record is stored. Physics below works the same way.
        upgradeClipLanes(record, version);
        model_.clips.push_back(std::move(record));
        return true;
    }

    bool takePhysics(BlobReader& reader) {
        PhysicsRecord record;
        if (!readPhysics(reader, record, version)) return false;
        upgradePhysicsSettings(record, version);
        model_.physics.push_back(std::move(record));
        return true;
    }

    ModelData& model_;
    // Indices rather than pointers, as the list of layers may move when it grows.
    std::map<LayerId, std::size_t> firstLayer_;
    std::map<LayerId, Place> places_;
};

bool tooLarge(std::uint32_t w, std::uint32_t h) { return w > kLargestPictureSide || h > kLargestPictureSide; }

// Starts with the verb, so the caller puts the subject in front: "picture is 20000x64, larger than
// ...". A side of exactly 16384 is still allowed.
std::string tooLargeText(std::uint32_t w, std::uint32_t h) {
    return "is " + std::to_string(w) + "x" + std::to_string(h) + ", larger than a host can draw (" +
           std::to_string(kLargestPictureSide) + " per side)";
}

// What is wrong with the layer, or an empty text.
std::string layerFault(const LayerRecord& layer) {
    if (tooLarge(layer.texW, layer.texH)) return "picture " + tooLargeText(layer.texW, layer.texH);
    if (layer.uvs.size() != layer.rest.size()) return "uv count differs from vertex count";
    const std::int32_t vertices = layer.vertexCount();
    const std::int32_t nodes = layer.cageNodeCount();
    // One entry per vertex and node: 100 vertices and 4 nodes need 400. Both are widened first,
    // since 70000 × 70000 no longer fits 32 bits. A layer without cage nodes or without a basis
    // skips this check.
    if (nodes > 0 && !layer.basis.empty() && layer.basis.size() != std::uint64_t(vertices) * std::uint64_t(nodes))
        return "basis size does not match its cage and mesh";
    const auto outside = [&](std::int32_t index) { return index < 0 || index >= vertices; };
    if (std::any_of(layer.indices.begin(), layer.indices.end(), outside)) return "index out of range";
    return {};
}

// Each region costs its model memory, so a count that nothing in the file speaks for is refused.
// Without samples no region is ever made.
bool regionsAreBacked(const KernelRecord& kernel) {
    constexpr std::size_t kAlwaysAllowed = 4096;
    constexpr std::size_t kFitFloatsPerRegion = 4;  // at least
    // The largest of the four limits counts. Up to 4096 regions need no backing, and a fit of
    // 40000 floats alone allows 10000.
    return kernel.samples.empty() ||
           kernel.regionCount <= std::max({kAlwaysAllowed, kernel.fit.size() / kFitFloatsPerRegion,
                                           kernel.nodeRegion.size(), kernel.regionNames.size()});
}

// What is wrong with the model as a whole, or an empty text.
std::string modelFault(const ModelData& model) {
    // The limit holds for each kind by itself, hence the largest count and not the sum.
    if (std::max({model.expressions.size(), model.parameters.size(), model.clips.size()}) > kMostDrivers)
        return "runtime blob has more drivers of one kind than the runtime can tell apart";
    for (const AtlasRecord& atlas : model.atlases)
        if (tooLarge(atlas.w, atlas.h)) return "an atlas " + tooLargeText(atlas.w, atlas.h);
    for (const LayerRecord& layer : model.layers) {
        const std::string fault = layerFault(layer);
        if (!fault.empty()) return "layer " + std::to_string(layer.id) + ": " + fault;
    }
    if (!regionsAreBacked(model.kernel)) return "kernel fit has more regions than its nodes, names and fit describe";
    return {};
}

bool parse(const std::uint8_t* data, std::uint64_t size, ModelData& out, std::string& error) {
    // The chunk handlers append, so anything left from an earlier parse would mix with the new
    // model.
    out = ModelData{};
    std::string fault;
    ChunkDispatch dispatch(out);
    const auto takeChunk = [&](std::string_view tag, BlobReader& reader) {
        return dispatch.dispatchChunk(tag, reader);
    };
    // The places must wait for the end of the walk, because a later one replaces an earlier one
    // for the same layer.
    if (walkBlobChunks(data, size, kNewestBlobVersion, dispatch.version, fault, takeChunk)) {
        dispatch.placeLayers();
        fault = dispatch.sawDoc ? modelFault(out) : "runtime blob has no DOC chunk";
    }
    // Success is read from the empty text alone, so a walk that returns false has to leave a text
    // in fault. On failure `out` keeps what was read so far, and on success `error` stays
    // untouched.
    if (fault.empty()) return true;
    error = std::move(fault);
    return false;
}

}  // namespace

bool parseBlob(const std::uint8_t* data, std::uint64_t size, ModelData& out, std::string& error) {
    try {
        return parse(data, size, out, error);
    } catch (const std::bad_alloc&) {
        // Emptying the model first gives its memory back before the error text asks for some.
        out = ModelData{};
        error = "not enough memory for the runtime blob";
        return false;
    }
}

}  // namespace Vantor::Core
