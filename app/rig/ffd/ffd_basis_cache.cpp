/*
 * Keeps one basis for each layer, recognised by a hash of the mesh at rest and the cage's shape. A
 * caller gets it either at once through basisFor() or by waiting for ensureBasis(), and both end
 * in adoptBuild(), which hands the build to the engine before anything is recorded. Outlines for
 * several cages take a separate way through ensureMultiLoop(), but share the record of what the
 * engine holds. Dropping a layer's guard in `builds_` makes builds under way come to nothing when
 * they return.
 */
#include "app/rig/ffd/ffd_basis_cache.h"

#include <algorithm>

#include <QCoroFuture>
#include <QHashFunctions>
#include <QPromise>

#include "app/base/guarded.h"
#include "app/base/listed.h"
#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/engine/bindings/engine_values.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/geometry/layer_geometry.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

// Leaves out the cage's offsets, so that dragging its points keeps the basis. Points, edges and
// breakpoints all count.
std::uint64_t hashOf(const Cage& cage) {
    std::size_t hash = qHashMulti(0, cage.id(), cage.pointCount());
    // The size goes in with each edge, so that the same points divided otherwise among edges are
    // told apart.
    for (const CageEdge& edge : cage.edges())
        hash = qHashMulti(hash, edge.size(), qHashRange(edge.begin(), edge.end()));
    const auto& breakpoints = cage.breakpoints();
    hash = qHashMulti(hash, breakpoints.size(), qHashRange(breakpoints.begin(), breakpoints.end()));
    for (const QPointF point : cage.controlPoints()) hash = qHashMulti(hash, point.x(), point.y());
    return hash;
}

template <class Value>
std::size_t hashOfBytes(const std::vector<Value>& values) {
    // The number of values serves as the seed.
    return qHashBits(values.data(), values.size() * sizeof(Value), values.size());
}

// Vertices without triangles don't count as a mesh here.
bool hasMesh(const LiveMeshRecord* mesh) { return mesh && !mesh->restVertices().empty() && !mesh->indices().empty(); }

std::vector<std::int32_t> wideIndices(const LiveMeshRecord& mesh) {
    return {mesh.indices().begin(), mesh.indices().end()};
}

}  // namespace

FfdBasisCache::FfdBasisCache(DocumentState& document, EngineSessionHolder& session, const EngineWorkerService* workers)
    : document_(document), session_(session), workers_(workers) {}

// Hashes

std::uint64_t FfdBasisCache::meshHash(int layer) const {
    const auto mesh = document_.meshes.of(layer);
    if (!mesh) return 0;
    // The bytes are hashed again only when the record or one of its versions has changed. Versions
    // alone wouldn't do, as a new record can have the same ones; a record that is gone locks to
    // null and so never matches.
    MeshHash& known = meshHashes_[layer];
    if (known.mesh.lock() != mesh || known.version != mesh->version() || known.restVersion != mesh->restVersion())
        known = {mesh, mesh->version(), mesh->restVersion(),
                 qHashMulti(1, hashOfBytes(mesh->restVertices()), hashOfBytes(mesh->indices()))};
    return known.hash;
}

std::uint64_t FfdBasisCache::contentHash(int layer, CageList cages) const {
    std::size_t hash = meshHash(layer);
    // Each hash seeds the next, so the order of the cages counts. With one cage the result equals
    // cageHash().
    for (const Cage* cage : cages) hash = qHashMulti(hash, hashOf(*cage));
    return hash;
}

std::uint64_t FfdBasisCache::cageHash(int layer, const Cage& cage) const {
    const Cage* const cages[] = {&cage};
    return contentHash(layer, cages);
}

// Bases

std::shared_ptr<const FfdBasis> FfdBasisCache::basisFor(int layer, const Cage& cage) {
    // The present basis is returned as the same object, without a new generation or revision.
    if (hasBasis(layer, cageHash(layer, cage))) return entries_.at(layer).basis;
    const auto input = buildInput(layer, cage);
    const auto build = input ? buildFfdBasisNative(session_.bindings(), *input) : FfdBasisBuild();
    return build ? adoptBuild(layer, cage, build) : nullptr;
}

bool FfdBasisCache::isCurrent(int layer) const {
    const Cage* cage = onlyCageOf(layer);
    return cage && hasBasis(layer, cageHash(layer, *cage));
}

