/*
 * Checks the list of phones twice: with reports fed straight into found and lost, and with a real
 * announcement that a scan has to pick up from the network.
 */
#include <QTest>
#include <gmock/gmock.h>

#include "app/tracker/discovery/tracker_discovery.h"
#include "platform/dns_sd/service_announcer.h"
#include "platform/dns_sd/service_browser.h"

using namespace quillo;

namespace {

TEST(TrackerDiscovery, KeepsTheBestThatItKnows) {
    TrackerDiscovery discovery;
    const auto hosts = [&] {
        QStringList list;
        for (const DiscoveredDevice& device : discovery.devices()) list += device.name + "@" + device.host;
        return list;
    };
    discovery.found({.name = "A", .hostName = "a.local", .port = 5});
    // A report without name, host or address still makes an entry, from the fallback texts.
    discovery.found({});
    EXPECT_EQ(hosts(), (QStringList{"A@a.local", "Unknown Device@Unknown"}));
    discovery.found({.name = "A", .hostName = "a.local", .address = QHostAddress("10.0.0.1"), .port = 5});
    discovery.found({.name = "A", .hostName = "other.local", .port = 6});
    EXPECT_EQ(hosts().front(), "A@10.0.0.1") << "a host name is worth less than an address";
    discovery.found({.name = "A", .address = QHostAddress("10.0.0.2"), .port = 5});
    EXPECT_EQ(hosts().front(), "A@10.0.0.2");
    // The empty name is turned into Unknown Device here as well, so it removes that entry and
    // leaves A.
    discovery.lost("");
    EXPECT_EQ(discovery.devices().size(), 1u);
}

TEST(TrackerDiscovery, FindsPhonesOnTheNetworkAndForgetsSilentOnes) {
    // The process id keeps test runs on the same network apart.
    const QString name = QStringLiteral("Phone %1").arg(QCoreApplication::applicationPid());
    auto phone = std::make_unique<platform::ServiceAnnouncer>("_vantor._udp", name, QHostAddress("10.0.0.7"), 4242);
    // With 50 ms between searches, a silent phone goes after about 200 ms.
    TrackerDiscovery discovery(std::chrono::milliseconds(50));
    const auto isFound = [&] {
        return std::any_of(discovery.devices().begin(), discovery.devices().end(), [&](const DiscoveredDevice& device) {
            return device.name == name && device.host == "10.0.0.7";
        });
    };
    discovery.startScan();
    EXPECT_TRUE(QTest::qWaitFor(isFound));
    // Nobody announces this one, so no search renews it and it has to drop out.
    discovery.found({.name = "Silent"});
    const auto count = [&] { return discovery.devices().size(); };
    const std::size_t before = count();
    EXPECT_TRUE(QTest::qWaitFor([&] { return count() < before; }));
    EXPECT_TRUE(isFound()) << "it answered each search";
    phone.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isFound(); }));
    discovery.stopScan();
    EXPECT_FALSE(discovery.isScanning());
}

}  // namespace
