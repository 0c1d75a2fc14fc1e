/*
 * Shows the clip that the player holds as selected in one tool card: its actions and settings, its
 * list of keys and its timing. Every build asks the player for that clip again and hands the
 * pointer down to the section builders, where it may be null. Callbacks run later than the build,
 * so they carry clip and key ids and let the editor or the player look the objects up. Edits go
 * through the clip editor; selecting and seeking go through the player. The panel comes up to date
 * by watching both the player and the document parts that it reads.
 */
#include "app/animation/panels/animation/animation_panel.h"

#include "app/animation/clips/clip_editor.h"
#include "app/animation/clips/clip_trigger_engine.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/clips/clip_timing.h"
#include "app/animation/panels/animation/clip_timing_view.h"
#include "app/animation/panels/animation/trigger_settings.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/model/mesh_store.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

// The parts are held as references into the session, so the session has to outlive the panel.
AnimationPanel::AnimationPanel(EditorContext& session)
    : session_(session), editor_(session.part<ClipEditor>()), player_(session.part<ClipTriggerEngine>()) {}

// Each watched source feeds something below: the player gives the selected clip and the
// highlighted row, the selection and the meshes bear on whether a key can be recorded, and the
// clip store covers edits made outside this card. A section that reads from a new source needs a
// watch here as well, or it shows old values until something else causes a build.
View AnimationPanel::build() {
    watch(player_);
    watch(session_.document.selection);
    watch(session_.document.part<MeshStore>());
    watch(session_.document.part<ClipStore>());
    const AnimationClip* const clip = player_.selectedClip();
    // A clip can exist before its first key. ClipTimingView builds nothing for such a clip, so the
    // section shows a message in its place.
    const bool hasKeys = clip && !clip->keys.empty();
    // The same sections in every state: the cards beside this one keep their places when a clip is chosen.
    return view<KToolCard>(
        {.title = motionMessages().animation(),
         .key = "animation",
         .sections = {clipSection(clip), keysSection(clip),
                      toolSection({.title = motionMessages().timingProfile(),
                                   .width = KToolWidth::flex,
                                   .content = hasKeys ? widget<ClipTimingView>(
                                                            [this] { return std::make_unique<ClipTimingView>(session_); })
                                                      : view<KEmptyState>({.icon = "spline",
                                                                           .message = motionMessages().addTwoKeysFirst()}),
                                   .padded = false})}});
}

// Tapping a key row leaves the player seeking to that key, so this ends it once the rows are out
// of sight.
void AnimationPanel::hideEvent(QHideEvent* event) {
    player_.endSeeking();
    Panel::hideEvent(event);
}

// ---- The clip ----

View AnimationPanel::clipActions(const AnimationClip* clip) {
    const MotionMessages say = motionMessages();
    // This action stands in the strip with or without a clip. Its enabled state and its tooltip
    // both follow canKey(), so a disabled button also tells why.
    std::vector<KStripAction> actions{{.label = say.newClip(),
                                       .tooltip = keyTooltip(say.aNewClipOnTheSelectedLayer()),
                                       .enabled = editor_.canKey(),
                                       .onTap = [this] { editor_.addClip(); }}};
    if (clip) {
        // The id is copied into the callback, because the clip pointer is only good for this
        // build.
        actions.push_back({.label = say.deleteClip(),
                           .tooltip = say.discardThisAnimation(),
                           .onTap = [this, id = clip->id] { editor_.removeClip(id); }});
        // Done only clears the selection, which brings the sections back to their state without a
        // clip. The clip stays in the store, unlike with the action before it.
        actions.push_back({.label = commonMessages().done(),
                           .tooltip = say.keepThisAnimationAsSetUpAnd(),
                           .onTap = [this] { player_.selectClip(std::nullopt); },
                           .color = appThemeTokensOf(this).colors.textPrimary});
    }
    return view<KActionStrip>({.actions = std::move(actions)});
}

View AnimationPanel::clipSection(const AnimationClip* clip) {
    return toolSection({.title = motionMessages().clip(),
                        .width = KToolWidth::wide,
                        .elastic = true,
                        .content = column({
                            clipActions(clip),
                            clip ? inspector(*clip) : Views{},
                        }),
                        .padded = false});
}

Views AnimationPanel::inspector(const AnimationClip& clip) {
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString id = clip.id;
    const double label = clipLabelWidth(this);
    // The length of a clip lies between its first and last key, so with fewer than two there is
    // nothing to scale. The slider is then disabled and its tooltip asks for keys instead.
    const bool hasSpan = clip.keys.size() >= 2;
    return {
        row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0, 0, 0}},
            {view<KText>({.text = commonMessages().name(), .style = &TextStyleSet::bodySecondary}).width(label),
             view<CommitOnLeaveField>({.value = clip.name,
                                       .onCommit =
                                           [this, id](const QString& name) {
                                               editor_.renameClip(id, name);
                                               requestRebuild();  // with the name as it was taken
                                           },
                                       .label = say.clipName()})
                 .expand()
                 .key(id)})
            .height(theme.sizes.row),
        view<KNumberSlider>(
            {.label = commonMessages().duration(),
             .value = clip.duration() / 1000,
             .min = 0.1,
             .max = 60,
             .step = 0.1,
             .format = {.decimals = 1, .unit = say.secondsUnit()},
             .logarithmic = true,  // most clips are short
             .tooltip = hasSpan ? say.howLongTheWholeClipPlaysThe() : say.addTwoKeysFirst(),
             .labelWidth = label,
             .onChangeStart = [this] { editor_.begin(); },
             .onChanged =
                 [this, id](double seconds) {
                     // The slider works in seconds and the clip in milliseconds, so 2.5 on the
                     // slider sets 2500 here. The calls during one drag all fall between begin()
                     // and end(), and the clip is found by id on each of them.
                     editor_.change(id, ClipEditor::Shows::timing,
                                    [&](AnimationClip& edited) { setClipDuration(edited, seconds * 1000); });
                 },
             .onChangeEnd = [this] { editor_.end(); }})
            .enabled(hasSpan),
        widget<TriggerSettings>([this] { return std::make_unique<TriggerSettings>(session_); }).expand(),
    };
}

