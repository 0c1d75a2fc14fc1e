/*
 * Keeps a running average for each stage and for each layer's kinds of work, and adds these up on
 * request for totals and rankings. Both record methods smooth the new value in and then go through
 * poke(), which limits how often listeners hear of it, while forgetLayer() and clear() notify at
 * once.
 */
#include "app/engine/context/frame_timings.h"

#include <algorithm>

#include <QTimer>

namespace quillo {

namespace {

// The part of the difference that a new value adds: 20 after 10 gives 10 + (20 - 10) * 0.15 =
// 11.5.
constexpr double kShareOfNew = 0.15;
constexpr std::chrono::milliseconds kNoticeInterval{500};

void smooth(FrameTimings::ByKind& timings, const QString& kind, double milliseconds) {
    if (double* known = timings.get(kind)) {
        *known += (milliseconds - *known) * kShareOfNew;
    } else {
        // The first value counts whole, since an average that rose from zero would read too low at
        // first.
        timings.set(kind, milliseconds);
    }
}

double sumOf(const FrameTimings::ByKind& timings) {
    double sum = 0;
    for (const auto& [kind, ms] : timings) sum += ms;
    return sum;
}

}  // namespace

void FrameTimings::record(const QString& stage, double milliseconds) {
    smooth(stages_, stage, milliseconds);
    poke();
}

void FrameTimings::recordLayerCost(const QString& kind, int layer, double milliseconds) {
    smooth(layers_[layer], kind, milliseconds);
    poke();
}

double FrameTimings::totalMs() const {
    double total = sumOf(stages_);
    for (const auto& [layer, kinds] : layers_) total += sumOf(kinds);
    return total;
}

std::vector<FrameTimings::LayerTotal> FrameTimings::heaviestLayers(std::size_t count) const {
    std::vector<LayerTotal> all;
    for (const auto& [layer, kinds] : layers_) all.push_back({layer, sumOf(kinds), kinds});
    // Stable, so that layers of equal cost keep their order in the map.
    std::stable_sort(all.begin(), all.end(), [](const auto& a, const auto& b) { return a.ms > b.ms; });
    if (all.size() > count) all.erase(all.begin() + std::ptrdiff_t(count), all.end());
    return all;
}

FrameTimings::ByKind FrameTimings::totals() const {
    ByKind totals;
    const auto add = [&](const ByKind& timings) {
        // A stage and a layer's kind of work with the same name fall into one sum.
        for (const auto& [kind, ms] : timings) totals[kind] += ms;
    };
    for (const auto& [layer, kinds] : layers_) add(kinds);
    add(stages_);
    return totals;
}

void FrameTimings::forgetLayer(int layer) {
    if (!layers_.contains(layer)) return;
    layers_.erase(layer);
    notifyListeners();
}

void FrameTimings::clear() {
    stages_.clear();
    layers_.clear();
    notifyListeners();
}

void FrameTimings::poke() {
    const auto now = std::chrono::steady_clock::now();
    // The value is already stored; it is told with the first record after the interval, as no
    // timer waits for its end.
    if (now - lastNotice_ <= kNoticeInterval) return;
    lastNotice_ = now;
    // Later: listeners repaint, and what is measured may be a paint.
    QTimer::singleShot(0, [this, alive = guard_.watch()] {
        // The timings may be destroyed before the timer fires.
        if (alive) notifyListeners();
    });
}

}  // namespace quillo
