/*
 * Builds chains of joints on the layer selected first, turns them and binds cage points to them.
 * `press` decides by the Shift key, the phase in the rig store and the joint under the pointer. It
 * either acts at once or opens a turn, a marquee or a lasso, which `move` continues and `release`
 * finishes. Hits and painting both use the places from `placesOf`, so what is seen is what can be
 * grabbed. Most edits go to the command stack through `push`; a turn changes the document while
 * it's dragged and pushes its command at the end.
 */
#include "app/tools/joints/joint_chain_tool.h"

#include <cmath>

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/viewport.h"
#include "app/rig/geometry/cage_points.h"
#include "app/rig/geometry/pick_points.h"
#include "app/tools/common/cage_gesture.h"
#include "app/tools/gizmos/gizmo_painter.h"
#include "app/tools/joints/joint_rig_edits.h"

namespace quillo {

namespace {

// Pixels of the screen.
constexpr double kJointRadius = 12;
// Larger than the joint radius on purpose: a press within 12 pixels selects the joint there, so
// snapping takes effect between 12 and 20.
constexpr double kSnapRadius = 20;  // a new joint so close to another one stands on it
constexpr double kCagePointRadius = 10;

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }
// In radians, from -pi to pi.
double angleTo(QPointF from, QPointF to) { return std::atan2(to.y() - from.y(), to.x() - from.x()); }

}  // namespace

JointChainTool::JointChainTool(EditorContext& context)
    : context_(context), layer_(context.document.selection.firstId()) {
    listeners_.listen(rigs(), [this] { notifyListeners(); });
    // The layer is followed before anyone is told, so that listeners find the rig and the phase
    // already settled.
    listeners_.listen(context.document.selection, [this] {
        followLayer();
        notifyListeners();
    });
}

/// Who chooses a layer means it, and no joint that was chosen before. A chain only ends with its own layer.
void JointChainTool::followLayer() {
    const std::optional<int> layer = context_.document.selection.firstId();
    // The exchange stores the new layer in any case. Only the same layer during a phase leaves
    // everything alone; selecting the same one again while idle still drops the active rig.
    if (std::exchange(layer_, layer) == layer && rigs().phase() != RotationToolPhase::idle) return;
    rigs().setActiveRig(std::nullopt);
    // Binding and the wait for an anchor go on with the new layer.
    if (rigs().phase() == RotationToolPhase::placing) rigs().setPhase(RotationToolPhase::idle);
}

JointRigStore& JointChainTool::rigs() const { return context_.document.part<JointRigStore>(); }

const JointRig* JointChainTool::activeRig() const {
    const std::optional<QString> id = rigs().activeRigId();
    const JointRig* const rig = id ? rigs().rig(*id) : nullptr;
    // The store may still name a rig that is gone or belongs to another layer; both count as no
    // active rig here.
    return rig && rig->layerId == context_.document.selection.firstId() ? rig : nullptr;
}

std::vector<int> JointChainTool::selectedJoints() const {
    // Keeps only joints that the active rig really has, so callers may look them up without a
    // check. Without an active rig the result is empty.
    std::vector<int> joints;
    if (const JointRig* rig = activeRig())
        for (const int joint : rigs().selectedJoints())
            if (rig->joint(joint)) joints.push_back(joint);
    return joints;
}

void JointChainTool::deactivated() {
    turn_.reset();
    marquee_.reset();
    lasso_.clear();
    rigs().setPhase(RotationToolPhase::idle);
    notifyListeners();
}

// ---- What lies under the pointer ----

std::optional<JointChainTool::JointHit> JointChainTool::jointAt(QPointF point, double radius) const {
    const std::optional<int> layer = context_.document.selection.firstId();
    // The radius is in screen pixels, the distances are in the document: 12 pixels at scale 4
    // reach 3 units.
    double nearest = radius / context_.viewport.scale();
    std::optional<JointHit> hit;
    for (const auto& [id, rig] : rigs().rigs()) {
        if (rig.layerId != layer) continue;
        const JointPlaces places = placesOf(rig);
        for (const auto& [joint, record] : rig.joints) {
            const double away = distance(places.of(joint), point);
            // Shrinks the reach with each hit, so the nearest joint of all rigs on the layer
            // remains. At equal distance the later one wins.
            if (away > nearest) continue;
            nearest = away;
            hit = {id, joint};
        }
    }
    return hit;
}

JointPlaces::CagePoints JointChainTool::cagePoints(int layer) const {
    // The points are placed where the live rig has them now, so joints and hits follow a bent
    // cage.
    return jointCagePoints(context_.document, layer,
                           [this](const Cage& cage) { return cagePointPositions(context_.liveRig, cage); });
}

