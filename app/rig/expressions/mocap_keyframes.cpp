/*
 * Looks up captured faces and their groups in the library, shows a kept face on the tracker and
 * captures new ones. The lookups give pointers into the library's own lists, or null when an id is
 * not there. A capture joins the tracked face and the rig's shape under one new id and hands them
 * to the mocap edits, which add them to the document. Showing goes the other way: a copy of the
 * stored frame is given to the controller as a manual frame.
 */
#include "app/rig/expressions/mocap_keyframes.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/expressions/capture_expression.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/kernel/pair_list.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"

namespace quillo {

namespace {

// The result points into the list itself, so it must not be kept across a change to that list. It
// is const when the list is.
template <class List>
auto* findIn(List& list, const QString& id) {
    const auto found = std::ranges::find_if(list, [&](const auto& entry) { return entry.id == id; });
    return found == list.end() ? nullptr : &*found;
}

/// None for a rig without cages.
std::optional<CagePoseSnapshot> snapshotOfRig(EditorContext& session, const QString& keyframeId) {
    DocumentState& document = session.document;
    ExpressionKeyframe state;
    // Has to come first: the appearance that it fills in names the layers whose shapes are
    // gathered below.
    captureRig(document, state);
    CagePoseSnapshot snapshot{.name = QStringLiteral("kf_%1").arg(keyframeId),
                              .layerOpacity = state.appearance.opacity,
                              .layerVisibility = state.appearance.visibility,
                              .layerBlendMode = state.appearance.blendMode};
    // The opacity entries serve as the list of layers here; their values are not needed. Each
    // layer's whole shape goes in, including what a pose adds to it.
    for (const auto& [layer, opacity] : state.appearance.opacity)
        snapshot.layerCageDeltas.set(layer, wholeShapeOf(*keptShapeOf(document, layer)));
    return snapshot.layerCageDeltas.empty() ? std::nullopt : std::optional(std::move(snapshot));
}

}  // namespace

const TrackedKeyframe* findMocapKeyframe(const MocapLibrary& library, const QString& id) {
    return findIn(library.data().keyframes, id);
}

const KeyframeGroup* findKeyframeGroup(const MocapLibrary& library, const QString& id) {
    return findIn(library.data().groups, id);
}

// If several groups list the keyframe, the first one in the library counts. Null when it is in
// none.
const KeyframeGroup* groupOfKeyframe(const MocapLibrary& library, const QString& keyframeId) {
    const auto& groups = library.data().groups;
    const auto found = std::ranges::find_if(groups, [&](const KeyframeGroup& group) {
        return std::ranges::find(group.members, keyframeId) != group.members.end();
    });
    return found == groups.end() ? nullptr : &*found;
}

std::vector<QString> ungroupedKeyframeIds(const MocapLibrary& library) {
    // Collecting the members of all groups first means each keyframe needs one lookup. The ids
    // come out in the library's order: keyframes a, b, c with a group of a and b give c.
    OrderedSet<QString> grouped;
    for (const KeyframeGroup& group : library.data().groups) grouped.insertAll(group.members);
    std::vector<QString> ids;
    for (const TrackedKeyframe& keyframe : library.data().keyframes)
        if (!grouped.contains(keyframe.id)) ids.push_back(keyframe.id);
    return ids;
}

void showMocapKeyframe(EditorContext& session, const QString& id) {
    const TrackedKeyframe* const keyframe = findMocapKeyframe(session.document.part<MocapLibrary>(), id);
    if (!keyframe) return;
    // Works on a copy, so the label set for showing does not get into the stored keyframe.
    TrackerFrame frame = keyframe->tracking.frame;
    frame.label = keyframe->tracking.name;
    session.part<MocapController>().setManualFrame(std::move(frame));
}

void showFaceOf(EditorContext& session, const MatchedPair& pair) {
    auto& pairs = session.document.part<PairList>();
    // A pair made from a group arms the whole group again. The face shown is in both cases that of
    // the pair's own keyframe.
    if (pair.group) pairs.armGroup(pair.group);
    else pairs.armKeyframe(pair.mocapId);
    showMocapKeyframe(session, pair.mocapId);
}

QString captureMocapKeyframe(EditorContext& session, const TrackerFrame& face, QString name) {
    // Made before anything else because the keyframe, its tracking entry and the name of its cage
    // pose all carry it.
    const QString id = makeTimestampedId("mk");
    TrackedKeyframe keyframe{
        .id = id,
        .tracking = {.id = id, .name = std::move(name), .source = poseMessages().capture(), .frame = face},
        .cagePose = snapshotOfRig(session, id)};
    // The stored name takes the label's place; showMocapKeyframe fills the label in from it, so a
    // later rename shows too.
    keyframe.tracking.frame.label.reset();
    addMocapKeyframe(session, std::move(keyframe));
    return id;
}

}  // namespace quillo
