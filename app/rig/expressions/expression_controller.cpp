/*
 * Carries out the edits of expressions and of their pairs with tracked faces, and keeps track of
 * the selected expression. Only its id is held: selected() looks the record up on each call, so an
 * id whose expression is gone gives nullptr. Renaming, removing and pairing run inside
 * runUndoableListEdit, while select and createNamed push a compound step that also carries the
 * change of selection. reset, clearSelection and remove change the selection outside the command
 * stack.
 */
#include "app/rig/expressions/expression_controller.h"

#include <algorithm>

#include "app/document/commands/closure_command.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/compound_command.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/commands/apply_expression_command.h"
#include "app/rig/expressions/capture_expression.h"
#include "app/rig/expressions/driven_expressions.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/take_shape.h"
#include "app/rig/relax/keyed_shapes.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

std::vector<int> layersWithoutPoses(const DocumentState& document, const MeshStore& cages) {
    std::vector<int> layers;
    for (const Cage* cage : cages.cagesByLayer())
        if (!layerAs<PoseLayerNode>(document.layers.layerNodeById(cage->layerId()))) layers.push_back(cage->layerId());
    return layers;
}

}  // namespace

// The callback reads the document when it is called, so it gives the layers of that moment. It
// holds `this`, so it must not outlive the controller.
ExpressionController::ExpressionController(EditorContext& session)
    : ListEditController(session.commands),
      relax(session, [this] { return layersWithoutPoses(document_, document_.part<MeshStore>()); }),
      session_(session),
      document_(session.document) {}

void ExpressionController::reset() {
    selected_.reset();
    relax.reset();
    notifyListeners();
}

// ---- Expressions ----

const ExpressionKeyframe* ExpressionController::selected() const {
    return selected_ ? document_.part<ExpressionList>().findById(*selected_) : nullptr;
}

// A matching id alone isn't enough, since its expression may be gone from the list.
bool ExpressionController::isSelected(const QString& id) const { return selected_ == id && selected(); }

/// Part of a step: "Update" means the one that the face shows, also after undo.
std::unique_ptr<DocumentCommand> ExpressionController::choose(const QString& id) {
    const auto select = [this](const std::optional<QString>& chosen) {
        selected_ = chosen;
        notifyListeners();
    };
    // `before` is read when the command is made, not when it runs, so build it while the old
    // selection still stands. With A selected, choose(B) selects B, and undo returns to A.
    return std::make_unique<ClosureCommand>([select, id] { select(id); },
                                            [select, before = selected_] { select(before); });
}

bool ExpressionController::select(const QString& id) {
    if (!document_.part<ExpressionList>().findById(id)) return false;
    // Open edits are committed first so that they don't end up inside the selection's step. The id
    // was checked before this, so an unknown one disturbs neither the edits nor the preview.
    session_.commands.commitOpenEdits();
    session_.part<DrivenExpressions>().release();
    std::vector<std::unique_ptr<DocumentCommand>> step;
    step.push_back(std::make_unique<ApplyExpressionCommand>(document_, id));
    step.push_back(choose(id));
    session_.commands.push(std::make_unique<CompoundCommand>(std::move(step)));
    return true;
}

bool ExpressionController::selectWithFace(const QString& id) {
    if (!select(id)) return false;
    const std::vector<MatchedPair>& pairs = document_.part<PairList>().pairs();
    // Only the first pair of the expression counts; if its face is gone, no later pair is tried
    // and the result is still true. showFaceOf gets a copy, which stays valid even if the pair
    // list changes.
    const auto found = std::ranges::find(pairs, id, &MatchedPair::exprId);
    if (found != pairs.end() && findMocapKeyframe(document_.part<MocapLibrary>(), found->mocapId))
        showFaceOf(session_, MatchedPair(*found));
    return true;
}

void ExpressionController::clearSelection() {
    selected_.reset();
    notifyListeners();
}

QString ExpressionController::nextFreeName() const {
    return document_.part<ExpressionList>().nextFreeName(
        [](qint64 number) { return poseMessages().expressionNumber(number); });
}

QString ExpressionController::takeRig(const std::optional<QString>& id) {
    auto& list = document_.part<ExpressionList>();
    // An id that isn't found is treated like none: a new expression is made. For a found one the
    // work is done on a copy, so its name and id stay.
    const ExpressionKeyframe* const present = id ? list.findById(*id) : nullptr;
    ExpressionKeyframe expression = present ? *present : ExpressionKeyframe{.name = nextFreeName()};
    captureRig(document_, expression);
    // Runs after captureRig because it goes by the deltas taken: a layer of eyes left out there
    // keeps its stance.
    for (const auto& [layer, shape] : expression.deltas)
        if (!document_.part<EyeKeyframeStore>().keyframesOf(layer).empty())
            document_.part<EyeQueries>().setStance(layer, EyeStance::worn);
    // Read before the move below, which may leave the expression without its id.
    const QString taken = expression.id;
    if (present) list.update(taken, [&](ExpressionKeyframe& updated) { updated = std::move(expression); });
    else list.add(std::move(expression));
    return taken;
}

