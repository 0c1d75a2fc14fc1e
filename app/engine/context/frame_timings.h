#pragma once

#include <chrono>
#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// Smoothed milliseconds of what a frame costs: whole stages ("sync", "core", …) and, for each layer, its
/// kinds of work ("paint", …). Tells its listeners at most twice a second.
class FrameTimings : public ChangeNotifier {
public:
    using ByKind = OrderedMap<QString, double>;

    void record(const QString& stage, double milliseconds);
    void recordLayerCost(const QString& kind, int layer, double milliseconds);

    const ByKind& stages() const { return stages_; }
    const OrderedMap<int, ByKind>& layers() const { return layers_; }

    double totalMs() const;
    struct LayerTotal {
        int layer;
        double ms;
        ByKind kinds;
    };
    /// The dearest first.
    std::vector<LayerTotal> heaviestLayers(std::size_t count) const;
    /// The kinds of work of all layers together, and the stages.
    ByKind totals() const;

    void forgetLayer(int layer);
    void clear();

private:
    void poke();

    ByKind stages_;
    OrderedMap<int, ByKind> layers_;
    std::chrono::steady_clock::time_point lastNotice_ = std::chrono::steady_clock::now();
    LifetimeGuard guard_;
};

}  // namespace quillo
