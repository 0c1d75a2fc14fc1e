// What a loaded model holds, and what the last frame made of it.
#include <algorithm>
#include <vector>

#include "native/core/boundary/hand_out.h"
#include "native/core/capi/driver_lookup.h"
#include "native/core/ffd/dense_basis.h"

using namespace Vantor::Core;

namespace {

constexpr std::string_view kUnknownLayer = "unknown layer";

// Callers may leave out what they don't want to know.
void put(std::int32_t* out, std::int32_t value) {
    if (out) *out = value;
}

// --- Lists of the model that are asked by position ----

const auto& layersOf(const RuntimeModel& model) { return model.data().layers; }
const auto& atlasesOf(const RuntimeModel& model) { return model.data().atlases; }
const auto& expressionsOf(const RuntimeModel& model) { return model.data().expressions; }
const auto& parametersOf(const RuntimeModel& model) { return model.data().parameters; }
const auto& clipsOf(const RuntimeModel& model) { return model.data().clips; }
const auto& featuresOf(const RuntimeModel& model) { return model.data().kernel.features; }
// Regions and pose layers are lists of bare ids, not of records, so they are read with kItself
// instead of kId.
const auto& regionsOf(const RuntimeModel& model) { return model.regionIds(); }
const auto& poseLayersOf(const RuntimeModel& model) { return model.poseLayerIds(); }

// Takes the list as a function because the runtime can be reached only inside queryModel, once
// there is a model to ask. The 0 is the answer for when there is none.
template <class ListOf>
std::int32_t count(CoreModel* model, ListOf listOf) {
    return queryModel(model, 0, [&](CoreModel& core) { return countOf(listOf(core.runtime).size()); });
}

// Reads one entry by position. Callers whose noAnswer is nullptr have to spell out Answer, because
// it would otherwise be deduced as nullptr_t and the real pointer could not be returned.
template <class Answer, class ListOf, class Read>
Answer readAt(CoreModel* model, std::int32_t index, ListOf listOf, std::string_view what, Answer noAnswer, Read read) {
    return queryModel(model, noAnswer, [&](CoreModel& core) -> Answer {
        const auto& list = listOf(core.runtime);
        // With 6 layers, index 5 is read, while 6 and -1 are refused as "layer index out of
        // range". The sign is tested before the cast, which would turn -1 into a huge number.
        if (index < 0 || static_cast<std::size_t>(index) >= list.size())
            return refuse(core, noAnswer, what, " index out of range");
        return read(list[index]);
    });
}

constexpr auto kItself = [](std::int32_t id) { return id; };
// The record must come in by reference: the pointer leads into its string, and a copy would be
// gone on return. Callers borrow the text and must not free it.
constexpr auto kId = [](const auto& record) { return record.id.c_str(); };

// Turns a position into the text id that the functions asking by id expect, so a host can walk
// from 0 to the count and then query each entry.
template <class ListOf>
const char* idAt(CoreModel* model, std::int32_t index, ListOf listOf, std::string_view what) {
    return readAt<const char*>(model, index, listOf, what, nullptr, kId);
}

// --- Records that are asked by id ----

template <class Answer, class Read>
Answer readLayer(CoreModel* model, LayerId layer, Answer noAnswer, Read read) {
    // Here the layer is named by its id, not by its position in the list. In the sample rig the
    // layer at position 0 has id 1. An id the runtime doesn't know is refused and read isn't
    // called.
    return queryModel(model, noAnswer, [&](CoreModel& core) -> Answer {
        const LayerState* const state = core.runtime.layer(layer);
        return state ? read(*state->record) : refuse(core, noAnswer, kUnknownLayer);
    });
}

// Lends out one of the record's lists, chosen by member pointer, so the same code serves vertices,
// indices and pixels. The width says how many values make up one counted item: with 2, a list of 8
// floats is 4 points.
template <class Value>
const Value* layerList(CoreModel* model, LayerId layer, std::int32_t* count, std::vector<Value> LayerRecord::*list,
                       std::size_t width = 1) {
    // An unknown layer never gets as far as handOut, so the count is cleared first. Otherwise the
    // caller would keep an old number next to a null pointer.
    put(count, 0);
    return readLayer<const Value*>(model, layer, nullptr,
                                   [&](const LayerRecord& record) { return handOut(record.*list, count, width); });
}

// Finds an expression, parameter or clip by its text id and gives read the position. That position
// fits both the model's list and the runtime's calls that take an index, such as clipPlayheadMs.
template <class Answer, class Read>
Answer readDriver(CoreModel* model, const DriverKind& kind, const char* id, Answer noAnswer, Read read) {
    return queryModel(model, noAnswer, [&](CoreModel& core) {
        return withDriver(core, kind, id, noAnswer,
                          [&](std::int32_t index) -> Answer { return read(core.runtime, index); });
    });
}

// The kind and the list must belong together, as kClips and clipsOf do. The index found through
// the one is used in the other without another range check.
template <class ListOf>
const char* driverName(CoreModel* model, const DriverKind& kind, const char* id, ListOf listOf) {
    return readDriver<const char*>(model, kind, id, nullptr, [&](const RuntimeModel& runtime, std::int32_t index) {
        return listOf(runtime)[index].name.c_str();
    });
}

}  // namespace

