#pragma once

#include <unordered_map>
#include <vector>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/layer_enums.h"

namespace quillo {

QUILLO_ENUM(LayerLook, visible, offset, opacity, blendMode, clipTargets, lightMode)

/// How layers look at this moment, as the live rig, the tools and the panels set it; the canvas draws
/// from it. Each value is made when it is first asked for, and lives until it is cleared.
class LayerLookNotifiers {
public:
    /// `initial` is the layer's own `isVisible`.
    ValueNotifier<bool>& flagOf(int layer, bool initial) { return visible_.of(layer, initial, revision_); }
    /// Document pixels.
    ValueNotifier<QPointF>& offsetOf(int layer) { return offsets_.of(layer, {}, revision_); }
    /// `initial` is the layer's own opacity.
    ValueNotifier<double>& opacityOf(int layer, double initial) { return opacities_.of(layer, initial, revision_); }
    ValueNotifier<LayerBlendMode>& blendModeOf(int layer, LayerBlendMode initial = LayerBlendMode::normal) {
        return blendModes_.of(layer, initial, revision_);
    }
    /// The layers that this one is clipped to.
    ValueNotifier<std::vector<int>>& clipTargetsOf(int layer) { return clipTargets_.of(layer, {}, revision_); }
    ValueNotifier<LayerLight>& lightModeOf(int layer, LayerLight initial = LayerLight::lit) {
        return lightModes_.of(layer, initial, revision_);
    }

    /// Rises by one with each change of any value.
    const ValueNotifier<qint64>& revision() const { return revision_; }

    void clear(LayerLook look);
    void clearAll();
    /// Forgets every value of one layer.
    void remove(int layer);

private:
    template <class T>
    struct Table {
        struct Entry {
            explicit Entry(T initial) : value(std::move(initial)) {}
            ValueNotifier<T> value;
            Subscription watch;
        };
        std::unordered_map<int, Entry> entries;

        ValueNotifier<T>& of(int layer, T initial, ValueNotifier<qint64>& revision) {
            const auto [found, isNew] = entries.try_emplace(layer, std::move(initial));
            Entry& entry = found->second;
            if (isNew) entry.watch = entry.value.listen([&revision] { revision.set(revision.value() + 1); });
            return entry.value;
        }
    };

    ValueNotifier<qint64> revision_;
    Table<bool> visible_;
    Table<QPointF> offsets_;
    Table<double> opacities_;
    Table<LayerBlendMode> blendModes_;
    Table<std::vector<int>> clipTargets_;
    Table<LayerLight> lightModes_;
};

}  // namespace quillo
