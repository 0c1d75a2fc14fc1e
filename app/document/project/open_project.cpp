/*
 * Replaces the open document with the contents of a project bundle. openProject clears the old
 * data, installs the layer tree, gives the layers their meshes and pixels, reads the record
 * sections and the tracker data, and then repairs the records as a whole. Each stage needs the one
 * before it: the readers look layers up by id, and the repairs compare records from several
 * stores. Two helpers work apart from this, one filling gaps in an autosave's textures and one
 * deriving the working resolution from the pixels.
 */
#include "app/document/project/open_project.h"

#include <algorithm>
#include <cmath>

#include "app/animation/model/apply_cage_merges.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model_store.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/files/bundle/project_sections.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/commands/capture_look.h"
#include "app/rig/commands/stored_deltas.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/pose_loading.h"
#include "app/rig/model/poses/special_layers.h"
#include "app/stage/model/depth/depth_store.h"
#include "app/tracker/library/calibration_pairs.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

template <class Step>
auto orDamaged(const char* what, Step&& step) {
    // Only JSON errors are turned into a damaged bundle, with the name of the section in the
    // message. Other exceptions pass through unchanged.
    try {
        return step();
    } catch (const JsonError& error) {
        throw BundleDamagedException(
            QStringLiteral("%1 is unreadable (%2)").arg(QLatin1StringView(what), QString::fromUtf8(error.what())));
    }
}

// These stores go by layer id, and the new project may use the same ids. A layer that comes
// without a mesh or pixels would otherwise keep those of the previous document.
void clearDocument(DocumentState& document, LayerPixelStore& pixels) {
    document.selection.select(std::nullopt);
    document.selection.setPoints({}, {});
    document.meshes.clear();
    pixels.clear();
    document.part<MeshStore>().clear();
    document.part<DepthStore>().clear();
}

/// An older project has its pose layers and unified images apart from the artwork's layers, and shows only the
/// artwork's layers that it knows.
void completeOldTree(LayerModel& layers, const ProjectBundle& bundle) {
    const JsonRecord sections(bundle.sections);
    // Collects the layers that may stay: those with a record in the bundle, and the ones added
    // below. With records for 1 and 2 and a pose layer 40, an artwork layer 3 is dropped at the
    // end.
    OrderedSet<int> known;
    for (const BundleLayerRecord& layer : bundle.layers) known.insert(layer.layerId);
    for (const auto& [key, flag] :
         {std::pair{"poseLayers", "isPose"}, std::pair{"unifiedImageLayers", "isUnifiedImage"}})
        for (Json json : sections.list(key)) {
            if (!json.is_object()) throwJsonType("an object", json);
            // The old lists don't say in each entry what kind it is, so the flag is added to this
            // copy before a node is made of it.
            json[flag] = true;
            auto layer = layerNodeFromJson(json);
            // Removes a layer that has this id already, as two nodes with one id couldn't be told
            // apart.
            layers.takeLayer(layer->id);
            known.insert(layer->id);
            // Inserting at the front of the top level reverses the lists: a later entry comes
            // before an earlier one, and unified images before pose layers.
            layers.insertLayer(std::move(layer), std::nullopt, 0);
        }
    pruneMissingLayers(layers, known);
}

/// Null for a layer without a mesh.
const LiveMeshRecord* openMesh(DocumentState& document, const BundleMesh& mesh, const LayerNode& layer) {
    // Vertices are pairs of numbers, so an odd one at the end is dropped: 7 values give 3 points.
    const std::size_t size = mesh.vertices.size() / 2 * 2;
    if (size == 0) return nullptr;
    const LayerDocument& tree = *document.layers.document();
    const bool isImage = layer.kind() == LayerKind::image;
    // The mesh of an image is laid out in the size of the document, that of another layer in its
    // own size.
    LiveMeshRecord& record =
        document.meshes.create(layer.id, isImage ? tree.width : layer.width, isImage ? tree.height : layer.height);
    record.setVertices({mesh.vertices.begin(), mesh.vertices.begin() + std::ptrdiff_t(size)},
                       mesh.uvs.size() == size ? mesh.uvs : std::vector<float>(),
                       {mesh.indices.begin(), mesh.indices.end()});
    if (mesh.restVertices.size() == size) record.setRestVertices(mesh.restVertices);
    return &record;
}

