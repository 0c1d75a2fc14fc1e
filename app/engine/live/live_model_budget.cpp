/*
 * Unloads models of released rigs when there are too many or the process takes too much memory.
 * The ordered set holds the rigs from the one added first to the one added last, and enforce walks
 * it in that order. A timer repeats enforce as long as a released rig has a model, since memory
 * grows without telling anybody.
 */
#include "app/engine/live/live_model_budget.h"

#include <algorithm>
#include <vector>

#include "app/settings/database/preferences_store.h"
#include "platform/process/process_memory.h"

namespace quillo {

namespace {

constexpr std::chrono::seconds kWatchInterval{2};

bool isParked(const LiveModelHolder* rig) { return rig->isReleased() && rig->hasModel(); }

}  // namespace

LiveModelBudget::LiveModelBudget(Limits limits)
    : limits_(std::move(limits)), watch_("LiveModelBudget", [this] { enforce(); }) {}

LiveModelBudget::LiveModelBudget(const PreferencesStore& preferences)
    : LiveModelBudget(Limits{
          .models = [&preferences] { return preferences.read(preferences::kLoadedProjects); },
          .memory = [&preferences] { return qint64(preferences.read(preferences::kMemoryLimit)) * 1024 * 1024; },
          .memoryInUse = platform::residentMemory,
      }) {
    preferences_ = preferences.listen([this] { enforce(); });
}

void LiveModelBudget::add(LiveModelHolder& rig) {
    // Erasing first moves a rig that is already known to the end of the order.
    rigs_.erase(&rig);
    rigs_.insert(&rig);
    enforce();
}

void LiveModelBudget::remove(LiveModelHolder& rig) {
    rigs_.erase(&rig);
    keepWatch();
}

void LiveModelBudget::enforce() {
    // Dropping a model tells listeners, which may add or remove rigs.
    const std::vector<LiveModelHolder*> rigs(rigs_.begin(), rigs_.end());
    // Rigs in use count too: with 3 allowed and 4 loaded, one of them in use, the excess of 1 is
    // taken from the others.
    auto excess = std::ranges::count_if(rigs, &LiveModelHolder::hasModel) - limits_.models();
    for (LiveModelHolder* rig : rigs) {
        if (excess < 1) break;
        if (!rigs_.contains(rig) || !isParked(rig)) continue;
        rig->dropModel();
        --excess;
    }

    const auto oldest = std::ranges::find_if(rigs_, isParked);
    if (oldest != rigs_.end() && limits_.memoryInUse() > limits_.memory()) (*oldest)->dropModel();
    keepWatch();
}

void LiveModelBudget::keepWatch() {
    if (std::ranges::none_of(rigs_, isParked)) {
        watch_.stop();
    } else if (!watch_.running()) {
        watch_.start(kWatchInterval);
    }
}

}  // namespace quillo
