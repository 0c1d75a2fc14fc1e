/*
 * Builds three groups of rows: the source of the performance, the parts of it that drive the rig,
 * and the smoothing of its motion. The rows keep no settings of their own: they read the session's
 * settings objects, and their callbacks write straight back to them. build() and the row methods
 * watch those objects, so that a change made elsewhere shows here too. The one piece of state is
 * shownLive_, the source mode last drawn, which keeps the steady stream of mocap notifications
 * from rebuilding the panel.
 */
#include "app/rig/panels/model/drive_rows.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/panels/parts/sub_heading.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/rig/training/weight_smoothing_settings.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

DriveRows::DriveRows(EditorContext& session) : session_(session) {}

View DriveRows::build() {
    // Watched here on behalf of expressionLabel() and driveRows(), which ask isReady() without
    // watching the trainer themselves.
    watch(session_.part<KernelTrainer>());
    const double room = appThemeTokensOf(this).spacing.sm;
    // The two drive rows stand side by side when their labels fit; otherwise they go below each
    // other, with the same padding.
    return column({subHeading(this, stageMessages().source()), sourceRows(),
                   driveRowsFitBesideEachOther() ? row({.gap = room, .padding = {room, 0}}, {driveRows(), spring()})
                                                 : column({.padding = {room, 0}}, {driveRows()}),
                   column({.padding = {room, 0}}, {smoothingRows()})});
}

QString DriveRows::expressionLabel() const {
    return session_.part<KernelTrainer>().isReady() ? poseMessages().expression() : poseMessages().expressionTrainFirst();
}

/// Not in every language.
bool DriveRows::driveRowsFitBesideEachOther() const {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const TextStyle style = TextStyleSet(theme).bodySecondary();
    const double ticks = 2 * (theme.sizes.iconSmall + theme.spacing.sm);
    // Measures the label as it reads now. The text differs before and after training, so the
    // layout may change when the trainer becomes ready.
    const double labels = textWidth(poseMessages().headEye(), style) + textWidth(expressionLabel(), style);
    const double gaps = 4 * theme.spacing.sm + theme.card.borderWidth;
    return ticks + labels + gaps <= theme.sizes.rackRegular;
}

View DriveRows::sourceRows() {
    auto& mocap = session_.part<MocapController>();
    auto& library = watch(session_.document.part<MocapLibrary>());
    const bool isLive = mocap.mode() == MocapSourceMode::live;
    // Remembers what this build shows, for the callback below to compare with.
    shownLive_ = isLive;
    watch(mocap, [this, &mocap] {  // it also tells of every frame
        if ((mocap.mode() == MocapSourceMode::live) != shownLive_) requestRebuild();
    });
    // Media can be chosen unless the source is live and the library is empty. In media mode the
    // segment stays enabled even without recordings, so the current choice is not greyed out. The
    // library is watched, so a first recording enables it.
    return view<KSegmentedChoice<bool>>(
        {.segments = {{.value = true, .label = trackerMessages().live()},
                      {.value = false,
                       .label = stageMessages().media(),
                       .tooltip = trackerMessages().nothingCapturedYet(),
                       .enabled = !isLive || !library.data().recordings.empty()}},
         .value = isLive,
         .onChanged = [&mocap, &library](bool live) { live ? mocap.goLive() : mocap.selectRecordedSource(library); }});
}

Views DriveRows::driveRows() {
    auto& drive = watch(session_.part<TrackerDriveSettings>());
    const bool isTrained = session_.part<KernelTrainer>().isReady();
    const PoseMessages say = poseMessages();
    // Before training, the expression row is shown unticked and disabled, but the stored setting
    // is not touched. If it was on, the tick returns as soon as the trainer is ready.
    return {view<KCheckRow>({.label = say.headEye(),
                             .value = drive.drivesHead(),
                             .onChanged = [&drive](bool on) { drive.setDrivesHead(on); }}),
            view<KCheckRow>({.label = expressionLabel(),
                             .value = isTrained && drive.drivesExpressions(),
                             .onChanged = [&drive](bool on) { drive.setDrivesExpressions(on); },
                             .enabled = isTrained})};
}

Views DriveRows::smoothingRows() {
    auto& smoothing = watch(session_.part<WeightSmoothingSettings>());
    const CommonMessages say = commonMessages();
    Views rows{view<KCheckRow>({.label = trackerMessages().motionSmoothing(),
                                .value = smoothing.isEnabled(),
                                .onChanged = [&smoothing](bool on) { smoothing.setEnabled(on); }})};
    // While smoothing is off, the check row stands alone. Ticking it changes the watched settings,
    // and the next build adds the sliders.
    if (!smoothing.isEnabled()) return rows;
    // The sliders are gathered first because alignedSliders() lays them out as one group. Their
    // values are given as live() readers of the settings, not as numbers fixed at build time.
    std::vector<KNumberSlider::Props> sliders;
    sliders.push_back({.label = say.response(),
                       .value = live(smoothing, [&smoothing] { return smoothing.minCutoff(); }),
                       .min = WeightSmoothingSettings::kLeastCutoff,
                       .max = WeightSmoothingSettings::kMostCutoff,
                       .format = {.decimals = 2, .unit = say.valueHz(QString())},
                       .onChanged = [&smoothing](double hertz) { smoothing.setMinCutoff(hertz); }});
    sliders.push_back({.label = say.speed(),
                       .value = live(smoothing, [&smoothing] { return smoothing.speedCoefficient(); }),
                       .max = WeightSmoothingSettings::kMostSpeed,
                       .format = {.decimals = 2},
                       .onChanged = [&smoothing](double value) { smoothing.setSpeedCoefficient(value); }});
    rows.add(column({alignedSliders(this, std::move(sliders))}));
    return rows;
}

}  // namespace quillo
