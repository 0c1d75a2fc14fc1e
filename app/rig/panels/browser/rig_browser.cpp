/*
 * Lists poses, eye keyframes, expressions, keys, snapshots, takes and clips in one searchable
 * column and passes taps, renames and deletions on to their controllers. Each build subscribes to
 * the sources, then entries() gathers one group per source, filters it by kind and search text and
 * puts a heading before it. The list turns entries into rows only when they are needed. Rows and
 * menus act later than the build that made them, so their callbacks hold ids or places and look
 * the item up again or leave that to the controller.
 */
#include "app/rig/panels/browser/rig_browser.h"

#include <algorithm>
#include <cmath>

#include "app/animation/commands/clip_edit_controller.h"
#include "app/animation/commands/selected_clip.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/panels/parts/drive_clip.h"
#include "app/rig/panels/parts/expression_parts.h"
#include "app/rig/poses/pose_eye_controller.h"
#include "app/rig/thumbnails/expression_thumbnails.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/marks.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

// Divides a roll in degrees for the dial, so that 90 gives 1 and 45 gives 0.5.
constexpr double kQuarterTurn = 90;

QString kindName(RigBrowserKind kind) {
    switch (kind) {
        case RigBrowserKind::all: return commonMessages().all();
        case RigBrowserKind::pose: return poseMessages().pose();
        case RigBrowserKind::expression: return poseMessages().expression();
        case RigBrowserKind::key: return poseMessages().key();
        case RigBrowserKind::mocap: return trackerMessages().mocap();
        case RigBrowserKind::animation: return motionMessages().animation();
    }
    // Reached only with a value that is none of the enumerators.
    return {};
}

// Turns an id into the index that some controller calls need, counted from 0. Gives nothing if no
// keyframe has the id, and the first place if several do.
template <class Keyframes>
std::optional<int> placeOf(const Keyframes& keyframes, const QString& id) {
    const auto found = std::ranges::find_if(keyframes, [&](const auto& keyframe) { return keyframe.id == id; });
    return found == keyframes.end() ? std::nullopt : std::optional(int(found - keyframes.begin()));
}

}  // namespace

RigBrowser::RigBrowser(EditorContext& session) : session_(session), document_(session.document) {}

// Called at the start of each build. Most sources ask for a rebuild at any change; the two that
// report every frame get a callback that compares what is shown with what is current, so that
// playback or tracking alone doesn't rebuild the list.
void RigBrowser::watchAll() {
    watch(search_);
    watch(document_.selection);
    watch(document_.layers);
    watch(session_.part<PoseEyeController>());
    watch(document_.part<PoseKeyframeStore>());
    watch(document_.part<EyeKeyframeStore>());
    watch(session_.part<ExpressionController>());
    watch(document_.part<ExpressionList>());
    watch(session_.part<ExpressionThumbnails>());
    watch(document_.part<KeyPackageList>());
    watch(document_.part<MocapLibrary>());
    watch(document_.part<ClipStore>());
    watch(document_.part<PairList>());
    watch(session_.part<SelectedClip>().id);
    // These also tell of every frame.
    auto& keys = session_.part<RigInputState>();
    // No selected package gives an empty id, so that selecting a first one and clearing the
    // selection both count as a change.
    const auto selectedPackage = [&keys] {
        const KeyPackage* const package = keys.selectedPackage();
        return package ? package->id : QString();
    };
    // Stored before the callback is registered: it has to compare with the package that this build
    // shows.
    shownPackage_ = selectedPackage();
    watch(keys, [this, selectedPackage] {
        if (selectedPackage() != shownPackage_) requestRebuild();
    });
    auto& mocap = session_.part<MocapController>();
    // The revision is watched without a condition, while the controller itself matters here only
    // when its mode changes, since the mode decides whether a snapshot or a take can be shown as
    // selected.
    watch(mocap.revision());
    shownSource_ = mocap.mode();
    watch(mocap, [this, &mocap] {
        if (mocap.mode() != shownSource_) requestRebuild();
    });
}

View RigBrowser::build() {
    watchAll();
    using enum RigBrowserKind;
    // Both strips show the one kind_, so a choice in either replaces the choice in the other. The
    // entries are gathered anew in every build.
    return column({kindStrip({all, pose, expression, key}), kindStrip({mocap, animation}),
                   view<KSearchField>({.text = search_, .hint = poseMessages().searchKeyframes(), .hairline = true}),
                   list(entries()).expand()});
}