// --- The document and its layers ------------------------------------------------------------------

void Core_DocumentSize(CoreModel* model, std::int32_t* width, std::int32_t* height) {
    // Both sizes are cleared before the model is asked, so a caller who gets no answer reads 0 by
    // 0 and not whatever was in the variables.
    put(width, 0);
    put(height, 0);
    queryModel(model, 0, [&](CoreModel& core) {
        put(width, core.runtime.data().width);
        put(height, core.runtime.data().height);
        // The value is thrown away. It is there because queryModel and its relatives need an
        // answer to return, even for functions that give theirs through pointers.
        return 1;
    });
}

std::int32_t Core_LayerCount(CoreModel* model) { return count(model, layersOf); }

std::int32_t Core_LayerId(CoreModel* model, std::int32_t index) {
    // The -1 stands for no layer. The id returned here is what the functions with a layer argument
    // take.
    return readAt(model, index, layersOf, "layer", -1, [](const LayerRecord& layer) { return layer.id; });
}

const char* Core_LayerName(CoreModel* model, std::int32_t layer) {
    return readLayer<const char*>(model, layer, nullptr, [](const LayerRecord& record) { return record.name.c_str(); });
}

// Gives the record's w and h. These are separate from the size of the layer's picture, texW and
// texH, which Core_LayerTextureSize reports.
void Core_LayerDocumentSize(CoreModel* model, std::int32_t layer, std::int32_t* width, std::int32_t* height) {
    put(width, 0);
    put(height, 0);
    readLayer(model, layer, 0, [&](const LayerRecord& record) {
        put(width, record.w);
        put(height, record.h);
        return 1;
    });
}

// The positions stored in the model, which no frame changes here. Core_LayerVertices gives what
// the runtime made of them.
const float* Core_LayerRestVertices(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    return layerList(model, layer, pointCount, &LayerRecord::rest, 2);
}

const float* Core_LayerUvs(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    return layerList(model, layer, pointCount, &LayerRecord::uvs, 2);
}

// Counts single indices, not triangles, since the width stays at 1.
const std::int32_t* Core_LayerIndices(CoreModel* model, std::int32_t layer, std::int32_t* indexCount) {
    return layerList(model, layer, indexCount, &LayerRecord::indices);
}

const float* Core_LayerCageRest(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    return layerList(model, layer, pointCount, &LayerRecord::cageRest, 2);
}

// Asks the runtime's state for the basis and not the record's own list, so both dimensions come
// with the weights. The result holds nodeCount times vertexCount floats, for example 36 for 4
// nodes and 9 vertices.
const float* Core_LayerBasis(CoreModel* model, std::int32_t layer, std::int32_t* nodeCount, std::int32_t* vertexCount) {
    put(nodeCount, 0);
    put(vertexCount, 0);
    return readLayer<const float*>(model, layer, nullptr, [&](const LayerRecord& record) -> const float* {
        // This runs after readLayer has found the layer, so the model is there and the state is
        // used without a test for null.
        const DenseBasis* const basis = model->runtime.layer(record.id)->basis;
        // Having no basis is a normal answer, not a refusal: both counts stay 0 and no error is
        // recorded. After a live load this is how a layer looks that the host supplied no basis
        // for.
        if (!basis) return nullptr;
        put(nodeCount, basis->controlCount());
        put(vertexCount, basis->vertexCount());
        return basis->weights().data();
    });
}

