/*
 * Turns pose layers and eye layers to a head direction and a gaze, and edits the keyframes that
 * hold their shapes. Turning runs through turn(), which compares the rig before and after and
 * pushes one undoable step if shaping was taken. Applying a keyframe moves the pads in
 * ManualHeadPose and then the layers; taking one reads the cage as it stands, without its tilt,
 * and stores it through takePose or takeEyes. Selections are kept as keyframe ids. Layers that
 * cannot be turned yet, or were removed while turned, wait in latecomers_ until a change in the
 * stores lets them be placed.
 */
#include "app/rig/poses/pose_eye_controller.h"

#include <cmath>
#include <numbers>

#include <QScopedValueRollback>

#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/commands/layer_changes.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/engine/session/eye_shape.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/mesh/mesh_notices.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/point_deltas.h"
#include "app/rig/model/poses/carrying_head.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/take_shape.h"
#include "app/rig/poses/looks_in_pose.h"
#include "app/rig/poses/mirror_cage_deltas.h"
#include "app/rig/poses/override_in_pose.h"
#include "app/rig/relax/keyed_shapes.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

constexpr double kNearHead = 0.05;
constexpr double kNearGaze = 0.03;
// Smaller offsets are what subtracting floats leaves behind, and capture() does not take them for
// shaping by hand.
constexpr double kLeastOverride = 0.001;  // pixels
constexpr double kRadians = std::numbers::pi / 180;

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

// Both have to be close, and a distance equal to the limit is already too far. A head 0.04 away
// with a gaze 0.02 away is near; the same head with a gaze 0.03 away is not.
bool isNear(const EyeKeyframe& keyframe, QPointF head, QPointF gaze) {
    return distance(keyframe.head, head) < kNearHead && distance(keyframe.gaze, gaze) < kNearGaze;
}

bool isPoseLayer(const DocumentState& document, std::optional<int> layer) {
    return layer && layerAs<PoseLayerNode>(document.layers.layerNodeById(*layer));
}

QString mirrorName(const QString& name) { return poseMessages().mirrorOfName(name); }

/// As the rig tilts a pose layer. Keyframes hold its shape without the tilt.
std::vector<QPointF> tilted(const EngineBindings& engine, const Cage& cage, std::vector<QPointF> deltas, double roll) {
    if (roll == 0) return deltas;
    std::vector<float> rest, moved;
    for (const QPointF point : cage.controlPoints()) rest.insert(rest.end(), {float(point.x()), float(point.y())});
    for (const QPointF delta : deltas) moved.insert(moved.end(), {float(delta.x()), float(delta.y())});
    // The engine rewrites `moved` in place, as x and y in turn, and is told only the cage's point
    // count. The deltas must therefore be as many as the cage's points. Roll comes in degrees and
    // goes over in radians.
    engine.Pose_RotateCage(rest.data(), moved.data(), cage.pointCount(), float(roll * kRadians));
    for (std::size_t i = 0; i < deltas.size(); ++i) deltas[i] = {moved[2 * i], moved[2 * i + 1]};
    return deltas;
}

}  // namespace

QString poseKeyframeName(const PoseKeyframe& keyframe, int index) {
    return keyframe.name ? *keyframe.name : poseMessages().poseNumber(index + 1);
}

QString eyeKeyframeName(const EyeKeyframe& keyframe, int index) {
    return keyframe.name ? *keyframe.name : poseMessages().eyeNumber(index + 1);
}

bool hasEyeKeyframeNear(const EyeKeyframeStore& keyframes, int layer, QPointF head, QPointF gaze) {
    // The selected keyframe counts here as well, which suits adding and mirroring. Updating asks
    // isPlaceTaken instead, which leaves it out.
    return std::ranges::any_of(keyframes.keyframesOf(layer),
                               [&](const EyeKeyframe& keyframe) { return isNear(keyframe, head, gaze); });
}

PoseEyeController::PoseEyeController(EditorContext& session)
    : ListEditController(session.commands),
      relax(session, [this] { return riddenPoseLayers(); }),
      session_(session),
      document_(session.document),
      head_(session.part<ManualHeadPose>()),
      turnEnds_(session.commands.openEditsMustEnd().listen([this] { endTurn(); })),
      removals_(document_.part<LayerChanges>().removed.listen([this](int layer) {
          const auto& eyes = document_.part<EyeQueries>();
          const bool isTurned = document_.part<PoseDirectionState>().find(layer) || eyes.find(layer) || eyes.findPerformed(layer);
          // Remembers where the pads stood when a turned layer went. If undo brings it back,
          // turnLatecomers compares this with the pads of that moment and turns a head only if
          // they have moved since. An entry that is already there is kept, so the earliest one
          // counts.
          if (isTurned && !latecomers_.contains(layer)) latecomers_.set(layer, padsDirection());
      })) {
    const auto turn = [this] { turnLatecomers(); };
    // A returning layer may get its cage and its keyframes in either order, so a change in any of
    // these stores tries the waiting layers again.
    poseChanges_.listen(document_.part<PoseKeyframeStore>(), turn);
    poseChanges_.listen(document_.part<EyeKeyframeStore>(), turn);
    poseChanges_.listen(document_.part<MeshStore>(), turn);
    const auto follow = [this] { followEyeKeyframes(session_.engine.bindings(), document_); };
    poseChanges_.listen(document_.part<EyeKeyframeStore>(), follow);
    poseChanges_.listen(document_.part<EyeQueries>(), follow);
}

void PoseEyeController::reset() {
    poseLayer_.reset();
    selectedPose_.reset();
    selectedEyeKeyframe_.reset();
    // An open turn is dropped without a step, since its recorded state belongs to the document
    // that goes.
    beforeTurn_.reset();
    latecomers_.clear();
    latestPoses_.clear();
    document_.part<LooksByHand>().clear();
    relax.reset();
    notifyListeners();
}

