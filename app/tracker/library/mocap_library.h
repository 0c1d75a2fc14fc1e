#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/files/tracker/tracker_entries.h"

namespace quillo {

/// The takes, snapshots, captured keyframes and keyframe groups of a document: `document.part<MocapLibrary>()`.
class MocapLibrary : public ChangeNotifier {
public:
    const TrackerDataSet& data() const { return data_; }
    /// Reads as dead once the document is closed.
    WeakGuard watch() const { return guard_.watch(); }

    void replaceAll(TrackerDataSet data) {
        data_ = std::move(data);
        notifyListeners();
    }
    void update(const std::function<void(TrackerDataSet&)>& edit) {
        edit(data_);
        edited.notify();
        notifyListeners();
    }
    /// What was changed has to be saved, whether it can be undone or not.
    Signal<> edited;

private:
    TrackerDataSet data_;
    LifetimeGuard guard_;
};

}  // namespace quillo
