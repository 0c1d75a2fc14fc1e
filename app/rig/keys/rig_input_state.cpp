/*
 * Turns keys, arrows, mouse moves and the live drive into asked values and directions of key
 * packages, eases the current values toward them, and edits the packages themselves. Input writes
 * to the document's KeyValues; a change there wakes the ticker, whose beats run step until current
 * and asked values agree. Between key down and key up, the held keys, held arrows and steered
 * packages carry the state. Package edits go through editPackages, which pushes one command for
 * each.
 */
#include "app/rig/keys/rig_input_state.h"

#include <array>
#include <cmath>

#include "app/animation/model/clips/clip_store.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/editor_ticker.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/commands/replace_key_packages_command.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/keys/chords.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/live/key_values.h"
#include "app/rig/model/poses/take_shape.h"
#include "app/rig/relax/keyed_shapes.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

// nearestSlot takes the first of equally near slots, so the centre wins a tie.
constexpr std::array kSlots{DirectionSlot::centre, DirectionSlot::up, DirectionSlot::left, DirectionSlot::down,
                            DirectionSlot::right};

// The result points into `packages`: adding or erasing an entry makes it invalid.
KeyPackage* findIn(std::vector<KeyPackage>& packages, const QString& id) {
    const auto found = std::ranges::find(packages, id, &KeyPackage::id);
    return found == packages.end() ? nullptr : &*found;
}

// y grows downwards, so up is -1.
QPointF vectorOf(DirectionKey arrow) {
    switch (arrow) {
        case DirectionKey::left: return {-1, 0};
        case DirectionKey::up: return {0, -1};
        case DirectionKey::right: return {1, 0};
        case DirectionKey::down: return {0, 1};
    }
    return {};
}

}  // namespace

// Raises the first letter and those after a space: "left shift" becomes "Left Shift".
QString shownKey(const QString& label) {
    QString shown = label;
    for (qsizetype i = 0; i < shown.size(); ++i)
        if (i == 0 || shown[i - 1] == u' ') shown[i] = shown[i].toUpper();
    return shown;
}

QString bindingLabel(const KeyPackage& package) {
    const QString keys = package.keys.empty() ? QStringLiteral("(unbound)") : package.comboLabel(shownKey);
    return package.useDirection ? poseMessages().keyDirection(keys) : keys;
}

QString slotName(DirectionSlot slot) {
    switch (slot) {
        case DirectionSlot::centre: return canvasMessages().center();
        case DirectionSlot::up: return commonMessages().up();
        case DirectionSlot::left: return commonMessages().left();
        case DirectionSlot::down: return canvasMessages().down();
        case DirectionSlot::right: return commonMessages().right();
    }
    return {};
}

RigInputState::RigInputState(EditorContext& session)
    : session_(session),
      document_(session.document),
      packages_(document_.part<KeyPackageList>()),
      asked_(document_.part<KeyValues>()) {
    // The callbacks hold `this`, so the object must stay at its address while the ticker and the
    // live drive may call them.
    session.part<EditorTicker>().add([this](const EditorTicker::Beat& beat) { return step(beat.stepMs); },
                                     [this] { return isMoving(); });
    session.part<LiveDriveTakers>().steerKeyPackages = [this](const auto& values, const auto& directions) {
        steer(values, directions);
    };
    // Hangs on the list and not on removePackage, so that other changes of the list are covered
    // too.
    listeners_.listen(packages_, [this] { forgetRemoved(); });
    // Asked values are only carried out by step, so a change must wake the ticker; those who set
    // values needn't.
    listeners_.listen(asked_, [this] {
        session_.part<EditorTicker>().wake();
        notifyListeners();
    });
}

// clear keeps the selection, so it's dropped here, and first, so that the listeners which clear
// notifies already see it gone.
void RigInputState::reset() {
    selected_.reset();
    clear();
}

// Values, steering and the selection are kept by package id and mustn't outlast their package.
// Held keys stay, since they belong to no single package.
void RigInputState::forgetRemoved() {
    const auto isThere = [this](const QString& package) { return packages_.findById(package) != nullptr; };
    asked_.retain(isThere);
    current_.eraseIf([&](const QString& package, double) { return !isThere(package); });
    steered_.eraseIf([&](const QString& package) { return !isThere(package); });
    if (selected_ && !isThere(*selected_)) selected_.reset();
    notifyListeners();
}

// ---- Packages ----