// ---- What the artist works on ----

std::optional<int> PoseEyeController::currentPoseLayer() const {
    // The layer selected in the document comes first, then the one chosen last through select(),
    // and then the first pose layer that the walk through the tree meets. An id in poseLayer_ that
    // no longer names a pose layer is passed over and not cleared.
    const std::optional<int> selected = document_.selection.firstId();
    if (isPoseLayer(document_, selected)) return selected;
    if (isPoseLayer(document_, poseLayer_)) return poseLayer_;
    std::optional<int> first;
    if (const LayerDocument* tree = std::as_const(document_.layers).document())
        forEachLayer(tree->rootLayers, [&](const LayerNode& layer) {
            if (!first && layer.kind() == LayerKind::pose) first = layer.id;
        });
    return first;
}

std::optional<int> PoseEyeController::currentEyeLayer() const {
    const std::optional<int> selected = document_.selection.firstId();
    if (!selected || isPoseLayer(document_, selected)) return std::nullopt;
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(*selected);
    return cage && cage->pointCount() > 0 ? selected : std::nullopt;
}

void PoseEyeController::select(std::optional<int> poseLayer) {
    // Returning early keeps the selected pose. updatePoseKeyframe and mirrorPoseKeyframe rely on
    // this: they call select() first and then ask which pose is selected. With another layer the
    // id would belong to the wrong list, so it is dropped below.
    if (poseLayer == poseLayer_) return;
    poseLayer_ = poseLayer;
    selectedPose_.reset();
    notifyListeners();
}

std::optional<int> PoseEyeController::selectedPoseKeyframe() const {
    if (!selectedPose_ || poseLayer_ != currentPoseLayer()) return std::nullopt;
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(*poseLayer_);
    // The index is looked up afresh because edits shift it. If pose 0 is deleted, a selected pose
    // at index 2 is found at 1, and one that undo has removed gives nothing.
    const auto found = std::ranges::find(keyframes, *selectedPose_, &PoseKeyframe::id);
    return found == keyframes.end() ? std::nullopt : std::optional(int(found - keyframes.begin()));
}

/// Of the pose layer worked on.
void PoseEyeController::selectPose(int index) {
    // Needs a pose layer in poseLayer_, so callers go through select() first. An index outside the
    // list, such as -1, clears the selection.
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(*poseLayer_);
    const bool isThere = index >= 0 && index < int(keyframes.size());
    selectedPose_ = isThere ? std::optional(keyframes[std::size_t(index)].id) : std::nullopt;
    notifyListeners();
}

void PoseEyeController::clearSelectedPoseKeyframe() {
    selectedPose_.reset();
    notifyListeners();
}

void PoseEyeController::clearSelectedEyeKeyframe() {
    if (selectedEyeKeyframe_) selectEyeKeyframe(std::nullopt);
}

void PoseEyeController::selectEyeKeyframe(std::optional<QString> keyframeId) {
    selectedEyeKeyframe_ = std::move(keyframeId);
    notifyListeners();
}

// ---- Turning the rig ----

bool PoseEyeController::setDirection(int poseLayer, PoseDirection direction) {
    if (!canBeTurned(document_, poseLayer)) {
        // The layer waits with no direction of its own. That differs from whatever the pads say,
        // so turnLatecomers turns it there as soon as it can be turned.
        latecomers_.set(poseLayer, std::nullopt);
        return false;
    }
    auto& directions = document_.part<PoseDirectionState>();
    // Ends here before turn() is entered, so asking for the present direction again neither closes
    // open edits nor adds a step. It still counts as turned.
    if (const PoseDirection* const present = directions.find(poseLayer); present && *present == direction) return true;
    turn([&] {
        bringUp(poseLayer, direction);
        document_.part<PoseLayerRegistry>().clearResidual(poseLayer);
    });
    return true;
}

/// Looks that were switched elsewhere are none of a pose that comes up now.
void PoseEyeController::bringUp(int poseLayer, PoseDirection direction) {
    const auto& poses = document_.part<PoseKeyframeStore>();
    auto& directions = document_.part<PoseDirectionState>();
    // The old direction has to be read before the new one is set at the end. The pose being left
    // is noted as the latest, and an in-between direction without a pose leaves that note alone.
    // Going from pose A to between poses and back to A thus keeps looks switched by hand as new,
    // while arriving at pose B marks them as known.
    const PoseDirection* const before = directions.find(poseLayer);
    if (const PoseKeyframe* left = poses.findAt(poseLayer, before ? before->direction : QPointF()))
        latestPoses_.set(poseLayer, left->id);
    const PoseKeyframe* const pose = poses.findAt(poseLayer, direction.direction);
    if (pose && pose->id != latestPoses_.valueOr(poseLayer, {})) document_.part<LooksByHand>().know(poseLayer);
    directions.set(poseLayer, direction);
}

/// They go where the pads stand, as do new heads that have a pose for a head ahead. A head that looked elsewhere, since
/// the pads turned another one, still does so.
void PoseEyeController::turnLatecomers() {
    auto& directions = document_.part<PoseDirectionState>();
    const auto& poses = document_.part<PoseKeyframeStore>();
    // A layer without a direction joins only if it has a pose for a head ahead. One whose poses
    // all lie elsewhere is left as it was drawn.
    for (const auto& [layer, keyframes] : poses.lists())
        if (!directions.find(layer) && poses.findAt(layer, {})) latecomers_.set(layer, std::nullopt);

    const PoseDirection pads = padsDirection();
    // Loops over a copy, because turning a cage changes the mesh store, whose listener calls this
    // method again and erases entries meanwhile.
    for (const auto& [layer, before] : OrderedMap(latecomers_)) {
        const bool isHead = canBeTurned(document_, layer);
        // Neither a head nor an eye that can be turned yet: the entry stays for a later change.
        if (!isHead && !isTurnedEye(layer)) continue;
        if (!latecomers_.erase(layer)) continue;  // turning the one before has told of changes, too
        if (!isHead) document_.part<EyeQueries>().set(layer, {pads.direction, head_.gaze()});
        else if (before != pads) turnCage(layer, pads);
    }
}