// ---- Keys ----

/// What a recording does on the selected layer, or why there is none.
QString AnimationPanel::keyTooltip(const QString& usual) const {
    // This test has to come first: the next line dereferences the first selected id, so it counts
    // on canKey() being false when nothing is selected.
    if (!editor_.canKey()) return motionMessages().selectALayerWithACage();
    const LayerNode* const layer = session_.document.layers.layerNodeById(*session_.document.selection.firstId());
    const bool isStill = layer && layer->kind() == LayerKind::pose;
    // A pose layer changes only the text. The buttons stay enabled, because a clip recorded there
    // can still move other layers.
    return isStill ? motionMessages().clipsNeverMoveAPoseLayer() : usual;
}

View AnimationPanel::keysSection(const AnimationClip* clip) {
    const MotionMessages say = motionMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    if (!clip)
        return toolSection({.title = poseMessages().keyframes(),
                            .content = column({view<KText>({.text = trackerMessages().chooseAClipToShowIt(),
                                                            .style = &TextStyleSet::smallMuted,
                                                            .maxLines = 0})})});
    Views rows;
    // Rows follow the order of the clip's keys, and the index serves for both the number in the
    // title and the place on the timeline.
    for (int i = 0; i < int(clip->keys.size()); ++i) rows.add(keyRow(*clip, i));
    // The footer is separate from the scrolling rows, so the button for adding a key does not
    // scroll away with a long list.
    return toolSection({.title = poseMessages().keyframes(),
                        .content = scrolling(column(std::move(rows))).expand(),
                        .footer = view<KActionStrip>(
                            {.actions = {{.label = say.addKeyTitle(),
                                          .tooltip = keyTooltip(say.theCurrentEditorStateAsTheNext()),
                                          .enabled = editor_.canKey(),
                                          .onTap = [this, id = clip->id] { editor_.addKey(id); },
                                          .color = theme.colors.textPrimary}}}),
                        .padded = false});
}

// Builds one row of the list. The actions name the key by id, since an index would point at
// another key once an earlier one is removed. The id is also the key of the row itself, so a row
// stays tied to its key when the numbers shift.
View AnimationPanel::keyRow(const AnimationClip& clip, int index) {
    const MotionMessages say = motionMessages();
    const QString clipId = clip.id, keyId = clip.keys[std::size_t(index)].id;
    // Key times are in milliseconds, so a second key at 500 gives the title "2 · 0.50s".
    const QString seconds = QString::number(clip.keys[std::size_t(index)].t / 1000, 'f', 2);
    // The timeline position is a share of the clip, so it is multiplied by the duration: 0.25 of
    // 2000 is 500. goToKey() seeks to a time worked out in the same way, and the two must stay
    // alike for the row to light up after a tap.
    const double at = keyTimelinePosition(clip, index) * clip.duration();
    return view<KRow>(
               {.title = QStringLiteral("%1 · %2%3").arg(index + 1).arg(seconds, say.secondsUnit()),
                .trailing = {view<KRowAction>({.label = settingsMessages().update(),
                                               .onTap = [this, clipId, keyId] { editor_.recaptureKey(clipId, keyId); },
                                               .tooltip = say.reCaptureThisKeyFromTheCurrent()}),
                             view<KRowAction>({.label = commonMessages().remove(),
                                               .onTap = [this, clipId, keyId] { editor_.removeKey(clipId, keyId); },
                                               .tooltip = say.removeThisKey()})},
                .selected = player_.isShowing(clipId, at),
                .tooltip = say.bringUpThisKeysEditorStateSeconds(seconds),
                .onTap = [this, clipId, keyId] { goToKey(clipId, keyId); }})
        .key(keyId);
}

// Brings the player to a key and makes that key the current target for deletion, with a test that
// tells whether it is still the one on show.
void AnimationPanel::goToKey(const QString& clipId, const QString& keyId) {
    // Looks the key up again on each call, because the highlight test runs after later edits may
    // have moved or removed it. A missing clip or key gives no time rather than an old one.
    const auto timeOfKey = [&clips = session_.document.part<ClipStore>(), clipId, keyId]() -> std::optional<double> {
        const AnimationClip* const clip = clips.findById(clipId);
        const auto index = clip ? clip->indexOfKey(keyId) : std::nullopt;
        return index ? std::optional(keyTimelinePosition(*clip, *index) * clip->duration()) : std::nullopt;
    };
    const std::optional<double> now = timeOfKey();
    if (!now) return;
    // Captures the player and copies of the ids and the lookup, not the panel, so the test does
    // not depend on this panel object.
    const auto isHighlighted = [&player = player_, clipId, timeOfKey] {
        const std::optional<double> time = timeOfKey();
        return time && player.isShowing(clipId, *time);
    };
    // The last callback captures the locals by reference and is meant to run within this call. The
    // ones in the target are kept for later, so they hold copies of the ids.
    session_.part<DeleteTargetService>().choose(
        {.list = listWithFocus(this),
         .isHighlighted = isHighlighted,
         .remove = [&editor = editor_, clipId, keyId] { editor.removeKey(clipId, keyId); }},
        [&] { player_.seekTo(clipId, *now); });
}

}  // namespace quillo
