#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/base/json_later.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/expressions/expression_keyframe.h"

namespace quillo {

class LayerModel;
class MeshStore;

/// The expressions of a document, in the artist's order. Tells its listeners once after each operation
/// that changed something.
///
/// Hold ids across edits, not the pointers given here.
class ExpressionList : public ChangeNotifier {
public:
    const std::vector<ExpressionKeyframe>& expressions() const { return expressions_; }
    const ExpressionKeyframe* findById(const QString& id) const;
    std::optional<int> indexOf(const QString& id) const;
    OrderedSet<QString> ids() const;
    /// Whether one of them has the layer like this.
    bool hasShape(int layerId, const std::vector<QPointF>& deltas) const;

    void add(ExpressionKeyframe expression);
    void replaceAll(std::vector<ExpressionKeyframe> expressions);
    void clear() { replaceAll({}); }
    /// Edits an expression in its place; false when it is gone. It keeps its id.
    bool update(const QString& id, const std::function<void(ExpressionKeyframe&)>& edit);
    /// The other expressions forget their curves for coming from it. False for an index outside the list.
    bool removeAt(int index);

    QString nextFreeName(const NumberedName& name) const;
    /// Appends an expression under the next free name; gives its id.
    QString createFromDeltas(LayerDeltas deltas, const NumberedName& name);
    /// Sets the deltas of one layer, by expression id.
    void mergeDeltas(int layerId, const OrderedMap<QString, std::vector<QPointF>>& deltas);

    Json toJson() const;
    LateJsonList toLateJson() const;
    /// Replaces everything. Throws JsonError, and changes nothing, when a part can't be read.
    void replaceFromJson(const Json& list) { replaceAll(expressionsFromJson(list)); }

    // For a document just loaded, in this order, once its layers and cages are there.
    void pruneLayers(const OrderedSet<int>& layerIds);
    /// Makes an expression "Base" of the layers at rest, as they look then, when there is no expression at all; gives
    /// its id.
    std::optional<QString> ensureBase(const MeshStore& meshes, const LayerModel& layers,
                                      const std::function<void(int layer, ExpressionKeyframe&)>& captureLook);
    /// Gives the expression "Base" zero deltas where its own don't fit the cages.
    void ensureBaseDeltas(const MeshStore& meshes, const LayerModel& layers);

private:
    std::vector<ExpressionKeyframe> expressions_;
};

}  // namespace quillo
