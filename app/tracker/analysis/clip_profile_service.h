#pragma once

#include <map>
#include <memory>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/task.h"
#include "app/tracker/analysis/clip_profile.h"

namespace quillo {

struct EditorContext;

/// Keeps the profiles of a session's takes for as long as these are open: `session.part<ClipProfileService>()`. Tells its
/// listeners of each new one.
class ClipProfileService : public ChangeNotifier {
public:
    ClipProfileService() = default;
    explicit ClipProfileService(EditorContext&) {}

    using Take = std::shared_ptr<const FrameIndex>;

    using Profile = std::shared_ptr<const ClipProfile>;

    /// Null while the profile is being made, which the first question begins.
    Profile profileFor(const Take& take);

private:
    Task<> compute(Take take);

    /// Null while it is being made.
    std::map<std::weak_ptr<const FrameIndex>, Profile, std::owner_less<>> profiles_;
    LifetimeGuard guard_;
};

}  // namespace quillo
