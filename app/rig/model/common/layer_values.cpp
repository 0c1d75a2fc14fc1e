/*
 * Converts per-layer values between ordered maps and JSON objects whose keys are layer ids in
 * decimal, and prunes them to a set of layers. The readers share mapFromJson, which passes each
 * key through layerIdFromKey and each value through a reader for its type, so one bad key fails
 * the whole map.
 */
#include "app/rig/model/common/layer_values.h"

#include "app/base/json_points.h"

namespace quillo {

namespace {

template <class Value>
Json mapToJson(const OrderedMap<int, Value>& map) {
    Json json = Json::object();
    for (const auto& [layerId, value] : map) json[std::to_string(layerId)] = value;
    return json;
}

template <class Value, class Read>
OrderedMap<int, Value> mapFromJson(const Json& object, Read read) {
    OrderedMap<int, Value> map;
    for (const auto& [key, value] : object.items()) map.set(layerIdFromKey(key), read(value));
    return map;
}

LayerBlendMode blendModeFromJson(const Json& json) {
    // A blend mode that is no string, or a name that isn't known, reads as normal instead of
    // throwing, unlike a wrong opacity or visibility.
    if (!json.is_string()) return LayerBlendMode::normal;
    return enumFromName<LayerBlendMode>(json.get_ref<const std::string&>()).value_or(LayerBlendMode::normal);
}

}  // namespace

bool retainLayers(LayerAppearance& appearance, const OrderedSet<int>& layerIds) {
    // Each map is pruned before the results are combined. Calls joined directly by || would stop
    // at the first true, so dropping an opacity would leave stale visibility and blend mode
    // entries.
    const bool opacity = retainLayers(appearance.opacity, layerIds);
    const bool visibility = retainLayers(appearance.visibility, layerIds);
    const bool blendMode = retainLayers(appearance.blendMode, layerIds);
    return opacity || visibility || blendMode;
}

Json layerDeltasToJson(const LayerDeltas& deltas) {
    Json json = Json::object();
    for (const auto& [layerId, points] : deltas) json[std::to_string(layerId)] = pointsToJson(points);
    return json;
}

void appearanceToJson(const LayerAppearance& appearance, Json& record, EmptyMaps emptyMaps) {
    const auto write = [&](const char* key, const auto& map) {
        // With EmptyMaps::omit an empty map leaves no key at all; with write it becomes an empty
        // object.
        if (!map.empty() || emptyMaps == EmptyMaps::write) record[key] = mapToJson(map);
    };
    write("opacity", appearance.opacity);
    write("visible", appearance.visibility);
    write("blendMode", appearance.blendMode);
}

LayerDeltas layerDeltasFromJson(const Json& json) {
    // Null stands for no deltas; another value that isn't an object is an error.
    if (json.is_null()) return {};
    if (!json.is_object()) throwJsonType("an object", json);
    return mapFromJson<std::vector<QPointF>>(json, readJson<std::vector<QPointF>>);
}

LayerAppearance appearanceFromJson(const Json& record) {
    const JsonRecord maps(record);
    return {.opacity = mapFromJson<double>(maps.object("opacity"), readJson<double>),
            .visibility = mapFromJson<bool>(maps.object("visible"), readJson<bool>),
            .blendMode = mapFromJson<LayerBlendMode>(maps.object("blendMode"), blendModeFromJson)};
}

int layerIdFromKey(const std::string& key) {
    const auto id = idFromKey(key);
    if (!id) throw JsonError("\"" + key + "\" is no layer id");
    return *id;
}

}  // namespace quillo