View RigBrowser::kindStrip(std::vector<RigBrowserKind> kinds) {
    std::vector<KSegment<RigBrowserKind>> segments;
    for (const RigBrowserKind kind : kinds) segments.push_back({.value = kind, .label = kindName(kind)});
    return view<KSegmentedChoice<RigBrowserKind>>({.segments = std::move(segments),
                                                   .value = kind_,
                                                   .onChanged = [this](RigBrowserKind kind) {
                                                       // kind_ isn't among the watched sources, so the
                                                       // rebuild has to be asked for.
                                                       kind_ = kind;
                                                       requestRebuild();
                                                   }});
}

View RigBrowser::list(Entries entries) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    if (entries.empty()) {
        // An empty list has two reasons: without a query there is nothing of the chosen kind, with
        // one nothing matches it. Spaces alone count as no query, just as in entries().
        const QString query = search_.text().trimmed();
        const QString text = query.isEmpty() ? poseMessages().noKeyframesYet() : poseMessages().noKeyframesMatchQuery(query);
        return view<KEmptyState>({.icon = query.isEmpty() ? Icon("smile") : Icon("search"), .message = text});
    }
    // Shared by both callbacks, which the list calls after this function has returned. One
    // unchanging copy also keeps the heights in step with the rows.
    const auto shown = std::make_shared<const Entries>(std::move(entries));
    return view<LazyList>({.count = int(shown->size()),
                           .rowHeight = theme.sizes.row,
                           .row = [this, shown](int index) { return rowOf((*shown)[std::size_t(index)]); },
                           .heightOf = [shown, &theme](int index) {
                               // The count tells the two sorts of entry apart: headings carry 1 or
                               // more, as empty groups are left out, while the other entries don't
                               // set it and are meant to have a negative one.
                               return (*shown)[std::size_t(index)].count < 0 ? theme.sizes.row : theme.card.headingHeight;
                           }});
}

View RigBrowser::rowOf(const Entry& entry) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    // A heading can't be tapped and has no menu. The prefix in its key keeps it apart from an
    // entry whose id equals the title.
    if (entry.count >= 0)
        return row({.padding = {theme.spacing.sm, 0}, .align = Align::Center},
                   {view<KText>({.text = entry.title, .style = &TextStyleSet::smallMuted}).expand(),
                    view<KText>({.text = QString::number(entry.count), .style = &TextStyleSet::smallMuted})})
            .key(QStringLiteral("# ") + entry.title);
    // The trailing views are made here and not in entries(), so that badges and thumbnails cost
    // nothing for rows that aren't asked for. The callbacks take copies of what they need, because
    // the entry belongs to a list that the next build replaces.
    return view<KRow>({.title = entry.title,
                       .trailing = entry.trailing ? entry.trailing() : Views(),
                       .selected = entry.selected,
                       .onTap = [this, id = entry.id, tap = entry.onTap,
                                 remove = entry.menu.onDelete] { chooseEntry(id, tap, remove); },
                       .onContextMenu = [this, menu = entry.menu](QPoint at) { showEntryMenu(this, menu, at); }})
        .key(entry.id);
}

void RigBrowser::chooseEntry(const QString& id, const std::function<void()>& tap, const std::function<void()>& remove) {
    // Gathers the entries again whenever it is asked, so the answer follows the current selection
    // and not the one at the time of the tap. An entry that the search or the chosen kind hides
    // counts as not highlighted.
    const auto isHighlighted = [this, id] {
        return std::ranges::any_of(entries(), [&](const Entry& entry) { return entry.id == id && entry.selected; });
    };
    // The tap is handed over with the delete target instead of being run here, so the service has
    // both the selecting and the removing of this entry.
    session_.part<DeleteTargetService>().choose(
        {.list = listWithFocus(this), .isHighlighted = isHighlighted, .remove = remove}, tap);
}

// ---- What is listed ----

