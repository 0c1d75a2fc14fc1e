/*
 * Samples the memory of the process and its open documents on a timer, and formats byte counts.
 * Each sample sums up the sessions, is compared with the last one and reaches the listeners if
 * they differ.
 */
#include "app/shell/screen/status_bar/memory_usage_sampler.h"

#include <algorithm>
#include <cmath>

#include "app/base/guarded.h"
#include "app/l10n/common_messages.h"

namespace quillo {

qint64 MemorySnapshot::other() const {
    // The sessions' figures can add up to more than the resident size, so the rest stops at zero.
    // Textures aren't subtracted.
    return std::max<qint64>(0, resident - sessions.pixels - sessions.liveMeshes - sessions.rigSolvers);
}

void MemoryUsageSampler::start() {
    // Each user may call this; later calls change nothing.
    if (timer_.running()) return;
    timer_.start(std::chrono::seconds(1));
    // The first figures come now, not after a second.
    runGuarded("MemoryUsageSampler", [this] { sample(); });
}

void MemoryUsageSampler::sample() {
    const std::vector<DocumentMemoryUse> sessions = sources_.sessions();
    MemorySnapshot now{.resident = sources_.resident(), .peak = sources_.peak(), .sessionCount = int(sessions.size())};
    for (const DocumentMemoryUse& session : sessions) now.sessions += session;
    // The system counts the two on its own, and its peak can lag behind.
    now.peak = std::max({now.peak, now.resident, latest_ ? latest_->peak : 0});
    if (latest_ == now) return;
    latest_ = now;
    notifyListeners();
}

QString formatBytes(qint64 bytes) {
    constexpr double kMega = 1 << 20;
    constexpr double kGiga = 1 << 30;
    if (double(bytes) < kGiga) return commonMessages().sizeMb(QString::number(std::lround(double(bytes) / kMega)));
    return commonMessages().sizeGb(QString::number(double(bytes) / kGiga, 'f', 1));
}

}  // namespace quillo
