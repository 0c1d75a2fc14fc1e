/*
 * Builds the settings of what fires the selected clip: two rows of trigger kinds, and below them
 * the controls that belong to the kind now stored in the clip. Each build reads the clip afresh
 * from the trigger engine, and the controls keep only its id, with which they write through the
 * clip editor. Continuous gestures call begin, then change for each value, then end, and a
 * cancelled gesture on the pad calls revert instead of end. The hotkey kind takes another path: a
 * dialog is awaited first, and only its answer reaches the editor.
 */
#include "app/animation/panels/animation/trigger_settings.h"

#include <algorithm>

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/settings/panels/hotkey/hotkey_dialog.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/ui/charts/direction_pad_painters.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// The reach slider multiplies by this to show a radius and divides by it to store one: a radius of
// 0.5 reads 30, and a slider at 45 stores 0.75. The slider's limits of 3 and 60 are thus radii of
// 0.05 and 1.
constexpr double kDegrees = 60;  // of one unit of a head direction

}  // namespace

// The labels of several trigger kinds and of the clip's own rows are measured together, so the
// sliders do not shift sideways when another kind is chosen. A new row that uses this width needs
// its label in the list, or a longer text may not fit.
double clipLabelWidth(const QWidget* context) {
    const CommonMessages common = commonMessages();
    const MotionMessages say = motionMessages();
    return labelColumnWidth(context, {common.name(), common.duration(), say.interval(), say.jitter(), common.threshold(),
                                      common.speed()});
}

TriggerSettings::TriggerSettings(EditorContext& session)
    : session_(session), editor_(session.part<ClipEditor>()), player_(session.part<ClipTriggerEngine>()) {}

View TriggerSettings::build() {
    // Both parts decide what is shown: the engine holds the selected clip, and the expression
    // controller holds the selection that enables the expression kind and names it in the tooltip.
    watch(player_);
    watch(session_.part<ExpressionController>());
    const AnimationClip* const clip = player_.selectedClip();
    // The helpers below take the clip by reference, so nothing past this point has to deal with a
    // missing one.
    if (!clip) return {};
    const ThemeTokens& theme = appThemeTokensOf(this);
    return column({
        row({.padding = {theme.spacing.sm, 0}}, {upperLabel(motionMessages().trigger())})
            .height(theme.dynamicCard.horizontalHeight),
        kinds(*clip, {AnimTrigger::manual, AnimTrigger::timed, AnimTrigger::expression}),
        kinds(*clip, {AnimTrigger::motion, AnimTrigger::velocity, AnimTrigger::hotkey}),
        parameters(*clip).expand(),
    });
}

// ---- The kind ----

View TriggerSettings::kinds(const AnimationClip& clip, std::initializer_list<AnimTrigger> shown) {
    // Called once for each row with the kinds it is to show. Both rows get the clip's current kind
    // as their value, so one of them has no segment that matches it.
    const MotionMessages say = motionMessages();
    const ExpressionKeyframe* const expression = session_.part<ExpressionController>().selected();
    const auto segment = [&](AnimTrigger kind) -> KSegment<AnimTrigger> {
        switch (kind) {
            case AnimTrigger::manual:
                return {.label = commonMessages().manual(), .tooltip = say.playsFromThePlayButtonOnly()};
            case AnimTrigger::timed: return {.label = say.timed(), .tooltip = say.firesEveryIntervalPlusOrMinusIts()};
            case AnimTrigger::expression:
                // This kind needs an expression to compare the face with, so it can't be chosen
                // until one is selected, and the tooltip then says what to do first.
                return {.label = poseMessages().expression(),
                        .tooltip = expression ? say.firesWhenTheFaceResemblesExpressionPast(expression->name)
                                              : say.selectAnExpressionFirst(),
                        .enabled = expression != nullptr};
            case AnimTrigger::motion: return {.label = say.headAngle(), .tooltip = say.firesWhenTheHeadReachesTheCurrent()};
            case AnimTrigger::velocity:
                return {.label = say.velocity(), .tooltip = say.firesWhenHeadSpeedCrossesTheThreshold()};
            case AnimTrigger::hotkey:
                return {.label = editorMessages().hotkey(),
                        .hint = hotkeyText(clip.triggerSettings.hotkey),
                        .tooltip = say.firesOnAKeyOrKeysHeld()};
        }
        // All six kinds return above. This answers for a value outside the enumeration, which
        // would otherwise run off the end of the lambda.
        return {};
    };
    std::vector<KSegment<AnimTrigger>> segments;
    for (const AnimTrigger kind : shown) {
        segments.push_back(segment(kind));
        // The cases above leave the value out, so it is filled in here for every segment. Without
        // it all segments would carry the same default kind and a click could not tell them apart.
        segments.back().value = kind;
    }
    // The callback keeps a copy of the id and not the clip, because it runs long after this build,
    // when the reference may no longer be good.
    return view<KSegmentedChoice<AnimTrigger>>({.segments = std::move(segments),
                                                .value = clip.triggerSettings.type,
                                                .onChanged = [this, id = clip.id](AnimTrigger kind) { choose(id, kind); }});
}

