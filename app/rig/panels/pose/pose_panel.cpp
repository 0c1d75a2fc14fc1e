/*
 * Lets the user turn the head and the gaze on two pads with sliders, and keep the results as
 * keyframes. Input from a pad or slider goes through turnHead() or look() into the shared manual
 * pose, and drive() then passes it on to the layers if the section's drive switch is on. Frames of
 * a live performer come in through followPerformer() instead. While the tracker itself holds the
 * head or the gaze, the manual paths do nothing. Longer gestures are enclosed in beginTurn() and
 * endTurn() of the pose controller, which also holds the selected keyframes.
 */
#include "app/rig/panels/pose/pose_panel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/carrying_head.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/poses/direction_hull.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/charts/direction_pad_painters.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field_row.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// One unit on the head pad, from its centre to an edge, is 60 degrees. The sliders show units
// times this but write radians, so a value survives the round trip only while kDirectionRadians is
// the same angle.
constexpr double kDegreesPerUnit = 60;
// In pad units: 3 degrees of the head, and 0.6 degrees for the fine step.
constexpr double kStep = 0.05;
constexpr double kFineStep = 0.01;
constexpr double kMarkerReach = 10;  // pixels
// In pad units, thus 3 degrees. Eye keyframes whose head is nearer than this to the present one
// count as made for it.
constexpr double kSameHead = 0.05;
constexpr double kRadians = std::numbers::pi / 180;
constexpr double kSectionWidth = 384;  // of a pad and its sliders
constexpr int kPadShare = 5, kSliderShare = 6;

// Limits the axes separately, so the corners of the square can be reached, such as (1, 1).
QPointF withinPad(QPointF value) { return {std::clamp(value.x(), -1.0, 1.0), std::clamp(value.y(), -1.0, 1.0)}; }

// Turns pixels into pad units, with (0, 0) in the centre: on a side of 200, the point (150, 50)
// becomes (0.5, -0.5). A pointer dragged off the pad gives values beyond 1, which callers have to
// limit. A pad without a size gives the centre.
QPointF unitOf(const PlotPoint& point) {
    const double side = std::min(point.size.width(), point.size.height());
    return side > 0 ? 2 * point.at / side - QPointF(1, 1) : QPointF();
}

/// The first of these places whose mark lies under the pointer.
template <class Keyframes, class PlaceOf>
std::optional<int> markAt(const PlotPoint& point, const Keyframes& keyframes, PlaceOf placeOf) {
    const double side = std::min(point.size.width(), point.size.height());
    // Distances are compared in pixels, so a mark is as easy to hit on a small pad as on a large
    // one. Where marks overlap, the earlier keyframe wins, not the nearer one. Places that are
    // null are skipped but still counted, so the index fits the full list.
    for (int i = 0; i < int(keyframes.size()); ++i) {
        const std::optional<QPointF> place = placeOf(keyframes[i]);
        if (!place) continue;
        const QPointF way = padPointFromUnit(*place, side) - point.at;
        if (std::hypot(way.x(), way.y()) < kMarkerReach) return i;
    }
    return std::nullopt;
}

bool isSameHead(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()) < kSameHead; }

QColor accentOf(const QWidget* panel) { return appThemeTokensOf(panel).dynamicCard.styleFor("pose").vertical.text; }

}  // namespace

PosePanel::PosePanel(EditorContext& session)
    : session_(session),
      document_(session.document),
      poses_(session.part<PoseEyeController>()),
      manual_(session.part<ManualHeadPose>()),
      mocap_(session.part<MocapController>()),
      takers_(session.part<LiveDriveTakers>()),
      seen_(mocap_.currentFrame()) {
    // A lasting listener, not a watch in build(), because a new frame has to move the layers as
    // well as redraw the panel.
    listeners_.listen(mocap_, [this] { followPerformer(); });
}

// ---- Head and gaze ----

QPointF PosePanel::head() const {
    // The manual pose is kept in radians, the pads and keyframes use units.
    return QPointF(manual_.angles().yaw, manual_.angles().pitch) / kDirectionRadians;
}

QPointF PosePanel::gaze() const { return manual_.gaze(); }

