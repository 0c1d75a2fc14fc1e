/*
 * Finds a phone, by a scan of the network or by a typed address, and links it. The two ways
 * exclude each other: choosing a row clears the address, and typing clears the chosen row. Either
 * way the dialog answers with a DiscoveredDevice, or with nothing when cancelled. connectPhone()
 * waits for that answer, connects the link and then sets the session in front to follow the phone
 * live.
 */
#include "app/tracker/panels/device/tracker_device_picker.h"

#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

constexpr double kWidth = 320;
// Height of the list in rows; further devices are reached by scrolling.
constexpr double kRows = 5;
// Used for the hint and in the error message, so both show the same form.
const QString kExample = QStringLiteral("192.0.2.5:4242");

}  // namespace

View TrackerDevicePicker::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    watch(discovery_);
    // Typing has to rebuild the dialog, as the text decides whether the connect button works.
    watch(address_);
    const std::vector<DiscoveredDevice>& devices = discovery_.devices();
    const bool scans = discovery_.isScanning();
    // A chosen device that is no longer in the list doesn't count, since choose() would not find
    // it. Any text that isn't blank does count; whether it is a proper address is tested only in
    // connect().
    const bool isChosen = !address_.text().trimmed().isEmpty() ||
                          std::ranges::find(devices, selected_, &DiscoveredDevice::id) != devices.end();
    // A running scan is reported even if devices are already listed; their count appears when it
    // has ended.
    const QString status = scans             ? trackerMessages().scanningTheNetwork()
                           : devices.empty() ? trackerMessages().noPhonesFoundScanWithTheApp()
                                             : trackerMessages().countFound(qint64(devices.size()));
    return view<KSheetDialog>({
        .title = trackerMessages().findDevice(),
        .content = column({
            scrolling(column({each(devices, [this](const DiscoveredDevice& device) { return deviceRow(device); })}))
                .height(kRows * theme.sizes.rowSpacious),
            column({.padding = {theme.spacing.sm, theme.spacing.xs}},
                   {view<KText>({.text = status, .style = &TextStyleSet::smallMuted, .maxLines = 0})}),
            column({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, theme.spacing.xs}},
                   {row({.gap = theme.spacing.sm},
                        {view<KText>({.text = trackerMessages().addressOfThePhone(), .style = &TextStyleSet::bodySecondary}),
                         view<KTextField>({.text = address_,
                                           .hint = kExample,
                                           .label = trackerMessages().addressOfThePhone(),
                                           .framed = true,
                                           .onChanged =
                                               [this](const QString&) {
                                                   // The text now takes the place of the chosen row,
                                                   // and a complaint about the earlier text no longer
                                                   // applies. No rebuild is requested, because build()
                                                   // watches the address.
                                                   selected_.clear();
                                                   isIncomplete_ = false;
                                               },
                                           .onSubmit = [this](const QString&) { connect(); }})
                             .expand()}),
                    when(isIncomplete_,
                         [&] {
                             return view<KText>({.text = trackerMessages().addressNeedsHostAndPort(kExample),
                                                 .style = &TextStyleSet::smallMuted,
                                                 .color = theme.colors.error,
                                                 .maxLines = 0});
                         })}),
        }),
        .contentWidth = kWidth,
        .contentPadding = Padding(theme.card.borderWidth, 0),
        .actions = {view<KButton>({.label = commonMessages().cancel(),
                                   .variant = KButtonVariant::subtle,
                                   .onTap = [this] { cancel(); }}),
                    view<KButton>({.label = trackerMessages().connectPhone(),
                                   .onTap = isChosen ? [this] { connect(); } : Callback<void()>()})},
        .aside = view<KButton>(
            {.label = scans ? commonMessages().stop() : trackerMessages().scan(),
             .variant = KButtonVariant::subtle,
             .busy = false,
             .onTap = [this] { discovery_.isScanning() ? discovery_.stopScan() : discovery_.startScan(); }}),
    });
}

// The callbacks copy the id, as the reference is into a list that a scan may change before the row
// is clicked. The key ties the row to its device when others come or go.
View TrackerDevicePicker::deviceRow(const DiscoveredDevice& device) {
    return view<KRow>({.title = device.name,
                       .subtitle = QStringLiteral("%1:%2").arg(device.host).arg(device.port),
                       .icon = "smartphone",
                       .density = KRowDensity::spacious,
                       .selected = device.id == selected_,
                       .onTap =
                           [this, id = device.id] {
                               selected_ = id;
                               isIncomplete_ = false;
                               // Needed for the choice to take effect: connect() prefers a typed
                               // address to the chosen row.
                               address_.clear();
                               // The chosen id and the error flag are plain members that nothing
                               // watches, and the address may have been empty already.
                               requestRebuild();
                           },
                       .onDoubleTap = [this, id = device.id] { choose(id); }})
        .key(device.id);
}

// Looks the device up in the current list. If it has vanished since, no answer is given and the
// dialog stays open.
void TrackerDevicePicker::choose(const QString& id) {
    for (const DiscoveredDevice& device : discovery_.devices())
        if (device.id == id) return answer(device);
}

// Serves both the button and the Enter key. A typed address comes first, and only a blank one
// falls back to the chosen row.
void TrackerDevicePicker::connect() {
    const QString address = address_.text().trimmed();
    if (address.isEmpty()) return choose(selected_);
    if (auto device = deviceAtAddress(address)) return answer(std::move(*device));
    // The dialog stays open with the text as typed, to be corrected. The message goes at the next
    // edit or choice of a row.
    isIncomplete_ = true;
    requestRebuild();
}

std::optional<DiscoveredDevice> deviceAtAddress(const QString& address) {
    // Splits at the last colon: in "phone.local:80" it is at 11, which gives the host
    // "phone.local" and port 80. Without a colon the index is -1, so the slice below is the whole
    // text, and the test for less than 1 rejects it. That test also rejects ":80", where the host
    // is missing.
    const qsizetype colon = address.lastIndexOf(u':');
    bool isNumber = false;
    // Sets isNumber to false for an empty text, for letters and for numbers above 65535. Port 0
    // does parse and is therefore rejected separately.
    const ushort port = address.sliced(colon + 1).toUShort(&isNumber);
    if (colon < 1 || !isNumber || port == 0) return std::nullopt;
    const QString host = address.first(colon).trimmed();
    return DiscoveredDevice{.id = address, .name = host, .host = host, .port = port};
}

// The session function is taken by value, so the coroutine owns it while the dialog is open. The
// link is only referred to and has to outlive the wait.
Task<> connectPhone(QWidget* owner, PhoneLinkService& link, std::function<EditorContext*()> session) {
    const std::optional<DiscoveredDevice> device = co_await showDialog<TrackerDevicePicker>(owner);
    if (!device) co_return;
    link.connect(device->host, device->port, device->name);
    // Asked after the dialog, so it is the session in front now. With none, the phone is linked
    // all the same and nothing is set to follow it.
    EditorContext* const followed = session();
    if (!followed) co_return;
    // Leaves any playback, so that the phone's frames are what is shown.
    followed->part<MocapController>().goLive();
    auto& drive = followed->part<TrackerDriveSettings>();
    // Each connection made here turns both on, even if they were switched off before.
    drive.setDrivesHead(true);
    drive.setDrivesExpressions(true);
}

}  // namespace quillo
