/*
 * Keeps the expressions in one vector and finds them by id with a linear search. An edit changes
 * the vector first and notifies last, so listeners see the finished state. Calls that find nothing
 * to change stay silent, but replaceAll() notifies even for equal content. After a load,
 * pruneLayers() drops what belongs to layers that are gone, ensureBase() fills an empty list, and
 * ensureBaseDeltas() then fits the base to the cages.
 */
#include "app/rig/model/expressions/expression_list.h"

#include <algorithm>

#include "app/document/model/layer_model.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

constexpr QLatin1StringView kBaseName("Base");

/// The first cage of every layer that expressions are made of: pose layers have keyframes of their own.
std::vector<const Cage*> expressionCages(const MeshStore& meshes, const LayerModel& layers) {
    std::vector<const Cage*> cages = meshes.cagesByLayer();
    // Only a layer that is a pose layer drops its cage. A cage whose layer the model doesn't have
    // stays in.
    std::erase_if(cages, [&](const Cage* cage) {
        return layerAs<PoseLayerNode>(layers.layerNodeById(cage->layerId())) != nullptr;
    });
    return cages;
}

}  // namespace

const ExpressionKeyframe* ExpressionList::findById(const QString& id) const {
    const auto index = indexOf(id);
    return index ? &expressions_[*index] : nullptr;
}

bool ExpressionList::hasShape(int layerId, const std::vector<QPointF>& deltas) const {
    return std::ranges::any_of(expressions_, [&](const ExpressionKeyframe& expression) {
        // A layer that the expression has no deltas for doesn't count as a match, not even against
        // zero deltas. Points compare with QPointF's ==, which tolerates tiny rounding
        // differences.
        const std::vector<QPointF>* const shape = expression.deltas.get(layerId);
        return shape && *shape == deltas;
    });
}

std::optional<int> ExpressionList::indexOf(const QString& id) const {
    const auto found = std::find_if(expressions_.begin(), expressions_.end(),
                                    [&](const ExpressionKeyframe& expression) { return expression.id == id; });
    return found == expressions_.end() ? std::nullopt : std::optional(int(found - expressions_.begin()));
}

OrderedSet<QString> ExpressionList::ids() const {
    OrderedSet<QString> ids;
    for (const ExpressionKeyframe& expression : expressions_) ids.insert(expression.id);
    return ids;
}

void ExpressionList::add(ExpressionKeyframe expression) {
    expressions_.push_back(std::move(expression));
    notifyListeners();
}

void ExpressionList::replaceAll(std::vector<ExpressionKeyframe> expressions) {
    expressions_ = std::move(expressions);
    notifyListeners();
}

bool ExpressionList::update(const QString& id, const std::function<void(ExpressionKeyframe&)>& edit) {
    const auto index = indexOf(id);
    if (!index) return false;
    // The edit works on a copy, so an exception thrown by it leaves the stored expression whole.
    ExpressionKeyframe edited = expressions_[*index];
    edit(edited);
    // Pair curves and key package samples refer to expressions by id, so a change of id by the
    // edit is undone.
    edited.id = expressions_[*index].id;
    expressions_[*index] = std::move(edited);
    notifyListeners();
    return true;
}

bool ExpressionList::removeAt(int index) {
    if (index < 0 || index >= int(expressions_.size())) return false;
    // Copied because erase() destroys or overwrites the element that holds it, and the loop below
    // still needs it.
    const QString id = expressions_[index].id;
    expressions_.erase(expressions_.begin() + index);
    for (ExpressionKeyframe& expression : expressions_) {
        expression.pairWeightCurves.erase(id);
        expression.pairOpacityCurves.erase(id);
    }
    notifyListeners();
    return true;
}

QString ExpressionList::nextFreeName(const NumberedName& name) const {
    // Numbering goes on after the taken names rather than filling gaps: with "Expression 4" in the
    // list, the next is "Expression 5".
    std::vector<QString> names;
    for (const ExpressionKeyframe& expression : expressions_) names.push_back(expression.name);
    return nextNumberedName(names, QStringLiteral("Expression"), name);
}

