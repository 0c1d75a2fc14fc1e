/*
 * Swaps a layer's first cage and brings what hangs on it along. The constructor reads the old
 * cage, its drawings and bindings while they are still in the document; the first apply fits them
 * to the new cage, and later applies put back that result without fitting again. Undo restores
 * what the constructor read.
 */
#include "app/rig/commands/edit_cage_command.h"

#include <algorithm>
#include <functional>

#include "app/base/log.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/model/document_state.h"
#include "app/rig/commands/cage_commands.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/pose_bindings.h"

namespace quillo {

namespace {

QString describe(const FitReport& report) {
    return QStringLiteral("rms %1 px, worst %2 px, %3 vertices out of reach by up to %4 px")
        .arg(report.rmsError, 0, 'f', 2)
        .arg(report.maxError, 0, 'f', 2)
        .arg(report.uncoveredCount)
        .arg(report.uncoveredMax, 0, 'f', 2);
}

void log(const QString& message) { logLine("EditCageCommand", message); }

}  // namespace

EditCageCommand::EditCageCommand(DocumentState& document, CageRetrofitService& retrofit, int layerId, CageShape shape)
    : document_(document), retrofit_(retrofit), layerId_(layerId) {
    const Cage* cage = document.part<MeshStore>().firstCageOfLayer(layerId);
    // Without a cage the members stay empty, and apply and undo then do nothing.
    if (!cage) return;
    oldCage_ = cage->asKept();
    newCage_ = *cage;
    newCage_->setShape(std::move(shape.points), std::move(shape.edges), std::move(shape.breakpoints), {},
                       std::move(shape.handleIds));

    toCarryOver_ = retrofit.takeSnapshot(layerId);
    // The shape of layers that ride on others is in the snapshot.
    const auto& own = cage->ownDeltas();
    // Offsets that are all null need no fit, as the new cage starts at rest as well.
    if (!document.part<PoseBindings>().isBound(layerId) && std::ranges::any_of(own, std::not_fn(&QPointF::isNull)))
        livePose_ = retrofit.fitter().deform(*cage, own);

    boundBefore_ = BoundPoints::of(document, *cage);
}

bool EditCageCommand::isUpToDate() const {
    const Cage* present = document_.part<MeshStore>().firstCageOfLayer(layerId_);
    // For use before the first apply, which moves the lists out of toCarryOver_.
    return present && oldCage_ && present->asKept() == *oldCage_ &&
           storedDeltasOfLayer(document_, layerId_) == toCarryOver_.lists;
}

void EditCageCommand::apply() {
    if (!newCage_) return;
    // The cage goes into the store first, because carryOver() fits to the first cage found there.
    putCage(*newCage_);
    boundBefore_.carriedTo(*newCage_, *oldCage_).put(document_, *newCage_);
    if (newLists_) {
        retrofit_.restore(layerId_, *newLists_);
        retrofit_.fitter().prepare(*newCage_);
    } else {
        carryOver();
    }
    document_.part<LayerChanges>().changed.notify(layerId_);
}

void EditCageCommand::undo() {
    if (!oldCage_) return;
    putCage(*oldCage_);
    boundBefore_.put(document_, *oldCage_);
    retrofit_.restore(layerId_, oldLists_);
    retrofit_.fitter().prepare(*oldCage_);
    document_.part<LayerChanges>().changed.notify(layerId_);
}

void EditCageCommand::putCage(const Cage& cage) {
    document_.part<MeshStore>().putCage(cage);
    deselectCagePoints(document_, layerId_);
}

void EditCageCommand::carryOver() {
    retrofit_.fitter().prepare(*newCage_);
    newLists_ = retrofit_.retrofit(toCarryOver_);
    // latest() is certain to hold a value when lists were fitted, since retrofit() sets it along
    // with them.
    if (!newLists_->empty())
        for (const auto& [key, report] : retrofit_.latest()->reports)
            log(QStringLiteral("retrofit %1: %2").arg(key, describe(report)));
    fitLivePose();

    // Keeps all the old lists, fitted or not, and frees the vertices, which nothing needs after
    // the first apply.
    oldLists_ = std::exchange(toCarryOver_, {}).lists;
    livePose_.reset();
}

void EditCageCommand::fitLivePose() {
    if (!livePose_) return;
    const auto report = retrofit_.fitCageToTarget(layerId_, *livePose_, *oldCage_);
    log("live pose " + (report ? describe(*report) : QStringLiteral("fit failed — at rest")));
    // Redo puts newCage_ as it is, so it takes over the fitted offsets; after a failed fit it
    // stays at rest.
    if (report) newCage_ = *document_.part<MeshStore>().firstCageOfLayer(layerId_);
}

}  // namespace quillo