// The cage is looked up again after the wait, because an edit meanwhile may have replaced it.
Task<bool> FfdBasisCache::ensureBasis(int layer) {
    const Cage* cage = onlyCageOf(layer);
    if (!cage) co_return false;
    const std::uint64_t hash = cageHash(layer, *cage);
    if (hasBasis(layer, hash)) co_return true;
    if (const auto pending = pending_.find(layer); pending != pending_.end() && pending->second.hash == hash) {
        // Copied, since the entry in `pending_` may be erased while this call waits. Whoever joins
        // a build gets its result, even when that is false.
        const QFuture<bool> done = pending->second.done;
        co_return co_await done;
    }
    auto input = buildInput(layer, *cage);
    if (!input) co_return false;

    // Becomes false once forgetLayer() or dispose() drops the guard, or the cache itself is gone.
    const WeakGuard isWanted = builds_[layer].watch();
    QPromise<bool> promise;
    promise.start();
    // Entered before the first wait, so that a second call for the same hash joins in instead of
    // building too.
    pending_[layer] = {hash, promise.future()};
    bool isReady = false;
    try {
        FfdBasisBuild build;
        if (workers_) {
            // The input moves to the worker as values, so edits to the document don't reach it.
            build = co_await workers_->runWithEngineInWorker(buildFfdBasisNative, std::move(*input));
        } else {
            build = buildFfdBasisNative(session_.bindings(), *input);
        }
        // `isWanted` has to be asked first: without the guard, members must not be touched any
        // more.
        isReady = isWanted && finishBuild(layer, hash, build);
    } catch (...) {
        // An error counts as not ready. It is caught here so that the promise below is still
        // answered for those who wait.
        logCurrentError("FfdBasisCache: layer " + QByteArray::number(layer));
    }
    if (isWanted) {
        const auto pending = pending_.find(layer);
        // After an edit, a newer build may have taken this place under another hash; its entry has
        // to stay.
        if (pending != pending_.end() && pending->second.hash == hash) pending_.erase(pending);
    }
    promise.addResult(isReady);
    promise.finish();
    co_return isReady;
}

bool FfdBasisCache::finishBuild(int layer, std::uint64_t hash, const FfdBasisBuild& build) {
    // basisFor() may have built the same basis in the meantime. Adopting a second one would raise
    // the revision for nothing.
    if (hasBasis(layer, hash)) return true;
    const Cage* cage = onlyCageOf(layer);
    // Takes the build only if the layer still has exactly one cage and its hash is the one the
    // build began with.
    return build && cage && cageHash(layer, *cage) == hash && adoptBuild(layer, *cage, build);
}

// The caller sees to it that the build belongs to the cage as it is now, for the hash is taken
// here and not from the build.
std::shared_ptr<const FfdBasis> FfdBasisCache::adoptBuild(int layer, const Cage& cage, const FfdBasisBuild& build) {
    if (!session_.engine()) return nullptr;
    // When the engine refuses, the entries, the hash and the revision stay as they were.
    if (session_.bindings().Engine_FfdAdoptBuild(session_.engine(), layer, build.native.get()) != 1) return nullptr;

    const std::uint64_t hash = cageHash(layer, cage);
    engineHashes_[layer] = hash;
    // The counter is shared by all layers and isn't set back by dispose(), so a basis made after
    // that can't be mistaken for an earlier one.
    entries_[layer] = {build.basis, hash, ++generation_};
    bumpRevision();
    return build.basis;
}

std::optional<FfdBuildInput> FfdBasisCache::buildInput(int layer, const Cage& cage) const {
    const auto mesh = document_.meshes.of(layer);
    if (!hasMesh(mesh.get()) || cage.pointCount() < 1) return std::nullopt;
    CageOutline outline(cage);
    if (outline.empty()) return std::nullopt;
    // The difference of two mapped points gives the step without the layers' positions. For a cage
    // on the layer itself it is (100, 0).
    const std::vector<QPointF> probe = pointsInLayer({{0, 0}, {kFfdProbeStep, 0}}, cage, layer);
    return FfdBuildInput{.vertices = mesh->restVertices(),
                         .indices = wideIndices(*mesh),
                         .outline = std::move(outline),
                         .points = pointsInLayer(cage.controlPoints(), cage, layer),
                         .probe = probe[1] - probe[0]};
}

// Goes by way of the document's coordinates when the cage belongs to another layer.
std::vector<QPointF> FfdBasisCache::pointsInLayer(std::vector<QPointF> points, const Cage& cage, int layer) const {
    if (cage.layerId() == layer) return points;
    const LayerGeometry geometry(document_.layers);
    const LayerPlacement from = geometry.placementOf(cage.layerId());
    const LayerPlacement to = geometry.placementOf(layer);
    for (QPointF& point : points) point = to.toLayer(from.toDocument(point));
    return points;
}