/// The model may not know it yet, and keys take the cage without the tilt.
void PoseEyeController::turnCage(int poseLayer, PoseDirection direction) {
    auto& directions = document_.part<PoseDirectionState>();
    auto& cages = document_.part<MeshStore>();
    const Cage& cage = *cages.firstCageOfLayer(poseLayer);
    const PoseDirection* const before = directions.find(poseLayer);
    // The cage already carries the earlier tilt, so only the difference is added. From a roll of
    // 10 to one of 15 it is rotated by 5.
    const double tilt = direction.roll - (before ? before->roll : 0);
    directions.set(poseLayer, direction);
    cages.followRig(cage.id(), tilted(session_.engine.bindings(), cage, cage.controlDeltas(), tilt));
}

PoseDirection PoseEyeController::padsDirection() const {
    const HeadAngles& angles = head_.angles();
    // The pads count in radians, pose layers in direction units and degrees. A yaw of 1.0472
    // becomes 1, and a roll of 0.5236 becomes 30. turnPads goes the other way.
    return {QPointF(angles.yaw, angles.pitch) / kDirectionRadians, angles.roll / kRadians};
}

PoseEyeController::Turned PoseEyeController::turned() const {
    return {rigTurnOf(session_), poseLayer_, selectedPose_, selectedEyeKeyframe_,
            document_.part<LooksByHand>().known()};
}

void PoseEyeController::turn(const std::function<void()>& turn) {
    // A turn within a turn joins the outer one, so only the outermost pushes a step. resetHeadPose
    // turns pads, head and eyes this way and can be undone at once.
    if (beforeTurn_) return turn();
    beginTurn();
    turn();
    endTurn();
}

void PoseEyeController::beginTurn() {
    // This has to come before the state is recorded. A turn that is still open is ended by it and
    // gets a step of its own, and the new one starts from what that leaves.
    session_.commands.commitOpenEdits();  // another turn is one, too
    beforeTurn_ = turned();
}

void PoseEyeController::endTurn() {
    if (!beforeTurn_) return;
    // Cleared before anything else happens, so a signal that open edits must end finds no open
    // turn if it comes while this one is being pushed.
    Turned before = *std::exchange(beforeTurn_, std::nullopt);
    Turned after = turned();
    // Turning alone leaves no step; only one that took shapes with it has something to bring back.
    if (!hasTakenShapes(before.rig, after.rig)) return;
    const bool isLost = hasLostShapes(document_, before.rig, after.rig);
    session_.liveRig.pushEditNow();
    // Serves both undo and redo. The rig and the selections go back together, so the selected
    // keyframe fits the shapes that are shown.
    const auto set = [this](const Turned& turned) {
        turnRigTo(session_, turned.rig);
        poseLayer_ = turned.poseLayer;
        selectedPose_ = turned.pose;
        selectedEyeKeyframe_ = turned.eyeKeyframe;
        document_.part<LooksByHand>().setKnown(turned.looks);
    };
    // A key of a clip that is looked at lies on top of these shapes: it is aside while they go.
    const auto shapeAs = [this](const KeptShapes& shapes) {
        for (const auto& [layer, shape] : shapes) setKeptShape(document_, layer, shape);
    };
    shapeAs(before.rig.shapes);
    // Put aside between the two sets of shapes: the old ones are back in place, and the new ones
    // are not written yet. The named object keeps it aside until this method ends, so beyond the
    // push below.
    const auto aside = session_.part<LookedAt>().putAside();
    shapeAs(after.rig.shapes);
    // Both states are moved into the command and are empty afterwards, which is why isLost is
    // worked out further up.
    session_.commands.push(std::make_unique<ValueChangeCommand<Turned>>(ValueChange<Turned>{
        .before = std::move(before), .after = std::move(after), .setValue = set, .onChanged = [this] { onRestored(); }}));
    if (isLost) document_.part<MeshNotices>().warning.notify(poseMessages().whatYouShapedWasInNoPose());
}

bool PoseEyeController::driveHeadDirection(int poseLayer, QPointF head, double roll) {
    select(poseLayer);
    // A layer that cannot be turned is still the chosen one after this, but no frame is requested
    // for it.
    if (!setDirection(poseLayer, {head, roll})) return false;
    session_.liveRig.requestFrame();
    return true;
}

void PoseEyeController::setHeadAndGaze(QPointF head, QPointF gaze) {
    turn([&] {
        for (const int layer : turnedEyes()) turnEyes(session_, layer, {head, gaze}, true);
    });
    if (!turnedEyes().empty()) session_.liveRig.requestFrame();
}

/// Whether it has a keyframe that fits it.
bool PoseEyeController::isTurnedEye(int layer) const {
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    return cage && anyFits(document_.part<EyeKeyframeStore>().keyframesOf(layer), cage->pointCount());
}

std::vector<int> PoseEyeController::turnedEyes() const {
    std::vector<int> layers = document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds();
    // Layers whose keyframes were taken with a different number of points are left out, as are
    // those that have lost their cage.
    std::erase_if(layers, [this](int layer) { return !isTurnedEye(layer); });
    return layers;
}

