#pragma once

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// What an eye layer is posed for: where the head is turned, and where the eyes look.
struct EyeQuery {
    QPointF head{};
    QPointF gaze{};

    friend bool operator==(const EyeQuery&, const EyeQuery&) = default;
};

/// The query of each eye layer; a layer without one follows the rig.
class EyeQueries : public ChangeNotifier {
public:
    const EyeQuery* find(int layer) const { return queries_.get(layer); }

    void set(int layer, EyeQuery query) {
        queries_.set(layer, query);
        notifyListeners();
    }
    void clear() {
        if (queries_.empty()) return;
        queries_.clear();
        notifyListeners();
    }

private:
    OrderedMap<int, EyeQuery> queries_;
};

}  // namespace quillo
