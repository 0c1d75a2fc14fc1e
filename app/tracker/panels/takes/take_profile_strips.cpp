/*
 * Stacks the mood strip, a scrubber and the motion strip for the session's take, on one shared
 * inset so that they line up. The owner sets marks, mood and onMarkTap; marks and mood request a
 * rebuild only when they change. Dragging the scrubber seeks in MocapController, while hovering
 * only shows a preview of the frame under the pointer and leaves the position alone.
 */
#include "app/tracker/panels/takes/take_profile_strips.h"

#include <cmath>

#include "app/base/guarded.h"
#include "app/engine/context/editor_context.h"
#include "app/files/tracker/frame_index.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/panels/takes/profile_paintings.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/slider.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kLeastStrip = 40;

}  // namespace

TakeProfileStrips::TakeProfileStrips(EditorContext& session)
    : mocap_(session.part<MocapController>()), profiles_(session.part<ClipProfileService>()) {}

// An owner can call this on each build of its own: equal marks return early and cost no rebuild
// here.
void TakeProfileStrips::setMarks(Marks marks) {
    if (marks_ == marks) return;
    marks_ = std::move(marks);
    requestRebuild();
}

void TakeProfileStrips::setMood(EmotionId mood) {
    // std::exchange stores the new mood and gives back the old one to compare with.
    if (std::exchange(mood_, mood) != mood) requestRebuild();
}

View TakeProfileStrips::build() {
    watch(mocap_.state());
    // The profile can be absent, and the strips then show only their labels; watching the service
    // lets the columns follow.
    watch(profiles_);
    const auto profile = profiles_.profileFor(mocap_.take());
    const auto strip = [](Painting painting) {
        return view<KPlot>({.painting = std::move(painting)}).expand().minHeight(kLeastStrip);
    };
    return column({
        strip(ProfileMoodPainting{profile, poseMessages().emotion(), mood_}),
        scrubber(),
        strip(ProfileMotionPainting{profile, motionMessages().facialChange()}),
    });
}

View TakeProfileStrips::scrubber() {
    const int last = std::max(mocap_.frameCount() - 1, 0);
    std::vector<double> ticks;
    // Ticks are shares of the track, not frames: frame 600 of 1440 lies at 600 / 1439, about
    // 0.417. A take of one frame has no length to divide by, so its mark goes to the start.
    for (const int frame : marks_.frames) ticks.push_back(last > 0 ? double(frame) / last : 0);
    KSlider::Props slider{.name = motionMessages().frame(),
                          .value = live(mocap_, [this] { return double(mocap_.frameIndex()); }),
                          .max = double(std::max(last, 1)),
                          .step = 1,
                          .ticks = std::move(ticks),
                          .tickColor = marks_.color,
                          .chosenTick = marks_.chosen.value_or(-1),
                          .trackInset = kTakeInset,
                          .onHover = [this](std::optional<double> share) { showPreview(share); },
                          .onTickTap =
                              [this](int mark) {
                                  // The callback is optional; without it a tap on a mark has no
                                  // effect here.
                                  if (onMarkTap) onMarkTap(mark);
                              }};
    slider.tickFilter = [](int) { return false; };
    slider.onChanged = [this](double frame) { mocap_.seekToFrame(int(std::lround(frame))); };
    return view<KSlider>(std::move(slider)).enabled(mocap_.frameCount() > 0);
}

void TakeProfileStrips::showPreview(std::optional<double> share) {
    // No share means that there is no place to preview. The card is hidden, not deleted, and
    // serves the next hover.
    if (!share || mocap_.frameCount() == 0) {
        if (preview_) preview_->hide();
        return;
    }
    // A share of 0.5 in 1440 frames gives 719.5, which rounds to frame 720; a share of 1 gives the
    // last index, 1439.
    const int frame = int(std::lround(*share * (mocap_.frameCount() - 1)));
    runGuarded("TakeProfileStrips", [&] {
        const TrackerFramePtr face = mocap_.frameAt(frame);
        // Made at the first hover, after the frame was fetched. Its parent is the window, so it
        // can reach beyond these strips.
        if (!preview_) preview_ = new FramePreviewCard(*this);
        const QString seconds = QString::number(double(face->time) / 1000, 'f', 2);
        const QWidget* const slider = findChild<KSlider*>();
        // The inverse of how the track is laid out, so the inset must equal the slider's
        // trackInset. On a slider 520 wide, a share of 0.5 gives 10 + 0.5 * 500 = 260.
        const double x = kTakeInset + *share * (slider->width() - 2 * kTakeInset);
        preview_->showFrame({face}, trackerMessages().countSecondsS(frame + 1, seconds),
                            slider->geometry().topLeft() + QPointF(x, 0));
    });
}

}  // namespace quillo