double PosePanel::roll() const {
    // In degrees, as keyframes store it. While the head is tracked, the manual pose's own roll is
    // taken instead of the one among its angles.
    return (takers_.isHeadTracked() ? manual_.ownRoll() : manual_.angles().roll) / kRadians;
}

/// As the head is turned that carries the chosen eyes.
PoseDirection PosePanel::headOfEyes() const {
    // Eye keyframes belong to a head direction. If a head carries the eye layer, its direction is
    // the one that counts; without such a head or without an eye layer, the pad's direction does.
    const std::optional<int> layer = poses_.currentEyeLayer();
    const PoseDirection* const carrying = layer ? headCarrying(document_, *layer) : nullptr;
    if (!carrying) return {head(), roll()};
    // The direction comes from the carrying head in both cases; the roll does so only while the
    // head is not tracked.
    return {carrying->direction, takers_.isHeadTracked() ? roll() : carrying->roll};
}

void PosePanel::turnHead(ManualHeadPose::Turn turn) {
    // The tracker owns the head now, and a manual turn would compete with it.
    if (takers_.isHeadTracked()) return;
    // The new pose is stored before drive() runs, because drive() reads it back through head(),
    // roll() and gaze().
    poses_.turn([&] {
        manual_.setHeadPose(mocap_.currentFrame()->headTransform, turn);
        drive(true);
    });
}

void PosePanel::pointHead(QPointF direction) {
    direction = withinPad(direction);
    // Leaves the roll of the turn unset, since a pad has only two axes.
    turnHead({.yaw = direction.x() * kDirectionRadians, .pitch = direction.y() * kDirectionRadians});
}

// An axis without a value is handed on as such, which lets a slider speak for its own axis alone.
void PosePanel::look(std::optional<double> x, std::optional<double> y) {
    if (takers_.isGazeTracked()) return;
    poses_.turn([&] {
        manual_.setGaze(x, y);
        drive(false);
    });
}

void PosePanel::drive(bool headHasMoved) {
    const std::optional<int> layer = poses_.currentPoseLayer();
    // Skipped when only the gaze has changed, since the pose layer follows the head alone. With
    // the switch off, the manual pose and the pad's mark still move, but the layer stays as it is.
    if (headHasMoved && drivesPose_ && layer) poses_.driveHeadDirection(*layer, head(), roll());
    // The eyes get both values, because eye keyframes depend on the head as well as on the gaze.
    if (drivesEyes_) poses_.setHeadAndGaze(head(), gaze());
}

/// Where the tracker's own switches leave head and eyes alone, the phone turns what the pads drive.
void PosePanel::followPerformer() {
    // Comes before the early return, because a notification without a new frame, such as a change
    // of source, may also alter what the panel shows.
    requestRebuild();
    const TrackerFramePtr frame = mocap_.currentFrame();
    // The frame is noted even when the source is not live, so that switching to live does not
    // apply a frame already seen. The exchange has to stay first in the condition for this.
    if (std::exchange(seen_, frame) == frame || mocap_.mode() != MocapSourceMode::live) return;
    const LiveDriveParts tracked = trackedParts(session_);
    // A part is driven from here only if its switch is on and the tracker does not already drive
    // it, so no part is driven twice by one frame. Expressions are left out, as the pads have no
    // say in them.
    const LiveDriveParts own{
        .head = drivesPose_ && !tracked.head, .gaze = drivesEyes_ && !tracked.gaze, .expressions = false};
    if (own.head || own.gaze) applyLiveDrive(session_, liveDriveFromFrame(*frame), own);
}

// ---- What it shows ----

/// Of the pose layer and of the eyes: only layers with a cage can have keyframes.
std::pair<bool, std::optional<int>> PosePanel::cagesToKey() const {
    const std::optional<int> pose = poses_.currentPoseLayer();
    // The first value tells whether there is a pose layer with a cage, the second which eye layer
    // is current. Together they are what build() needs from the mesh store, so comparing them is
    // enough to notice a relevant change.
    return {pose && document_.part<MeshStore>().firstCageOfLayer(*pose), poses_.currentEyeLayer()};
}

