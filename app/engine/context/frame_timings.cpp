#include "app/engine/context/frame_timings.h"

#include <QTimer>

namespace quillo {

namespace {

constexpr double kShareOfNew = 0.15;
constexpr std::chrono::milliseconds kNoticeInterval{500};

void smooth(FrameTimings::ByKind& timings, const QString& kind, double milliseconds) {
    if (double* known = timings.get(kind)) {
        *known += (milliseconds - *known) * kShareOfNew;
    } else {
        timings.set(kind, milliseconds);
    }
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

void FrameTimings::poke() {
    const auto now = std::chrono::steady_clock::now();
    if (now - lastNotice_ <= kNoticeInterval) return;
    lastNotice_ = now;
    // Later: listeners repaint, and what is measured may be a paint.
    QTimer::singleShot(0, [this, alive = guard_.watch()] {
        if (alive) notifyListeners();
    });
}

}  // namespace quillo