void openLayer(DocumentState& document, LayerPixelStore& pixels, const BundleLayerRecord& record,
               const MeshUpload& uploadMesh) {
    LayerNode* layer = document.layers.layerNodeById(record.layerId);
    if (!layer) return;
    if (record.boundaryIndices) layer->boundaryIndices = record.boundaryIndices;
    if (record.meshPadding) layer->meshPadding = *record.meshPadding;
    const LiveMeshRecord* mesh = openMesh(document, record.mesh, *layer);
    applyVertexList(document, layer->id);
    if (layer->kind() != LayerKind::image) return;
    // Comes after applyVertexList, so the callback gets the vertices with the layer's placement
    // applied. It may be empty, as in a document without an engine.
    if (mesh && uploadMesh) uploadMesh(layer->id, *mesh);
    if (record.hasPixels()) pixels.putRecord(layer->id, std::make_shared<LayerPixelRecord>(record.texture));
}

OrderedSet<int> idsOf(const LayerList& layers) {
    OrderedSet<int> ids;
    forEachLayer(layers, [&](const LayerNode& layer) { ids.insert(layer.id); });
    return ids;
}

/// The tracker's records have cage offsets, too.
void updateTrackerDeltas(DocumentState& document, const std::function<void(LayerDeltas&)>& edit) {
    // Edits copies and puts the whole lists back, since the stores are changed through replaceAll.
    auto& calibration = document.part<CalibrationPairs>();
    std::vector<CalibrationPair> pairs = calibration.pairs();
    for (CalibrationPair& pair : pairs) edit(pair.layerCageDeltas);
    calibration.replaceAll(std::move(pairs));
    auto& library = document.part<MocapLibrary>();
    TrackerDataSet data = library.data();
    for (TrackedKeyframe& keyframe : data.keyframes)
        if (keyframe.cagePose) edit(keyframe.cagePose->layerCageDeltas);
    library.replaceAll(std::move(data));
}

/// The ids of deleted layers are given again: the next new layer would get what is left of them.
void dropRecordsOfOtherLayers(DocumentState& document, const OrderedSet<int>& layerIds) {
    prunePoseRecords(document, layerIds);
    document.part<ExpressionList>().pruneLayers(layerIds);
    document.part<MeshStore>().pruneLayers(layerIds);
    document.part<JointRigStore>().pruneLayers(layerIds);
    document.part<ClipStore>().pruneLayers(layerIds);
    updateTrackerDeltas(document, [&](LayerDeltas& deltas) { retainLayers(deltas, layerIds); });

    auto& physics = document.part<PhysicsModelStore>();
    // The ids are gathered first because removing a model changes the map that the loop would be
    // walking through.
    std::vector<int> bodies;
    for (const auto& [layerId, model] : physics.models()) bodies.push_back(layerId);
    for (const int layerId : bodies)
        if (!layerIds.contains(layerId)) physics.set(layerId, std::nullopt);

    for (const int layerId : layerIds) {
        auto& clipTargets = document.layers.looks().clipTargetsOf(layerId);
        std::vector<int> targets = clipTargets.value();
        // A layer that stays may still clip to one that is gone: targets 2 and 9 become 2 when
        // there is no layer 9.
        std::erase_if(targets, [&](int target) { return !layerIds.contains(target); });
        clipTargets.set(std::move(targets));
    }
}

void mergeCages(DocumentState& document) {
    const auto merges =
        applyCageMerges(document.part<MeshStore>(), document.part<JointRigStore>(), document.part<PhysicsModelStore>());
    for (const CageMergeResult& merge : merges) {
        std::vector<StoredDeltas> lists = storedDeltasOfLayer(document, merge.layerId);
        // A merged cage has other handles than before, so offsets stored for the layer have to be
        // extended to match. Lists for which extend gives false are taken out here, and the rest
        // are written back.
        std::erase_if(lists, [&](StoredDeltas& list) { return !merge.extend(list.deltas); });
        putStoredDeltas(document, merge.layerId, lists);
        logLine("loadProject", QStringLiteral("layer %1: %2 cages merged into %3")
                                   .arg(merge.layerId)
                                   .arg(merge.offsets.size() - 1)
                                   .arg(merge.cageId));
    }
}

