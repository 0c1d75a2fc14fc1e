#pragma once

#include <functional>

#include "app/base/ordered_set.h"
#include "app/base/subscription.h"
#include "app/base/timers.h"

namespace quillo {

class PreferencesStore;

/// A rig whose model may stay loaded after its document was left.
class LiveModelHolder {
public:
    virtual bool hasModel() const = 0;
    /// Whether nobody needs the model at this moment.
    virtual bool isReleased() const = 0;
    virtual void dropModel() = 0;

protected:
    ~LiveModelHolder() = default;
};

/// Bounds how many live models stay loaded, and the memory that they take: coming back to a document is
/// instant while its model is still there. The rigs released first lose theirs first; one in use never does.
class LiveModelBudget {
public:
    struct Limits {
        std::function<int()> models;
        std::function<qint64()> memory;       // bytes
        std::function<qint64()> memoryInUse;  // by this process
    };
    explicit LiveModelBudget(Limits limits);
    /// With the user's limits.
    explicit LiveModelBudget(const PreferencesStore& preferences);

    /// The rig counts as the one released last.
    void add(LiveModelHolder& rig);
    void remove(LiveModelHolder& rig);
    void enforce();

private:
    void keepWatch();

    const Limits limits_;
    OrderedSet<LiveModelHolder*> rigs_;
    IntervalTimer watch_;
    Subscription preferences_;
};

}  // namespace quillo
