#pragma once

#include <functional>

#include "app/animation/model/physics_model.h"
#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

class MeshStore;

/// The physics models of a document, one a layer. Tells its listeners after every change.
class PhysicsModelStore : public ChangeNotifier {
public:
    const PhysicsModel* modelOfLayer(int layerId) const { return models_.get(layerId); }
    const OrderedMap<int, PhysicsModel>& models() const { return models_; }

    /// Runs an edit on the layer's model, made empty when there is none.
    void update(int layerId, const std::function<void(PhysicsModel&)>& edit);

    /// Without a model the layer loses its own.
    void set(int layerId, std::optional<PhysicsModel> model);
    void clear();

    /// Sorted by layer id, without the models that say nothing.
    Json toJsonList() const;
    /// Replaces every model. Throws JsonError, and changes nothing, when one can't be read.
    void replaceFromJson(const Json& list);

    /// Once the cages of a loaded document are there: references by point index, of older files, become
    /// references by handle, and those to points that no cage has are dropped.
    void resolveLegacyReferences(const MeshStore& meshes);

    /// Rewrites every reference to a cage point; one that `map` gives nothing for is dropped.
    void remapCageRefs(const std::function<std::optional<CageHandleRef>(const CageHandleRef&)>& map);

private:
    OrderedMap<int, PhysicsModel> models_;
};

}  // namespace quillo