JointPlaces JointChainTool::placesOf(const JointRig& rig) const {
    return {rig, rigs().restPositions(), cagePoints(rig.layerId)};
}

bool JointChainTool::claims(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    // With Shift the press is left unclaimed even on a joint.
    return point && !pointer.keys.testFlag(Qt::ShiftModifier) && jointAt(*point, kJointRadius);
}

bool JointChainTool::alsoSelects(const CanvasPointer& pointer) {
    // While a chain is placed or bound, a press must not choose another layer, and Shift is kept
    // for joints.
    if (rigs().phase() != RotationToolPhase::idle || pointer.keys.testFlag(Qt::ShiftModifier)) return false;
    return !claims(pointer);
}

// ---- Presses ----

void JointChainTool::press(const CanvasPointer& pointer) {
    // An edit left open by an earlier press is undone before this one can start its own.
    edit().cancel();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    if (!point) return;
    const std::optional<JointHit> hit = jointAt(*point, kJointRadius);
    if (pointer.keys.testFlag(Qt::ShiftModifier)) {
        if (!hit) {
            // Both corners start at the pointer; `move` shifts only the second.
            beginOutline(marquee_, Marquee{*point, *point});
        } else {
            // Joint numbers hold within one rig, so the rig has to be the active one before the
            // joint is toggled.
            rigs().setActiveRig(hit->rigId);
            rigs().toggleJoint(hit->joint);
        }
        return notifyListeners();
    }
    switch (rigs().phase()) {
        case RotationToolPhase::binding: return bindAt(*point);
        // Handled before the hit is looked at, so a new chain can begin right on top of a joint.
        // Without a layer the phase stays and the next press tries again.
        case RotationToolPhase::placeAnchor:
            if (const auto layer = context_.document.selection.firstId()) {
                beginChain(*layer, *point);
                rigs().setPhase(RotationToolPhase::placing);
            }
            return;
        case RotationToolPhase::placing:
        case RotationToolPhase::idle: break;
    }
    // While placing, this also picks the joint from which the chain goes on.
    if (hit) {
        selectJoint(*hit);
        startTurn(*hit, *point);
    } else if (rigs().phase() == RotationToolPhase::placing) {
        placeJoint(*point);
    } else if (rigs().activeJointId()) {
        // A press beside all joints clears the choice, but only when idle.
        rigs().selectJoint(std::nullopt);
    }
}

void JointChainTool::selectJoint(const JointHit& hit) {
    rigs().setActiveRig(hit.rigId);
    rigs().selectJoint(hit.joint);
}

void JointChainTool::placeJoint(QPointF point) {
    const JointRig* const rig = activeRig();
    const std::optional<int> parent = rigs().activeJointId();
    if (!rig || !parent) return;
    // Only the nearest joint counts: if it belongs to another rig, the new joint isn't snapped,
    // even with one of its own rig within reach.
    const std::optional<JointHit> near = jointAt(point, kSnapRadius);
    // The edit takes a place in the rig's own coordinates. A snapped joint copies the stored
    // position of the other, while a free one is converted from where the pointer is.
    push(addJoint(context_.document, rig->id, *parent,
                  near && near->rigId == rig->id ? rig->jointPosition(near->joint) : placesOf(*rig).inRig(point)));
}

void JointChainTool::beginChain(int layer, QPointF point) {
    // There is no rig yet, so an empty one that knows only its layer converts the point.
    push(newJointRig(context_.document, layer, placesOf({.id = {}, .layerId = layer}).inRig(point)));
}

/// A click while the view would be panned goes on with the chain, or begins one.
bool JointChainTool::takesClick(const CanvasPointer& pointer) {
    const std::optional<int> layer = context_.document.selection.firstId();
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    // A click on a joint isn't taken, nor is one without a layer or a document point.
    if (!layer || !point || jointAt(*point, kJointRadius)) return false;
    const JointRig* const rig = activeRig();
    const std::optional<int> parent = rigs().activeJointId();
    // The active joint may be missing from the rig; the click then begins a new chain instead of
    // extending this one. Neither way snaps or changes the phase.
    if (rig && parent && rig->joint(*parent))
        push(addJoint(context_.document, rig->id, *parent, placesOf(*rig).inRig(*point)));
    else beginChain(*layer, *point);
    return true;
}

void JointChainTool::push(std::unique_ptr<DocumentCommand> edit) {
    // An edit that came back null has nothing to do and leaves no step on the stack.
    if (edit) context_.commands.push(std::move(edit));
}

