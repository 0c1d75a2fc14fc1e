/*
 * Turns the pixels of layers into adaptive meshes and hands them over as undoable commands. Both
 * ways in, remeshing and first meshes, meet in makeMeshes, which reserves the layers, lets a few
 * workers share one batch and builds commands from what is finished. Each wait may outlast the
 * service, the document or the layer, so the code looks again after it before it uses any of them.
 * A layer that fails or was edited drops out alone, while a change of document gives up the batch.
 */
#include "app/rig/mesh/remesh_service.h"

#include <algorithm>
#include <cmath>

#include <QScopeGuard>

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/notices/background_task_tracker.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/mesh/mesh_snapshot.h"

namespace quillo {

namespace {

constexpr int kSideBySide = 4;  // each holds the raw pixels of a layer

/// Two triangles that show the picture where it lies, as every layer begins.
bool hasFirstMesh(const DocumentState& document, int layer) {
    const LayerNode* const node = document.layers.layerNodeById(layer);
    const auto mesh = document.meshes.of(layer);
    // Six indices are two triangles. Rest points equal to the texture points mean that nobody has
    // reshaped them; a single moved corner makes this false.
    return node && mesh && (!node->boundaryIndices || node->boundaryIndices->empty()) && mesh->indices().size() == 6 &&
           mesh->restVertices() == mesh->uvs();
}

double coverageOf(const LayerPixelRecordPtr& record) {
    constexpr double kUsualCoverage = 0.6;
    if (!record) return kUsualCoverage;
    const LayerPixels& pixels = record->pixels();
    // A stored coverage spares the count over all pixels. With neither that nor raw pixels the
    // usual value stands in: a layer of 200 by 100 then counts as 12000 square units.
    return pixels.coverage ? *pixels.coverage : pixels.raw.isEmpty() ? kUsualCoverage : alphaCoverage(pixels.raw);
}

/// The pixels may be fewer than the layer has; the finished mesh is in the layer's own.
AdaptiveMeshJob jobFor(const LayerNode& layer, const LayerPixelRecord& record, QByteArray rgba, int padding,
                       double minSpacing, double maxSpacing) {
    constexpr double kMostPadding = 1 << 20;
    const double ratio = double(layer.width) / record.width();
    // A layer 200 wide with a picture 100 wide has scale 2, so padding 10 and spacing 10 both
    // become 5 picture pixels. A layer of no width falls back to 1, as the lengths are divided by
    // this.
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
    // The width becomes a double first, so that the product of large sides can't overflow an int.
    return adaptiveMeshDefaults(double(node->width) * node->height * coverageOf(context_.pixels.get(layer)));
}

/// A layer on its way to a new mesh.
struct RemeshService::Entry {
    int layer;
    std::shared_ptr<const LiveMeshRecord> mesh;  // that the new one takes the place of
    qint64 restVersion;
    LayerPixelRecordPtr picture{};  // that it is made from, whatever the working resolution
    std::optional<MeshSnapshot> made{};
};

// Shared by the workers, so it outlives whichever ends first. Entries before `begun` are taken;
// `done` counts those that are over, with or without a mesh.
struct RemeshService::Batch {
    RemeshValues values;
    std::vector<std::shared_ptr<Entry>> entries{};
    std::size_t begun = 0;
    std::size_t done = 0;
    std::optional<BusyTask> busy{};
};

Task<> RemeshService::remeshLayers(std::vector<int> layers, RemeshValues values) {
    co_await remesh(std::move(layers), values);
}

Task<bool> RemeshService::remeshLayer(int layer, RemeshValues values) { return remesh({layer}, values); }

Task<bool> RemeshService::remesh(std::vector<int> layers, RemeshValues values) {
    std::optional<NewMeshes> meshes = co_await makeMeshes(std::move(layers), values);
    // Null means that the batch was given up, empty that no layer came through; neither leaves an
    // undo step. For several layers, true means that at least one has a new mesh.
    if (!meshes || meshes->empty()) co_return false;
    context_.commands.push(asOneStep(std::move(*meshes)));
    co_return true;
}

Task<std::optional<NewMeshes>> RemeshService::firstMeshes(std::vector<int> layers) {
    // Layers that don't qualify are dropped here, so makeMeshes doesn't log them as skipped.
    std::erase_if(layers, [this](int layer) { return !canRemesh(layer) || !hasFirstMesh(context_.document, layer); });
    return makeMeshes(std::move(layers), {});
}

Task<std::optional<NewMeshes>> RemeshService::makeMeshes(std::vector<int> layers, RemeshValues values) {
    const auto batch = std::make_shared<Batch>(values);
    for (const int layer : layers) {
        const auto mesh = context_.document.meshes.of(layer);
        // The insertion comes last, so that a layer refused by the other tests is not marked as in
        // flight. It also fails for a layer listed twice, which thus gets one entry.
        if (mesh && canRemesh(layer) && inFlight_.insert(layer))
            batch->entries.push_back(std::make_shared<Entry>(layer, mesh, mesh->restVersion()));
        else logLine("[remeshLayer]", QStringLiteral("layer %1 cannot be remeshed — skipping").arg(layer));
    }
    const WeakGuard alive = guard_.watch();
    // Frees the layers on every way out, exceptions included. Without this they could not be
    // remeshed again. The set belongs to the service, hence the test.
    const auto end = qScopeGuard([&] {
        if (alive)
            for (const auto& entry : batch->entries) inFlight_.erase(entry->layer);
    });
    const int revision = context_.document.layers.documentRevision();
    tellProgress(*batch);
    std::vector<Task<>> workers;
    // All workers are created before the first is awaited; awaiting each in this loop would make
    // the layers in turn.
    for (int i = 0; i < kSideBySide; ++i) workers.push_back(work(batch));
    for (Task<>& worker : workers) co_await worker;
    if (!alive || context_.document.layers.documentRevision() != revision) co_return std::nullopt;

    // Comes before the checks and the new commands: an edit that was still open becomes its own
    // step, and the commands capture the state after it.
    context_.commands.commitOpenEdits();
    NewMeshes meshes;
    for (const auto& entry : batch->entries)
        if (entry->made && isUnchanged(*entry))
            meshes[entry->layer] = std::make_unique<RemeshCommand>(context_, entry->layer, std::move(*entry->made));
    co_return meshes;
}

/// Takes the next layer until none is left.
Task<> RemeshService::work(std::shared_ptr<Batch> batch) {
    const WeakGuard alive = guard_.watch();
    while (alive && batch->begun < batch->entries.size()) {
        // No co_await lies between the test of `begun` and this increment, so no other worker can
        // take the same entry in between.
        const std::shared_ptr<Entry> entry = batch->entries[batch->begun++];
        try {
            co_await makeMesh(entry, batch->values);
        } catch (...) {
            // Catching here keeps one layer's failure from ending the worker and the layers still
            // to come. Once the service is gone the document may be too, so null is passed.
            tellMeshFailure(alive ? &context_.document : nullptr,
                            "[remeshLayer] layer " + QByteArray::number(entry->layer));
        }
        ++batch->done;
        if (alive) tellProgress(*batch);
    }
}

Task<> RemeshService::makeMesh(std::shared_ptr<Entry> entry, RemeshValues values) {
    const int layer = entry->layer;
    // The layer may have waited behind others since makeMeshes looked at it.
    if (!canRemesh(layer)) co_return;  // any more
    const MeshSpacing standard = settingsOf(layer).standard;
    const double minSpacing = values.minSpacing.value_or(standard.minSpacing);
    // Follows the smallest spacing in use, given or standard, so that a caller who sets just that
    // one gets a matching pair.
    const double maxSpacing = values.maxSpacing.value_or(maxSpacingFor(minSpacing));
    const int padding = values.padding.value_or(int(std::lround(standard.padding)));
    logLine(QStringLiteral("[remeshLayer] layer %1").arg(layer),
            QStringLiteral("min=%1 max=%2 padding=%3").arg(minSpacing).arg(maxSpacing).arg(padding));

    const WeakGuard alive = guard_.watch();
    LayerPixelStore::RawPixels pixels = co_await context_.pixels.read(layer);
    // Must be set before isUnchanged, which compares with it. The finest picture is taken on both
    // sides, so a switch of working resolution doesn't count as an edit.
    entry->picture = finestOf(pixels.record);
    if (!alive || !isUnchanged(*entry)) co_return;
    AdaptiveMeshJob job = jobFor(*context_.document.layers.layerNodeById(layer), *pixels.record,
                                 std::move(pixels.bytes), padding, minSpacing, maxSpacing);
    std::optional<AdaptiveMeshResult> result = co_await runAdaptiveMeshJobInBackground(workers_, std::move(job));
    if (!result) co_return;
    // Checked before the conversion, which narrows the indices to 16 bits. The catch in work()
    // turns this into the user's warning.
    if (result->vertexCount() > kMostMeshVertices) throw MeshTooFineError(result->vertexCount());
    entry->made = MeshSnapshot::fromResult(std::move(*result), padding);
}

bool RemeshService::isUnchanged(const Entry& entry) const {
    // The entry shares ownership of the old mesh, so another mesh can't turn up at the same
    // address and pass for it. The rest version catches edits made within that same mesh.
    return canRemesh(entry.layer) && finestOf(context_.pixels.get(entry.layer)) == entry.picture &&
           context_.document.meshes.of(entry.layer) == entry.mesh && entry.mesh->restVersion() == entry.restVersion;
}

void RemeshService::tellProgress(Batch& batch) const {
    const int count = int(batch.entries.size());
    if (!tasks_ || count == 0) return;
    // Multiplied before the whole division: 5 of 12 gives 41, where dividing first would give 0
    // until the end.
    QString label =
        commonMessages().labelPercent(canvasMessages().remeshCountLayers(count), int(100 * batch.done / count));
    // The first call opens the task and later ones relabel it; it closes when the batch is
    // destroyed.
    if (batch.busy) batch.busy->setLabel(std::move(label));
    else batch.busy.emplace(*tasks_, std::move(label));
}

std::unique_ptr<DocumentCommand> asOneStep(NewMeshes meshes, std::unique_ptr<DocumentCommand> last) {
    if (meshes.empty()) return last;
    std::vector<std::unique_ptr<DocumentCommand>> steps;
    for (auto& [layer, mesh] : meshes) steps.push_back(std::move(mesh));
    // Goes after the meshes, so that a step such as binding finds them in place.
    if (last) steps.push_back(std::move(last));
    return std::make_unique<CompoundCommand>(std::move(steps));
}

}  // namespace quillo
