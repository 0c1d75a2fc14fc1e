#pragma once

#include "app/base/change_notifier.h"
#include "app/base/cloud_place.h"

namespace quillo {

/// Which page the cloud workspace shows, for the whole run. Listeners hear of each step, also of one to the same place.
class CloudNavigation final : public ChangeNotifier {
public:
    const CloudPlace& place() const { return place_; }
    void go(CloudPlace place) {
        place_ = std::move(place);
        notifyListeners();
    }

private:
    CloudPlace place_;
};

}  // namespace quillo
