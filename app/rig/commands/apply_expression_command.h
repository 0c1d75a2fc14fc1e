#pragma once

#include <map>

#include "app/document/commands/document_command.h"
#include "app/document/commands/layer_look_command.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

struct ExpressionKeyframe;
struct ExpressionLooks;

/// Puts the cages of all ordinary layers, and the layers' looks, into the state that an expression stores.
class ApplyExpressionCommand final : public DocumentCommand {
public:
    ApplyExpressionCommand(DocumentState& document, QString expressionId)
        : document_(document), expressionId_(std::move(expressionId)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override { return changedLayers_; }

private:
    struct LayerState {
        KeptShape shape;
        LayerLookValues look;
    };
    void rememberLayers();
    bool applyTo(int layerId, const ExpressionKeyframe& expression, const ExpressionLooks& looks);
    void tellOfChanges();

    DocumentState& document_;
    const QString expressionId_;
    std::map<int, LayerState> before_;
    OrderedSet<int> changedLayers_;  // by the latest apply or undo
};

}  // namespace quillo