bool JointChainTool::deleteSelectedJoints() {
    const std::vector<int> joints = selectedJoints();
    if (joints.empty()) return false;
    // `activeRig` can't be null here, as `selectedJoints` is empty without one.
    push(deleteJoints(context_.document, activeRig()->id, joints));
    return true;
}

// ---- Binding ----

void JointChainTool::bindAt(QPointF point) {
    double nearest = kCagePointRadius / context_.viewport.scale();
    std::set<JointCageRef> hit;
    // Holds one cage point at most, the nearest within 10 pixels. Without a selected layer, -1 is
    // looked up in place of its id.
    for (const auto& [ref, cagePoint] : cagePoints(context_.document.selection.firstId().value_or(-1))) {
        if (distance(cagePoint.now, point) > nearest) continue;
        nearest = distance(cagePoint.now, point);
        hit = {ref};
    }
    // Cage points come before joints: where both lie under the pointer, the point is bound and the
    // joint isn't selected.
    if (hit.empty())
        if (const auto joint = jointAt(point, kJointRadius)) return selectJoint(*joint);  // the next one to bind to
    // With no joint chosen there is nothing to bind to, so neither a point nor a lasso is taken.
    if (selectedJoints().empty()) return;
    if (!hit.empty()) return bind(hit);
    beginOutline(lasso_, {point});
    notifyListeners();
}

void JointChainTool::bind(const std::set<JointCageRef>& points) {
    if (const JointRig* rig = activeRig()) push(bindToJoints(context_.document, rig->id, selectedJoints(), points));
}

// ---- Turning ----

void JointChainTool::startTurn(const JointHit& hit, QPointF point) {
    const JointRig& rig = *rigs().rig(hit.rigId);
    const RigJoint& joint = *rig.joint(hit.joint);
    // A joint turns around its parent, so a root is only selected by the press, and a drag does
    // nothing to it.
    if (!joint.parent || !rig.joint(*joint.parent)) return;
    const QPointF centre = placesOf(rig).of(*joint.parent);
    // Remembers the angle at which the pointer took hold, so that the joint doesn't jump to the
    // pointer with the first move.
    turn_ = Turn{JointTurn(context_.document, rig, hit.joint), centre, angleTo(centre, point)};
    edit().begin(
        [this] {
            // Takes the turn out first, so that it is over whatever follows. The rig and the joint
            // are looked up again, as the references from the press may not hold until the
            // release.
            const JointTurn before = std::exchange(turn_, std::nullopt)->before;
            const JointRig* const rig = rigs().rig(before.rigId);
            const RigJoint* const joint = rig ? rig->joint(before.joint) : nullptr;
            // A press without a turn leaves the angle as it was and adds no step to undo.
            if (joint && joint->angle != before.angle)
                push(std::make_unique<RotateJointCommand>(context_.document, before, joint->angle));
        },
        [this] {
            // The angle has to be put back before the reset, as `setAngle` reads the turn.
            setAngle(turn_->before.angle);
            turn_.reset();
        });
}

void JointChainTool::turnTo(QPointF point) {
    // Adds what the pointer has turned since the press: from 1.0, with the press at 0.2 and the
    // pointer now at 0.5, the joint goes to 1.3.
    setAngle(turn_->before.angle + angleTo(turn_->centre, point) - turn_->pressedAt);
}

void JointChainTool::setAngle(double angle) {
    // Changes the document without a command; the commit from `startTurn` makes the whole drag one
    // step.
    turnJoint(context_.document, turn_->before, angle);
    context_.liveRig.pushEditNow();
}

// ---- Drags ----

void JointChainTool::move(const CanvasPointer& pointer) {
    const auto point = documentPointUnder(context_.viewport, pointer.position);
    // Where the pointer has no document point the drag just waits, and goes on with the next move
    // that has one.
    if (!point) return;
    // A lasso is under way exactly while it has points; its first one comes from the press.
    if (!lasso_.empty()) lasso_.push_back(*point);
    else if (marquee_) marquee_->to = *point;
    else if (turn_) return turnTo(*point);
    else return;
    notifyListeners();
}

void JointChainTool::release(const CanvasPointer&) {
    edit().commit();
    if (!lasso_.empty()) {
        // Emptied before binding, so that the lasso is over by the time the edit changes the
        // document.
        const std::vector<QPointF> lasso = std::exchange(lasso_, {});
        std::set<JointCageRef> inside;
        for (const auto& [ref, cagePoint] : cagePoints(context_.document.selection.firstId().value_or(-1)))
            if (isInLasso(lasso, cagePoint.now)) inside.insert(ref);
        bind(inside);
    } else if (marquee_) {
        selectInMarquee();
    }
    notifyListeners();
}

