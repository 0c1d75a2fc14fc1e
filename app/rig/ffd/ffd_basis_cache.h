#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include <QFuture>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/engine/context/editor_part.h"
#include "app/rig/ffd/ffd_basis.h"

namespace quillo {

class Cage;
class DocumentState;
class EngineWorkerService;
class LiveMeshRecord;

/// What the engine needs to deform the layers of a session by their cages. It is made anew when a mesh at rest
/// or the shape of a cage changes; moving a cage's points changes nothing here.
class FfdBasisCache final : public EditorPart {
public:
    using CageList = std::span<const Cage* const>;

    /// Bases are built by `workers`, or on the calling thread when that is null.
    FfdBasisCache(DocumentState& document, EngineSessionHolder& session, const EngineWorkerService* workers);

    /// The layer's basis for this cage; built now, which takes a while, unless the present one fits. Null when
    /// it can't be built: the engine then keeps what it has.
    std::shared_ptr<const FfdBasis> basisFor(int layer, const Cage& cage);
    /// Whether the engine's basis of the layer is that of its only cage.
    bool isCurrent(int layer) const;
    /// Builds the basis of the layer's only cage in the background if need be. False when the layer hasn't
    /// exactly one cage, when there is no basis for it, and when it was edited meanwhile.
    Task<bool> ensureBasis(int layer);
    /// Rises with every basis that the engine takes over, and with every one that it loses.
    const ValueNotifier<int>& revision() const { return revision_; }
    /// Another number for every basis that the layer has had; 0 while it has none.
    int generationOf(int layer) const;

    /// Gives the engine the outlines of a layer's cages; nothing when it has them.
    /// False when there is nothing to give.
    bool ensureMultiLoop(int layer, CageList cages);
    /// How each vertex takes part in the layer's deformation: read it with ffdBindRole(). Empty for a layer
    /// without a cage or a mesh.
    std::vector<float> fieldOfLayer(int layer);

    /// Stays the same while the layer's mesh at rest and the shapes of these cages do.
    std::uint64_t contentHash(int layer, CageList cages) const;
    std::uint64_t cageHash(int layer, const Cage& cage) const;

    /// Frees what the engine has for a layer. It is made anew when it is asked for.
    void forgetLayer(int layer);
    void reset() override;
    void dispose() override;

private:
    struct Entry {
        std::shared_ptr<const FfdBasis> basis;
        std::uint64_t hash = 0;
        int generation = 0;
    };
    struct PendingBuild {
        std::uint64_t hash = 0;
        QFuture<bool> done;
    };
    struct MeshHash {
        std::weak_ptr<const LiveMeshRecord> mesh;
        qint64 version = 0;
        qint64 restVersion = 0;
        std::uint64_t hash = 0;
    };

    std::vector<QPointF> pointsInLayer(std::vector<QPointF> points, const Cage& cage, int layer) const;
    std::optional<FfdBuildInput> buildInput(int layer, const Cage& cage) const;
    std::shared_ptr<const FfdBasis> adoptBuild(int layer, const Cage& cage, const FfdBasisBuild& build);
    bool finishBuild(int layer, std::uint64_t hash, const FfdBasisBuild& build);
    bool setupMultiLoop(int layer, CageList cages);
    const Cage* onlyCageOf(int layer) const;
    bool hasBasis(int layer, std::uint64_t hash) const;
    std::uint64_t meshHash(int layer) const;
    void bumpRevision() { revision_.set(revision_.value() + 1); }

    DocumentState& document_;
    EngineSessionHolder& session_;
    const EngineWorkerService* const workers_;

    std::unordered_map<int, Entry> entries_;
    std::unordered_map<int, std::uint64_t> engineHashes_;  // of the outlines that the engine has for each layer
    std::unordered_map<int, PendingBuild> pending_;
    mutable std::unordered_map<int, MeshHash> meshHashes_;
    ValueNotifier<int> revision_;
    int generation_ = 0;
    std::unordered_map<int, LifetimeGuard> builds_;  // of each layer; without one, those under way are dropped
};

}  // namespace quillo