// A hotkey trigger is of no use without keys, so this kind is not set at once. A dialog closed
// without an answer leaves the clip with the kind it had.
void TriggerSettings::choose(const QString& clipId, AnimTrigger kind) {
    if (kind == AnimTrigger::hotkey) spawn(askForHotkey(clipId), "hotkey dialog");
    else editor_.setTriggerKind(clipId, kind);
}

// The id is taken by value because the coroutine outlives the call that started it, and a
// reference to the caller's string could dangle once it is suspended.
Task<> TriggerSettings::askForHotkey(QString clipId) {
    const AnimationClip* const clip = player_.selectedClip();
    // Read before the wait, as the dialog's starting text. The clip pointer is not used after the
    // wait, since the clip may be changed or deleted while the dialog is open.
    const QString before = clip ? clip->triggerSettings.hotkey : QString();
    const std::optional<QString> chord = co_await showDialog<HotkeyDialog>(this, before);
    // This tests whether there is an answer, not whether it has text: an empty chord is passed on
    // to the editor, and only a missing one changes nothing.
    if (chord) editor_.setTriggerHotkey(clipId, *chord);
}

// ---- Its settings ----

KNumberSlider::Props TriggerSettings::slider(const AnimationClip& clip, QString label, QString tooltip, double shown,
                                             double min, double max,
                                             std::function<void(ClipTriggerSettings&, double)> set) {
    // The value and its limits are in the unit the user sees, and set turns that unit back into
    // the stored one, so each caller must keep the two conversions inverse. The format is whole
    // numbers without a unit, which callers override where needed.
    return {.label = std::move(label),
            .value = shown,
            .min = min,
            .max = max,
            .format = {.decimals = 0},
            .tooltip = std::move(tooltip),
            .onChangeStart = [this] { editor_.begin(); },
            .onChanged =
                [this, id = clip.id, set = std::move(set)](double value) {
                    // The inner lambda borrows value and set by reference, so the editor has to
                    // run it before change returns.
                    editor_.change(id, ClipEditor::Shows::trigger,
                                   [&](AnimationClip& edited) { set(edited.triggerSettings, value); });
                },
            .onChangeEnd = [this] { editor_.end(); }};
}

View TriggerSettings::parameters(const AnimationClip& clip) {
    using Trigger = ClipTriggerSettings;
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const Trigger& trigger = clip.triggerSettings;
    // Replaces the whole format, so both decimals and unit are given here.
    const auto inSeconds = [&](KNumberSlider::Props props) {
        props.format = {.decimals = 2, .unit = say.secondsUnit()};
        return props;
    };
    switch (trigger.type) {
        case AnimTrigger::manual: return {};
        // Times are stored in milliseconds and shown in seconds: a slider at 2.5 writes 2500. The
        // interval can't go below 0.2 s, or 200 ms, while the jitter may be 0, which makes the
        // pauses even.
        case AnimTrigger::timed:
            return column({alignedSliders(
                this, {inSeconds(slider(clip, say.interval(), say.thePauseBetweenOnePlayAndThe(), trigger.intervalMs / 1000, 0.2,
                                        30, [](Trigger& set, double value) { set.intervalMs = value * 1000; })),
                       inSeconds(slider(clip, say.jitter(), say.howFarTheRestVariesEitherWay(),
                                        trigger.intervalJitterMs / 1000, 0, 10,
                                        [](Trigger& set, double value) { set.intervalJitterMs = value * 1000; }))},
                clipLabelWidth(this))});
        case AnimTrigger::expression: {
            // The name comes from the id stored in the clip, not from the expression selected now,
            // so the row tells what the clip really waits for even when another one is selected.
            // If the id is not in the list, a dash stands for the name. The threshold is stored as
            // a fraction and shown in percent: 0.8 reads 80, and 5 stores 0.05.
            const ExpressionKeyframe* const expression = session_.document.part<ExpressionList>().findById(trigger.exprId);
            return column({row({.padding = {theme.spacing.sm, 0}},
                               {view<KText>({.text = say.expressionNameText(expression ? expression->name : QStringLiteral("—")),
                                             .style = &TextStyleSet::smallMuted})
                                    .expand()})
                               .height(theme.sizes.row),
                           alignedSliders(this, {slider(clip, commonMessages().threshold(), say.howCloselyTheFaceMustMatchThe(),
                                                        100 * trigger.threshold, 5, 100,
                                                        [](Trigger& set, double value) { set.threshold = value / 100; })},
                                          clipLabelWidth(this))});
        }
        case AnimTrigger::motion: {
            KNumberSlider::Props reach =
                slider(clip, say.reach(), say.howFarEitherWayOfTheAngle(), kDegrees * trigger.radius, 3, 60,
                       [](Trigger& set, double value) { set.radius = value / kDegrees; });
            // Only the unit is added, so the whole numbers set by slider() stay.
            reach.format.unit = QStringLiteral("°");
            return row({.padding = {theme.spacing.sm, theme.spacing.xs, 0, theme.spacing.xs}, .align = Align::Start},
                       {directionPad(clip), column({alignedSliders(this, {std::move(reach)})}).expand()});
        }
        case AnimTrigger::velocity: {
            KNumberSlider::Props speed = slider(clip, commonMessages().speed(), say.howFastTheHeadMustMoveTo(), trigger.speed, 0.2,
                                                6, [](Trigger& set, double value) { set.speed = value; });
            // The range runs from 0.2 to 6, where whole numbers would hide most changes.
            speed.format.decimals = 1;
            return column({alignedSliders(this, {std::move(speed)}, clipLabelWidth(this))});
        }
        // Choosing the kind again is not needed to change the keys: this button opens the same
        // dialog, and its label shows the present keys when there are some.
        case AnimTrigger::hotkey: {
            const QString keys = hotkeyText(trigger.hotkey);
            return column({view<KActionStrip>({.actions = {{.label = keys.isEmpty() ? say.setKeys() : say.keysKeys(keys),
                                                            .tooltip = say.pickTheKeyOrKeysHeldTogether(),
                                                            .onTap = [this, id = clip.id] {
                                                                spawn(askForHotkey(id), "hotkey dialog");
                                                            }}}})});
        }
    }
    return {};
}

