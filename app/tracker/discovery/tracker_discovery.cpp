/*
 * Keeps a list of the phones that announce themselves over DNS-SD, one entry for each shown name.
 * A scan opens a browser, and a timer replaces it at each interval, so that phones that are still
 * there report again and renew their time. Reports arrive through found and lost, and entries that
 * have been silent for four intervals are dropped. Listeners hear of changes to the list and of
 * the scan's start and end.
 */
#include "app/tracker/discovery/tracker_discovery.h"

#include <algorithm>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "platform/dns_sd/service_browser.h"

namespace quillo {

namespace {

const QString kServiceType = QStringLiteral("_vantor._udp");

void log(const QString& text) { logLine("TrackerDiscovery", text); }

// Phones without a name share one entry. Reports of a loss must go through here too, or they
// wouldn't match it.
QString shownName(const QString& name) { return name.isEmpty() ? QStringLiteral("Unknown Device") : name; }

bool isNumeric(const QString& host) { return !QHostAddress(host).isNull(); }

DiscoveredDevice deviceOf(const platform::NetworkService& service) {
    QString host = service.address.isNull() ? service.hostName : service.address.toString();
    if (host.isEmpty()) host = QStringLiteral("Unknown");
    return {.id = shownName(service.name),
            .name = shownName(service.name),
            .host = std::move(host),
            .port = service.port,
            .lastSeen = std::chrono::steady_clock::now()};
}

}  // namespace

TrackerDiscovery::TrackerDiscovery(std::chrono::milliseconds interval)
    : interval_(interval), again_("TrackerDiscovery", [this] { searchAgain(); }) {}

TrackerDiscovery::~TrackerDiscovery() = default;

void TrackerDiscovery::startScan() {
    if (isScanning_) return;
    // stopScan leaves the list standing, so the phones of the last scan go only now.
    devices_.clear();
    isScanning_ = true;
    try {
        browse();
        again_.start(interval_);
        log(QStringLiteral("Network Scan Started for ") + kServiceType);
    } catch (...) {
        log(QStringLiteral("Error starting network scan: ") + currentErrorText());
        // If browse() throws, the timer hasn't been started, and a later startScan may try again.
        // Listeners are told in either case.
        isScanning_ = false;
    }
    notifyListeners();
}

void TrackerDiscovery::stopScan() {
    if (!isScanning_) return;
    // Before the browser goes, since a further round of the timer would open a new one.
    again_.stop();
    browser_.reset();
    isScanning_ = false;
    notifyListeners();
    log(QStringLiteral("Network Scan Stopped"));
}

void TrackerDiscovery::browse() {
    browser_ = std::make_unique<platform::ServiceBrowser>(
        kServiceType, platform::ServiceBrowser::Handlers{
                          .found = guarded("TrackerDiscovery", [this](const auto& service) { found(service); }),
                          .lost = guarded("TrackerDiscovery", [this](const QString& name) { lost(name); })});
}

void TrackerDiscovery::searchAgain() {
    browser_.reset();
    // With the default of 6 s, a phone not heard of for 24 s goes. This comes before browse(),
    // which may throw, so that silent phones also vanish while the network is gone.
    const auto oldest = std::chrono::steady_clock::now() - 4 * interval_;
    if (std::erase_if(devices_, [&](const DiscoveredDevice& device) { return device.lastSeen < oldest; }) > 0)
        notifyListeners();
    browse();  // fails for as long as the network is gone, and is tried again
}

void TrackerDiscovery::found(const platform::NetworkService& service) {
    DiscoveredDevice device = deviceOf(service);
    const QString place = QStringLiteral("%1:%2").arg(device.host).arg(device.port);
    const auto known = std::find_if(devices_.begin(), devices_.end(),
                                    [&](const DiscoveredDevice& other) { return other.name == device.name; });
    if (known == devices_.end()) {
        log(QStringLiteral("Discovered: %1 at %2").arg(device.name, place));
        devices_.push_back(std::move(device));
    } else if (isNumeric(device.host) || !isNumeric(known->host)) {
        if (isNumeric(device.host) && !isNumeric(known->host))
            log(QStringLiteral("Upgraded %1 from hostname (%2) to %3").arg(device.name, known->host, place));
        *known = std::move(device);
    } else {
        known->lastSeen = device.lastSeen;
    }
    notifyListeners();
}

void TrackerDiscovery::lost(const QString& name) {
    const QString gone = shownName(name);
    if (std::erase_if(devices_, [&](const DiscoveredDevice& device) { return device.name == gone; }) == 0) return;
    notifyListeners();
    log(QStringLiteral("Lost: ") + gone);
}

}  // namespace quillo