bool RigInputState::editPackages(const std::function<bool(std::vector<KeyPackage>&)>& edit,
                                 std::unique_ptr<DocumentCommand> alongWith) {
    // Must come before the copy: the command replaces the whole list, so what the commit changed
    // in it would be overwritten.
    session_.commands.commitOpenEdits();
    std::vector<KeyPackage> packages = packages_.packages();
    // The edit worked on a copy, so a refusal leaves the list as it was, and `alongWith` is
    // dropped.
    if (!edit(packages)) return false;
    std::unique_ptr<DocumentCommand> step = std::make_unique<ReplaceKeyPackagesCommand>(document_, std::move(packages));
    // One compound command, so that a single undo takes back both.
    if (alongWith) {
        std::vector<std::unique_ptr<DocumentCommand>> both;
        both.push_back(std::move(step));
        both.push_back(std::move(alongWith));
        step = std::make_unique<CompoundCommand>(std::move(both));
    }
    session_.commands.push(std::move(step));
    return true;
}

// Falls back to the first package if none is selected or the selected one is gone; null means that
// there are no packages.
const KeyPackage* RigInputState::selectedPackage() const {
    if (packages_.packages().empty()) return nullptr;
    const KeyPackage* const selected = selected_ ? packages_.findById(*selected_) : nullptr;
    return selected ? selected : &packages_.packages().front();
}

void RigInputState::selectPackage(const QString& id) {
    if (selected_ == id) return;
    selected_ = id;
    notifyListeners();
}

QString RigInputState::addPackage() {
    const KeyPackage package;
    editPackages([&](std::vector<KeyPackage>& packages) {
        packages.push_back(package);
        return true;
    });
    // The list got a copy with the same id, so the local package still names the new entry.
    selectPackage(package.id);
    return package.id;
}

bool RigInputState::removePackage(const QString& id) {
    // A copy, since `id` may refer to a string in the list or in the selection, which can change
    // during the edit.
    const QString removed = id;
    return editPackages([&](std::vector<KeyPackage>& packages) {
        return std::erase_if(packages, [&](const KeyPackage& package) { return package.id == removed; }) > 0;
    });
}

// An unknown id gives false and no undo step; a known one gives a step even if `edit` changes
// nothing.
bool RigInputState::editPackage(const QString& id, const std::function<void(KeyPackage&)>& edit) {
    return editPackages([&](std::vector<KeyPackage>& packages) {
        KeyPackage* const package = findIn(packages, id);
        if (package) edit(*package);
        return package != nullptr;
    });
}

namespace {

void pointSlot(KeyPackage& package, DirectionSlot slot, const QString& expressionId) {
    const QPointF point = slotPoint(slot);
    if (const KeyPackageSample* const present = package.sampleForSlot(point)) {
        // `present` is const; its distance from the start of the samples is the index of the entry
        // to change. The other fields of the sample stay.
        KeyPackageSample& sample = package.samples[std::size_t(present - package.samples.data())];
        sample.exprId = expressionId;
        sample.label = slotName(slot);
    } else {
        package.samples.push_back({.label = slotName(slot), .pos = point, .exprId = expressionId});
    }
}

}  // namespace

bool RigInputState::setSlotTarget(const QString& package, DirectionSlot slot, const QString& expressionId) {
    return editPackage(package, [&](KeyPackage& edited) { pointSlot(edited, slot, expressionId); });
}

bool RigInputState::clearSlot(const QString& package, DirectionSlot slot) {
    return editPackages([&](std::vector<KeyPackage>& packages) {
        KeyPackage* const edited = findIn(packages, package);
        const KeyPackageSample* const sample = edited ? edited->sampleForSlot(slotPoint(slot)) : nullptr;
        // No such package or nothing in the slot: no undo step.
        if (!sample) return false;
        edited->samples.erase(edited->samples.begin() + (sample - edited->samples.data()));
        return true;
    });
}

/// Whether something besides key packages shows the expression.
bool RigInputState::isOthersOwn(const QString& expressionId) const {
    const ExpressionKeyframe* const expression = document_.part<ExpressionList>().findById(expressionId);
    // A missing expression and the base count as another's, so captureSlot doesn't take them as
    // its target.
    if (!expression || expression->name == QStringLiteral("Base")) return true;
    const auto& pairs = document_.part<PairList>().pairs();
    if (std::ranges::find(pairs, expressionId, &MatchedPair::exprId) != pairs.end()) return true;
    return std::ranges::any_of(document_.part<ClipStore>().allClips(), [&](const AnimationClip* clip) {
        return clip->triggerSettings.type == AnimTrigger::expression && clip->triggerSettings.exprId == expressionId;
    });
}

