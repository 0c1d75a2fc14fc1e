/*
 * Changes a layer's physics model and keeps whole copies from before and after, so that undo and
 * redo set a model, or none, without running the edit again.
 */
#include "app/animation/commands/physics_model_command.h"

#include <utility>

#include "app/animation/model/physics_model_store.h"
#include "app/document/model/document_state.h"

namespace quillo {

PhysicsModelCommand::PhysicsModelCommand(DocumentState& document, int layerId, std::function<void(PhysicsModel&)> edit)
    : document_(document), layerId_(layerId), edit_(std::move(edit)), isDoneAlready_(false), before_(present()) {}

PhysicsModelCommand::PhysicsModelCommand(DocumentState& document, int layerId, std::optional<PhysicsModel> before)
    : document_(document), layerId_(layerId), isDoneAlready_(true), before_(std::move(before)), after_(present()) {}

void PhysicsModelCommand::apply() {
    // After a drag the store holds the result already, so the first call only clears the flag;
    // later calls are redos.
    if (std::exchange(isDoneAlready_, false)) return;
    auto& models = document_.part<PhysicsModelStore>();
    // Taking the edit out leaves edit_ empty, which sends each redo to the stored after_.
    if (const auto edit = std::exchange(edit_, nullptr)) {
        models.update(layerId_, edit);
        after_ = present();
    } else {
        models.set(layerId_, after_);
    }
}

void PhysicsModelCommand::undo() { document_.part<PhysicsModelStore>().set(layerId_, before_); }

std::optional<PhysicsModel> PhysicsModelCommand::present() const {
    const PhysicsModel* model = document_.part<PhysicsModelStore>().modelOfLayer(layerId_);
    return model ? std::optional(*model) : std::nullopt;
}

}  // namespace quillo
