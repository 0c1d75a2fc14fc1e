#include "app/tracker/panels/keyframes/shown_mocap_keyframe.h"

#include <algorithm>
#include <utility>

#include "app/document/commands/command_stack.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/relax/layer_shapes.h"

namespace quillo {

/// Not after an undo.
bool ShownMocapKeyframe::isPosed() const {
    return step_ && std::ranges::any_of(session_.commands.undoList(), [this](const auto& step) { return step.get() == step_; });
}

void ShownMocapKeyframe::setPose(const CageShifts& pose) {
    DocumentState& document = session_.document;
    session_.commands.commitOpenEdits();
    CageShifts before;
    if (isPosed()) {
        for (const auto& [layer, posed] : pose_) {
            auto shape = ownShapeOf(document, layer);
            if (!shape || shape->size() != posed.size()) continue;
            before.set(layer, *shape);
            const std::vector<QPointF>& authored = *authored_.get(layer);
            for (std::size_t i = 0; i < shape->size(); ++i) (*shape)[i] += authored[i] - posed[i];
            setOwnShape(document, layer, std::move(*shape));
        }
    }
    pose_.clear();
    authored_.clear();
    for (const auto& [layer, deltas] : pose) {
        auto shape = ownShapeOf(document, layer);
        if (!shape || shape->size() != deltas.size()) continue;
        if (!before.get(layer)) before.set(layer, *shape);
        pose_.set(layer, deltas);
        authored_.set(layer, std::move(*shape));
        setOwnShape(document, layer, deltas);
    }
    const auto& steps = session_.commands.undoList();
    const DocumentCommand* const last = steps.empty() ? nullptr : steps.back().get();
    recordCageDeltasEdit(document, session_.commands, before);
    if (!steps.empty() && steps.back().get() != last) step_ = steps.back().get();
}

void ShownMocapKeyframe::end() {
    if (isPosed()) setPose({});
    reset();
}

void ShownMocapKeyframe::reset() {
    step_ = nullptr;
    pose_.clear();
    authored_.clear();
    id.set({});
}

}  // namespace quillo