void PoseEyeController::resetHeadPose() {
    turn([&] {
        // The three angles are given, so nothing of the identity matrix shows in the result. The
        // gaze is left where it is and handed on below, so only the head goes back to the middle.
        head_.setHeadPose(TrackerFrame::kIdentity, {.yaw = 0, .pitch = 0, .roll = 0});
        if (const auto layer = currentPoseLayer()) driveHeadDirection(*layer, {}, 0);
        setHeadAndGaze({}, head_.gaze());
    });
}

void PoseEyeController::followHead(std::optional<QPointF> head, double roll, std::optional<QPointF> gaze) {
    HeadAngles angles = head_.angles();
    // The position comes in direction units and is scaled to radians, while the roll goes in as it
    // is. Without a head the present angles stay, and without a gaze the present gaze does.
    if (head) angles = {.yaw = head->x() * kDirectionRadians, .pitch = head->y() * kDirectionRadians, .roll = roll};
    head_.follow(angles, gaze.value_or(head_.gaze()));
    const auto& takers = session_.part<LiveDriveTakers>();
    // While a tracker moves the head or the gaze, the selection stays. Otherwise the rig has left
    // the selected keyframe, and marking it would be misleading.
    if (takers.isHeadTracked() || takers.isGazeTracked()) return;
    if (!selectedPose_ && !selectedEyeKeyframe_) return;
    selectedPose_.reset();
    selectedEyeKeyframe_.reset();
    notifyListeners();
}

void PoseEyeController::shapeAhead(bool withHeads) {
    // Writes directions and eye queries directly and not through turn(), so nothing here can be
    // undone. Without heads only the eyes follow the pads.
    const PoseDirection pads = padsDirection();
    auto& directions = document_.part<PoseDirectionState>();
    for (const int layer : withHeads ? riddenPoseLayers() : std::vector<int>()) {
        // What no keyframe has for a head ahead is left as it was drawn until somebody turns it.
        const bool isPosed = directions.find(layer) || document_.part<PoseKeyframeStore>().findAt(layer, {});
        if (isPosed && canBeTurned(document_, layer)) directions.set(layer, pads);
    }
    for (const int layer : turnedEyes()) document_.part<EyeQueries>().set(layer, {pads.direction, head_.gaze()});
    session_.liveRig.pushEditNow();
}

void PoseEyeController::turnEyesWithHead(QPointF head) {
    const auto& queries = document_.part<EyeQueries>();
    const bool isTracked = session_.part<LiveDriveTakers>().isGazeDriven;
    for (const int layer : document_.part<EyeKeyframeStore>().eyeKeyframeLayerIds()) {
        const EyeQuery* const query = queries.find(layer);
        // An eye layer keeps the gaze it was given last, so turning the head does not pull it to
        // the pads. With a tracked gaze, or for a layer that had none yet, the pads' gaze counts.
        turnEyes(session_, layer, {head, query && !isTracked ? query->gaze : head_.gaze()}, false);
    }
}

/// The pose layer, and what rides on it, are and look as the keyframes have them.
void PoseEyeController::forgetDepartures(int poseLayer) {
    document_.part<LooksByHand>().know(poseLayer);
    document_.part<PoseLayerRegistry>().markChanged(poseLayer);
    for (const int child : document_.part<PoseBindings>().ownersOf(poseLayer))
        document_.part<PoseLayerRegistry>().markChanged(child);
}

void PoseEyeController::turnPads(QPointF head, double roll) {
    // Takes direction units and degrees, as keyframes hold them: a head at (0.5, 0) with a roll of
    // 30 gives a yaw and a roll of about 0.5236. Going through setHeadPose also marks the head as
    // turned by hand.
    head_.setHeadPose(TrackerFrame::kIdentity, {.yaw = head.x() * kDirectionRadians,
                                                .pitch = head.y() * kDirectionRadians,
                                                .roll = roll * kRadians});
}

KeyframeApplyStatus PoseEyeController::applyPoseKeyframe(int poseLayer, int index) {
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(poseLayer);
    auto& cages = document_.part<MeshStore>();
    const Cage* const cage = cages.firstCageOfLayer(poseLayer);
    KeyframeApplyStatus status;
    session_.commands.commitOpenEdits();
    session_.part<TrackerRelease>()();
    select(poseLayer);
    if (index >= 0 && index < int(keyframes.size())) {
        // A copy, because turning tells listeners who may change the list, and the warning below
        // still needs the values.
        const PoseKeyframe keyframe = keyframes[index];
        const bool fits = cage && int(keyframe.deltas.size()) == cage->pointCount();
        const PoseDirection* const present = document_.part<PoseDirectionState>().find(poseLayer);
        const PoseDirection stands = present ? *present : PoseDirection();
        const PoseKeyframe* const shown = document_.part<PoseKeyframeStore>().findAt(poseLayer, stands.direction);
        // Choosing the pose that is already up, but not selected, only selects it: shaping done
        // since is kept, and the pads go to where the layer stands. Choosing it again while it is
        // selected takes the other way and puts the keyframe's own shape back.
        const bool staysShaped = fits && shown == &keyframes[index] && selectedPose_ != keyframe.id;
        const PoseDirection to = staysShaped ? stands : PoseDirection{keyframe.dir, keyframe.roll};
        turn([&] {
            turnPads(to.direction, to.roll);
            // The pads have moved by now even if the keyframe does not fit the cage. The layer and
            // its eyes stay, and `applied` remains false.
            if (!fits) return;
            turnEyesWithHead(to.direction);
            selectedPose_ = keyframe.id;
            if (!staysShaped) {
                bringUp(poseLayer, to);
                // Keyframes hold the shape without tilt, so the keyframe's own roll is put on
                // before the cage takes it. capture() takes it off in the same manner.
                cages.followRig(cage->id(), tilted(session_.engine.bindings(), *cage, keyframe.deltas, keyframe.roll));
                forgetDepartures(poseLayer);
            }
            status.applied = true;
        });
        if (status.applied) {
            session_.liveRig.pushEditNow();
        } else if (cage) {
            status.mismatch = {int(keyframe.deltas.size()), cage->pointCount()};
            document_.part<MeshNotices>().warning.notify(
                QStringLiteral("\"%1\" is out of date — cage now has %2 points, keyframe expected %3.")
                    .arg(poseKeyframeName(keyframe, index))
                    .arg(cage->pointCount())
                    .arg(keyframe.deltas.size()));
        }
    }
    // Runs for each outcome. A pose that did not fit is selected nonetheless, so it can be
    // updated, and an index outside the list clears the selection.
    selectPose(index);
    return status;
}