QString ExpressionController::createNamed(std::optional<QString> name) {
    QString id;
    takeShape(document_, [&] {
        std::vector<std::unique_ptr<DocumentCommand>> step;
        // The edit inside has to run before choose(id) below, as takeRig fills in the id there. A
        // given name replaces the free one within the same edit, so undo doesn't stop between the
        // two.
        step.push_back(keyRig(session_, [&] {
            return snapshotListEdit([&] {
                id = takeRig();
                if (name)
                    document_.part<ExpressionList>().update(id, [&](ExpressionKeyframe& made) { made.name = *name; });
                return true;
            });
        }));
        step.push_back(choose(id));
        session_.commands.push(std::make_unique<CompoundCommand>(std::move(step)));
    });
    return id;
}

bool ExpressionController::rename(const QString& id, const QString& name) {
    return runUndoableListEdit([&] {
        return document_.part<ExpressionList>().update(id, [&](ExpressionKeyframe& renamed) { renamed.name = name; });
    });
}

bool ExpressionController::remove(const QString& id) {
    const QString removedId = id;  // the caller's may be the record's own
    const bool isRemoved = runUndoableListEdit([&] {
        auto& list = document_.part<ExpressionList>();
        const std::optional<int> index = list.indexOf(removedId);
        if (!index || !list.removeAt(*index)) return false;
        // Drops the removed expression's pairs in the same undo step, so that none is left
        // pointing at it.
        document_.part<PairList>().retainExpressions(list.ids());
        return true;
    });
    if (!isRemoved) return false;
    // Cleared before the listeners are told, so that they don't see the removed id as selected.
    // Undoing the removal doesn't select the expression again.
    if (selected_ == removedId) selected_.reset();
    removed_.notify(removedId);
    notifyListeners();
    return true;
}

// ---- Pairs ----

const KeyframeGroup* ExpressionController::groupToPair() const {
    const auto& pairs = document_.part<PairList>();
    const auto& library = document_.part<MocapLibrary>();
    // An armed group wins over an armed keyframe, even if the library no longer has the group and
    // the result is nullptr.
    if (const auto& group = pairs.armedGroupId()) return findKeyframeGroup(library, *group);
    const auto& keyframe = pairs.armedKeyframeId();
    return keyframe ? groupOfKeyframe(library, *keyframe) : nullptr;
}

bool ExpressionController::canPair() const {
    const auto& keyframe = document_.part<PairList>().armedKeyframeId();
    return selected() && (groupToPair() || (keyframe && findMocapKeyframe(document_.part<MocapLibrary>(), *keyframe)));
}

bool ExpressionController::pairSelection(const QString& name) {
    if (!canPair()) return false;
    const QString expression = selected()->id;
    auto& pairs = document_.part<PairList>();
    return runUndoableListEdit([&] {
        const KeyframeGroup* const group = groupToPair();
        // canPair makes this dereference valid: without a group it demands an armed keyframe that
        // the library knows.
        if (!group) return pairs.add({.mocapId = *pairs.armedKeyframeId(), .exprId = expression, .name = name});
        bool isChanged = false;
        // `|=` doesn't short-circuit, so each member is added even after a success, and one
        // success is enough for true.
        for (const QString& member : group->members)
            isChanged |= pairs.add({.mocapId = member, .exprId = expression, .group = group->id, .name = name});
        return isChanged;
    });
}

QString ExpressionController::nextPairName() const {
    const QString base = QStringLiteral("Base");
    const ExpressionKeyframe* const expression = selected();
    if (expression && expression->name == base) return base;
    // Without a selected expression the group is ignored and the pair gets a numbered name.
    if (const KeyframeGroup* group = expression ? groupToPair() : nullptr) return group->name;
    return document_.part<PairList>().nextFreeName([](qint64 number) { return poseMessages().pairNumber(number); });
}

bool ExpressionController::removePairs(const QString& key) {
    auto& pairs = document_.part<PairList>();
    return runUndoableListEdit([&] {
        // The count shows whether the key matched: going from 5 pairs to 3 gives true, staying at
        // 5 gives false.
        const std::size_t before = pairs.pairs().size();
        pairs.removeByKey(key);
        return pairs.pairs().size() < before;
    });
}

}  // namespace quillo