const std::uint8_t* Core_LayerTexturePixels(CoreModel* model, std::int32_t layer, std::int32_t* byteCount) {
    return layerList(model, layer, byteCount, &LayerRecord::texture);
}

void Core_LayerTextureSize(CoreModel* model, std::int32_t layer, std::int32_t* width, std::int32_t* height) {
    put(width, 0);
    put(height, 0);
    readLayer(model, layer, 0, [&](const LayerRecord& record) {
        put(width, countOf(record.texW));
        put(height, countOf(record.texH));
        return 1;
    });
}

const std::uint8_t* Core_LayerDepthPixels(CoreModel* model, std::int32_t layer, std::int32_t* byteCount) {
    return layerList(model, layer, byteCount, &LayerRecord::depthPixels);
}

// Depth can come from the layer's own pixels or from its atlas. The atlas flag counts only for a
// layer that is placed in one: with index -1 and no pixels of its own the answer is 0, whatever
// the flag says.
std::int32_t Core_LayerHasDepth(CoreModel* model, std::int32_t layer) {
    return readLayer(model, layer, 0, [](const LayerRecord& record) -> std::int32_t {
        return !record.depthPixels.empty() || (record.atlasIndex >= 0 && record.atlasHasDepth);
    });
}

// A negative index means the layer lies in no atlas, so -1 can be the answer for a known layer
// too. The recorded error tells an unknown layer apart.
std::int32_t Core_LayerAtlasIndex(CoreModel* model, std::int32_t layer) {
    return readLayer(model, layer, -1, [](const LayerRecord& record) { return record.atlasIndex; });
}

// Needs room for four floats. They stay 0 for an unknown layer and for one without a picture.
void Core_LayerAtlasRect(CoreModel* model, std::int32_t layer, float* rect) {
    if (rect) std::fill_n(rect, 4, 0.0f);
    readLayer(model, layer, 0, [&](const LayerRecord& record) {
        constexpr std::array<float, 4> kWholePicture{0, 0, 1, 1};
        const bool placed = record.atlasIndex >= 0;
        // A placed layer gets its part of the atlas, and a layer with its own picture gets 0, 0,
        // 1, 1. With index -1 and texW 0 neither holds, and the zeros remain. A null rect skips
        // the copy, but an unknown layer is still refused.
        if (rect && (placed || (record.texW != 0 && record.texH != 0)))
            std::ranges::copy(placed ? record.atlasRect : kWholePicture, rect);
        return 1;
    });
}

std::int32_t Core_AtlasCount(CoreModel* model) { return count(model, atlasesOf); }

void Core_AtlasSize(CoreModel* model, std::int32_t index, std::int32_t* width, std::int32_t* height) {
    put(width, 0);
    put(height, 0);
    // Atlases have no ids of their own here and are asked by position, the same number that
    // Core_LayerAtlasIndex returns.
    readAt(model, index, atlasesOf, "atlas", 0, [&](const AtlasRecord& atlas) {
        put(width, countOf(atlas.w));
        put(height, countOf(atlas.h));
        return 1;
    });
}

const std::uint8_t* Core_AtlasPixels(CoreModel* model, std::int32_t index, std::int32_t* byteCount) {
    // As in layerList, the count is cleared by hand, because readAt refuses a bad index before
    // handOut could write it.
    put(byteCount, 0);
    return readAt<const std::uint8_t*>(model, index, atlasesOf, "atlas", nullptr,
                                       [&](const AtlasRecord& atlas) { return handOut(atlas.color, byteCount); });
}