bool RigInputState::captureSlot(const QString& package, DirectionSlot slot) {
    const KeyPackage* const edited = packages_.findById(package);
    if (!edited) return false;
    const KeyPackageSample* const sample = edited->sampleForSlot(slotPoint(slot));
    std::optional<QString> target = sample ? sample->exprId : std::nullopt;
    // The slot's expression is taken over only if nothing else uses it: the one use allowed is
    // this slot itself. Otherwise the target is empty and takeRig decides on the id.
    if (target && (isOthersOwn(*target) || packages_.countExpressionUses(*target) != 1)) target.reset();

    auto& expressions = session_.part<ExpressionController>();
    return takeShape(document_, [&] {
        // Runs before editPackages because it sets `target`, which pointSlot reads below.
        std::unique_ptr<DocumentCommand> taking = keyRig(session_, [&] {
            return expressions.snapshotListEdit([&] {
                target = expressions.takeRig(target);
                return true;
            });
        });
        // The taken shape and the slot that points to it share a step, so an undo can't take back
        // one without the other.
        return editPackages(
            [&](std::vector<KeyPackage>& packages) {
                pointSlot(*findIn(packages, package), slot, *target);
                return true;
            },
            std::move(taking));
    });
}

// ---- Held keys ----

bool RigInputState::keyDown(const QString& key, bool reverse) {
    if (key.isEmpty()) return false;
    const auto& packages = packages_.packages();
    // Keys that no package uses aren't recorded, and false tells the caller that the key is free
    // for something else.
    if (std::ranges::none_of(packages, [&](const KeyPackage& package) { return package.keys.contains(key); }))
        return false;
    // Recorded before the chords are compared, or the chord that this key completes wouldn't count
    // as held.
    heldKeys_.insert(key);
    // Another package that is held already isn't pressed again.
    auto pressed = heldChords(packages, heldKeys_, [](const KeyPackage& package) { return package.keys; });
    std::erase_if(pressed, [&](const KeyPackage& package) { return !package.keys.contains(key); });
    // These are copies, so listeners that change the package list during a press don't disturb the
    // loop.
    for (const KeyPackage& package : pressed) press(package, reverse);
    if (!pressed.empty()) notifyListeners();
    // The key counts as used even while its chord is incomplete.
    return true;
}

void RigInputState::press(const KeyPackage& package, bool reverse) {
    const double asked = asked_.valueOf(package.id);
    double value = 1;
    if (package.gesture == KeyGesture::toggle) {
        value = asked > 0.5 ? 0 : 1;
    } else if (package.gesture == KeyGesture::step) {
        // Levels run from 0 to `steps`. With 4 steps, an asked 0.5 is level 2 and the next press
        // gives 3 / 4 = 0.75; after level 4 comes 0, while reverse stops at 0. At least one step
        // keeps the division from being by zero.
        const int steps = std::max(package.steps, 1);
        const int level = int(std::lround(asked * steps));
        const int next = reverse ? std::max(level - 1, 0) : level < steps ? level + 1 : 0;
        value = double(next) / steps;
    }
    // Arrows and mouse steer a package only while it is on: the toggle press that turns it off
    // also ends the steering.
    if (package.useDirection && value > 0) {
        steered_.insert(package.id);
    } else {
        steered_.erase(package.id);
    }
    // Comes last, so that listeners of the asked values find `steered_` up to date.
    asked_.setValue(package.id, value);
}

bool RigInputState::keyUp(const QString& key) {
    if (heldKeys_.erase(key) == 0) return false;
    // A copy, since setting values notifies listeners, which may change the list during the loop.
    const std::vector<KeyPackage> packages = packages_.packages();
    for (const KeyPackage& package : packages) {
        // Letting go of one key breaks the whole chord. A package without keys passes as held and
        // is left alone.
        const bool isHeld = std::ranges::all_of(package.keys, [&](const QString& k) { return heldKeys_.contains(k); });
        if (isHeld) continue;
        // Steering ends for toggles and steps too, though their value stays. `erase` also tells
        // whether the package was steered; if not, its direction is kept.
        if (steered_.erase(package.id) && package.directionRelease == DirectionRelease::center)
            asked_.setDirection(package.id, {});
        if (package.gesture == KeyGesture::hold) asked_.setValue(package.id, 0);
    }
    notifyListeners();
    return true;
}

bool RigInputState::arrowDown(DirectionKey arrow) {
    // With nothing to steer the arrow isn't recorded, and false leaves it to the caller.
    if (steered_.empty()) return false;
    heldArrows_.insert(arrow);
    // Holding an arrow changes no asked value by itself, so the ticker has to be woken here.
    session_.part<EditorTicker>().wake();
    return true;
}

bool RigInputState::arrowUp(DirectionKey arrow) { return heldArrows_.erase(arrow); }

void RigInputState::moveDirection(const QString& package, QPointF way) {
    asked_.setDirection(package, asked_.directionOf(package) + way);
}

