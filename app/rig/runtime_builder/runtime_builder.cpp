/*
 * Turns the open document into a list of chunks and that list into the bytes of a runtime model.
 * The live build makes its chunks at once and waits only for the writing; the export first gathers
 * whole pictures, normal maps and cage bases, then makes the chunks the same way and packs the
 * pictures into atlases. The document is read on the calling side, and background work gets chunks
 * or images. Since the document can change during each wait, both builds take a watch before the
 * first one and ask it afterwards.
 */
#include "app/rig/runtime_builder/runtime_builder.h"

#include <algorithm>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/animation/runtime/physics_payload.h"
#include "app/base/background.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "app/l10n/document_messages.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/runtime_builder/atlas_packing.h"
#include "app/rig/runtime_builder/driver_records.h"
#include "app/rig/runtime_builder/normal_map.h"
#include "app/stage/model/depth/depth_store.h"

namespace quillo {

namespace {

// Takes the records by value: a temporary is moved through, while a list that the caller still
// needs is copied and stays whole.
template <class Chunk>
void append(std::vector<RuntimeChunk>& chunks, std::vector<Chunk> records) {
    std::move(records.begin(), records.end(), std::back_inserter(chunks));
}

// Layers at rest get no record. That covers those without a cage too, since all_of is true for an
// empty list.
std::vector<BaseChunk> baseRecords(DocumentState& document, const std::vector<LayerChunk>& layers,
                                   bool withDepartures) {
    std::vector<BaseChunk> records;
    for (const LayerChunk& layer : layers) {
        std::vector<QPointF> deltas = authoredCageDeltas(document, layer.id, withDepartures);
        const bool isAtRest = std::all_of(deltas.begin(), deltas.end(), [](QPointF delta) { return delta.isNull(); });
        if (!isAtRest) records.push_back({layer.id, std::move(deltas)});
    }
    return records;
}

// Goes through a map so that the records come out by rising layer id, whatever order models() has.
// Models that give no payload, such as one without nodes, are left out.
std::vector<PhysicsChunk> physicsRecords(DocumentState& document) {
    std::map<int, PhysicsChunk> records;
    for (const auto& [layer, model] : document.part<PhysicsModelStore>().models())
        if (auto record = buildLivePhysicsPayload(model, document.part<MeshStore>()))
            records[layer] = std::move(*record);
    std::vector<PhysicsChunk> sorted;
    for (auto& [layer, record] : records) sorted.push_back(std::move(record));
    return sorted;
}

// Scaling comes before resampling, so that where pixels are mixed the deeper ones weigh more.
// Flattening comes last and replaces the colours only, which is why flat light needs the cut as
// well: its depth is kept.
QByteArray cutNormalMap(const QImage& baked, QRectF area, QSize size, bool isFlat) {
    QByteArray map = resampleBilinear(scaledNormals(baked), area, size);
    if (isFlat) flattenNormals(map);
    return map;
}

/// A layer's part of the document's baked normals and depth, as large as its picture. Empty when it isn't lit
/// or has none.
Task<QByteArray> normalMapOf(DocumentState& document, int layer, QSize size) {
    // All that is needed of the document is read before the only wait; neither the node nor the
    // iterator is used after it.
    const auto& baked = document.part<DepthStore>().layers();
    const auto found = baked.find(layer);
    const LayerNode* const node = document.layers.layerNodeById(layer);
    const LayerLight light = document.layers.looks().lightModeOf(layer).value();
    if (found == baked.end() || found->second.image.isNull() || !node || light == LayerLight::off)
        co_return QByteArray();

    // The baked picture covers the whole document, so the area is in shares of the document's
    // size. An unscaled 40 x 40 layer at (30, 0) in a document of 200 x 100 gives x 0.15, y 0,
    // width 0.2 and height 0.4.
    const double width = document.layers.document()->width, height = document.layers.document()->height;
    const QRectF area(node->x / width, node->y / height, node->width * node->scale / width,
                      node->height * node->verticalScale() / height);
    Task<QByteArray> cutting =
        runInBackground(cutNormalMap, found->second.image, area, size, light == LayerLight::flat);
    co_return co_await cutting;
}

// Packing has to come first, as it changes the chunks that are then written.
QByteArray writeExport(std::vector<RuntimeChunk> chunks) {
    packAtlases(chunks);
    return writeRuntimeBlob(chunks);
}

}  // namespace

// Chunks, inputs and generations are all read before the first wait, so they describe the same
// state of the document. Without payloads the layers carry neither pictures nor bases.
Task<std::optional<RuntimeModelBytes>> RuntimeModelBuilder::buildLive() {
    if (!document_.layers.document()) co_return std::nullopt;
    const std::function<bool()> isStillOpen = watchDocument();
    const std::optional<TrainedKernel> kernel = trainedKernel();
    std::vector<RuntimeChunk> chunks = buildRuntimeChunks({}, kernel, false);  // the live rig gets the departures apart
    // Has to be taken here, because the chunks are moved away for writing below.
    RuntimeModelBytes model{.inputs = liveInputsOf(chunks)};
    model.inputs.poseKeyframes = document_.part<PoseKeyframeStore>().generation();
    model.inputs.eyeKeyframes = document_.part<EyeKeyframeStore>().generation();
    if (kernel) model.inputs.training = kernel->training;
    Task<RuntimeBlob> writing = buildRuntimeBlob(std::move(chunks));
    const RuntimeBlob blob = co_await writing;
    // The builder itself may be gone by now, so nothing of it is touched before this check.
    if (!isStillOpen()) co_return std::nullopt;
    model.bytes = blob.bytes;
    model.structureHash = quint64(blob.structureHash);
    co_return model;
}

// Nothing of the document goes into the chunks until gathering is done, so edits made during that
// long wait are still in the export.
Task<std::optional<QByteArray>> RuntimeModelBuilder::buildExport(std::function<void(TrainedKernel&)> edit) {
    if (!document_.layers.document()) co_return std::nullopt;
    const std::function<bool()> isStillOpen = watchDocument();
    // Called only for what it throws; the records are made again below, from the document as it is
    // then.
    collectLayerRecords(document_, pixels_);  // a layer that no model can hold is told before the long work
    Task<std::optional<LayerPayloads>> gathering = gatherPayloads();
    std::optional<LayerPayloads> payloads = co_await std::move(gathering);
    if (!payloads) co_return std::nullopt;
    // Held only while the chunks are made, with no wait in between, so what is put aside is back
    // before the background work starts.
    std::shared_ptr<const void> aside = putAside();
    std::optional<TrainedKernel> kernel = trainedKernel();
    // Changes the kernel of this build before its record is made. Without a kernel, `edit` isn't
    // called.
    if (kernel && edit) edit(*kernel);
    std::vector<RuntimeChunk> chunks = buildRuntimeChunks(*payloads, kernel, true);
    aside.reset();
    // Depth chunks share their bytes with the payloads, as copies of a QByteArray do; letting go
    // here leaves the chunks as owners.
    payloads.reset();
    Task<QByteArray> writing = runInBackground(writeExport, std::move(chunks));
    QByteArray bytes = co_await std::move(writing);
    if (!isStillOpen()) co_return std::nullopt;
    co_return bytes;
}

// Besides dropping the bindings as reset() does, renews the guard that the watches of running
// builds come from.
void RuntimeModelBuilder::dispose() {
    guard_.renew();
    bindings_.clear();
}

// Needs an open document. There is no wait in here, so all chunks belong to one state of it. The
// layer list made first is handed to the steps that refer to layers, which lets them leave out
// records of layers that the model doesn't have.
std::vector<RuntimeChunk> RuntimeModelBuilder::buildRuntimeChunks(const LayerPayloads& payloads,
                                                                  const std::optional<TrainedKernel>& kernel,
                                                                  bool withDepartures) {
    const std::vector<LayerChunk> layers = collectLayerRecords(document_, pixels_, payloads);
    const LayerDocument& tree = *document_.layers.document();

    std::vector<RuntimeChunk> chunks{DocChunk{tree.width, tree.height}};
    // A copy goes in, since the steps below still read the list.
    append(chunks, layers);
    for (const LayerChunk& layer : layers) {
        const auto picture = payloads.pictures.find(layer.id);
        if (picture != payloads.pictures.end() && !picture->second.normalMap.isEmpty())
            chunks.push_back(DepthChunk{layer.id, layer.texW, layer.texH, picture->second.normalMap});
    }
    append(chunks, baseRecords(document_, layers, withDepartures));
    append(chunks, bindings_.collectTransportBindings(layers));
    append(chunks, bindings_.collectMemberBindings(layers));
    append(chunks, poseRecords(document_, layers));
    append(chunks, expressionRecords(document_));
    append(chunks, parameterRecords(document_.part<KeyPackageList>()));
    append(chunks, clipRecords(document_, layers));
    // A kernel may still give no record; the model then has none, as if it weren't trained.
    if (kernel)
        if (auto record = kernelRecord(*kernel, document_.part<KernelRegionSet>()))
            chunks.push_back(std::move(*record));
    append(chunks, eyePoseRecords(document_.part<EyeKeyframeStore>(), layers));
    append(chunks, physicsRecords(document_));
    return chunks;
}

// Waits for the bases of all cages, then reads pictures one at a time until a full search finds
// none missing or outdated. No wait follows that last search, so what is returned fits the
// document as it is at that moment.
Task<std::optional<LayerPayloads>> RuntimeModelBuilder::gatherPayloads() {
    const std::function<bool()> isStillOpen = watchDocument();
    // All builds are started before the first is awaited. Only layer ids are handed on; the cages
    // are asked for anew at the end, as they may change meanwhile.
    std::vector<Task<bool>> builds;
    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer())
        builds.push_back(bases_.ensureBasis(cage->layerId()));
    for (Task<bool>& build : builds) co_await build;
    if (!isStillOpen()) co_return std::nullopt;

