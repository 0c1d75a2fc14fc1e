#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/files/tracker/tracker_entries.h"

namespace quillo {

/// The takes, snapshots, captured keyframes and keyframe groups of a document: `document.part<MocapLibrary>()`.
class MocapLibrary : public ChangeNotifier {
public:
    const TrackerDataSet& data() const { return data_; }

    void replaceAll(TrackerDataSet data) {
        data_ = std::move(data);
        notifyListeners();
    }
    void update(const std::function<void(TrackerDataSet&)>& edit) {
        edit(data_);
        notifyListeners();
    }

private:
    TrackerDataSet data_;
};

}  // namespace quillo