RigBrowser::Entries RigBrowser::entries() {
    // Trimmed and in lower case, like the text it is compared with: " Hair " finds "Long hair". An
    // empty query is contained in every text and so keeps all entries.
    const QString query = search_.text().trimmed().toLower();
    Entries shown;
    // Adds one group below its heading, or nothing if the kind is filtered out or no entry
    // matches. Several groups can share a kind: choosing poses shows the pose and the eye
    // keyframes. The groups are arguments, so they are all gathered, even those dropped in the
    // next line.
    const auto addGroup = [&](RigBrowserKind kind, const QString& title, Entries group) {
        if (kind_ != RigBrowserKind::all && kind_ != kind) return;
        // Filtered before the heading is made, so that its count tells the matches: of five poses
        // with two matching, it says 2. Entries with words of their own for the search are
        // compared by those instead of the title.
        std::erase_if(group, [&](const Entry& entry) {
            return !(entry.found.isEmpty() ? entry.title : entry.found).toLower().contains(query);
        });
        if (group.empty()) return;
        shown.push_back({.title = title, .count = int(group.size())});
        std::ranges::move(group, std::back_inserter(shown));
    };
    using enum RigBrowserKind;
    // The order of these calls is the order of the groups in the list.
    addGroup(pose, kindName(pose), poseEntries());
    addGroup(pose, poseMessages().eye(), eyeEntries());
    addGroup(expression, kindName(expression), expressionEntries());
    addGroup(key, kindName(key), keyEntries());
    addGroup(mocap, trackerMessages().snapshots(), snapshotEntries());
    addGroup(mocap, motionMessages().clips(), takeEntries());
    addGroup(animation, kindName(animation), clipEntries());
    return shown;
}

// The marks for a head direction with its roll and, where there is one, a gaze. Without a gaze its
// two dials stay and get no value, so the marks keep their number and line up between rows.
View RigBrowser::headMarks(QPointF head, double roll, std::optional<QPointF> gaze) {
    const PoseMessages say = poseMessages();
    const auto dial = [](std::optional<double> value, QString name) {
        return view<KDialMark>({.value = value, .tooltip = std::move(name)});
    };
    return row({.gap = appThemeTokensOf(this).spacing.sm},
               {headTriggerBadge(session_, head, this), dial(head.x(), say.yaw()), dial(head.y(), say.pitch()),
                dial(roll / kQuarterTurn, say.tilt()), dial(gaze ? std::optional(gaze->x()) : std::nullopt, say.gazeXTitle()),
                dial(gaze ? std::optional(gaze->y()) : std::nullopt, say.gazeYTitle())});
}

// Lists the keyframes of the current pose layer only, and nothing if there is none.
RigBrowser::Entries RigBrowser::poseEntries() {
    auto& poses = session_.part<PoseEyeController>();
    const std::optional<int> layer = poses.currentPoseLayer();
    if (!layer) return {};
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(*layer);
    // The controller takes an index, but a row may be used after the list has changed. The place
    // is therefore looked up by id at that moment: if "b" was at 1 and "a" before it has been
    // deleted, the tap applies index 0. The store is captured and not the keyframes, so that the
    // lookup reads the current ones.
    const auto place = [&store = document_.part<PoseKeyframeStore>(), layer = *layer](const QString& id) {
        return placeOf(store.keyframesOf(layer), id);
    };
    Entries list;
    for (int i = 0; i < int(keyframes.size()); ++i) {
        const PoseKeyframe& keyframe = keyframes[std::size_t(i)];
        const QString id = keyframe.id, name = poseKeyframeName(keyframe, i);
        list.push_back({.id = id,
                        .title = name,
                        .selected = poses.selectedPoseKeyframe() == i,
                        .trailing = [this, head = keyframe.dir, roll = keyframe.roll] { return Views{headMarks(head, roll, {})}; },
                        .onTap =
                            [&poses, layer = *layer, id, place] {
                                // Does nothing if the keyframe has gone since the row was made;
                                // renaming and deleting do the same.
                                if (const auto index = place(id)) poses.applyPoseKeyframe(layer, *index);
                            },
                        .menu = {.name = name,
                                 .renameTitle = poseMessages().renamePoseKeyframe(),
                                 .onRename =
                                     [&poses, layer = *layer, id, place](const QString& to) {
                                         if (const auto index = place(id)) poses.renamePoseKeyframe(layer, *index, to);
                                     },
                                 .onDelete =
                                     [&poses, layer = *layer, id, place] {
                                         if (const auto index = place(id)) poses.deletePoseKeyframe(layer, *index);
                                     }}});
    }
    return list;
}