QString ExpressionList::createFromDeltas(LayerDeltas deltas, const NumberedName& name) {
    ExpressionKeyframe expression{.name = nextFreeName(name), .deltas = std::move(deltas)};
    // Must be read before add() takes the expression over.
    const QString id = expression.id;
    add(std::move(expression));
    return id;
}

void ExpressionList::mergeDeltas(int layerId, const OrderedMap<QString, std::vector<QPointF>>& deltas) {
    bool isChanged = false;
    for (ExpressionKeyframe& expression : expressions_) {
        // The walk goes over the list, not over the given map, so ids that no expression has are
        // skipped. A match counts as a change even if the points are the same as before.
        const auto* points = deltas.get(expression.id);
        if (!points) continue;
        expression.deltas.set(layerId, *points);
        isChanged = true;
    }
    if (isChanged) notifyListeners();
}

Json ExpressionList::toJson() const { return madeJson(toLateJson()); }

LateJsonList ExpressionList::toLateJson() const {
    LateJsonList list;
    // Each entry captures its own copy of the expression, so the JSON can be made later, whatever
    // happens to the list in the meantime.
    for (const ExpressionKeyframe& expression : expressions_)
        list.push_back([expression] { return expressionToJson(expression); });
    return list;
}

void ExpressionList::pruneLayers(const OrderedSet<int>& layerIds) {
    bool isChanged = false;
    for (ExpressionKeyframe& expression : expressions_) {
        // The calls stand left of || on purpose: on the right, an earlier change would
        // short-circuit them and leave dead layers in place.
        isChanged = retainLayers(expression.deltas, layerIds) || isChanged;
        isChanged = retainLayers(expression.appearance, layerIds) || isChanged;
        isChanged = retainLayers(expression.clipTargets, layerIds) || isChanged;
        // The keys are pruned by now; this prunes the targets inside the remaining lists. With
        // only layer 1 kept, {1: [1, 2, 1], 2: [1]} becomes {1: [1, 1]}. A list that ends up empty
        // stays as an entry.
        for (auto& [layerId, targets] : expression.clipTargets)
            isChanged = std::erase_if(targets, [&](int id) { return !layerIds.contains(id); }) > 0 || isChanged;
    }
    if (isChanged) notifyListeners();
}

std::optional<QString> ExpressionList::ensureBase(
    const MeshStore& meshes, const LayerModel& layers,
    const std::function<void(int layer, ExpressionKeyframe&)>& captureLook) {
    if (!expressions_.empty()) return std::nullopt;
    ExpressionKeyframe base{.name = kBaseName};
    for (const Cage* cage : expressionCages(meshes, layers)) {
        // A vector of this size holds default points, so the layer gets one (0, 0) for each cage
        // point.
        base.deltas.set(cage->layerId(), std::vector<QPointF>(cage->pointCount()));
        captureLook(cage->layerId(), base);
    }
    const QString id = base.id;
    add(std::move(base));
    return id;
}

void ExpressionList::ensureBaseDeltas(const MeshStore& meshes, const LayerModel& layers) {
    // The base is known by its name, not by an id: the first expression called "Base" is taken,
    // and without one nothing happens.
    const auto base = std::find_if(expressions_.begin(), expressions_.end(),
                                   [](const ExpressionKeyframe& expression) { return expression.name == kBaseName; });
    if (base == expressions_.end()) return;
    bool isChanged = false;
    for (const Cage* cage : expressionCages(meshes, layers)) {
        const auto* deltas = base->deltas.get(cage->layerId());
        // Only the number of points is compared, so deltas that were edited survive as long as
        // they fit. If a cage has 4 points and the base holds 3 deltas, they are replaced by 4
        // zeros.
        if (deltas && int(deltas->size()) == cage->pointCount()) continue;
        base->deltas.set(cage->layerId(), std::vector<QPointF>(cage->pointCount()));
        isChanged = true;
    }
    if (isChanged) notifyListeners();
}

}  // namespace quillo
