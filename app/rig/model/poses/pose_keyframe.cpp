/*
 * Writes pose and eye keyframes as JSON objects and reads them back under the same keys, so a key
 * renamed on one side must be renamed on the other. Reading starts from a default keyframe and
 * fills it in, which supplies the values that a record may leave out.
 */
#include "app/rig/model/poses/pose_keyframe.h"

#include "app/base/json_points.h"

namespace quillo {

namespace {

// A keyframe without a name gets an explicit null, so the key is in each record.
Json nameToJson(const std::optional<QString>& name) { return name ? Json(*name) : Json(); }

}  // namespace

Json poseKeyframeToJson(const PoseKeyframe& keyframe) {
    Json json = Json::object();
    json["id"] = keyframe.id;
    json["name"] = nameToJson(keyframe.name);
    json["dir"] = pointToJson(keyframe.dir);
    json["roll"] = keyframe.roll;
    json["deltas"] = pointsToJson(keyframe.deltas);
    // Left out when empty, as are the empty maps of the appearance below, so the reader has to
    // take a missing key as no overrides.
    if (!keyframe.overrides.empty()) json["overrides"] = layerDeltasToJson(keyframe.overrides);
    appearanceToJson(keyframe.appearance, json, EmptyMaps::omit);
    return json;
}

Json eyeKeyframeToJson(const EyeKeyframe& keyframe) {
    Json json = Json::object();
    json["id"] = keyframe.id;
    json["name"] = nameToJson(keyframe.name);
    json["head"] = pointToJson(keyframe.head);
    json["roll"] = keyframe.roll;
    json["gaze"] = pointToJson(keyframe.gaze);
    json["deltas"] = pointsToJson(keyframe.deltas);
    return json;
}

PoseKeyframe JsonReader<PoseKeyframe>::read(const Json& json) {
    const JsonRecord record(json);
    PoseKeyframe keyframe;
    // The default keyframe has just made itself a new id, which stays when the record has none.
    keyframe.id = record.get<QString>("id", keyframe.id);
    keyframe.name = record.find<QString>("name");
    keyframe.dir = record.get<QPointF>("dir");
    keyframe.roll = record.get<double>("roll", 0.0);
    keyframe.deltas = record.get<std::vector<QPointF>>("deltas");
    keyframe.overrides = layerDeltasFromJson(record.object("overrides"));
    // Takes the whole record, since the appearance lies beside the other keys and not in an object
    // of its own.
    keyframe.appearance = appearanceFromJson(json);
    return keyframe;
}

EyeKeyframe JsonReader<EyeKeyframe>::read(const Json& json) {
    const JsonRecord record(json);
    EyeKeyframe keyframe;
    // As for poses, a record without an id keeps the newly made one.
    keyframe.id = record.get<QString>("id", keyframe.id);
    keyframe.name = record.find<QString>("name");
    keyframe.head = record.get<QPointF>("head");
    keyframe.roll = record.get<double>("roll", 0.0);
    keyframe.gaze = record.get<QPointF>("gaze");
    keyframe.deltas = record.get<std::vector<QPointF>>("deltas");
    return keyframe;
}

}  // namespace quillo
