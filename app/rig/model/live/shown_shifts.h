#pragma once

#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// What a key of a clip, or a captured face, adds to layers while the artist looks at it. Never undone, never saved.
class ShownShifts : public ChangeNotifier {
public:
    struct Shift {
        QString cage{};                    // the layer's first one, with which this ends
        std::vector<QPointF> own{};        // on top of the layer's own shape
        std::vector<QPointF> departure{};  // and of its departure; empty for none
    };
    using Layers = OrderedMap<int, Shift>;

    const Layers& layers() const { return layers_; }
    /// Null for a layer that stands as the artist has it.
    const Shift* find(int layer, const QString& firstCage) const {
        const Shift* const shift = layers_.get(layer);
        return shift && shift->cage == firstCage ? shift : nullptr;
    }
    /// To be called by showShifts() alone, which has the cages go along.
    void replaceAll(Layers layers) {
        layers_ = std::move(layers);
        notifyListeners();
    }

private:
    Layers layers_;
};

}  // namespace quillo
