/*
 * Lays out the tool cards for motion capture in a row: device, media and playback. build() decides
 * from the workspace and the controller which of them appear, and watches both so that the row
 * follows their changes. The sections are panels of their own, made through sectionOf(), and do
 * their own watching. The two playback sections are given the same looks_, through which they
 * share state.
 */
#include "app/tracker/panels/rack/mocap_rack.h"

#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/panels/device/device_section.h"
#include "app/tracker/panels/rack/media_card.h"
#include "app/tracker/panels/rack/playback_card.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// A section whose content is a panel of its own.
template <class Section, class... Inputs>
View sectionOf(QString title, KToolWidth width, bool padded, Inputs&... inputs) {
    // The factory holds references, not copies, and may run after this function has returned.
    // Whatever is passed as inputs has to live as long as the view can call it; here these are the
    // session and a member of the rack.
    return toolSection({.title = std::move(title),
                        .width = width,
                        .content = widget<Section>([&inputs...] { return std::make_unique<Section>(inputs...); }),
                        .padded = padded});
}

}  // namespace

MocapRack::MocapRack(EditorContext& session) : session_(session) {}

View MocapRack::build() {
    auto& mocap = session_.part<MocapController>();
    // Whether the device card is shown depends on the workspace, and whether the playback card is
    // shown depends on the controller's mode and frame count. Without these two the row would keep
    // its old cards.
    watch(session_.workspace);
    watch(mocap.state());
    const QString key = QStringLiteral("device");
    return row({
        when(session_.workspace.isSidePanelOpen(ToolLatch::device),
             [&] {
                 // Built inside the lambda, so a closed side panel doesn't cost a device section.
                 return view<KToolCard>({.title = trackerMessages().device(),
                                         .key = key,
                                         .sections = {sectionOf<DeviceSection>(trackerMessages().phone(),
                                                                               KToolWidth::narrow, false, session_)}});
             }),
        view<KToolCard>(
            {.title = stageMessages().media(),
             .key = key,
             .sections = {sectionOf<MediaInfoSection>(commonMessages().info(), KToolWidth::narrow, true, session_),
                          sectionOf<MediaFilesSection>(hubMessages().files(), KToolWidth::narrow, false, session_)}}),
        when(mocap.mode() != MocapSourceMode::manual || mocap.frameCount() > 0,
             [&] {
                 // Missing just in manual mode without frames. In the other modes the card is
                 // there even before the first frame, and a manual frame count above zero brings
                 // it back. It takes the room the other cards leave.
                 return view<KToolCard>(
                            {.title = trackerMessages().playback(),
                             .key = key,
                             .sections = {sectionOf<TimelineSection>(motionMessages().timeline(), KToolWidth::wide,
                                                                     false, session_, looks_),
                                          sectionOf<GroupsSection>(trackerMessages().groups(), KToolWidth::flex, false,
                                                                   session_, looks_)}})
                     .expand();
             }),
    });
}

}  // namespace quillo