bool PoseEyeController::applyEyeKeyframe(int layer, const QString& keyframeId) {
    const EyeKeyframe* const found = document_.part<EyeKeyframeStore>().findById(layer, keyframeId);
    if (!found) return false;
    // Copied, since closing open edits and turning can both change the store that `found` points
    // into.
    const EyeKeyframe keyframe = *found;
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    const bool fits = cage && int(keyframe.deltas.size()) == cage->pointCount();
    // Read before open edits are closed and the tracker lets go, so it holds what the eyes showed
    // when the keyframe was chosen.
    const EyeQuery stands = shownEyesOf(document_, layer);
    session_.commands.commitOpenEdits();
    if (fits) session_.part<TrackerRelease>()();
    // As with poses, a keyframe that the eyes already stand near is only selected, and the pads go
    // to where the eyes are. Choosing it once more applies its exact shape.
    if (fits && selectedEyeKeyframe_ != keyframe.id && isNear(keyframe, stands.head, stands.gaze)) {
        turnPads(stands.head, padsDirection().roll);
        head_.setGaze(stands.gaze.x(), stands.gaze.y());
        selectEyeKeyframe(keyframe.id);
        return true;
    }
    turn([&] {
        turnPads(keyframe.head, keyframe.roll);
        head_.setGaze(keyframe.gaze.x(), keyframe.gaze.y());
        if (!fits) return;
        // The head that carries these eyes turns with them. Eyes that ride on none turn the pose
        // layer worked on, if there is one.
        const std::optional<int> carrying = poseLayerCarrying(document_, layer);
        if (const auto ridden = carrying ? carrying : currentPoseLayer())
            driveHeadDirection(*ridden, keyframe.head, keyframe.roll);
        document_.part<PoseLayerRegistry>().markChanged(layer);
        // Comes after the head has turned, so the layer ends with exactly the head and gaze of the
        // keyframe.
        lookAs(layer, keyframe);
        selectedEyeKeyframe_ = keyframe.id;
    });
    if (!fits) return false;
    session_.liveRig.pushEditNow();
    notifyListeners();
    return true;
}

// ---- Pose keyframes ----

QString PoseEyeController::nextPoseName(int poseLayer) const {
    return document_.part<PoseKeyframeStore>().defaultName(
        poseLayer, [](qint64 number) { return poseMessages().poseNumber(number); });
}

bool PoseEyeController::editPoses(int poseLayer, const std::function<bool()>& edit) {
    // Tells snapshot() which pose layer is being edited, as snapshotListEdit takes its snapshots
    // through it. The earlier value comes back when this method returns, so eye edits, which do
    // not set it, take their snapshots without a layer.
    const QScopedValueRollback edited(editedPoseLayer_, std::optional(poseLayer));
    auto step = withShapes(document_, [&] { return snapshotListEdit(edit); });
    // No step means the edit refused, so nothing is pushed and the caller learns of it.
    if (!step) return false;
    session_.commands.push(std::move(step));
    return true;
}

bool PoseEyeController::takePose(int poseLayer, QPointF head, const std::function<bool()>& edit) {
    return takeShape(document_, [&] {
        const QScopedValueRollback edited(editedPoseLayer_, std::optional(poseLayer));
        auto& looks = document_.part<LooksByHand>();
        // Copied before the edit runs, because forgetDepartures in the edit marks looks as known.
        // Undo needs the state from before that.
        const LooksByHand::Known known = looks.known();
        std::vector<std::unique_ptr<DocumentCommand>> step;
        step.push_back(withShapes(document_, [&] { return snapshotListEdit(edit); }));
        // The keyframe edit comes first in the compound step and decides about the rest: if it
        // refuses, looks, direction and selection are left alone and no step is pushed.
        if (!step.front()) return false;
        step.push_back(std::make_unique<ValueChangeCommand<LooksByHand::Known>>(ValueChange<LooksByHand::Known>{
            .before = known,
            .after = looks.known(),
            .setValue = [&looks](const auto& known) { looks.setKnown(known); }}));
        // The pose was taken without the layer's tilt, which stays.
        auto& directions = document_.part<PoseDirectionState>();
        const PoseDirection* const present = directions.find(poseLayer);
        // Only the direction moves to where the pose was taken. A layer at (0.2, 0) with a roll of
        // 5 that is taken at (0.5, 0) ends at (0.5, 0), still with a roll of 5.
        const PoseDirection before = present ? *present : PoseDirection(), after{head, before.roll};
        directions.set(poseLayer, after);
        if (before != after)
            step.push_back(std::make_unique<ValueChangeCommand<PoseDirection>>(ValueChange<PoseDirection>{
                .before = before, .after = after, .setValue = [this, poseLayer](const PoseDirection& direction) {
                    // An audience is not to see a performer's head jump.
                    const auto& takers = session_.part<LiveDriveTakers>();
                    if (takers.isHeadDriven && !takers.isHeadByHand) return;
                    document_.part<PoseDirectionState>().set(poseLayer, direction);
                }}));
        // A turn that is redone before it selects the pose from then.
        step.push_back(std::make_unique<ClosureCommand>(
            [this, poseLayer, taken = selectedPose_] {
                // `taken` was captured after the edit had run, so for an added pose it is the new
                // one. Undo needs no counterpart: an id that has left the list is simply not found
                // by selectedPoseKeyframe.
                poseLayer_ = poseLayer;
                selectedPose_ = taken;
                notifyListeners();
            },
            [] {}));
        session_.commands.push(std::make_unique<CompoundCommand>(std::move(step)));
        return true;
    });
}

