/*
 * Shows the link to the phone as a small row: an icon that opens the device picker and, while the
 * link has a name, that name with a button to disconnect. Text and colour are worked out anew from
 * the link's state and name whenever the watched link changes.
 */
#include "app/tracker/panels/device/phone_link_chip.h"

#include "app/l10n/common_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/panels/device/tracker_device_picker.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kWidestName = 160;

}  // namespace

QString phoneLinkText(const PhoneLinkService& link) {
    using enum PhoneLinkService::State;
    const QString name = link.name();
    switch (link.state()) {
        case connecting: return trackerMessages().nameConnecting(name);
        case reconnecting: return trackerMessages().nameReconnecting(name);
        case noResponse: return trackerMessages().nameNoResponse(name);
        // Both give the bare name, which leaves the text empty when the link has none. They are
        // listed in place of a default, so that a compiler can warn when a state is added.
        case connected:
        case disconnected: break;
    }
    return name;
}

PhoneLinkChip::PhoneLinkChip(PhoneLinkService& link, std::function<EditorContext*()> session)
    : link_(link), session_(std::move(session)) {}

View PhoneLinkChip::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const PhoneLinkService::State state = watch(link_).state();
    const QString name = link_.name();
    const bool isLost = state == PhoneLinkService::State::noResponse;
    // No response outranks the rest. Connecting and reconnecting keep the normal colour and differ
    // only in their text.
    const QColor color = isLost           ? theme.colors.error
                          : name.isEmpty() ? theme.colors.textMuted
                                           : theme.colors.textSecondary;
    // Hands over the function and not its result: the session in front is looked up after the
    // dialog, when it may be another one.
    const auto connect = [this] { spawn(connectPhone(this, link_, session_), "PhoneLinkChip"); };
    return row(
        {.gap = theme.spacing.xs, .padding = {theme.spacing.xs, 0}},
        {view<KIconButton>(
             {.icon = "smartphone", .tooltip = trackerMessages().connectPhone(), .color = color, .onTap = connect}),
         when(!name.isEmpty(), [&]() -> Views {
             return {
                 view<KText>({.text = phoneLinkText(link_), .style = &TextStyleSet::smallSecondary, .color = color})
                     .maxWidth(kWidestName),
                 view<KIconButton>({.icon = "x",
                                    .tooltip = commonMessages().disconnect(),
                                    .size = KIconSize::small,
                                    .color = theme.colors.textMuted,
                                    .onTap = [this] { link_.disconnect(); }})};
         })});
}

}  // namespace quillo