View PosePanel::build() {
    watch(poses_);
    watch(manual_);
    watch(document_.selection);
    watch(document_.layers);
    watch(document_.part<PoseKeyframeStore>());
    watch(document_.part<EyeKeyframeStore>());
    watch(session_.part<CageRetrofitService>());
    // Noted before the mesh store is watched, so that its callback compares with what this build
    // shows. Without the comparison, dragging a cage point would rebuild the panel at each move.
    shownCages_ = cagesToKey();
    watch(document_.part<MeshStore>(), [this] {  // it also tells of every moved point
        if (cagesToKey() != shownCages_) requestRebuild();
    });
    const PoseMessages say = poseMessages();
    const std::optional<int> layer = poses_.currentPoseLayer();
    // Without a pose layer the gaze section is left out too, and the single section takes the
    // width of both, 2 * 384 = 768, so the card does not jump when a layer is selected.
    if (!layer)
        return view<KToolCard>(
            {.title = say.pose(),
             .key = "pose",
             .sections = {toolSection({.title = say.head(),
                                       .width = KToolWidth::wide,
                                       .minWidth = 2 * kSectionWidth,  // as with one
                                       .elastic = true,
                                       .content = view<KEmptyState>(
                                           {.icon = "user", .message = say.selectAPoseLayerToAuthorHead()})})}});
    return view<KToolCard>({.title = say.pose(), .key = "pose", .sections = {headSection(*layer), gazeSection()}});
}

// Gives both pads the same gestures. A drag or a run of wheel or key steps is enclosed in one
// turn, while a tap is passed on without one. A cancelled gesture ends its turn just like a
// finished one, so that no turn stays open.
View PosePanel::pad(QString label, Painting painting, const std::function<void(QPointF)>& move,
                    const std::function<void(QPointF)>& nudge, const std::function<void(PlotPoint)>& tap) {
    // Holds its own copy of the callback, because the plot calls it long after the arguments of
    // this function are gone.
    const auto drag = [move](const PlotPoint& point) { move(unitOf(point)); };
    const auto end = [this] { poses_.endTurn(); };
    return view<KPlot>({
        .label = std::move(label),
        .painting = std::move(painting),
        .square = true,
        .onDragStart =
            [this, drag](const PlotPoint& point) {
                // The turn has to be open before the first move, or that move would fall outside
                // it.
                poses_.beginTurn();
                drag(point);
            },
        .onDrag = drag,
        .onDragEnd = end,
        .onDragCancel = end,
        .onTap = tap,
        .onStepsStart = [this] { poses_.beginTurn(); },
        .onWheel =
            [nudge](const PlotPoint& point, int notches) {
                // Shift chooses the horizontal axis here, whereas with the arrow keys it chooses
                // the fine step. Two notches with Shift move the place by 0.1 to the side.
                const double step = notches * kStep;
                nudge(point.modifiers & Qt::ShiftModifier ? QPointF(step, 0) : QPointF(0, step));
            },
        .onArrowKey =
            [nudge](QPointF direction, Qt::KeyboardModifiers keys) {
                nudge(direction * (keys & Qt::ShiftModifier ? kFineStep : kStep));
            },
        .onStepsEnd = end,
        .onStepsCancel = end,
    });
}