// A basis has the control points of one cage, so none and several both give null.
const Cage* FfdBasisCache::onlyCageOf(int layer) const {
    const auto cages = document_.part<MeshStore>().cagesOfLayer(layer);
    return cages.size() == 1 ? cages.front() : nullptr;
}

bool FfdBasisCache::hasBasis(int layer, std::uint64_t hash) const {
    const auto entry = entries_.find(layer);
    return entry != entries_.end() && entry->second.hash == hash;
}

int FfdBasisCache::generationOf(int layer) const {
    const auto entry = entries_.find(layer);
    return entry == entries_.end() ? 0 : entry->second.generation;
}

// Outlines

bool FfdBasisCache::ensureMultiLoop(int layer, CageList cages) {
    if (!session_.engine() || cages.empty()) return false;
    const std::uint64_t hash = contentHash(layer, cages);
    const auto present = engineHashes_.find(layer);
    // adoptBuild() records its hash here as well, so a layer whose single cage has a current basis
    // needs no setup.
    if (present != engineHashes_.end() && present->second == hash) return true;
    if (!setupMultiLoop(layer, cages)) return false;
    engineHashes_[layer] = hash;
    return true;
}

bool FfdBasisCache::setupMultiLoop(int layer, CageList cages) {
    const auto mesh = document_.meshes.of(layer);
    if (!hasMesh(mesh.get())) return false;
    CageLoops loops;
    // Every cage appends its curves to the same loops, in the order of the list.
    for (const Cage* cage : cages) CageOutline(*cage).sample(pointsInLayer(cage->controlPoints(), *cage, layer), loops);
    if (loops.empty()) return false;

    const int count = int(loops.sizes.size());
    logLine(QStringLiteral("[FfdSetup] layer %1").arg(layer),
            QStringLiteral("%1 %2 (sizes=%3, closed=%4), maxDepth=%5")
                .arg(count)
                .arg(count == 1 ? QStringLiteral("entry") : QStringLiteral("entries"), listed(loops.sizes),
                     listed(loops.closed))
                .arg(kFfdMaxDepth));
    // A local copy, so that the pointer stays valid throughout the call.
    const std::vector<std::int32_t> indices = wideIndices(*mesh);
    const std::vector<float>& vertices = mesh->restVertices();
    session_.bindings().Engine_FfdSetupMultiLoop(session_.engine(), layer, vertices.data(), int(vertices.size() / 2),
                                                 indices.data(), int(indices.size()), loops.points.data(),
                                                 int(loops.points.size() / 2), loops.sizes.data(), loops.closed.data(),
                                                 count, kFfdMaxDepth);
    return true;
}

std::vector<float> FfdBasisCache::fieldOfLayer(int layer) {
    if (!ensureMultiLoop(layer, document_.part<MeshStore>().cagesOfLayer(layer))) return {};
    return copied(
        engineList(session_.bindings().Engine_FfdGetField, session_.engine(), layer, int(kFfdFieldVertexClass)));
}

// Life

void FfdBasisCache::forgetLayer(int layer) {
    // Dropping the guard keeps a build under way from bringing back what is released here.
    builds_.erase(layer);
    pending_.erase(layer);
    meshHashes_.erase(layer);
    engineHashes_.erase(layer);
    const bool hadBasis = entries_.erase(layer) > 0;
    if (LiveEngine* const engine = session_.engine()) {
        // Only a layer with an entry has a basis to release, while the outlines are released
        // either way.
        if (hadBasis) session_.bindings().FfdBasisRelease(engine, layer);
        session_.bindings().Engine_FfdRelease(engine, layer);
    }
    if (hadBasis) bumpRevision();
}

void FfdBasisCache::reset() {
    dispose();
    bumpRevision();
}

// Without an engine only the records are cleared. Unlike reset(), this doesn't tell those who
// watch the revision.
void FfdBasisCache::dispose() {
    if (LiveEngine* const engine = session_.engine()) {
        session_.bindings().FfdBasisClearAll(engine);
        // Has to run before `engineHashes_` is cleared, which names the layers to release.
        for (const auto& [layer, hash] : engineHashes_) session_.bindings().Engine_FfdRelease(engine, layer);
    }
    builds_.clear();
    pending_.clear();
    meshHashes_.clear();
    engineHashes_.clear();
    entries_.clear();
}

}  // namespace quillo
