#include "app/rig/mesh/remesh_service.h"

#include <algorithm>
#include <cmath>

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/mesh_snapshot.h"

namespace quillo {

namespace {

/// Marks a layer as being worked on, for as long as its service lives.
class InFlight {
public:
    InFlight(OrderedSet<int>& layers, int layer, WeakGuard alive) : layers_(layers), layer_(layer), alive_(alive) {
        layers_.insert(layer_);
    }
    ~InFlight() {
        if (alive_) layers_.erase(layer_);
    }
    InFlight(const InFlight&) = delete;
    InFlight& operator=(const InFlight&) = delete;

private:
    OrderedSet<int>& layers_;
    const int layer_;
    const WeakGuard alive_;
};

double coverageOf(const LayerPixelRecordPtr& record) {
    constexpr double kUsualCoverage = 0.6;
    if (!record) return kUsualCoverage;
    const LayerPixels& pixels = record->pixels();
    return pixels.coverage ? *pixels.coverage : pixels.raw.isEmpty() ? kUsualCoverage : alphaCoverage(pixels.raw);
}

/// The pixels may be fewer than the layer has; the finished mesh is in the layer's own.
AdaptiveMeshJob jobFor(const LayerNode& layer, const LayerPixelRecord& record, QByteArray rgba, int padding,
                       double minSpacing, double maxSpacing) {
    constexpr double kMostPadding = 1 << 20;
    const double ratio = double(layer.width) / record.width();
    const double scale = ratio > 0 ? ratio : 1;
    return {.rgba = std::move(rgba),
            .width = record.width(),
            .height = record.height(),
            .padding = int(std::clamp(std::round(padding / scale), 1.0, kMostPadding)),
            .minSpacing = minSpacing / scale,
            .maxSpacing = maxSpacing / scale,
            .followEdge = false,
            .scale = scale};
}

}  // namespace

bool RemeshService::canRemesh(int layer) const {
    return layerAs<ImageLayer>(context_.document.layers.layerNodeById(layer)) && context_.pixels.contains(layer);
}

AdaptiveMeshSettings RemeshService::settingsOf(int layer) const {
    const LayerNode* node = context_.document.layers.layerNodeById(layer);
    if (!node) return adaptiveMeshDefaults(0);
    return adaptiveMeshDefaults(double(node->width) * node->height * coverageOf(context_.pixels.get(layer)));
}

Task<bool> RemeshService::remeshLayer(int layer, RemeshValues values) {
    if (!canRemesh(layer) || inFlight_.contains(layer)) {
        logLine("[remeshLayer]", QStringLiteral("layer %1 cannot be remeshed — skipping").arg(layer));
        co_return false;
    }
    const MeshSpacing standard = settingsOf(layer).standard;
    const double minSpacing = values.minSpacing.value_or(standard.minSpacing);
    const double maxSpacing = values.maxSpacing.value_or(maxSpacingFor(minSpacing));
    const int padding = values.padding.value_or(int(std::lround(standard.padding)));
    logLine(QStringLiteral("[remeshLayer] layer %1").arg(layer),
            QStringLiteral("min=%1 max=%2 padding=%3").arg(minSpacing).arg(maxSpacing).arg(padding));

    const WeakGuard alive = guard_.watch();
    const InFlight inFlight(inFlight_, layer, alive);
    LayerPixelStore::RawPixels pixels = co_await context_.pixels.read(layer);
    const LayerPixelRecordPtr record = pixels.record;
    const auto isUnchanged = [&] { return alive && canRemesh(layer) && context_.pixels.get(layer) == record; };
    if (!isUnchanged()) co_return false;
    AdaptiveMeshJob job = jobFor(*context_.document.layers.layerNodeById(layer), *record, std::move(pixels.bytes), padding,
                                 minSpacing, maxSpacing);
    std::optional<AdaptiveMeshResult> result = co_await runAdaptiveMeshJobInBackground(workers_, std::move(job));
    if (!result || !isUnchanged() || !context_.document.meshes.of(layer)) co_return false;
    if (result->vertexCount() > kMostMeshVertices) {
        const MeshTooFineError refusal(result->vertexCount());
        context_.document.part<MeshNotices>().warning.notify(QString::fromUtf8(refusal.what()));
        co_return false;
    }
    context_.commands.commitOpenEdits();
    context_.commands.push(
        std::make_unique<RemeshCommand>(context_, layer, MeshSnapshot::fromResult(std::move(*result), padding)));
    co_return true;
}

Task<> RemeshService::remeshLayers(std::vector<int> layers) {
    const WeakGuard alive = guard_.watch();
    const RemeshValues own;
    for (const int layer : layers) {
        co_await remeshLayer(layer, own);
        if (!alive) co_return;
    }
}

}  // namespace quillo