// Built like poseEntries(), but the controller takes eye keyframes by id, so no place has to be
// looked up. These have a gaze, which fills the last two dials.
RigBrowser::Entries RigBrowser::eyeEntries() {
    auto& poses = session_.part<PoseEyeController>();
    const std::optional<int> layer = poses.currentEyeLayer();
    if (!layer) return {};
    const auto& keyframes = document_.part<EyeKeyframeStore>().keyframesOf(*layer);
    Entries list;
    for (int i = 0; i < int(keyframes.size()); ++i) {
        const EyeKeyframe& keyframe = keyframes[std::size_t(i)];
        const QString id = keyframe.id, name = eyeKeyframeName(keyframe, i);
        list.push_back(
            {.id = id,
             .title = name,
             .selected = poses.selectedEyeKeyframe() == id,
             .trailing = [this, head = keyframe.head, roll = keyframe.roll,
                          gaze = keyframe.gaze] { return Views{headMarks(head, roll, gaze)}; },
             .onTap = [&poses, layer = *layer, id] { poses.applyEyeKeyframe(layer, id); },
             .menu = {.name = name,
                      .renameTitle = poseMessages().renameEyeKeyframe(),
                      .onRename = [&poses, layer = *layer, id](const QString& to) { poses.renameEyeKeyframe(layer, id, to); },
                      .onDelete = [&poses, layer = *layer, id] { poses.deleteEyeKeyframe(layer, id); }}});
    }
    return list;
}

RigBrowser::Entries RigBrowser::expressionEntries() {
    auto& expressions = session_.part<ExpressionController>();
    // A little less than the row's height, so that the picture doesn't fill it from edge to edge.
    const double side = appThemeTokensOf(this).sizes.row - 4;
    Entries list;
    for (const ExpressionKeyframe& expression : document_.part<ExpressionList>().expressions()) {
        const QString id = expression.id;
        list.push_back(
            {.id = id,
             .title = expression.name,
             .selected = expressions.isSelected(id),
             .trailing =
                 [this, id, side] {
                     // The expression is looked up when the row is made; the callback holds its id
                     // and no pointer into the list, which edits may change.
                     return Views{expressionBadges(session_, id, this),
                                  expressionThumbnail(session_, document_.part<ExpressionList>().findById(id), side)};
                 },
             .onTap = [&expressions, id] { expressions.select(id); },
             .menu = {.name = expression.name,
                      .extras = {{.label = motionMessages().setAnimation(),
                                  .onTap = [&session = session_, id] { driveClipWithExpression(session, id); }}},
                      .renameTitle = poseMessages().renameExpression(),
                      .onRename = [&expressions, id](const QString& to) { expressions.rename(id, to); },
                      .onDelete = [&expressions, id] { expressions.remove(id); }}});
    }
    return list;
}

RigBrowser::Entries RigBrowser::keyEntries() {
    auto& keys = session_.part<RigInputState>();
    auto& expressions = session_.part<ExpressionController>();
    // Null if no package is selected, hence the check before its id is compared.
    const KeyPackage* const selected = keys.selectedPackage();
    Entries list;
    for (const KeyPackage& package : document_.part<KeyPackageList>().packages()) {
        // The expression in the middle of the package stands for all of it: a tap selects the
        // package and then that expression. Without a sample in the centre slot, or with one that
        // names no expression, only the package is selected.
        const KeyPackageSample* const centre = package.sampleForSlot(slotPoint(DirectionSlot::centre));
        // The title is worked out from the package and isn't a name to edit, so the menu offers
        // only deletion.
        list.push_back({.id = package.id,
                        .title = bindingLabel(package),
                        .selected = selected && selected->id == package.id,
                        .onTap =
                            [&keys, &expressions, id = package.id, shown = centre ? centre->exprId : std::nullopt] {
                                keys.selectPackage(id);
                                if (shown) expressions.select(*shown);
                            },
                        .menu = {.onDelete = [&keys, id = package.id] { keys.removePackage(id); }}});
    }
    return list;
}

