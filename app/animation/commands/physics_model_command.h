#pragma once

#include <functional>
#include <optional>

#include "app/animation/model/physics_model.h"
#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Edits the physics model of a layer.
class PhysicsModelCommand final : public DocumentCommand {
public:
    /// Runs `edit` at the push, on an empty model when the layer has none.
    PhysicsModelCommand(DocumentState& document, int layerId, std::function<void(PhysicsModel&)> edit);
    /// For a change that a drag has made already; `before` is the model that the layer had.
    PhysicsModelCommand(DocumentState& document, int layerId, std::optional<PhysicsModel> before);

    bool changesAnything() const { return edit_ || before_ != after_; }

    void apply() override;
    void undo() override;

private:
    std::optional<PhysicsModel> present() const;

    DocumentState& document_;
    const int layerId_;
    std::function<void(PhysicsModel&)> edit_;  // until the first apply
    bool isDoneAlready_;
    const std::optional<PhysicsModel> before_;
    std::optional<PhysicsModel> after_;
};

}  // namespace quillo
