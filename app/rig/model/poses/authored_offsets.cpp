#include "app/rig/model/poses/authored_offsets.h"

#include "app/base/json_points.h"

namespace quillo {

Json AuthoredOffsets::toJson() const { return layerDeltasToJson(offsets_); }

void AuthoredOffsets::replaceFromJson(const Json& object) {
    if (!object.is_object()) throwJsonType("an object", object);
    LayerDeltas offsets;
    for (const auto& [key, points] : object.items())
        if (const auto layerId = idFromKey(key)) offsets.set(*layerId, readJson<std::vector<QPointF>>(points));
    offsets_ = std::move(offsets);
}

}  // namespace quillo