/// Takes the cage as it stands, how the bound layers depart from the pose, and what was switched by hand of their looks.
void PoseEyeController::capture(int poseLayer, PoseKeyframe& keyframe) {
    session_.liveRig.pushEditNow();  // what the bound layers are compared with
    const auto& cages = document_.part<MeshStore>();
    const Cage& cage = *cages.firstCageOfLayer(poseLayer);
    const PoseDirection* const direction = document_.part<PoseDirectionState>().find(poseLayer);
    // Turned back by the present tilt, so a cage standing at a roll of 10 is rotated by -10 before
    // it is stored. Otherwise applying the pose would tilt it twice.
    keyframe.deltas = tilted(session_.engine.bindings(), cage, cage.controlDeltas(), direction ? -direction->roll : 0);
    keyframe.overrides.clear();
    for (const int child : document_.part<PoseBindings>().ownersOf(poseLayer)) {
        const LayerLookValues look = lookOfLayer(document_, child);
        const auto takeSwitched = [&](auto& taken, LayerLook which, const auto& value) {
            // Only looks switched by hand that this pose does not know yet are written. The others
            // stay as the caller put them into the keyframe: from looksInPoseAt for a new pose,
            // from the old keyframe for an updated one.
            if (value && document_.part<LooksByHand>().isNewTo(poseLayer, child, which)) taken.set(child, *value);
        };
        takeSwitched(keyframe.appearance.opacity, LayerLook::opacity, look.opacity);
        takeSwitched(keyframe.appearance.visibility, LayerLook::visible, look.visible);
        takeSwitched(keyframe.appearance.blendMode, LayerLook::blendMode, look.blendMode);

        const std::vector<QPointF>* const deltas = cages.firstCageDeltasOfLayer(child);
        const auto ridden = deltas ? session_.liveRig.childComposition(child, false) : std::nullopt;
        // Without a composition to compare with, or with one of another size, the layer's
        // departure cannot be told, and what the keyframe holds for it is not set.
        if (!ridden || ridden->size() != deltas->size()) continue;
        // What remains is the layer's own part: its offsets less what it gets by riding, less what
        // other heads add to it. With 12 in total, 10 from riding and 0.5 from another head, 1.5
        // goes into this keyframe.
        std::vector<QPointF> own = sumOf(*deltas, *ridden, -1);
        for (const int head : document_.part<PoseBindings>().linkedIds(child))
            if (head != poseLayer)
                own = sumOf(std::move(own), overrideInPose(session_, head, *cages.firstCageOfLayer(child)), -1);
        // Beside poses that shape the layer, one that leaves it alone has to say so, or they would reach in here.
        const bool isShapedByOthers = std::ranges::any_of(
            document_.part<PoseKeyframeStore>().keyframesOf(poseLayer), [&](const PoseKeyframe& other) {
                return other.id != keyframe.id && other.overrides.contains(child);
            });
        if (isShapedByOthers ||
            std::ranges::any_of(own, [](QPointF offset) { return distance(offset, {}) >= kLeastOverride; }))
            keyframe.overrides.set(child, std::move(own));
    }
}

bool PoseEyeController::addPoseKeyframe(int poseLayer, QPointF head, std::optional<QString> name, double roll) {
    select(poseLayer);
    auto& keyframes = document_.part<PoseKeyframeStore>();
    return takePose(poseLayer, head, [&] {
        // Refusing inside the edit makes takePose push nothing, so a second pose at nearly the
        // same direction leaves no empty step.
        if (!document_.part<MeshStore>().firstCageOfLayer(poseLayer) || keyframes.hasKeyframeNear(poseLayer, head))
            return false;
        PoseKeyframe keyframe{.name = name ? std::move(*name) : nextPoseName(poseLayer),
                              .dir = head,
                              .roll = roll,
                              .appearance = looksInPoseAt(session_, poseLayer, head)};
        // The order matters: capture() asks which looks are new to this pose, and forgetDepartures
        // marks them as known. selectPose needs the keyframe in the list to find its id.
        capture(poseLayer, keyframe);
        keyframes.add(poseLayer, std::move(keyframe));
        selectPose(int(keyframes.keyframesOf(poseLayer).size()) - 1);
        forgetDepartures(poseLayer);
        return true;
    });
}

bool PoseEyeController::isPlaceTaken(int poseLayer, QPointF head) const {
    constexpr double kStays = 1e-3;
    const auto& keyframes = document_.part<PoseKeyframeStore>().keyframesOf(poseLayer);
    const int selected = selectedPoseKeyframe().value_or(-1);
    // A pose updated where it already stands is accepted even if another lies near. Otherwise a
    // pair that is close together could not be updated at all.
    if (selected >= 0 && selected < int(keyframes.size()) && distance(keyframes[selected].dir, head) < kStays) return false;
    return std::ranges::any_of(keyframes, [&](const PoseKeyframe& other) {
        return &other - keyframes.data() != selected && distance(other.dir, head) < PoseKeyframeStore::kNear;
    });
}

