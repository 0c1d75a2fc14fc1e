#pragma once

#include <vector>

#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"

namespace quillo {

/// What the app is busy with, as labels for the user; the youngest comes last. BusyTask adds to it.
class BackgroundTaskTracker : public ChangeNotifier {
public:
    struct Entry {
        int id;
        QString label;
    };
    const std::vector<Entry>& tasks() const { return tasks_; }

private:
    friend class BusyTask;
    int begin(QString label);
    void rename(int id, QString label);
    void end(int id);

    std::vector<Entry> tasks_;
    int nextId_ = 0;
    LifetimeGuard guard_;
};

/// Keeps a label among the tasks for as long as it lives; may outlive the tracker.
///   const BusyTask busy(tracker, QStringLiteral("Saving project…"));
class BusyTask {
public:
    BusyTask(BackgroundTaskTracker& tracker, QString label)
        : tracker_(tracker), alive_(tracker.guard_.watch()), id_(tracker.begin(std::move(label))) {}
    ~BusyTask() {
        if (alive_) tracker_.end(id_);
    }
    /// For work that tells how far it is.
    void setLabel(QString label) {
        if (alive_) tracker_.rename(id_, std::move(label));
    }
    BusyTask(const BusyTask&) = delete;
    BusyTask& operator=(const BusyTask&) = delete;

private:
    BackgroundTaskTracker& tracker_;
    const WeakGuard alive_;
    const int id_;
};

}  // namespace quillo
