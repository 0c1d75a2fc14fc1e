#pragma once

// Edits of whole cages and of their control points. EditCageCommand, which gives a cage another shape,
// stands on its own.

#include <optional>

#include "app/animation/model/physics_model.h"
#include "app/document/commands/document_command.h"
#include "app/rig/commands/stored_deltas.h"
#include "app/rig/model/cage.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

class DocumentState;

/// Moves the control points of a cage that is not the first of its layer. KeptShapesCommand moves those.
class SetCageDeltasCommand final : public DocumentCommand {
public:
    SetCageDeltasCommand(DocumentState& document, QString cageId, std::vector<QPointF> before,
                         std::vector<QPointF> after)
        : document_(document), cageId_(std::move(cageId)), before_(std::move(before)), after_(std::move(after)) {}

    void apply() override { set(after_); }
    void undo() override { set(before_); }
    OrderedSet<int> affectedLayerIds() const override { return changedLayers_; }

private:
    void set(const std::vector<QPointF>& deltas);

    DocumentState& document_;
    const QString cageId_;
    const std::vector<QPointF> before_;
    const std::vector<QPointF> after_;
    OrderedSet<int> changedLayers_;  // by the latest apply or undo
};

/// Makes a point of a cage a corner, or no longer one.
class ToggleBreakpointCommand final : public DocumentCommand {
public:
    ToggleBreakpointCommand(DocumentState& document, QString cageId, int pointIndex)
        : document_(document), cageId_(std::move(cageId)), pointIndex_(pointIndex) {}

    void apply() override { toggle(); }
    void undo() override { toggle(); }

private:
    void toggle();

    DocumentState& document_;
    const QString cageId_;
    const int pointIndex_;
};

/// Stores a new cage. The first one of a pose layer comes with its pose "Base" and, in a document without
/// expressions, with an expression to return to. With that of any other layer, the expressions that were made before it
/// learn how the layer looks now.
class AddCageCommand final : public DocumentCommand {
public:
    AddCageCommand(DocumentState& document, Cage cage) : document_(document), cage_(std::move(cage)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return {cage_.layerId()}; }

private:
    void addBasePose();

    DocumentState& document_;
    const Cage cage_;
    OrderedSet<QString> taughtExpressions_;
    std::vector<StoredDeltas> shapesBefore_;  // of the layer in expressions, for an earlier cage
    // Kept for redo: later edits know them by their ids.
    std::optional<PoseKeyframe> basePose_;
    std::optional<ExpressionKeyframe> baseExpression_;
};

/// Deletes a cage; with a layer's first one its points leave their regions, with its last one the physics go. Joints keep
/// pointing at it, and find it again after an undo.
class RemoveCageCommand final : public DocumentCommand {
public:
    RemoveCageCommand(DocumentState& document, const Cage& cage) : document_(document), cage_(cage) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return {cage_.layerId()}; }

private:
    DocumentState& document_;
    Cage cage_;
    std::vector<QString> laterCageIds_;  // of the layer
    std::optional<PhysicsModel> physics_;
    KernelRegionSet::LayerNodes regionNodes_;
    KeptShape kept_;  // of the layer
};

/// For edits that take away or renumber points of a layer's cages.
void deselectCagePoints(DocumentState& document, int layerId);

}  // namespace quillo