/// Drops what refers to records that the project doesn't have, and brings old forms up to date.
void completeRecords(DocumentState& document, bool isAutosave) {
    auto& meshes = document.part<MeshStore>();
    auto& expressions = document.part<ExpressionList>();
    auto& packages = document.part<KeyPackageList>();

    document.part<AuthoredOffsets>().giveToCages(document);
    // Pruning comes before the merges and the completion of poses, so these don't work on records
    // of layers that are gone.
    dropRecordsOfOtherLayers(document, idsOf(document.layers.document()->rootLayers));
    document.part<PhysicsModelStore>().resolveLegacyReferences(meshes);
    // Has to come before the base deltas are completed below, because merging changes the cages
    // that they are made for.
    mergeCages(document);
    completePoseLayers(document, isAutosave);

    ensureBase(document);
    // Old samples may bring expressions of their own. They must be in the list before its ids are
    // used for pruning, or references to them would be dropped as unknown.
    packages.adoptLegacySamples(expressions, [](qint64 number) { return poseMessages().expressionNumber(number); });
    expressions.ensureBaseDeltas(meshes, document.layers);
    packages.pruneReferences(document.part<KernelRegionSet>().ids(), expressions.ids());
    document.part<PairList>().retainExpressions(expressions.ids());
}

}  // namespace

// Gives nothing when the project has no tree of its own. The caller then has to supply one to
// openProject, which completes it from the older sections.
std::optional<LayerDocument> layerTreeOf(const ProjectBundle& bundle) {
    return orDamaged("docTree", [&]() -> std::optional<LayerDocument> {
        const Json* tree = JsonRecord(bundle.sections).value("docTree");
        return tree ? std::optional(LayerDocument::fromJson(*tree)) : std::nullopt;
    });
}

void openProject(DocumentState& document, LayerPixelStore& pixels, const ProjectSections& sections,
                 const ProjectBundle& bundle, LayerDocument tree, const MeshUpload& uploadMesh) {
    // The previous document is gone from here on, also when a later step throws.
    clearDocument(document, pixels);
    document.layers.setDocument(std::move(tree));
    if (!JsonRecord(bundle.sections).has("docTree"))
        orDamaged("rig/pose.json", [&] { completeOldTree(document.layers, bundle); });
    for (const BundleLayerRecord& layer : bundle.layers) openLayer(document, pixels, layer, uploadMesh);

    // Comes after the layers and their meshes: saved looks are applied to layers found by id, and
    // a saved scale or rotation updates the vertices.
    orDamaged("project.json", [&] { sections.read(document, bundle.sections); });
    // Has to be in place before completeRecords, which also removes the offsets of missing layers
    // from the tracker's keyframes.
    document.part<MocapLibrary>().replaceAll(bundle.tracker);
    completeRecords(document, bundle.recoveryOf.has_value());
}

std::set<int> fillMissingTextures(ProjectBundle& autosave, const std::map<int, DeflatedBytes>& textures) {
    std::set<int> filled;
    for (BundleLayerRecord& layer : autosave.layers) {
        const auto found = textures.find(layer.layerId);
        if (layer.hasPixels() || found == textures.end()) continue;
        // The texture is taken only if its size is the one that the layer's pixel dimensions call
        // for. One of another size would not fit the record, so the layer stays without pixels and
        // out of the result.
        if (layer.texture.width <= 0 || layer.texture.height <= 0 ||
            found->second.size != quint64(layer.texture.rawSize()))
            continue;
        layer.texture.compressed = found->second.data;
        // The checksum belongs to the data and has to change with it.
        layer.texture.crc32 = found->second.crc32;
        filled.insert(layer.layerId);
    }
    return filled;
}

int derivedWorkingResolution(const LayerModel& layers, const LayerPixelStore& pixels) {
    if (!layers.document()) return layers.workingResolution();
    // The first image layer with pixels decides. A width of 16 over 8 pixels gives 2, and 20 over
    // 8 is rounded from 2.5 to 3. Without such a layer the model's present value is kept.
    for (const ImageLayer* layer : pixelLayers(layers.document()->rootLayers))
        if (const LayerPixelRecordPtr record = pixels.get(layer->id))
            return std::clamp(int(std::lround(double(layer->width) / record->width())), 1, 256);
    return layers.workingResolution();
}

}  // namespace quillo