bool RigInputState::applyMouseDelta(QPointF pixels) {
    if (steered_.empty()) return false;
    // Walks a copy, since setting a direction notifies listeners, and forgetRemoved erases from
    // `steered_`.
    for (const QString& id : OrderedSet<QString>(steered_)) {
        const KeyPackage* const package = packages_.findById(id);
        // Pixels for one unit of direction: at 300, a move of 150 pixels shifts it by 0.5. The
        // default also replaces 0 and negative values, which can't serve as a divisor.
        const double sensitivity = package && package->mouseSensitivity > 0 ? package->mouseSensitivity : 300;
        moveDirection(id, pixels / sensitivity);
    }
    return true;
}

// Lets go key by key through keyUp, so holds return to 0 while toggles and steps keep their
// values, unlike in clear. The key is copied because keyUp erases the entry it came from.
void RigInputState::releaseAll() {
    heldArrows_.clear();
    while (!heldKeys_.empty()) keyUp(QString(*heldKeys_.begin()));
}

void RigInputState::clear() {
    heldKeys_.clear();
    heldArrows_.clear();
    steered_.clear();
    // Emptied along with the asked values, so that packages drop at once instead of easing down.
    current_.clear();
    asked_.clear();
    notifyListeners();
}

void RigInputState::setLive(bool live) {
    if (live == isLive_) return;
    isLive_ = live;
    // clear notifies the listeners itself.
    if (!live) return clear();
    notifyListeners();
}

bool RigInputState::acceptsKeyChords(AppMode workspace) const {
    return workspace == AppMode::stage || (workspace == AppMode::rig && isLive_);
}

// ---- Values ----

QPointF RigInputState::directionOf(const QString& package) const { return asked_.directionOf(package); }

DirectionSlot RigInputState::nearestSlot(const KeyPackage& package) const {
    if (!package.useDirection) return DirectionSlot::centre;
    const QPointF direction = directionOf(package.id);
    return *std::ranges::min_element(kSlots, {}, [&](DirectionSlot slot) {
        // Squared distances order the slots just as well, without a root.
        const QPointF way = slotPoint(slot) - direction;
        return QPointF::dotProduct(way, way);
    });
}

// Writes asked values like a key press does, so driven packages are eased too. Packages missing
// from the maps keep what they had.
void RigInputState::steer(const OrderedMap<QString, double>& values, const OrderedMap<QString, QPointF>& directions) {
    for (const auto& [package, value] : values) asked_.setValue(package, value);
    for (const auto& [package, direction] : directions) asked_.setDirection(package, direction);
}

bool RigInputState::isMoving() const {
    return (!heldArrows_.empty() && !steered_.empty()) ||
           std::ranges::any_of(packages_.packages(), [this](const KeyPackage& package) {
               // An exact comparison can end because step finally stores the asked value itself.
               return asked_.valueOf(package.id) != valueOf(package.id);
           });
}

bool RigInputState::step(double milliseconds) {
    constexpr double kArrived = 0.0005;
    constexpr double kUnitsPerMs = 0.002;
    if (milliseconds <= 0) return false;

    QPointF way;
    // Opposite arrows cancel out; two neighbouring ones give a diagonal such as (-1, -1), which
    // moves at full speed along both axes.
    for (const DirectionKey arrow : heldArrows_) way += vectorOf(arrow);
    // At 0.002 units a millisecond, a beat of 16 ms moves the direction by 0.032, and a full unit
    // takes half a second.
    if (!way.isNull())
        for (const QString& package : OrderedSet<QString>(steered_))
            moveDirection(package, way * kUnitsPerMs * milliseconds);

    bool hasMoved = !way.isNull() && !steered_.empty();
    for (const KeyPackage& package : packages_.packages()) {
        const double asked = asked_.valueOf(package.id), before = valueOf(package.id);
        if (asked == before) continue;
        const bool isNear = std::abs(asked - before) < kArrived;
        // The share of the remaining way: with an easeMs of 100, a beat of 100 ms covers 1 - 1 / 2
        // = 0.5 and one of 300 ms 0.75. It stays below 1 however long the beat, so a value doesn't
        // overshoot; without easing it jumps.
        const double share = isNear || package.easeMs <= 0 ? 1 : 1 - 1 / (milliseconds / package.easeMs + 1);
        current_.set(package.id, before + (asked - before) * share);
        // The sum above can miss the asked value by a rounding error, and isMoving would then stay
        // true.
        if (share == 1) current_.set(package.id, asked);
        hasMoved = true;
    }
    if (hasMoved) notifyListeners();
    return hasMoved;
}

}  // namespace quillo
