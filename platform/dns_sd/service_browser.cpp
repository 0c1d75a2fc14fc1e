/*
 * Looks for services of one type by asking repeatedly and collecting what the responses tell. A
 * service becomes known by a PTR or SRV record, gets its port and host from the SRV and its
 * address from an A record, in whatever order these arrive. Each response is first stored, then
 * matched with known addresses, then reported; details still lacking are asked for in one further
 * message.
 */
#include "platform/dns_sd/service_browser.h"

namespace quillo::platform {

namespace {

constexpr std::size_t kMostServices = 256;  // a network that announces more means no good
constexpr int kFirstWaitMs = 1000;

QString textOf(const DnsName& name) { return QString::fromUtf8(QByteArrayList(name.begin(), name.end()).join('.')); }

bool isInstanceOf(const DnsName& name, const DnsName& type) {
    // An instance has exactly one label in front of the type. The size is compared first, so
    // `begin() + 1` is not reached for an empty name.
    return name.size() == type.size() + 1 && isSameName(DnsName(name.begin() + 1, name.end()), type);
}

}  // namespace

ServiceBrowser::ServiceBrowser(const QString& type, Handlers handlers)
    : handlers_(std::move(handlers)),
      type_(dnsName(type.toUtf8() + ".local")),
      socket_([this](const DnsMessage& message, const QNetworkDatagram&) {
          if (message.isResponse) read(message);
      }) {
    again_.setSingleShot(true);
    QObject::connect(&again_, &QTimer::timeout, &again_, [this] { ask(); });
    ask();
}

/// Again after 1, 2, 4, … seconds, for devices that missed it.
void ServiceBrowser::ask() {
    socket_.send({.questions = {{.name = type_, .type = DnsType::ptr}}});
    // The timer's interval is the only memory of the last wait: it is 0 at first, which gives 1000
    // ms, then doubles.
    again_.start(again_.interval() > 0 ? 2 * again_.interval() : kFirstWaitMs);
}

void ServiceBrowser::read(const DnsMessage& message) {
    std::vector<DnsName> changed;
    const auto isBye = [](const DnsRecord& record) { return record.ttl == 0; };
    for (const DnsRecord& record : message.records) {
        // A PTR names the instance in its target, an SRV in its own name.
        const bool isOurs = record.type == DnsType::ptr
                                ? isSameName(record.name, type_) && isInstanceOf(record.target, type_)
                                : record.type == DnsType::srv && isInstanceOf(record.name, type_);
        // Addresses of all hosts are kept, since an A record may come before the SRV that makes
        // its host matter.
        if (record.type == DnsType::a && addresses_.size() < kMostServices)
            addresses_.emplace(record.name, record.address);
        if (!isOurs) continue;
        const DnsName& instance = record.type == DnsType::ptr ? record.target : record.name;
        if (isBye(record)) {
            // Only a service that was known is reported lost, so a repeated goodbye stays silent.
            if (services_.erase(instance) > 0) handlers_.lost(QString::fromUtf8(instance.front()));
            continue;
        }
        // At the limit new services are turned away, but known ones are still updated.
        if (services_.size() >= kMostServices && !services_.contains(instance)) continue;
        NetworkService& service = services_[instance];
        service.name = QString::fromUtf8(instance.front());
        if (record.type == DnsType::srv) {
            service.port = record.port;
            service.hostName = textOf(record.target);
        }
        changed.push_back(instance);
    }

    DnsMessage missing;
    // Runs after all records are stored, so an address that stood before its SRV in the message is
    // found too.
    for (auto& [instance, service] : services_) {
        const DnsName host = dnsName(service.hostName.toUtf8());
        for (const auto& [name, address] : addresses_)
            if (isSameName(name, host) && service.address != address) {
                service.address = address;
                // An address can also complete a service that this message did not name.
                changed.push_back(instance);
            }
        if (std::find(changed.begin(), changed.end(), instance) == changed.end()) continue;
        // Known from a PTR alone: there is no port or host yet, so it is asked for and not
        // reported.
        if (service.hostName.isEmpty()) {
            missing.questions.push_back({.name = instance, .type = DnsType::srv});
        } else {
            if (service.address.isNull()) missing.questions.push_back({.name = host, .type = DnsType::a});
            // May come with a null address, and again for the same service once the address is
            // known or a response repeats it. Handlers have to take both.
            handlers_.found(service);
        }
    }
    if (!missing.questions.empty()) socket_.send(missing);
}

}  // namespace quillo::platform