bool PoseEyeController::updatePoseKeyframe(int poseLayer, QPointF head, double roll) {
    select(poseLayer);
    const std::optional<int> selected = selectedPoseKeyframe();
    // Checked before takePose starts, so a refused update neither takes shapes nor pushes a step.
    if (!selected || isPlaceTaken(poseLayer, head)) return false;
    takePose(poseLayer, head, [&] {
        auto& keyframes = document_.part<PoseKeyframeStore>();
        if (!document_.part<MeshStore>().firstCageOfLayer(poseLayer)) return true;
        // Starts from the stored keyframe, so its id, name and earlier looks carry over, and the
        // selection still finds it.
        PoseKeyframe keyframe = keyframes.keyframesOf(poseLayer)[std::size_t(*selected)];
        keyframe.dir = head;
        keyframe.roll = roll;
        capture(poseLayer, keyframe);
        keyframes.replaceAt(poseLayer, *selected, std::move(keyframe));
        forgetDepartures(poseLayer);
        return true;
    });
    return true;
}

bool PoseEyeController::mirrorPoseKeyframe(int poseLayer) {
    select(poseLayer);
    const std::optional<int> selected = selectedPoseKeyframe();
    if (!selected || !editPoses(poseLayer, [&] { return appendMirrored(poseLayer, *selected); })) return false;
    // Mirroring does not turn the rig, so the new pose is selected while the head stays where it
    // is. The selection is not part of the pushed step.
    selectPose(int(document_.part<PoseKeyframeStore>().keyframesOf(poseLayer).size()) - 1);
    return true;
}

bool PoseEyeController::appendMirrored(int poseLayer, int index) {
    auto& keyframes = document_.part<PoseKeyframeStore>();
    const auto& cages = document_.part<MeshStore>();
    const auto& list = keyframes.keyframesOf(poseLayer);
    const Cage* const cage = cages.firstCageOfLayer(poseLayer);
    if (index < 0 || index >= int(list.size()) || !cage || int(list[index].deltas.size()) != cage->pointCount())
        return false;

    PoseKeyframe mirrored = list[index];
    const QPointF dir = mirrored.dir;
    // Mirrors along the axis on which the head is turned further, and left to right if both are
    // equal. A pose at (0.6, 0.2) goes to (-0.6, 0.2), one at (0.1, -0.7) to (0.1, 0.7). One at
    // (0, 0) lands on itself and is refused below.
    const MirrorAxis axis = std::abs(dir.x()) >= std::abs(dir.y()) ? MirrorAxis::vertical : MirrorAxis::horizontal;
    mirrored.dir = axis == MirrorAxis::vertical ? QPointF(-dir.x(), dir.y()) : QPointF(dir.x(), -dir.y());
    if (keyframes.hasKeyframeNear(poseLayer, mirrored.dir)) return false;

    // The copy needs an id of its own, which a newly made keyframe brings along. With the old one,
    // selecting the mirrored pose would find the original, as it comes first in the list.
    mirrored.id = PoseKeyframe{}.id;
    mirrored.name = mirrorName(poseKeyframeName(list[index], index));
    mirrored.roll = -mirrored.roll;
    mirrored.deltas = mirrorCageDeltas(cage->controlPoints(), mirrored.deltas, axis);
    // Has to come before the loop below, which uses the cage of each remaining layer without
    // asking whether it exists.
    mirrored.overrides.eraseIf([&](int child, const auto&) { return !cages.firstCageOfLayer(child); });
    for (auto& [child, deltas] : mirrored.overrides)
        deltas = mirrorCageDeltas(cages.firstCageOfLayer(child)->controlPoints(), deltas, axis);
    keyframes.add(poseLayer, std::move(mirrored));
    return true;
}

bool PoseEyeController::renamePoseKeyframe(int poseLayer, int index, const QString& name) {
    auto& keyframes = document_.part<PoseKeyframeStore>();
    const auto& list = keyframes.keyframesOf(poseLayer);
    // Checked before editPoses, because the edit indexes the list directly.
    if (index < 0 || index >= int(list.size())) return false;
    return editPoses(poseLayer, [&] {
        PoseKeyframe keyframe = list[index];
        keyframe.name = name;
        return keyframes.replaceAt(poseLayer, index, std::move(keyframe));
    });
}

void PoseEyeController::deletePoseKeyframe(int poseLayer, int index) {
    select(poseLayer);
    editPoses(poseLayer, [&] {
        document_.part<PoseKeyframeStore>().removeAt(poseLayer, index);
        return true;
    });
    // Clears the selection whichever pose was deleted, so none is selected afterwards.
    clearSelectedPoseKeyframe();
}

// ---- Eye keyframes ----

QString PoseEyeController::nextEyeName(int layer) const {
    return poseMessages().eyeNumber(qint64(document_.part<EyeKeyframeStore>().keyframesOf(layer).size()) + 1);
}

void PoseEyeController::lookAs(int layer, const EyeKeyframe& keyframe) {
    document_.part<EyeQueries>().set(layer, {keyframe.head, keyframe.gaze});
    document_.part<EyeQueries>().setStance(layer, EyeStance::posed);
}

/// Has `key` put the layer's shape into a keyframe, whose id it gives.
void PoseEyeController::takeEyes(int layer, const std::function<QString(std::vector<QPointF>)>& key) {
    takeShape(document_, [&] {
        session_.commands.push(withShapes(document_, [&] {
            // Runs within both takeShape and withShapes, so the shapes it changes belong to the
            // same step as the keyframe. Callers make sure that the layer has a cage.
            takeDeparture(session_, layer);
            const auto& queries = document_.part<EyeQueries>();
            const Cage& cage = *document_.part<MeshStore>().firstCageOfLayer(layer);
            std::vector<QPointF> deltas = cage.ownDeltas();
            // Where the gaze is added on top of the layer's own offsets, the keyframe takes it in
            // as well, so it holds the shape that is seen.
            if (queries.addsGaze(layer))
                deltas = sumOf(std::move(deltas),
                               gazeOn(session_.engine.bindings(), document_, cage, shownEyesOf(document_, layer)));
            QString id;
            auto edit = snapshotListEdit([&] {
                id = key(std::move(deltas));
                return true;
            });
            // `key` must give the id of a keyframe that is in this layer's list by now, as the
            // result of the lookup is used unchecked. The layer then stands at that keyframe,
            // posed.
            lookAs(layer, *document_.part<EyeKeyframeStore>().findById(layer, id));
            return edit;
        }));
    });
}

