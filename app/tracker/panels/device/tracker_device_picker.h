#pragma once

#include "app/tracker/discovery/tracker_discovery.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/text_controller.h"

namespace quillo {

struct EditorContext;
class PhoneLinkService;

/// Lets the artist choose one of the phones on the network, or tell its address where the network hides it. Searches only
/// while asked to.
class TrackerDevicePicker final : public AnswerPanel<DiscoveredDevice> {
public:
    TrackerDevicePicker() = default;

protected:
    View build() override;

private:
    View deviceRow(const DiscoveredDevice& device);
    void choose(const QString& id);
    void connect();

    TrackerDiscovery discovery_;
    QString selected_;
    TextController address_;  // typed; empty while a device is selected
    bool isIncomplete_ = false;
};

/// The host and port in "192.0.2.5:4242"; none for another text.
std::optional<DiscoveredDevice> deviceAtAddress(const QString& address);

/// Asks for a phone and links it. The session that is in front then follows it, its rig too.
Task<> connectPhone(QWidget* owner, PhoneLinkService& link, std::function<EditorContext*()> session);

}  // namespace quillo