View PosePanel::headSection(int layer) {
    const PoseMessages say = poseMessages();
    const auto& keyframes = document_.part<PoseKeyframeStore>();
    // Makes the three angle sliders from one recipe. The member pointer says which angle of the
    // turn a slider fills in; the others stay unset, so moving one slider does not send values for
    // the rest.
    const auto degrees = [&](QString label, double value, double most, std::optional<double> ManualHeadPose::Turn::*angle) {
        return KNumberSlider::Props{.label = std::move(label),
                                    .value = value,
                                    .min = -most,
                                    .max = most,
                                    .format = {.decimals = 0, .unit = QStringLiteral("°")},
                                    .onChangeStart = [this] { poses_.beginTurn(); },
                                    .onChanged = [this, angle](double chosen) {
                                        ManualHeadPose::Turn turn;
                                        // The slider speaks in degrees, the manual pose in
                                        // radians.
                                        turn.*angle = chosen * kRadians;
                                        turnHead(turn);
                                    },
                                    .onChangeEnd = [this] { poses_.endTurn(); }};
    };
    // The keyframes are read anew at each move, so the limits are right even if keyframes have
    // changed since the build. While the pad drives the layer, a drag is held to the nearest
    // direction within those of the keyframes; with the switch off, the whole pad is open, which
    // is how poses further out can be reached by dragging.
    const auto move = [this, layer](QPointF direction) {
        std::vector<QPointF> directions;
        for (const PoseKeyframe& keyframe : document_.part<PoseKeyframeStore>().keyframesOf(layer))
            directions.push_back(keyframe.dir);
        pointHead(drivesPose_ ? nearestWithin(directions, direction) : direction);
    };
    const bool hasSelected = poses_.selectedPoseKeyframe().has_value();
    // Asked only with a selected keyframe, as it decides whether that one may be updated to the
    // present direction.
    const bool isTaken = hasSelected && poses_.isPlaceTaken(layer, head());
    const bool hasCage = document_.part<MeshStore>().firstCageOfLayer(layer);
    // Decides whether a new keyframe may be added here, independent of what is selected.
    const bool isFree = !keyframes.hasKeyframeNear(layer, head());
    // The hint names the first thing in the way: no cage, then fewer than two keyframes, and only
    // then the normal use. The tooltip for adding follows the same order, with the missing cage
    // before the taken place.
    return toolSection({
        .title = say.head(),
        .width = KToolWidth::pad,
        .minWidth = kSectionWidth,
        .elastic = true,
        .content = row({pad(say.head(), headPainting(layer), move,
                            [this](QPointF step) { pointHead(head() + step); },
                            [this, layer](const PlotPoint& point) { tapHead(layer, point); })
                            .expand(kPadShare),
                        column({alignedSliders(
                                   this, {degrees(say.yawCaps(), head().x() * kDegreesPerUnit, 60, &ManualHeadPose::Turn::yaw),
                                          degrees(say.pitchCaps(), head().y() * kDegreesPerUnit, 60, &ManualHeadPose::Turn::pitch),
                                          degrees(say.tiltCaps(), roll(), 90, &ManualHeadPose::Turn::roll)})})
                            .expand(kSliderShare)}),
        .footer = keyframeTools({
            .hint = !hasCage                                 ? canvasMessages().noCageOnThisLayer()
                    : keyframes.keyframesOf(layer).size() < 2 ? say.turnTheHeadThenShapeTheCage()
                                                              : say.theHeadPadPosesThePoseLayer(),
            .drives = drivesPose_,
            .isByHand = takers_.isHeadByHand,
            .drivesTooltip = say.thePadStaysWithinThePoses(),
            .hasSelected = hasSelected,
            .canUpdate = !isTaken,
            .whyNoneSelected = hasCage ? say.selectAKeyframeFirst() : canvasMessages().noCageOnThisLayer(),
            .updateTooltip = isTaken ? say.aKeyframeAlreadyExistsAtThisAngle() : say.reCaptureTheCurrentPoseIntoThe(),
            .mirrorTooltip = say.mirrorTheActiveKeyframeIntoANew(),
            .onUpdate = [this, layer] { poses_.updatePoseKeyframe(layer, head(), roll()); },
            .onMirror = [this, layer] { mirrorHead(layer); },
            .nextName = poses_.nextPoseName(layer),
            .canAdd = hasCage && isFree,
            .addTooltip = !hasCage ? canvasMessages().noCageOnThisLayer()
                          : isFree ? say.saveTheCurrentPoseAtThisAngle()
                                   : say.aKeyframeAlreadyExistsAtThisAngle(),
            .onAdd = [this, layer](const QString& name) { poses_.addPoseKeyframe(layer, head(), name, roll()); },
        }),
    });
}

