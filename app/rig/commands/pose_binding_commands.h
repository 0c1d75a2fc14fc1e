#pragma once

#include "app/document/commands/document_command.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

/// What binding and unbinding have in common: undo gives back the bindings, and the shape, of the layer and of the
/// members of a unified image.
class PoseBindingCommand : public DocumentCommand {
public:
    void apply() final;
    void undo() final;
    OrderedSet<int> affectedLayerIds() const final { return {childId_}; }

protected:
    PoseBindingCommand(DocumentState& document, int childId, int poseId)
        : document_(document), childId_(childId), poseId_(poseId) {}
    virtual void change() = 0;

    DocumentState& document_;
    const int childId_;
    const int poseId_;

private:
    struct LayerState {
        OrderedSet<int> poseIds{};
        std::optional<KeptShape> shape{};
    };
    void remember(int layerId);

    OrderedMap<int, LayerState> before_;
    std::vector<int> bindingOrder_;
};

/// Lets a layer follow a pose layer or a unified image.
class BindChildCommand final : public PoseBindingCommand {
public:
    BindChildCommand(DocumentState& document, int childId, int poseId)
        : PoseBindingCommand(document, childId, poseId) {}

private:
    void change() override;
};

class UnbindChildCommand final : public PoseBindingCommand {
public:
    UnbindChildCommand(DocumentState& document, int childId, int poseId)
        : PoseBindingCommand(document, childId, poseId) {}

private:
    void change() override;
};

}  // namespace quillo