    // Whole pictures, whatever the working resolution shows. Those that were edited while others were read are read again,
    // so that all belong together.
    LayerPayloads payloads;
    // Missing means never read, or read from a record that is no longer the finest one. Layers
    // that left the document don't count; otherwise the `continue` below would come back to them
    // forever.
    const auto isMissing = [&](const auto& entry) {
        const auto found = payloads.pictures.find(entry.first);
        return document_.layers.layerNodeById(entry.first) &&
               (found == payloads.pictures.end() || found->second.record != finestOf(entry.second));
    };
    // The search starts over after each picture, because the records may have changed during the
    // wait. Only the id is kept across it, no iterator.
    for (;;) {
        const auto& records = pixels_.records();
        const auto missing = std::find_if(records.begin(), records.end(), isMissing);
        if (missing == records.end()) break;
        const int layer = missing->first;
        Task<LayerPixelStore::RawPixels> reading = pixels_.read(layer);
        LayerPixelStore::RawPixels color;
        try {
            color = co_await std::move(reading);
            const LayerPixelRecordPtr finest = finestOf(color.record);
            // The read may give a coarser record than the finest; then the bytes are replaced, so
            // that bytes and record always go together.
            if (finest != color.record) color.bytes = co_await finest->rawBytes();
            color.record = finest;
        } catch (const DamagedPixelsError&) {
            // The damage is only noted here. It is reported further down, once it is known that
            // the document is still open and still has the layer.
            color.record.reset();
        }
        if (!isStillOpen()) co_return std::nullopt;
        // Looked up after the wait, since the layer may have been deleted during the reading.
        const LayerNode* const node = document_.layers.layerNodeById(layer);
        if (!node) continue;
        const LayerPixelRecordPtr record = color.record;
        if (!record) throw RuntimeBlobError(documentMessages().thePictureOfLayerIsDamaged(node->name));
        Task<QByteArray> cutting = normalMapOf(document_, layer, {record->width(), record->height()});
        QByteArray normalMap = co_await std::move(cutting);
        if (!isStillOpen()) co_return std::nullopt;
        // Replaces an outdated picture of the same layer, and the next search compares its record
        // again.
        payloads.pictures[layer] = {record, std::move(color.bytes), std::move(normalMap)};
    }
    refuseLostPictures();

    for (const Cage* cage : document_.part<MeshStore>().cagesByLayer())
        payloads.bases[cage->layerId()] = bases_.basisFor(cage->layerId(), *cage);
    co_return std::move(payloads);
}

// Stops the export at the first lost picture, with the same text as for a damaged one. Needs an
// open document.
void RuntimeModelBuilder::refuseLostPictures() const {
    for (const ImageLayer* layer : pixelLayers(document_.layers.document()->rootLayers))
        if (pixels_.isLost(layer->id))
            throw RuntimeBlobError(documentMessages().thePictureOfLayerIsDamaged(layer->name));
}

/// Tells whether this object still lives and has the same document open.
std::function<bool()> RuntimeModelBuilder::watchDocument() const {
    // `alive` is asked first: with the builder gone, `this` must not be followed to the document.
    // The revision is the one at the time of the call, so a watch has to be taken before the wait
    // that it guards.
    return [this, alive = guard_.watch(), revision = document_.layers.documentRevision()] {
        return alive && document_.layers.documentRevision() == revision;
    };
}

}  // namespace quillo
