#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/base/timers.h"
#include "app/document/open/document_memory.h"

namespace quillo {

struct MemorySnapshot {
    qint64 resident = 0;
    qint64 peak = 0;
    DocumentMemoryUse sessions = {};  // all together
    int sessionCount = 0;

    /// What no session accounts for.
    qint64 other() const;
    bool operator==(const MemorySnapshot&) const = default;
};

/// Measures the memory of the app once a second, from its first user on. Tells when it is another.
class MemoryUsageSampler : public ChangeNotifier {
public:
    struct Sources {
        std::function<std::vector<DocumentMemoryUse>()> sessions;
        std::function<qint64()> resident;
        std::function<qint64()> peak;
    };
    explicit MemoryUsageSampler(Sources sources) : sources_(std::move(sources)) {}

    void start();
    /// None before the first measurement.
    const std::optional<MemorySnapshot>& latest() const { return latest_; }

private:
    void sample();

    Sources sources_;
    std::optional<MemorySnapshot> latest_;
    IntervalTimer timer_{"MemoryUsageSampler", [this] { sample(); }};
};

/// "612 MB", "1.4 GB"
QString formatBytes(qint64 bytes);

}  // namespace quillo