const std::uint8_t* Core_AtlasDepthPixels(CoreModel* model, std::int32_t index, std::int32_t* byteCount) {
    put(byteCount, 0);
    return readAt<const std::uint8_t*>(model, index, atlasesOf, "atlas", nullptr,
                                       [&](const AtlasRecord& atlas) { return handOut(atlas.depth, byteCount); });
}

std::int32_t Core_PoseLayerCount(CoreModel* model) { return count(model, poseLayersOf); }

// The position counts within the list of pose layers alone, so it must not be used as an index for
// Core_LayerId.
std::int32_t Core_PoseLayerId(CoreModel* model, std::int32_t index) {
    return readAt(model, index, poseLayersOf, "pose layer", -1, kItself);
}

// --- Expressions, parameters, clips ---------------------------------------------------------------

std::int32_t Core_ExpressionCount(CoreModel* model) { return count(model, expressionsOf); }

const char* Core_ExpressionId(CoreModel* model, std::int32_t index) {
    return idAt(model, index, expressionsOf, "expression");
}

// Takes the id, not the position. The name is borrowed from the model like the id is.
const char* Core_ExpressionName(CoreModel* model, const char* id) {
    return driverName(model, kExpressions, id, expressionsOf);
}

std::int32_t Core_ParameterCount(CoreModel* model) { return count(model, parametersOf); }

const char* Core_ParameterId(CoreModel* model, std::int32_t index) {
    return idAt(model, index, parametersOf, "parameter");
}

const char* Core_ParameterName(CoreModel* model, const char* id) {
    return driverName(model, kParameters, id, parametersOf);
}

// An unknown parameter gives -1, otherwise the record's region is passed on as it stands.
std::int32_t Core_ParameterRegion(CoreModel* model, const char* id) {
    return readDriver(model, kParameters, id, -1, [](const RuntimeModel& runtime, std::int32_t index) {
        return runtime.data().parameters[index].region;
    });
}

// An unknown id and a parameter without samples both give 0, but only the unknown id is a refusal.
std::int32_t Core_ParameterSampleCount(CoreModel* model, const char* id) {
    return readDriver(model, kParameters, id, 0, [](const RuntimeModel& runtime, std::int32_t index) {
        return countOf(runtime.data().parameters[index].samples.size());
    });
}

// Positions are counted in pairs of floats, so 6 floats are reported as 3 points.
const float* Core_ParameterSamplePositions(CoreModel* model, const char* id, std::int32_t* pointCount) {
    put(pointCount, 0);
    return readDriver<const float*>(model, kParameters, id, nullptr,
                                    [&](const RuntimeModel& runtime, std::int32_t index) {
                                        return handOut(runtime.data().parameters[index].samplePositions, pointCount, 2);
                                    });
}

// Asks the runtime for the value the parameter has now, not the record in the file. An unknown id
// gives 0, which may also be a real value, so the error has to be read to tell them apart.
float Core_GetParameter(CoreModel* model, const char* id) {
    return readDriver(model, kParameters, id, 0.0f,
                      [](const RuntimeModel& runtime, std::int32_t index) { return runtime.parameterValue(index); });
}

std::int32_t Core_ClipCount(CoreModel* model) { return count(model, clipsOf); }

const char* Core_ClipId(CoreModel* model, std::int32_t index) { return idAt(model, index, clipsOf, "clip"); }

const char* Core_ClipName(CoreModel* model, const char* id) { return driverName(model, kClips, id, clipsOf); }

std::int32_t Core_ClipLayer(CoreModel* model, const char* id) {
    return readDriver(model, kClips, id, -1, [](const RuntimeModel& runtime, std::int32_t index) {
        return runtime.data().clips[index].layer;
    });
}

// The loop flag becomes 0 or 1, and an unknown clip reads like one that doesn't loop.
std::int32_t Core_ClipLoops(CoreModel* model, const char* id) {
    return readDriver(model, kClips, id, 0, [](const RuntimeModel& runtime, std::int32_t index) -> std::int32_t {
        return runtime.data().clips[index].loop;
    });
}