View PosePanel::gazeSection() {
    const PoseMessages say = poseMessages();
    const auto& keyframes = document_.part<EyeKeyframeStore>();
    const std::optional<int> layer = poses_.currentEyeLayer();
    // Fixed at build time and captured by the buttons, so a keyframe is stored for the head on
    // which the button's state was based. The gaze and the eye layer, in contrast, are read when
    // the button is pressed.
    const PoseDirection turned = headOfEyes();
    const auto axis = [&](QString label, double value, bool isX) {
        return KNumberSlider::Props{.label = std::move(label),
                                    .value = value,
                                    .min = -1,
                                    .max = 1,
                                    .onChangeStart = [this] { poses_.beginTurn(); },
                                    .onChanged =
                                        [this, isX](double chosen) {
                                            if (isX) look(chosen, std::nullopt);
                                            else look(std::nullopt, chosen);
                                        },
                                    .onChangeEnd = [this] { poses_.endTurn(); }};
    };
    // The other pad's limits come from its keyframes; the gaze is bound by the square alone, and
    // sets both axes at once.
    const auto move = [this](QPointF place) {
        place = withinPad(place);
        look(place.x(), place.y());
    };
    const auto& selected = poses_.selectedEyeKeyframe();
    // The first keyframe of a layer is to be the eyes looking ahead. This changes the hint and the
    // tooltip but does not enforce it: adding depends on isFree.
    const bool isFirst = layer && keyframes.keyframesOf(*layer).empty();
    // The place of an eye keyframe is head and gaze together, so the same gaze can be kept once
    // more for another head.
    const bool isFree = layer && !hasEyeKeyframeNear(keyframes, *layer, turned.direction, gaze());
    // The selected id may belong to another eye layer, so it counts only if this layer has it.
    const bool hasSelected = layer && selected && keyframes.findById(*layer, *selected);
    const bool isTaken = hasSelected && poses_.isPlaceTaken(*layer, turned.direction, gaze());
    return toolSection({
        .title = say.eye(),
        .width = KToolWidth::pad,
        .minWidth = kSectionWidth,
        .elastic = true,
        .content = row({pad(say.eye(), gazePainting(), move, [this, move](QPointF step) { move(gaze() + step); },
                            [this](const PlotPoint& point) { tapGaze(point); })
                            .expand(kPadShare),
                        column({alignedSliders(this, {axis(say.gazeXCaps(), gaze().x(), true),
                                                      axis(say.gazeYCaps(), gaze().y(), false)})})
                            .expand(kSliderShare)}),
        .footer = keyframeTools({
            .hint = isFirst ? say.firstAddTheEyesLookingAhead() : say.thePadsPoseTheEyeLayers(),
            .drives = drivesEyes_,
            .isByHand = takers_.isGazeByHand,
            .hasSelected = hasSelected,
            .canUpdate = !isTaken,
            .whyNoneSelected = layer ? say.selectAKeyframeFirst() : say.selectACagedNonPoseLayerTo(),
            .updateTooltip =
                isTaken ? say.aKeyframeAlreadyExistsAtThisHead() : say.reCaptureThisLayersCageStateInto(),
            .mirrorTooltip = say.mirrorTheActiveEyeKeyframeLeftRight(),
            .onUpdate =
                [this, turned] {
                    // Asked again at the press, since the eye layer may have gone since the build.
                    if (const auto eyes = poses_.currentEyeLayer())
                        poses_.updateEyeKeyframe(*eyes, gaze(), turned.direction, turned.roll);
                },
            .onMirror = [this] { mirrorGaze(); },
            .nextName = layer ? poses_.nextEyeName(*layer) : QString(),
            .canAdd = isFree,
            .addTooltip = !layer    ? say.selectACagedNonPoseLayerTo()
                          : isFirst ? say.saveTheEyesLookingAheadFirst()
                          : isFree  ? say.saveThisLayersCurrentCageStateAt()
                                    : say.aKeyframeAlreadyExistsAtThisHead(),
            .onAdd =
                [this, turned](const QString& name) {
                    if (const auto eyes = poses_.currentEyeLayer())
                        poses_.addEyeKeyframe(*eyes, gaze(), turned.direction, name, turned.roll);
                },
        }),
    });
}

