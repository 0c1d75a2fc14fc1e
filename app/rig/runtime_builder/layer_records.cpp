/*
 * Makes the layer chunks of a runtime model from the layer tree of a document. The collector walks
 * the tree from the end of each list, dissolves groups into their children and skips layers that
 * cover nothing. For each remaining layer it fills in look, mesh, picture and cage, in an order
 * that the later steps rely on. Pictures and cage bases gathered beforehand come in through the
 * payloads. A mesh or picture beyond the limits throws RuntimeBlobError, which ends the whole
 * collection.
 */
#include "app/rig/runtime_builder/layer_records.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "app/document/model/document_state.h"
#include "app/document/model/group_looks.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "app/l10n/document_messages.h"
#include "app/rig/ffd/ffd_basis.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

constexpr int kMostVertices = 65535;
constexpr int kLargestPictureSide = 16384;

RuntimeLayerKind runtimeKind(LayerKind kind) {
    switch (kind) {
        case LayerKind::pose: return RuntimeLayerKind::pose;
        case LayerKind::unifiedImage: return RuntimeLayerKind::unified;
        // Groups don't get here, as the collector goes into them instead of making a record.
        default: return RuntimeLayerKind::image;
    }
}

std::vector<int> ascending(const OrderedSet<int>& ids) {
    std::vector<int> sorted(ids.begin(), ids.end());
    std::sort(sorted.begin(), sorted.end());
    return sorted;
}

/// Whether the layer covers anything, in the numbers of a model file. With one that doesn't, the engine would
/// refuse the whole model.
bool coversAnything(const LayerNode& layer, const LayerChunkLook& look) {
    // Tested after the conversion, because a model holds floats: 1e39 is a finite double but too
    // large for a float. Likewise a scale of 1e-50 is above zero until it becomes a float.
    const auto isNumber = [](double value) { return std::isfinite(float(value)); };
    return layer.width >= 0 && layer.height >= 0 && float(look.scale) > 0 && float(look.scaleY) > 0 &&
           isNumber(look.scale) && isNumber(look.scaleY) && isNumber(look.rotation) && isNumber(look.tx) &&
           isNumber(look.ty);
}

class LayerRecordCollector {
public:
    LayerRecordCollector(DocumentState& document, const LayerPixelStore& pixels, const LayerPayloads& payloads)
        : document_(document), pixels_(pixels), payloads_(payloads), groups_(document.layers) {
        for (const KernelRegion& region : document.part<KernelRegionSet>().regions())
            for (const CageNodeRef& node : region.nodes)
                regionOfNode_.emplace(node, region.id);  // the first one counts
    }

    void collect(const LayerList& layers) {
        // Children take the place of their group: A, a group of B and C, then D give D, C, B, A.
        for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
            const LayerNode& node = **layer;
            if (const auto* group = layerAs<GroupLayer>(&node)) {
                collect(group->children);
            } else if (const LayerChunkLook look = lookOf(node); coversAnything(node, look)) {
                // A skipped layer can still be named among the parents or members of another
                // record, so users of those lists have to check that the id is present.
                records.push_back(buildLayerRecord(node, look));
            }
        }
    }

    std::vector<LayerChunk> records;

