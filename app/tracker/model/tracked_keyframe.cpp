/*
 * Writes captured tracker poses to JSON and reads them back: keyframes with their optional rig
 * state and cage pose, and calibration pairs. Each toJson has a reader that uses the same keys, so
 * a key has to be changed in both. Maps by layer become JSON objects, whose keys can only be text,
 * so layer numbers are written as text and turned back by layerIdFromKey.
 */
#include "app/tracker/model/tracked_keyframe.h"

#include "app/base/json_points.h"

namespace quillo {

namespace {

template <class Value>
void writeLook(Json& record, const char* key, const std::optional<OrderedMap<int, Value>>& look) {
    // Nothing captured and captured for no layer are different: the first leaves the key out, the
    // second writes an empty object.
    if (!look) return;
    Json json = Json::object();
    for (const auto& [layer, value] : *look) json[std::to_string(layer)] = value;
    record[key] = std::move(json);
}

template <class Value, class Read>
std::optional<OrderedMap<int, Value>> readLook(const JsonRecord& record, const char* key, Read read) {
    // A missing key comes back as none, the counterpart of writeLook.
    if (!record.has(key)) return std::nullopt;
    OrderedMap<int, Value> look;
    for (const auto& [layer, value] : record.object(key).items()) look.set(layerIdFromKey(layer), read(value));
    return look;
}

LayerBlendMode readBlendMode(const Json& json) {
    // A name that no blend mode has is read as normal, so that one unknown mode doesn't spoil the
    // whole pose.
    return enumFromName<LayerBlendMode>(readJson<std::string>(json)).value_or(LayerBlendMode::normal);
}

RigStateLayer readRigStateLayer(const Json& json) {
    const JsonRecord record(json);
    // The layer's number is read from the record itself; the key under which the record stands is
    // read separately by the snapshot.
    return {.layerId = record.get<int>("layerId"),
            .translation = record.get<QPointF>("translation"),
            .scale = record.get<double>("scale"),
            .opacity = record.get<double>("opacity")};
}

}  // namespace

Json CagePoseSnapshot::toJson() const {
    Json json = Json::object();
    json["name"] = name;
    // Always written, unlike the three looks below, and the reader asks for it without checking
    // whether it is there.
    json["layerCageDeltas"] = layerDeltasToJson(layerCageDeltas);
    writeLook(json, "layerOpacity", layerOpacity);
    writeLook(json, "layerVisibility", layerVisibility);
    writeLook(json, "layerBlendMode", layerBlendMode);
    return json;
}

CagePoseSnapshot JsonReader<CagePoseSnapshot>::read(const Json& json) {
    const JsonRecord record(json);
    return {.name = record.get<QString>("name"),
            .layerCageDeltas = layerDeltasFromJson(record.object("layerCageDeltas")),
            .layerOpacity = readLook<double>(record, "layerOpacity", readJson<double>),
            .layerVisibility = readLook<bool>(record, "layerVisibility", readJson<bool>),
            .layerBlendMode = readLook<LayerBlendMode>(record, "layerBlendMode", readBlendMode)};
}

Json RigStateLayer::toJson() const {
    Json json = Json::object();
    json["layerId"] = layerId;
    json["translation"] = pointToJson(translation);
    json["scale"] = scale;
    json["opacity"] = opacity;
    return json;
}

Json RigStateSnapshot::toJson() const {
    Json byLayer = Json::object();
    // Each layer's number is stored twice, as the key here and as layerId within its state.
    for (const auto& [layer, state] : layers) byLayer[std::to_string(layer)] = state.toJson();
    Json json = Json::object();
    json["capturedAt"] = capturedAt;
    json["layers"] = std::move(byLayer);
    return json;
}

RigStateSnapshot JsonReader<RigStateSnapshot>::read(const Json& json) {
    const JsonRecord record(json);
    // The layers are filled in afterwards, since each key has to be turned into a number first.
    RigStateSnapshot state{.capturedAt = record.get<qint64>("capturedAt")};
    for (const auto& [layer, value] : record.object("layers").items())
        state.layers.set(layerIdFromKey(layer), readRigStateLayer(value));
    return state;
}

Json TrackedKeyframe::toJson() const {
    Json json = Json::object();
    json["id"] = id;
    json["tracking"] = mocapKeyframeToJson(tracking);
    // Both parts are optional and leave no key behind when they are missing, not even a null.
    if (rigState) json["rigState"] = rigState->toJson();
    if (cagePose) json["cagePose"] = cagePose->toJson();
    return json;
}

TrackedKeyframe JsonReader<TrackedKeyframe>::read(const Json& json) {
    const JsonRecord record(json);
    return {.id = record.get<QString>("id"),
            .tracking = record.get<MocapKeyframe>("tracking"),
            .rigState = record.find<RigStateSnapshot>("rigState"),
            .cagePose = record.find<CagePoseSnapshot>("cagePose")};
}

Json CalibrationPair::toJson() const {
    Json json = Json::object();
    json["name"] = name;
    // The frame is stored in its compact form, so the reader has to use the matching
    // trackerFrameFromCompactJson.
    json["input"] = trackerFrameToCompactJson(input);
    json["layerCageDeltas"] = layerDeltasToJson(layerCageDeltas);
    return json;
}

CalibrationPair JsonReader<CalibrationPair>::read(const Json& json) {
    const JsonRecord record(json);
    // The name falls back to an empty one, so a pair without this key can still be read.
    return {.name = record.get<QString>("name", {}),
            .input = trackerFrameFromCompactJson(record.get<Json>("input")),
            .layerCageDeltas = layerDeltasFromJson(record.object("layerCageDeltas"))};
}

}  // namespace quillo