// The length comes from the runtime by index and not from a field of the clip record, so it is 0
// for an unknown clip.
float Core_ClipDurationMs(CoreModel* model, const char* id) {
    return readDriver(model, kClips, id, 0.0f,
                      [](const RuntimeModel& runtime, std::int32_t index) { return runtime.clipDurationMs(index); });
}

const std::int32_t* Core_ClipRegions(CoreModel* model, const char* id, std::int32_t* regionCount) {
    put(regionCount, 0);
    return readDriver<const std::int32_t*>(model, kClips, id, nullptr,
                                           [&](const RuntimeModel& runtime, std::int32_t index) {
                                               // A pointer to the list is handed out, so the list
                                               // must live in the runtime and not be built for this
                                               // call.
                                               return handOut(runtime.clipRegions(index), regionCount);
                                           });
}

std::int32_t Core_ClipIsPlaying(CoreModel* model, const char* id) {
    return readDriver(model, kClips, id, 0, [](const RuntimeModel& runtime, std::int32_t index) -> std::int32_t {
        return runtime.clipIsPlaying(index);
    });
}

// Falls back to -1 because 0 would look like a clip standing at its start.
float Core_ClipPlayheadMs(CoreModel* model, const char* id) {
    return readDriver(model, kClips, id, -1.0f,
                      [](const RuntimeModel& runtime, std::int32_t index) { return runtime.clipPlayheadMs(index); });
}

// --- The kernel fit -------------------------------------------------------------------------------

std::int32_t Core_RegionCount(CoreModel* model) { return count(model, regionsOf); }

// Turns a position into a region id. Core_RegionName wants that id and not the position.
std::int32_t Core_RegionId(CoreModel* model, std::int32_t index) {
    return readAt(model, index, regionsOf, "region", -1, kItself);
}

const char* Core_RegionName(CoreModel* model, std::int32_t region) {
    return queryModel<const char*>(model, nullptr, [&](CoreModel& core) -> const char* {
        // Asked before the name is fetched, so that regionName is called only with an id the
        // runtime knows.
        if (!core.runtime.regionKnown(region)) return refuse<const char*>(core, nullptr, "unknown region");
        return core.runtime.regionName(region).c_str();
    });
}

const char* Core_KernelSchemaId(CoreModel* model) {
    return queryModel<const char*>(model, nullptr, [](CoreModel& core) {
        const std::string& schema = core.runtime.kernelSchemaId();
        // A model without a schema id answers null instead of an empty string. No error is set, as
        // this is not a refusal.
        return schema.empty() ? nullptr : schema.c_str();
    });
}

std::int32_t Core_KernelFeatureCount(CoreModel* model) { return count(model, featuresOf); }

// Features are plain strings without an id field, so kId can't read them and the name itself is
// returned.
const char* Core_KernelFeatureName(CoreModel* model, std::int32_t index) {
    return readAt<const char*>(model, index, featuresOf, "feature", nullptr,
                               [](const std::string& name) { return name.c_str(); });
}

std::int32_t Core_KernelCloudPointCount(CoreModel* model) {
    // The kernel stores this as a number, not as a list, so the count helper doesn't fit.
    return queryModel(model, 0, [](CoreModel& core) { return countOf(core.runtime.data().kernel.cloudPoints); });
}

// The two counts are taken from the kernel's data, not from the span of weights, and are written
// only when there are weights. A null result therefore comes with two zeros, and it is not
// recorded as an error.
const float* Core_KernelLastWeights(CoreModel* model, std::int32_t* sampleCount, std::int32_t* regionCount) {
    put(sampleCount, 0);
    put(regionCount, 0);
    return queryModel<const float*>(model, nullptr, [&](CoreModel& core) -> const float* {
        const std::span<const float> weights = core.runtime.kernelLastWeights();
        if (weights.empty()) return nullptr;
        put(sampleCount, countOf(core.runtime.data().kernel.samples.size()));
        put(regionCount, countOf(core.runtime.data().kernel.regionCount));
        return weights.data();
    });
}

// --- The frame ------------------------------------------------------------------------------------