bool PoseEyeController::addEyeKeyframe(int layer, QPointF gaze, QPointF head, std::optional<QString> name,
                                       double roll) {
    auto& keyframes = document_.part<EyeKeyframeStore>();
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    if (!cage || hasEyeKeyframeNear(keyframes, layer, head, gaze)) return false;
    EyeKeyframe keyframe{.name = name ? std::move(*name) : nextEyeName(layer), .head = head, .roll = roll, .gaze = gaze};
    takeEyes(layer, [&](std::vector<QPointF> deltas) {
        // The id was made together with the keyframe above and a copy goes into the store, so
        // `keyframe.id` names the stored one here and in the selection below.
        keyframe.deltas = std::move(deltas);
        keyframes.add(layer, keyframe);
        return keyframe.id;
    });
    selectEyeKeyframe(keyframe.id);
    return true;
}

bool PoseEyeController::isPlaceTaken(int layer, QPointF head, QPointF gaze) const {
    return std::ranges::any_of(document_.part<EyeKeyframeStore>().keyframesOf(layer), [&](const EyeKeyframe& other) {
        // The selected keyframe does not block itself, so it can be updated where it stands or
        // moved a little.
        return other.id != selectedEyeKeyframe_ && isNear(other, head, gaze);
    });
}

bool PoseEyeController::updateEyeKeyframe(int layer, QPointF gaze, QPointF head, double roll) {
    auto& keyframes = document_.part<EyeKeyframeStore>();
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    // The selection is not tied to a layer, so an id that belongs to another layer's list is
    // turned down here.
    if (!selectedEyeKeyframe_ || !keyframes.findById(layer, *selectedEyeKeyframe_) || !cage) return false;
    if (isPlaceTaken(layer, head, gaze)) return false;
    takeEyes(layer, [&](std::vector<QPointF> deltas) {
        keyframes.update(layer, *selectedEyeKeyframe_, [&](EyeKeyframe& keyframe) {
            keyframe.head = head;
            keyframe.roll = roll;
            keyframe.gaze = gaze;
            keyframe.deltas = std::move(deltas);
        });
        return *selectedEyeKeyframe_;
    });
    return true;
}

bool PoseEyeController::mirrorEyeKeyframe(int layer) {
    auto& keyframes = document_.part<EyeKeyframeStore>();
    const EyeKeyframe* const source =
        selectedEyeKeyframe_ ? keyframes.findById(layer, *selectedEyeKeyframe_) : nullptr;
    const Cage* const cage = document_.part<MeshStore>().firstCageOfLayer(layer);
    if (!source || !cage) return false;
    // findById points into the same list, so the distance to its start is the index. A keyframe
    // without a name needs it for its numbered one.
    const int index = int(source - keyframes.keyframesOf(layer).data());
    // Built in full before the list is edited, because adding may move the list and leave `source`
    // pointing nowhere.
    const EyeKeyframe mirrored{
        .name = mirrorName(eyeKeyframeName(*source, index)),
        .head = {-source->head.x(), source->head.y()},
        .roll = -source->roll,
        .gaze = {-source->gaze.x(), source->gaze.y()},
        .deltas = mirrorCageDeltas(cage->controlPoints(), source->deltas, MirrorAxis::vertical)};
    if (hasEyeKeyframeNear(keyframes, layer, mirrored.head, mirrored.gaze)) return false;
    runUndoableListEdit([&] {
        keyframes.add(layer, mirrored);
        return true;
    });
    selectEyeKeyframe(mirrored.id);
    return true;
}

bool PoseEyeController::renameEyeKeyframe(int layer, const QString& keyframeId, const QString& name) {
    return runUndoableListEdit([&] {
        return document_.part<EyeKeyframeStore>().update(layer, keyframeId,
                                                         [&](EyeKeyframe& keyframe) { keyframe.name = name; });
    });
}

bool PoseEyeController::deleteEyeKeyframe(int layer, const QString& keyframeId) {
    if (!runUndoableListEdit([&] { return document_.part<EyeKeyframeStore>().remove(layer, keyframeId); }))
        return false;
    // Deleting another keyframe keeps the selection, which holds an id and does not shift with the
    // list.
    if (selectedEyeKeyframe_ == keyframeId) selectEyeKeyframe(std::nullopt);
    return true;
}

// ---- Undo ----

PoseEyeSnapshot PoseEyeController::snapshot() const { return PoseEyeSnapshot::take(document_, editedPoseLayer_); }

void PoseEyeController::restore(const PoseEyeSnapshot& snapshot) {
    snapshot.restore(document_);
}

void PoseEyeController::onRestored() {
    session_.liveRig.requestFrame();  // the step may go on with shapes
    notifyListeners();
}

std::vector<int> PoseEyeController::riddenPoseLayers() const {
    OrderedSet<int> layers;
    // A set, since several children can ride on one layer and one child on several. With child 4
    // on layer 2 and child 5 on layers 2 and 3, each of the two layers comes out once. Ids that do
    // not name a pose layer are dropped afterwards.
    for (const auto& [child, parents] : document_.part<PoseBindings>().posesByChild()) layers.insertAll(parents);
    layers.eraseIf([&](int layer) { return !isPoseLayer(document_, layer); });
    return {layers.begin(), layers.end()};
}

}  // namespace quillo
