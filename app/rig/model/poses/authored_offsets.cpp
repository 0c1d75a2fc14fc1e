#include "app/rig/model/poses/authored_offsets.h"

#include <algorithm>

#include "app/base/json_points.h"

namespace quillo {

void AuthoredOffsets::add(int layerId, std::span<const QPointF> deltas, std::size_t pointCount) {
    std::vector<QPointF>& offsets = offsets_[layerId];
    offsets.resize(pointCount);
    for (std::size_t i = 0; i < std::min(pointCount, deltas.size()); ++i) offsets[i] += deltas[i];
}

Json AuthoredOffsets::toJson() const { return layerDeltasToJson(offsets_); }

void AuthoredOffsets::replaceFromJson(const Json& object) {
    if (!object.is_object()) throwJsonType("an object", object);
    LayerDeltas offsets;
    for (const auto& [key, points] : object.items())
        if (const auto layerId = idFromKey(key)) offsets.set(*layerId, readJson<std::vector<QPointF>>(points));
    offsets_ = std::move(offsets);
}

}  // namespace quillo
