/*
 * Follows the preference for the working resolution and reloads the open documents one after
 * another when it changes. The listener stores the new value and spawns apply(); a change during a
 * run only updates resolution_, and the loop goes round again.
 */
#include "app/document/saving/working_resolution_watcher.h"

#include "app/document/open/until_loaded.h"
#include "app/document/saving/project_loader.h"
#include "app/engine/context/editor_session.h"
#include "app/settings/database/preferences_store.h"

namespace quillo {

WorkingResolutionWatcher::WorkingResolutionWatcher(Inputs inputs)
    : inputs_(std::move(inputs)),
      resolution_(workingResolutionOf(inputs_.preferences)),
      settings_(inputs_.preferences.listen([this] {
          // The store may report other preferences too, so only a changed value starts a run.
          const int resolution = workingResolutionOf(inputs_.preferences);
          if (std::exchange(resolution_, resolution) != resolution) spawn(apply(), "WorkingResolutionWatcher");
      })) {}

Task<> WorkingResolutionWatcher::apply() {
    if (std::exchange(isApplying_, true)) co_return;  // the run under way comes to it
    const WeakGuard alive = guard_.watch();
    for (int applied = 0; applied != resolution_;) {
        applied = resolution_;
        std::vector<std::pair<EditorSession*, WeakGuard>> sessions;
        // A document can close during any co_await below, so each pointer travels with a guard
        // that is asked before it is used.
        for (EditorSession* session : inputs_.sessions()) sessions.emplace_back(session, session->watch());
        for (const auto& [session, isOpen] : sessions) {
            if (isOpen) co_await untilLoaded(*session);
            // After a wait the watcher itself may be gone; until this check only locals of the
            // coroutine may be touched.
            if (!alive) co_return;
            if (isOpen) co_await inputs_.loader.reloadLayersAtResolution(*session, resolution_);
            if (!alive) co_return;
        }
    }
    isApplying_ = false;
}

}  // namespace quillo
