/*
 * Checks the decoder against bytes put together by hand, then lets a browser and announcers find
 * each other over real sockets. The second test needs a network with multicast and a running
 * QCoreApplication; its waits process the events by which messages arrive.
 */
#include <random>

#include <QTest>
#include <gmock/gmock.h>

#include "platform/dns_sd/service_announcer.h"
#include "platform/dns_sd/service_browser.h"

using namespace quillo::platform;

namespace {

TEST(DnsMessage, ReadsCompressedNamesAndNothingDamaged) {
    // "_x._udp.local" PTR → "A.b" before the same name, whose SRV gives port 80 at "h".
    QByteArray bytes = QByteArray::fromHex("000084000000000200000000");
    // The header takes 12 bytes, so this name lies at 0x0C, where the jump at the end of the data
    // leads.
    bytes += QByteArray("\2_x\4_udp\5local\0", 15) + QByteArray::fromHex("000c0001000000780006") +
             QByteArray("\3A.b\xC0\x0C", 6);
    // 12 bytes of header, 15 of name and 10 of fixed fields put the first record's data at 37,
    // which is 0x25. The final 01 of the hex digits is the length of "h".
    bytes +=
        QByteArray("\xC0\x25", 2) + QByteArray::fromHex("0021800100000078000900000000005001") + QByteArray("h\0", 2);
    const auto message = decodeDns(bytes);
    ASSERT_TRUE(message);
    ASSERT_EQ(message->records.size(), 2u);
    EXPECT_EQ(message->records[0].target, (DnsName{"A.b", "_x", "_udp", "local"}));
    EXPECT_EQ(message->records[1].name, message->records[0].target);
    EXPECT_EQ(message->records[1].port, 80);
    EXPECT_EQ(message->records[1].target, DnsName{"h"});

    // The last byte closes a name, so even a message short by one byte must be refused.
    for (qsizetype size = 0; size < bytes.size(); ++size) EXPECT_FALSE(decodeDns(bytes.first(size))) << size;
    // The fixed seed repeats the same damage in each run.
    std::mt19937 random(1);
    for (int round = 0; round < 100000; ++round) {
        QByteArray damaged = bytes;
        for (int i = 0; i < 3; ++i) damaged[qsizetype(random() % quint64(damaged.size()))] = char(random());
        // The result may be either; the call only has to come back without a crash.
        decodeDns(damaged);
    }
}

TEST(ServiceBrowser, FindsAndLosesServices) {
    // The process id keeps test runs at the same time mostly apart, as they share the network.
    const QString type = QStringLiteral("_quillo-test%1._udp").arg(QCoreApplication::applicationPid() % 1000);
    auto early = std::make_unique<ServiceAnnouncer>(type, "Anna's phone. 2", QHostAddress("10.0.0.7"), 4242);
    std::vector<NetworkService> found;
    QStringList lost;
    ServiceBrowser browser(type, {.found = [&](const NetworkService& service) { found.push_back(service); },
                                  .lost = [&](const QString& name) { lost += name; }});
    ASSERT_TRUE(QTest::qWaitFor([&] { return !found.empty(); }));
    EXPECT_EQ(found[0].name, "Anna's phone. 2");
    EXPECT_EQ(found[0].address, QHostAddress("10.0.0.7"));
    EXPECT_EQ(found[0].port, 4242);

    // Its port also makes its host name, so the two services have different hosts and addresses.
    const ServiceAnnouncer late(type, "Late", QHostAddress("10.0.0.8"), 1);
    ASSERT_TRUE(QTest::qWaitFor([&] { return found.back().name == "Late"; }));
    // The destructor says goodbye, which is what the browser reports as lost.
    early.reset();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !lost.empty(); }));
    EXPECT_EQ(lost, QStringList{"Anna's phone. 2"});
}

}  // namespace