const std::int32_t* Core_DrawOrder(CoreModel* model, std::int32_t* count) {
    // The parameter hides the count template above within this function and in the others that
    // name it so.
    put(count, 0);
    return queryModel<const std::int32_t*>(model, nullptr,
                                           [&](CoreModel& core) { return handOut(core.runtime.drawOrder(), count); });
}

// Returns layer ids, as Core_DrawOrder does, so each can go straight into Core_LayerVertices.
const std::int32_t* Core_LayersChanged(CoreModel* model, std::int32_t* count) {
    put(count, 0);
    return queryModel<const std::int32_t*>(
        model, nullptr, [&](CoreModel& core) { return handOut(core.runtime.changedLayers(), count); });
}

const float* Core_LayerVertices(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    put(pointCount, 0);
    return queryModel<const float*>(model, nullptr, [&](CoreModel& core) {
        const auto vertices = core.runtime.layerVertices(layer);
        // A layer that isn't there and one without vertices share this refusal, so the caller
        // can't tell them apart by the result. The test also has to come before the dereference
        // below.
        if (!vertices || vertices->empty()) return refuse<const float*>(core, nullptr, "unknown layer or no mesh");
        return handOut(*vertices, pointCount, 2);
    });
}

const float* Core_LayerCageDeltas(CoreModel* model, std::int32_t layer, std::int32_t* pointCount) {
    put(pointCount, 0);
    return queryModel<const float*>(model, nullptr, [&](CoreModel& core) -> const float* {
        // Deltas come as two floats for each counted point, like the cage's rest positions.
        return handOut(core.runtime.layerCageDeltas(layer), pointCount, 2);
    });
}

const std::int32_t* Core_LayerClipTargets(CoreModel* model, std::int32_t layer, std::int32_t* count) {
    put(count, 0);
    return queryModel<const std::int32_t*>(model, nullptr, [&](CoreModel& core) -> const std::int32_t* {
        // Checked first so that a wrong id becomes an error, while a layer that has no clip
        // targets does not.
        if (!core.runtime.layer(layer)) return refuse<const std::int32_t*>(core, nullptr, kUnknownLayer);
        return handOut(core.runtime.layerClipTargets(layer), count);
    });
}

void Core_LayerTransform(CoreModel* model, std::int32_t layer, float* affine) {
    // The identity is written before anything can fail, so a caller who ignores errors still gets
    // a usable transform that leaves the layer in place. The array needs room for as many floats
    // as kIdentityPlacement has.
    if (affine) std::ranges::copy(kIdentityPlacement, affine);
    queryModel(model, 0, [&](CoreModel& core) {
        // The null check waits until here because refuse needs the model to record the error in.
        if (!affine) return refuse(core, 0, kBadArgument);
        const Placement* const placement = core.runtime.layerTransform(layer);
        if (!placement) return refuse(core, 0, kUnknownLayer);
        std::ranges::copy(*placement, affine);
        return 1;
    });
}

// Goes through driveModel and returns a status instead of an answer: kCoreOk, kCoreBadArgument for
// a missing target or kCoreUnknownName for a wrong layer. The target is reset first, so it holds
// no values from an earlier call.
std::int32_t Core_LayerAppearance(CoreModel* model, std::int32_t layer, CoreLayerAppearance* appearance) {
    if (appearance) *appearance = {};
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (!appearance) return refuse(core, kCoreBadArgument, kBadArgument);
        if (!core.runtime.layerAppearance(layer, *appearance)) return refuse(core, kCoreUnknownName, kUnknownLayer);
        return kCoreOk;
    });
}

// Returns 1 for a hit and 0 for none. A miss is an ordinary result without an error and leaves
// both outputs at -1. Either output may be left out, for example when only the layer matters.
std::int32_t Core_HitTest(CoreModel* model, float x, float y, std::int32_t* layer, std::int32_t* region) {
    put(layer, -1);
    put(region, -1);
    return queryModel(model, 0, [&](CoreModel& core) {
        const std::optional<LayerHit> hit = core.runtime.hitTest(x, y);
        if (!hit) return 0;
        put(layer, hit->layer);
        put(region, hit->region);
        return 1;
    });
}
