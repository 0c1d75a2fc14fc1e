#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/base/shell_enums.h"
#include "app/base/subscription.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class LiveRigPort;
struct EditorContext;

/// What the artist only looks at, such as a key of a clip or a blend of expressions: `session.part<LookedAt>()`. The rig
/// is as it was authored when that ends, and for whoever takes it meanwhile for a file or a picture.
///   lookedAt.begin(this, {.show = …, .giveBack = …});  // each time that something else is shown
///   lookedAt.end(this);                                // the panel is left
class LookedAt final : public EditorPart {
public:
    explicit LookedAt(EditorContext& session);

    struct Look {
        std::function<void()> show;       // again, after it was given back for a moment
        std::function<void()> giveBack;   // the rig as it was authored, with what was edited meanwhile
        std::function<void()> onEnd{};    // after the last giveBack()
        bool isDriven = false;            // by somebody who goes on with it: only its owner ends it
    };
    /// The owner shows this now, in place of what it showed before.
    void begin(const void* owner, Look look);
    void end(const void* owner);
    /// The artist leaves the workspace or the document, or brings up an expression.
    void endAll();

    bool isAny() const { return !looks_.empty(); }
    /// Whether this owner shows something.
    bool isShown(const void* owner) const { return std::ranges::find(looks_, owner, &Entry::owner) != looks_.end(); }
    /// Gives everything back until the last copy of the result is gone, but for what this owner shows.
    [[nodiscard]] std::shared_ptr<const void> putAside(const void* except = nullptr);

    void reset() override { looks_.clear(); }
    void dispose() override;

private:
    struct Entry {
        const void* owner;
        Look look;
    };
    std::vector<Entry>::iterator find(const void* owner);

    LiveRigPort& rig_;
    std::vector<Entry> looks_;
    std::weak_ptr<const void> aside_;
    AppMode workspace_;
    Subscription left_;
    LifetimeGuard guard_;
};

}  // namespace quillo