private:
    LayerChunk buildLayerRecord(const LayerNode& node, const LayerChunkLook& look) {
        LayerChunk record;
        record.id = node.id;
        record.kind = runtimeKind(node.kind());
        record.name = node.name;
        record.w = node.width;
        record.h = node.height;
        record.look = look;
        record.parents = ascending(document_.part<PoseBindings>().linkedIds(node.id));
        if (const auto* unified = layerAs<UnifiedImageLayer>(&node))
            record.members = ascending(unified->memberLayerIds);
        // addMesh has to run before addCage, which compares the basis with the number of vertices
        // at rest.
        addMesh(record);
        addPicture(record);
        addCage(record);
        return record;
    }

    LayerChunkLook lookOf(const LayerNode& node) {
        LayerLookNotifiers& looks = document_.layers.looks();
        // Placement comes from the node itself, the other values from the look notifiers. Opacity
        // and visibility also pass through the groups, which have no records that could carry
        // them.
        const QPointF offset = looks.offsetOf(node.id).value();
        return {.x = node.x,
                .y = node.y,
                .scale = node.scale,
                .scaleY = node.verticalScale(),
                .rotation = node.rotation,
                .opacity = groups_.shown(node.id, looks.opacityOf(node.id, node.opacity).value()),
                .visible = groups_.shown(node.id, looks.flagOf(node.id, node.isVisible).value()),
                .blend = looks.blendModeOf(node.id, node.blendMode()).value(),
                .tx = offset.x(),
                .ty = offset.y(),
                .clipTargets = looks.clipTargetsOf(node.id).value()};
    }

    void addMesh(LayerChunk& record) {
        const auto mesh = document_.meshes.of(record.id);
        if (!mesh) return;
        record.rest = mesh->restVertices();
        if (const std::size_t count = record.rest.size() / 2; count > kMostVertices)
            throw RuntimeBlobError(
                documentMessages().layerLayerHasVerticesVerticesTheRuntime(record.name, qint64(count)));
        record.indices.assign(mesh->indices().begin(), mesh->indices().end());

        // Meshes keep their texture coordinates in the layer's pixels.
        record.uvs.resize(record.rest.size());
        if (record.w <= 0 || record.h <= 0) return;
        const std::vector<float>& uvs = mesh->uvs();
        for (std::size_t i = 0; i + 1 < std::min(uvs.size(), record.uvs.size()); i += 2) {
            record.uvs[i] = uvs[i] / float(record.w);
            record.uvs[i + 1] = uvs[i + 1] / float(record.h);
        }
    }

    // A gathered picture goes before the one in the store, even if its record is null; the layer
    // then counts as having no picture.
    void addPicture(LayerChunk& record) {
        const auto gathered = payloads_.pictures.find(record.id);
        const bool isGathered = gathered != payloads_.pictures.end();
        const std::shared_ptr<const LayerPixelRecord> pixels =
            isGathered ? gathered->second.record : pixels_.get(record.id);
        if (!pixels) return;
        record.texW = pixels->width();
        record.texH = pixels->height();
        if (std::max(record.texW, record.texH) > kLargestPictureSide)
            throw RuntimeBlobError(
                documentMessages().layerLayerIsAWidthHeightPicture(record.name, record.texW, record.texH));
        // Multiplies the factor into the look, so this must run just once for a record.
        record.look.scale *= record.pictureScale().width();
        record.look.scaleY *= record.pictureScale().height();
        // A picture from the store gives the record its size but no texture.
        if (isGathered) record.texture = gathered->second.color;
    }

    void addCage(LayerChunk& record) {
        const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(record.id);
        if (!cage) return;
        for (int i = 0; i < cage->pointCount(); ++i) {
            const QPointF point = cage->controlPoints()[i];
            record.cageRest.push_back(float(point.x()));
            record.cageRest.push_back(float(point.y()));
            const auto region = regionOfNode_.find({record.id, i});
            // One entry for each control point, so that entry i belongs to the two floats of
            // cageRest from 2 * i on. -1 marks a node without a region.
            record.nodeRegion.push_back(region == regionOfNode_.end() ? -1 : region->second);
        }
        const auto found = payloads_.bases.find(record.id);
        if (found == payloads_.bases.end() || !found->second) return;
        const FfdBasis& basis = *found->second;
        // A basis is tied to the cage and mesh it was made for. One for 9 points and 25 vertices
        // is taken if the cage has 9 points and rest has 50 floats; otherwise the record goes
        // without.
        if (basis.controlCount == cage->pointCount() && std::size_t(basis.vertexCount) == record.rest.size() / 2)
            record.basis = basis.weights;
    }

    DocumentState& document_;
    const LayerPixelStore& pixels_;
    const LayerPayloads& payloads_;
    const GroupLooks groups_;
    std::unordered_map<CageNodeRef, int> regionOfNode_;
};

}  // namespace

std::vector<LayerChunk> collectLayerRecords(DocumentState& document, const LayerPixelStore& pixels,
                                            const LayerPayloads& payloads) {
    LayerRecordCollector collector(document, pixels, payloads);
    // Without an open layer tree the result is empty.
    if (const LayerDocument* tree = document.layers.document()) collector.collect(tree->rootLayers);
    return std::move(collector.records);
}

std::vector<QPointF> authoredCageDeltas(DocumentState& document, int layer, bool withDeparture) {
    const std::optional<KeptShape> shape = keptShapeOf(document, layer);
    // Pose layers give no deltas here even if a shape is kept for them, and an empty list also
    // means that there is no kept shape.
    if (!shape || layerAs<PoseLayerNode>(document.layers.layerNodeById(layer))) return {};
    return withDeparture ? wholeShapeOf(*shape) : shape->own;
}

}  // namespace quillo