// The target is set by dragging, by tapping or with the arrow keys, and each of these ends up in
// the same clamped direction of the clip, -1 to 1 on both axes.
View TriggerSettings::directionPad(const AnimationClip& clip) {
    constexpr double kSide = 84;
    const QColor accent = appThemeTokensOf(this).dynamicCard.styleFor("animation").vertical.text;
    // A copy, because the painting closure below runs after this build and must not hold on to the
    // clip.
    const ClipTriggerSettings trigger = clip.triggerSettings;
    const auto aim = [this, id = clip.id](const PlotPoint& point) {
        // The shorter side is taken as the size of the pad, so both axes keep one scale. A drag
        // may leave the pad, hence the clamps: an x of 1.3 is stored as 1.
        const QPointF at = padPointToUnit(point.at, std::min(point.size.width(), point.size.height()));
        editor_.change(id, ClipEditor::Shows::trigger, [&](AnimationClip& edited) {
            edited.triggerSettings.dir = {std::clamp(at.x(), -1.0, 1.0), std::clamp(at.y(), -1.0, 1.0)};
        });
    };
    // A tap has no start or end event of its own, so it opens and closes its edit itself.
    const auto aimOnce = [this, aim](const PlotPoint& point) {
        editor_.begin();
        aim(point);
        editor_.end();
    };
    // The head direction is read inside the closure, so each painting shows where the head is at
    // that moment. The target and radius are those of the last build.
    const auto painting = [this, trigger, accent] {
        return Painting(TargetPadPainter{
            .target = trigger.dir, .radius = trigger.radius, .live = player_.headDirection(), .accent = accent});
    };
    return view<KPlot>({.label = motionMessages().triggerHeadAngle(),
                        .tooltip = motionMessages().theHeadAngleThatFiresTheClip(),
                        .painting = live(player_.clock(), painting),
                        .size = {int(kSide), int(kSide)},
                        .square = true,
                        .onDragStart =
                            [this, aim](const PlotPoint& point) {
                                // Begin comes before the first aim, so that the jump to the
                                // pressed point belongs to the same edit as the drag and is
                                // reverted with it.
                                editor_.begin();
                                aim(point);
                            },
                        .onDrag = aim,
                        .onDragEnd = [this] { editor_.end(); },
                        .onDragCancel = [this] { editor_.revert(ClipEditor::Shows::trigger); },
                        .onTap = aimOnce,
                        .onStepsStart = [this] { editor_.begin(); },
                        .onArrowKey =
                            [this, id = clip.id](QPointF way, Qt::KeyboardModifiers) {
                                // A full step is a twentieth of a unit, which is 3 degrees by
                                // kDegrees, so it takes 40 steps to cross the pad.
                                constexpr double kStep = 0.05;
                                editor_.change(id, ClipEditor::Shows::trigger, [&](AnimationClip& edited) {
                                    // The step starts from the direction in the edited clip and
                                    // not from the copy taken at build, so quick key presses add
                                    // up even before the panel is rebuilt. Near the edge the clamp
                                    // cuts the step short: 0.98 goes to 1, not 1.03.
                                    QPointF& dir = edited.triggerSettings.dir;
                                    dir = {std::clamp(dir.x() + kStep * way.x(), -1.0, 1.0),
                                           std::clamp(dir.y() + kStep * way.y(), -1.0, 1.0)};
                                });
                            },
                        .onStepsEnd = [this] { editor_.end(); },
                        .onStepsCancel = [this] { editor_.revert(ClipEditor::Shows::trigger); }});
}

}  // namespace quillo