RigBrowser::Entries RigBrowser::snapshotEntries() {
    auto& mocap = session_.part<MocapController>();
    const auto& snapshots = document_.part<MocapLibrary>().data().snapshots;
    Entries list;
    // Snapshots are told apart by their place alone. After the one at 2 is deleted, the former 3
    // has the id "snapshot 2", so an id is good only until the list changes.
    for (std::size_t i = 0; i < snapshots.size(); ++i) {
        const TrackerFrame& frame = snapshots[i];
        // A label that is there but empty counts as none, and the frame is then titled by its
        // index.
        const bool isNamed = frame.label && !frame.label->isEmpty();
        const QString name = isNamed ? *frame.label : motionMessages().frameIndex(int(i));
        // The mode is compared first, so the current frame is read only in manual mode. Frames are
        // compared by their content: two equal snapshots are both shown as selected.
        list.push_back({.id = QStringLiteral("snapshot %1").arg(i),
                        .title = name,
                        // Found by the same words in every language.
                        .found = isNamed ? name : QStringLiteral("Frame %1").arg(i),
                        .selected = mocap.mode() == MocapSourceMode::manual && *mocap.currentFrame() == frame,
                        .onTap =
                            [&mocap, &library = document_.part<MocapLibrary>(), i] {
                                // The list may have become shorter since the row was made; a place
                                // past its end is ignored.
                                if (i < library.data().snapshots.size()) mocap.setManualFrame(library.data().snapshots[i]);
                            },
                        .menu = {.name = name,
                                 .renameTitle = trackerMessages().renameSnapshot(),
                                 .onRename = [&session = session_, i](const QString& to) { renameSnapshot(session, i, to); },
                                 .onDelete = [&session = session_, i] { deleteSnapshot(session, i); }}});
    }
    return list;
}

// Takes have ids of their own, so unlike snapshots they can be found again after others are
// deleted.
RigBrowser::Entries RigBrowser::takeEntries() {
    auto& mocap = session_.part<MocapController>();
    Entries list;
    for (const Recording& take : document_.part<MocapLibrary>().data().recordings) {
        const QString id = take.id();
        // Thousandths become whole seconds, rounded to the nearest: 2600 is shown as 3, 400 as 0.
        const QString length = commonMessages().secondsShort(int(std::lround(double(take.duration()) / 1000)));
        // Selected only while a recording is played back. The recording is checked for null before
        // its id is read.
        list.push_back(
            {.id = id,
             .title = take.name(),
             .selected = mocap.mode() == MocapSourceMode::recorded && mocap.recording() && mocap.recording()->id() == id,
             .trailing = [length] { return Views{view<KText>({.text = length, .style = &TextStyleSet::smallMuted})}; },
             .onTap =
                 [&mocap, &library = document_.part<MocapLibrary>(), id] {
                     // Searched in the library as it is at the tap. If the take is gone, what
                     // plays now goes on.
                     const auto& takes = library.data().recordings;
                     const auto found = std::ranges::find(takes, id, &Recording::id);
                     if (found != takes.end()) mocap.playRecording(*found);
                 },
             .menu = {.name = take.name(),
                      .renameTitle = trackerMessages().renameClipTitle(),
                      .onRename = [&session = session_, id](const QString& to) { renameRecording(session, id, to); },
                      .onDelete = [&session = session_, id] { deleteRecording(session, id); }}});
    }
    return list;
}

RigBrowser::Entries RigBrowser::clipEntries() {
    auto& selected = session_.part<SelectedClip>().id;
    Entries list;
    for (const AnimationClip* clip : document_.part<ClipStore>().allClips()) {
        // The callbacks keep this id and not the clip's pointer, which may not outlast an edit of
        // the store.
        const QString id = clip->id;
        list.push_back({.id = id,
                        .title = clip->name,
                        .selected = selected.value() == id,
                        .onTap = [&selected, id] { selected.set(id); },
                        .menu = {.name = clip->name,
                                 .renameTitle = motionMessages().renameClip(),
                                 .onRename =
                                     [&clips = session_.part<ClipEditController>(), id](const QString& to) {
                                         // The name and the flag change in one edit: a name given
                                         // by hand no longer counts as an automatic one.
                                         clips.runClipEdit(id, [&](AnimationClip& edited) {
                                             edited.name = to;
                                             edited.autoNamed = false;
                                         });
                                     },
                                 .onDelete =
                                     [&clips = session_.part<ClipEditController>(), &store = document_.part<ClipStore>(), id] {
                                         // The result of remove() is passed back to the
                                         // controller, which runs the removal as an undoable edit
                                         // of the list.
                                         clips.runUndoableListEdit([&] { return store.remove(id); });
                                     }}});
    }
    return list;
}

}  // namespace quillo
