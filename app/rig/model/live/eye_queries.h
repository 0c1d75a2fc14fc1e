#pragma once

#include <vector>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// What an eye layer is posed for: where the head is turned, and where the eyes look.
struct EyeQuery {
    QPointF head{};
    QPointF gaze{};

    friend bool operator==(const EyeQuery&, const EyeQuery&) = default;
};

/// How much of an eye layer's shape is its gaze.
struct EyeGaze {
    EyeQuery query{};              // that the layer is shaped for
    std::vector<QPointF> shift{};  // of each cage point from where it is for head and eyes straight ahead; may be empty
    bool isFollowed = false;       // by the rig: the artist has not shaped the layer since

    /// The rig has yet to put the gaze into the layer's shape.
    bool isAwaited() const { return isFollowed && shift.empty(); }
};

/// The query of each eye layer; a layer without one follows the rig.
class EyeQueries : public ChangeNotifier {
public:
    const EyeQuery* find(int layer) const { return queries_.get(layer); }

    void set(int layer, EyeQuery query) {
        queries_.set(layer, query);
        notifyListeners();
    }
    /// What the live rig was asked for by others; listeners are not told.
    void setLive(int layer, EyeQuery query) { queries_.set(layer, query); }

    // What became of it; listeners are not told.
    const EyeGaze* gazeOf(int layer) const { return gazes_.get(layer); }
    /// What the layer is shaped for.
    EyeQuery shownQueryOf(int layer) const {
        if (const EyeGaze* const gaze = gazeOf(layer)) return gaze->query;
        return queries_.valueOr(layer, {});
    }
    void setGaze(int layer, EyeGaze gaze) {
        // What is asked of shaped eyes is what they are shaped for, or the rig would pose them anew.
        if (!gaze.isFollowed && find(layer)) setLive(layer, gaze.query);
        gazes_.set(layer, std::move(gaze));
    }
    void forgetGaze(int layer) { gazes_.erase(layer); }
    // The artist's own shape of layers that others have look elsewhere, while they do.
    const std::vector<QPointF>* asideOf(int layer) const { return aside_.get(layer); }
    void putAside(int layer, std::vector<QPointF> shape) { aside_.set(layer, std::move(shape)); }
    void forgetAside(int layer) { aside_.erase(layer); }
    OrderedSet<int> layersAside() const {
        OrderedSet<int> layers;
        for (const auto& [layer, shape] : aside_) layers.insert(layer);
        return layers;
    }

    /// The layer follows its query again, whatever shape it has.
    void awaitGaze(int layer) {
        if (!find(layer)) setLive(layer, {});
        setGaze(layer, {.query = *find(layer), .isFollowed = true});
    }

    void clear() {
        gazes_.clear();
        aside_.clear();
        if (queries_.empty()) return;
        queries_.clear();
        notifyListeners();
    }

private:
    OrderedMap<int, EyeQuery> queries_;
    OrderedMap<int, EyeGaze> gazes_;
    OrderedMap<int, std::vector<QPointF>> aside_;
};

}  // namespace quillo
