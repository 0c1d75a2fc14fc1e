#pragma once

#include <functional>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/base/subscription.h"
#include "app/base/task.h"

namespace quillo {

class EditorSession;
class PreferencesStore;
class ProjectLoader;

/// Gives the open documents their pixels at another resolution when the user chooses one in the settings.
class WorkingResolutionWatcher {
public:
    struct Inputs {
        ProjectLoader& loader;
        const PreferencesStore& preferences;
        std::function<std::vector<EditorSession*>()> sessions;  // the open documents
    };
    explicit WorkingResolutionWatcher(Inputs inputs);

private:
    Task<> apply();

    const Inputs inputs_;
    int resolution_;
    bool isApplying_ = false;
    LifetimeGuard guard_;
    Subscription settings_;
};

}  // namespace quillo