// Lays out the footer that both sections share: the drive switch with its hint, the buttons for
// the selected keyframe, and the field that names and adds a new one. The reason why nothing is
// selected is used for two tooltips and is therefore copied, whereas texts used once are moved.
View PosePanel::keyframeTools(KeyframeTools tools) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    // The switch keeps the addresses of the two flags and writes to them long after this call, so
    // both fields have to refer to flags that live on elsewhere.
    return column({
        row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}},
            {view<KCheckLabel>({.label = stageMessages().drive(),
                                .checked = tools.drives,
                                .onChanged =
                                    [this, drives = &tools.drives, isByHand = &tools.isByHand](bool on) {
                                        *drives = on;
                                        // What a phone has turned stays so.
                                        if (!on && mocap_.mode() == MocapSourceMode::live) *isByHand = true;
                                        // The flags are written directly and tell nobody, so the
                                        // panel has to ask for its own rebuild.
                                        requestRebuild();
                                    }})
                 .tooltip(std::move(tools.drivesTooltip)),
             view<KText>({.text = tools.hint, .style = &TextStyleSet::smallMuted}).expand()})
            .height(theme.sizes.row),
        view<KActionStrip>({.actions = {{.label = settingsMessages().update(),
                                         .tooltip = tools.hasSelected ? std::move(tools.updateTooltip) : tools.whyNoneSelected,
                                         .enabled = tools.hasSelected && tools.canUpdate,
                                         .onTap = std::move(tools.onUpdate)},
                                        {.label = canvasMessages().mirror(),
                                         .tooltip = tools.hasSelected ? std::move(tools.mirrorTooltip) : tools.whyNoneSelected,
                                         .enabled = tools.hasSelected,
                                         .onTap = std::move(tools.onMirror)}}}),
        view<KTextFieldRow>({.value = std::move(tools.nextName),
                             .hint = poseMessages().keyframeName(),
                             .button = commonMessages().add(),
                             .buttonTooltip = std::move(tools.addTooltip),
                             .enabled = tools.canAdd,
                             .onSubmit = std::move(tools.onAdd)}),
    });
}

// ---- The pads ----

bool PosePanel::needsRefit(const PoseKeyframe& keyframe) const {
    const auto& retrofit = session_.part<CageRetrofitService>();
    const auto isBad = [&](const QString& key) {
        const std::optional<FitReport> report = retrofit.worstFor(key);
        // Any one limit is enough: an rms error of 0.8 with a largest error of 3.5 is bad. A
        // keyframe without a report is not marked.
        return report && (report->rmsError > 1 || report->maxError > 3 || report->uncoveredCount >= 1);
    };
    // A keyframe can have reports under two keys, one for the pose and one for its override, and
    // the worse of them decides.
    return isBad("pose:" + keyframe.id) || isBad("override:" + keyframe.id);
}

Painting PosePanel::headPainting(int layer) const {
    // The selected pose is known by its position in the list. The number of marks gathered so far
    // is the position of the one being added, so the keyframes have to be added in order and
    // without gaps. Their roll is stored in degrees, but the painter gets radians.
    PoseDirectionPadPainter painter{.current = head(), .accent = accentOf(this)};
    const auto selected = poses_.selectedPoseKeyframe();
    for (const PoseKeyframe& keyframe : document_.part<PoseKeyframeStore>().keyframesOf(layer))
        painter.keyframes.push_back({.at = keyframe.dir,
                                     .roll = keyframe.roll * kRadians,
                                     .highlighted = needsRefit(keyframe),
                                     .selected = selected == int(painter.keyframes.size())});
    return painter;
}

Painting PosePanel::gazePainting() const {
    // Keyframes made for another head are drawn as well, but marked as such, since tapGaze() does
    // not let them be hit. Unlike poses, eye keyframes are selected by id.
    EyeKeyPadPainter painter{.current = gaze(), .accent = accentOf(this)};
    if (const auto layer = poses_.currentEyeLayer())
        for (const EyeKeyframe& keyframe : document_.part<EyeKeyframeStore>().keyframesOf(*layer))
            painter.keyframes.push_back({.at = keyframe.gaze,
                                         .isOfThisHead = isSameHead(keyframe.head, headOfEyes().direction),
                                         .selected = poses_.selectedEyeKeyframe() == keyframe.id});
    return painter;
}