void JointChainTool::selectInMarquee() {
    const Marquee marquee = *std::exchange(marquee_, std::nullopt);
    const std::optional<int> layer = context_.document.selection.firstId();
    const std::optional<QString> active = rigs().activeRigId();
    for (const auto& [id, rig] : rigs().rigs()) {
        // With an active rig the marquee picks only from that one. Without one, the first rig on
        // the layer with a joint inside is taken and the others are passed over.
        if (rig.layerId != layer || (active && *active != id)) continue;
        std::vector<int> inside;
        const JointPlaces places = placesOf(rig);
        for (const auto& [joint, record] : rig.joints)
            if (marquee.contains(places.of(joint))) inside.push_back(joint);
        if (inside.empty()) continue;
        const QString chosen = id;
        rigs().setActiveRig(chosen);
        // Returns at once, so the loop doesn't go on over the rigs after the store was changed.
        return rigs().addJoints(inside);
    }
}

// ---- Painting ----

void JointChainTool::paintRig(GizmoPainter& gizmos, const JointRig& rig) const {
    const bool isCurrent = rigs().activeRigId() == rig.id;
    // Lives until the end of the method, so everything below is faint for a rig that isn't the
    // active one. It multiplies with the faintness that `paint` may already have set.
    std::optional<GizmoPainter::Faint> faint;
    if (!isCurrent) faint.emplace(gizmos.painter(), 0.6);

    // Fetched once for both the joint places and the ties.
    const JointPlaces::CagePoints points = cagePoints(rig.layerId);
    const JointPlaces places(rig, rigs().restPositions(), points);
    if (isActive() && !rig.bindings.empty()) {
        std::vector<QLineF> ties;
        std::vector<QPointF> tips;
        for (const auto& [joint, refs] : rig.bindings) {
            const QPointF place = places.of(joint);
            // A binding may name a cage point that isn't there now; it gets no tie.
            for (const JointCageRef& ref : refs)
                if (const auto point = points.find(ref); point != points.end()) {
                    ties.emplace_back(place, point->second.now);
                    tips.push_back(point->second.now);
                }
        }
        gizmos.lines(ties, {.color = gizmos.tokens().handleColor, .width = gizmos.tokens().hairline});
        gizmos.roundHandles(tips, {.radius = gizmos.tokens().tangentRadius});
    }
    std::vector<QLineF> bones;
    std::vector<QPointF> roots, others;
    for (const auto& [id, joint] : rig.joints) {
        const QPointF place = places.of(id);
        // A joint whose parent is missing from the rig has no bone and is shown as a root.
        const bool hasParent = joint.parent && rig.joint(*joint.parent);
        if (hasParent) bones.emplace_back(places.of(*joint.parent), place);
        // Skipped only after its bone was added, so that a selected joint keeps its connection.
        if (isCurrent && rigs().selectedJoints().contains(id)) continue;  // painted last
        (hasParent ? others : roots).push_back(place);
    }
    // Bones come first, so that the handles cover their ends.
    gizmos.lines(bones);
    gizmos.ringHandles(roots, {});
    gizmos.roundHandles(others, {});
}

void JointChainTool::paintSelected(GizmoPainter& gizmos) const {
    const JointRig* const rig = activeRig();
    if (!rig) return;
    const JointPlaces places = placesOf(*rig);
    for (const int id : selectedJoints()) {
        // No check for null: `selectedJoints` returns only joints of the active rig.
        const bool isRoot = !rig->joint(id)->parent;
        const QPointF place = places.of(id);
        isRoot ? gizmos.ringHandle(place, {.selected = true}) : gizmos.roundHandle(place, {.selected = true});
    }
}

void JointChainTool::paint(QPainter& painter) {
    GizmoPainter gizmos(painter);
    {
        // The braces end the faintness before the selected joints are painted, which stay clear
        // even while the tool rests.
        std::optional<GizmoPainter::Faint> faint;
        if (!isActive()) faint.emplace(painter, gizmos.tokens().dimColor.alphaF());
        // Rigs of all selected layers are shown, though only those of the first can be edited.
        for (const auto& [id, rig] : rigs().rigs())
            if (context_.document.selection.contains(rig.layerId)) paintRig(gizmos, rig);
    }
    paintSelected(gizmos);
    // Needs no check, as nothing is painted for fewer than two points.
    gizmos.lassoPolygon(lasso_);
    if (marquee_) gizmos.marqueeRect(marquee_->area());
}

}  // namespace quillo
