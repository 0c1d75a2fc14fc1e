/*
 * Converts samples to and from two JSON layouts: a compact one with short keys for frames, and a
 * long one with spelled-out keys for captured keyframes. Both go through the same helpers for
 * shapes, transform and points, so a change to a helper changes both formats.
 */
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

namespace {

Json blendShapesToJson(const OrderedMap<QString, double>& shapes) {
    Json json = Json::object();
    for (const auto& [name, value] : shapes) json[name.toStdString()] = value;
    return json;
}

OrderedMap<QString, double> blendShapesFromJson(const Json& object) {
    OrderedMap<QString, double> shapes;
    for (const auto& [name, value] : object.items()) shapes.set(QString::fromStdString(name), readJson<double>(value));
    return shapes;
}

// No transform gives the identity. A list of fewer than 16 numbers throws; of a longer one only
// the first 16 are kept.
TrackerFrame::Transform transformFromJson(const Json* json) {
    if (!json) return TrackerFrame::kIdentity;
    const auto numbers = readJson<std::vector<double>>(*json);
    TrackerFrame::Transform transform;
    // Must come before the copy, which reads 16 numbers whatever the list holds.
    if (numbers.size() < transform.size()) throwJsonType("16 numbers", *json);
    std::copy_n(numbers.begin(), transform.size(), transform.begin());
    return transform;
}

/// Elements that are no points are passed over.
std::vector<TrackerFrame::Point> pointsFromJson(const Json& list) {
    std::vector<TrackerFrame::Point> points;
    points.reserve(list.size());
    // [1,2] is skipped, and [1,2,3,4] is read as 1, 2, 3. Only the shape of an element is
    // forgiven: three entries that aren't numbers throw.
    for (const Json& element : list)
        if (element.is_array() && element.size() > 2)
            points.push_back(
                {readJson<double>(element[0]), readJson<double>(element[1]), readJson<double>(element[2])});
    return points;
}

}  // namespace

Json trackerFrameToCompactJson(const TrackerFrame& frame) {
    Json json = Json::object();
    json["t"] = frame.time;
    json["bs"] = blendShapesToJson(frame.blendShapes);
    json["tx"] = frame.headTransform;
    json["pc"] = frame.points;
    if (frame.label) json["label"] = *frame.label;
    return json;
}

TrackerFrame trackerFrameFromCompactJson(const Json& json) {
    const JsonRecord record(json);
    // Asked after the record is made, so that an array throws instead of passing as an empty
    // frame. A null "t" does count as present and is read as time 0.
    if (!json.contains("t")) return {};
    return {.time = record.get<qint64>("t", 0),
            .blendShapes = blendShapesFromJson(record.object("bs")),
            .headTransform = transformFromJson(record.value("tx")),
            .points = pointsFromJson(record.list("pc")),
            .label = record.find<QString>("label")};
}

Json mocapKeyframeToJson(const MocapKeyframe& keyframe) {
    Json json = Json::object();
    json["id"] = keyframe.id;
    json["name"] = keyframe.name;
    json["source"] = keyframe.source;
    json["blendshapes"] = blendShapesToJson(keyframe.frame.blendShapes);
    json["pointCloud"] = keyframe.frame.points;
    json["headTransform"] = keyframe.frame.headTransform;
    json["timestamp"] = keyframe.frame.time;
    return json;
}

// The id and name are given no default here, unlike the source and timestamp. The frame's label is
// neither written nor read.
MocapKeyframe JsonReader<MocapKeyframe>::read(const Json& json) {
    const JsonRecord record(json);
    return {.id = record.get<QString>("id"),
            .name = record.get<QString>("name"),
            .source = record.get<QString>("source", {}),
            .frame = {.time = record.get<qint64>("timestamp", 0),
                      .blendShapes = blendShapesFromJson(record.object("blendshapes")),
                      .headTransform = transformFromJson(record.value("headTransform")),
                      .points = pointsFromJson(record.list("pointCloud"))}};
}

}  // namespace quillo
