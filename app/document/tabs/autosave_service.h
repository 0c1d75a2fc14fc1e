#pragma once

#include <functional>
#include <set>
#include <vector>

#include <QString>

#include "app/base/lifetime_guard.h"
#include "app/base/subscription.h"
#include "app/base/task.h"
#include "app/base/timers.h"

namespace quillo {

class EditorSession;
class PreferencesStore;
class ProjectSaver;

/// Writes the changes of every open project beside its file, as often as the settings say.
class AutosaveService {
public:
    struct Inputs {
        ProjectSaver& saver;
        const PreferencesStore& preferences;
        std::function<std::vector<EditorSession*>()> sessions;  // the open documents
        std::function<bool()> isPaused{};
        std::function<void(const QString& error)> tellFailure{};  // once, until it works again
        std::function<void(const QString& artwork)> tellPassedOver{};  // changed, without a project file: once for each
    };
    explicit AutosaveService(Inputs inputs);

    /// From now on; the first autosave comes after one interval.
    void start();
    /// Whether the next one will come by itself.
    bool isOn() const { return timer_.running(); }

    /// Gives the number of documents written.
    Task<int> runOnce();
    /// Not while the document is on its way, or held by the pointer. False also when writing failed, which is told.
    Task<bool> autosaveIfNeeded(EditorSession& session);

private:
    void schedule();
    void tellPassedOver(EditorSession& session);

    const Inputs inputs_;
    IntervalTimer timer_;
    int minutes_ = 0;  // 0: it rests
    bool isRunning_ = false;
    std::set<QString> failing_;  // projects that couldn't be written the last time
    std::vector<WeakGuard> passedOver_;  // documents that the artist knows of
    LifetimeGuard guard_;
    Subscription settings_;
};

}  // namespace quillo
