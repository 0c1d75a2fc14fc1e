/*
 * Makes each take's profile once in the background and hands it out from a map, where a null entry
 * marks work under way.
 */
#include "app/tracker/analysis/clip_profile_service.h"

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/log.h"

namespace quillo {

ClipProfileService::Profile ClipProfileService::profileFor(const Take& take) {
    if (!take || take->frameCount() == 0) return nullptr;
    if (const auto known = profiles_.find(take); known != profiles_.end()) return known->second;
    // Entries hold their takes weakly, so those of closed takes are cleared here.
    std::erase_if(profiles_, [](const auto& entry) { return entry.first.expired(); });
    // Entered before the work begins, so that a second question doesn't start it again.
    profiles_.emplace(take, nullptr);
    spawn(compute(take), "ClipProfileService");
    return nullptr;
}

Task<> ClipProfileService::compute(Take take) {
    const WeakGuard alive = guard_.watch();
    QString failure;
    try {
        ClipProfile profile = co_await runInBackground([](const Take& shown) { return clipProfileOf(*shown); }, take);
        // The service may have gone during the wait; its members must not be touched then.
        if (!alive) co_return;
        profiles_[take] = std::make_shared<const ClipProfile>(std::move(profile));
        notifyListeners();
        co_return;
    } catch (...) {
        failure = currentErrorText();
    }
    if (!alive) co_return;
    logLine("ClipProfileService", QStringLiteral("compute failed (%1)").arg(failure));
    profiles_.erase(take);  // the next question tries again
}

}  // namespace quillo
