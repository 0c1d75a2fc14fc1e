#pragma once

#include <functional>
#include <utility>

#include "app/base/change_notifier.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

struct EditorContext;

/// What the Delete key removes in place of the selected layer: the item of a list that was clicked last.
///   session.part<DeleteTargetService>().setTarget([&session, id] { session.part<Clips>().remove(id); }, this);
/// The action keeps the item's id, and does nothing once the item is gone: the key never takes another one. A press
/// on the canvas takes the target away.
class DeleteTargetService final : public ChangeNotifier, public EditorPart {
public:
    explicit DeleteTargetService(EditorContext&) {}

    /// `owner` tells the lists apart. `onReplaced` is called when another one takes the place.
    void setTarget(std::function<void()> action, const void* owner, std::function<void()> onReplaced = {}) {
        const Target before = std::exchange(target_, {std::move(action), owner, std::move(onReplaced)});
        if (before.owner != owner && before.onReplaced) before.onReplaced();
        notifyListeners();
    }
    void clear() { setTarget({}, nullptr); }

    /// False when there is no target. It stays: a second press of the key must not go on to the selected layer.
    bool deleteTarget() const {
        const auto action = target_.action;
        if (action) action();
        return bool(action);
    }

    void reset() override { target_ = {}; }
    void dispose() override { target_ = {}; }

private:
    struct Target {
        std::function<void()> action{};
        const void* owner = nullptr;
        std::function<void()> onReplaced{};
    };
    Target target_;
};

}  // namespace quillo