void PosePanel::tapHead(int layer, PlotPoint point) {
    if (takers_.isHeadTracked()) return;
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(layer);
    // A tap on a mark selects that keyframe and shows it; a tap elsewhere turns the head there.
    if (const auto index = markAt(point, keyframes, [](const PoseKeyframe& k) { return std::optional(k.dir); })) {
        // The selection is a position, which can come to mean another keyframe when the list
        // changes. The check therefore compares the id at that position with the tapped one, after
        // making sure that the position still exists.
        const auto isHighlighted = [this, layer, id = keyframes[*index].id] {
            const auto selected = poses_.selectedPoseKeyframe();
            const auto& now = document_.part<PoseKeyframeStore>().keyframesOf(layer);
            return selected && *selected < int(now.size()) && now[std::size_t(*selected)].id == id;
        };
        // The removal reads the selected position without testing it, so it may run only while
        // isHighlighted holds. The last callback refers to local variables and has to be called
        // before this function returns.
        session_.part<DeleteTargetService>().choose(
            {.list = this,
             .isHighlighted = isHighlighted,
             .remove = [&poses = poses_, layer] { poses.deletePoseKeyframe(layer, *poses.selectedPoseKeyframe()); }},
            [&] { poses_.applyPoseKeyframe(layer, *index); });
        return;
    }
    // Cleared before the head moves, so that the new direction is not taken for that of the
    // keyframe shown before.
    poses_.clearSelectedPoseKeyframe();
    std::vector<QPointF> directions;
    for (const PoseKeyframe& keyframe : keyframes) directions.push_back(keyframe.dir);
    pointHead(drivesPose_ ? nearestWithin(directions, unitOf(point)) : unitOf(point));
}

// The copies are shown at once: "Update" would otherwise put the pose of the source into them.
void PosePanel::mirrorHead(int layer) {
    // The mirroring comes first in the condition: with a tracked head the copy is still made, just
    // not shown. Going on relies on a successful mirroring leaving a pose selected.
    if (!poses_.mirrorPoseKeyframe(layer) || takers_.isHeadTracked()) return;
    poses_.applyPoseKeyframe(layer, *poses_.selectedPoseKeyframe());
}

void PosePanel::mirrorGaze() {
    const auto layer = poses_.currentEyeLayer();
    // As with the head, tracking prevents showing the copy but not making it.
    if (!layer || !poses_.mirrorEyeKeyframe(*layer) || takers_.isGazeTracked()) return;
    // Passes a copy of the id, since applying a keyframe may change the very selection that it is
    // read from.
    poses_.applyEyeKeyframe(*layer, QString(*poses_.selectedEyeKeyframe()));
}

void PosePanel::tapGaze(PlotPoint point) {
    if (takers_.isGazeTracked()) return;
    if (const auto layer = poses_.currentEyeLayer()) {
        const auto& keyframes = document_.part<EyeKeyframeStore>().keyframesOf(*layer);
        // Keyframes of another head yield no place, so the tap falls through to a mark of this
        // head or to the empty pad.
        const auto index = markAt(point, keyframes, [this](const EyeKeyframe& keyframe) {
            return isSameHead(keyframe.head, headOfEyes().direction) ? std::optional(keyframe.gaze) : std::nullopt;
        });
        if (index) {
            // Copied out of the list, because the callbacks below are kept for later, when the
            // list may have changed. With an id they need no check of a position.
            const QString id = keyframes[*index].id;
            session_.part<DeleteTargetService>().choose(
                {.list = this,
                 .isHighlighted = [&poses = poses_, id] { return poses.selectedEyeKeyframe() == id; },
                 .remove = [&poses = poses_, layer = *layer, id] { poses.deleteEyeKeyframe(layer, id); }},
                [&] { poses_.applyEyeKeyframe(*layer, id); });
            return;
        }
    }
    // Reached also without an eye layer: the gaze can be moved even when there is nothing to key.
    // The place is limited to the square, as a tap near the edge of the plot can lie outside it.
    poses_.clearSelectedEyeKeyframe();
    const QPointF place = withinPad(unitOf(point));
    look(place.x(), place.y());
}

}  // namespace quillo
