/*
 * Builds the transport bars and the texts about playback that other panels share with them. The
 * bars keep no position of their own: buttons and slider call MocapController, and what they show
 * is read back from it. The rig's bar wraps the plain one and adds a note while the take moves
 * nothing in the drawing.
 */
#include "app/tracker/panels/takes/mocap_transport_bar.h"

#include <algorithm>
#include <cmath>

#include "app/engine/context/editor_context.h"
#include "app/files/tracker/frame_index.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// Needs a loaded take, since it asks that for the frame's time; callers check frameCount() first.
// Frames count from 0 but are shown from 1, so frame 641 reads 642.
QString positionText(const MocapController& mocap, int frame) {
    const QString seconds = QString::number(double(mocap.take()->timeOf(frame)) / 1000, 'f', 2);
    return trackerMessages().currentTotalSecondsS(frame + 1, mocap.frameCount(), seconds);
}

}  // namespace

// Outside the recorded mode there is nothing to play, so the hint wins over play and pause.
QString playText(const MocapController& mocap) {
    if (mocap.mode() != MocapSourceMode::recorded) return stageMessages().pickMediaAsTheSourceToPlay();
    return mocap.isPlaying() ? commonMessages().pause() : commonMessages().play();
}

QString takePositionText(const MocapController& mocap) {
    return mocap.frameCount() > 0 ? positionText(mocap, mocap.frameIndex()) : QStringLiteral("—");
}

// Keeps the layout from shifting while the take plays. The last frame's text serves as the
// pattern, because no other frame has more digits in its number or time. Without frames there is
// nothing to measure, and the answer is -1.
double takePositionWidth(const MocapController& mocap, const ThemeTokens& theme) {
    if (mocap.frameCount() == 0) return -1;
    const QString last = positionText(mocap, mocap.frameCount() - 1);
    int widest = 0;
    for (char16_t digit = u'0'; digit <= u'9'; ++digit) {  // they differ in width
        QString text = last;
        // Puts the same digit in all places, so "1536 / 1536" is measured as "0000 / 0000", then
        // "1111 / 1111" and so on. The widest of the ten is enough for any mix of digits.
        std::ranges::replace_if(text, [](QChar each) { return each.isDigit(); }, QChar(digit));
        widest = std::max(widest, textWidth(text, TextStyleSet(theme).bodySecondary()));
    }
    return widest;
}

MocapTransportBar::MocapTransportBar(EditorContext& session) : mocap_(session.part<MocapController>()) {}

View MocapTransportBar::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    watch(mocap_.state());
    // Also keeps the code below from asking for texts and ranges of a take that isn't there.
    if (mocap_.frameCount() == 0) return {};

    // With frames loaded but another source chosen, the bar stays in view with its controls
    // disabled.
    const bool isSource = mocap_.mode() == MocapSourceMode::recorded;
    const bool loops = mocap_.loops();
    // Text and value are bound to mocap_ itself, apart from the state that the build watches. The
    // last frame's index is the maximum, raised to 1 for a take of a single frame, so that the
    // range isn't empty. The slider gives a double, which is rounded to the nearest frame: 41.6
    // seeks to 42.
    KSlider::Props slider{.valueText = live(mocap_, [this] { return takePositionText(mocap_); }),
                          .valueTextWidth = takePositionWidth(mocap_, theme),
                          .name = motionMessages().frame(),
                          .value = live(mocap_, [this] { return double(mocap_.frameIndex()); }),
                          .max = double(std::max(mocap_.frameCount() - 1, 1)),
                          .step = 1,
                          .onChanged = [this](double frame) { mocap_.seekToFrame(int(std::lround(frame))); }};
    // The repeat button sets the opposite of the `loops` it was built with, the same value that
    // its tooltip and active look show.
    return row({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, 0}, .fill = theme.colors.bgPanel},
               {
                   view<KIconButton>({.icon = mocap_.isPlaying() ? Icon("pause") : Icon("play"),
                                      .tooltip = playText(mocap_),
                                      .onTap = [this] { mocap_.togglePlay(); }})
                       .enabled(isSource),
                   view<KIconButton>(
                       {.icon = "repeat",
                        .tooltip = loops ? trackerMessages().playOnce() : trackerMessages().loopPlayback(),
                        .active = loops,
                        .onTap = [this, loops] { mocap_.setLoop(!loops); }})
                       .enabled(isSource),
                   view<KSlider>(std::move(slider)).enabled(isSource).expand(),
               })
        .height(theme.sizes.row);
}

View RigTransportBar::build() {
    const MocapController& mocap = session_.part<MocapController>();
    watch(mocap.state());
    const TrackerDriveSettings& drive = watch(session_.part<TrackerDriveSettings>());
    // True only when a recorded take with frames is the source and neither the head nor the
    // expressions follow it. One of the two drives is enough to make the note go away, and
    // watching the settings above brings that change here.
    const bool staysStill = mocap.mode() == MocapSourceMode::recorded && mocap.frameCount() > 0 && !drive.drivesHead() &&
                            !drive.drivesExpressions();
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The plain bar comes first and vanishes by itself without a take; the note can't remain alone
    // then, as it needs frames too.
    return column({widget<MocapTransportBar>([this] { return std::make_unique<MocapTransportBar>(session_); }),
                   when(staysStill, [&] {
                       const PoseMessages say = poseMessages();
                       return column({.padding = {theme.spacing.sm, theme.spacing.xs}, .fill = theme.colors.bgPanel},
                                     {view<KText>({.text = trackerMessages().drawingStaysStill(
                                                       say.headEye(), say.expression(), commonMessages().model()),
                                                   .style = &TextStyleSet::smallMuted,
                                                   .maxLines = 0})});
                   })});
}

}  // namespace quillo
