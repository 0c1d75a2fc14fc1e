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

/// How the eyes of a layer came to their shape.
enum class EyeStance {
    shaped,   // by the artist, and they look as they are
    looking,  // by the artist, who had them look somewhere: their gaze lies on top
    worn,     // by the chosen expression, and every gaze lies on top
    posed,    // by their eye keyframes, which go on with every gaze
};

/// Where each eye layer looks, and how it came to its shape.
class EyeQueries : public ChangeNotifier {
public:
    /// Where the artist has the eyes look; null before that.
    const EyeQuery* find(int layer) const { return queries_.get(layer); }
    /// Somebody else who moved them lets go.
    void set(int layer, EyeQuery query) {
        performed_.erase(layer);
        queries_.set(layer, query);
        notifyListeners();
    }

    /// Where somebody else has them look at this moment, whatever shape the artist gave them; null for nobody.
    const EyeQuery* findPerformed(int layer) const { return performed_.get(layer); }
    // Listeners are not told.
    void perform(int layer, EyeQuery query) { performed_.set(layer, query); }
    /// The same for a head that turns with eyes that are the artist's.
    void turnHead(int layer, QPointF head) {
        if (EyeQuery* const performed = performed_.get(layer)) performed->head = head;
        queries_[layer].head = head;
    }

    EyeQuery shownQueryOf(int layer) const {
        const EyeQuery* const performed = findPerformed(layer);
        return performed ? *performed : queries_.valueOr(layer, {});
    }

    /// Whether the gaze lies on top of the layer's own shape.
    bool addsGaze(int layer) const { return findPerformed(layer) || stanceOf(layer) != EyeStance::shaped; }

    EyeStance stanceOf(int layer) const { return stances_.valueOr(layer, EyeStance::shaped); }
    void setStance(int layer, EyeStance stance) {
        if (stanceOf(layer) == stance) return;
        stances_.set(layer, stance);
        notifyListeners();
    }

    void clear() {
        performed_.clear();
        stances_.clear();
        if (queries_.empty()) return;
        queries_.clear();
        notifyListeners();
    }

private:
    OrderedMap<int, EyeQuery> queries_;
    OrderedMap<int, EyeQuery> performed_;
    OrderedMap<int, EyeStance> stances_;
};

}  // namespace quillo
