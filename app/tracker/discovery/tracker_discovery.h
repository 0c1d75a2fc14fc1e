#pragma once

#include <chrono>
#include <memory>
#include <vector>

#include <QHashFunctions>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/timers.h"

namespace quillo {

namespace platform {
class ServiceBrowser;
struct NetworkService;
}  // namespace platform

struct DiscoveredDevice {
    QString id{};  // equal to the name
    QString name{};
    QString host{};  // an address where one is known
    quint16 port = 0;
    std::chrono::steady_clock::time_point lastSeen{};
};

/// Looks for phones while somebody asks for it.
class TrackerDiscovery : public ChangeNotifier {
public:
    /// The search begins anew at this interval; a phone that misses four is gone.
    explicit TrackerDiscovery(std::chrono::milliseconds interval = std::chrono::seconds(6));
    ~TrackerDiscovery();

    void startScan();
    void stopScan();
    bool isScanning() const { return isScanning_; }
    /// In the order in which they were found.
    const std::vector<DiscoveredDevice>& devices() const { return devices_; }

    // What the search reports.
    void found(const platform::NetworkService& service);
    void lost(const QString& name);

private:
    void browse();
    void searchAgain();

    const std::chrono::milliseconds interval_;
    bool isScanning_ = false;
    std::vector<DiscoveredDevice> devices_;
    std::unique_ptr<platform::ServiceBrowser> browser_;
    IntervalTimer again_;
};

}  // namespace quillo
