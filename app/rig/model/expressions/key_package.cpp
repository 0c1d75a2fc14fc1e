/*
 * Converts key packages and their samples to and from JSON, finds the sample at a place on the pad
 * and builds the label of a key combination. keyPackageFromJson() starts from a default package,
 * so missing values keep their defaults, and leaves the samples to samplesFromJson(). Deltas of
 * older samples are read but not written: they have to become expressions before the project is
 * saved.
 */
#include "app/rig/model/expressions/key_package.h"

#include <algorithm>

#include <QStringList>

#include "app/base/json_points.h"

namespace quillo {

namespace {

/// A key name that a file holds as something else than text is known by how it is written there.
QString textOf(const Json& json) { return json.is_string() ? json.get<QString>() : QString::fromUtf8(jsonText(json)); }

std::vector<KeyPackageSample> samplesFromJson(const JsonRecord& package) {
    std::vector<KeyPackageSample> samples;
    for (const Json& sample : package.list("samples")) samples.push_back(keyPackageSampleFromJson(sample));
    // {"expr":"ex1","samples":[]} gives one sample for "ex1" at (0, 0), the centre. If there are
    // samples, the package's own "expr" is ignored.
    if (samples.empty()) {
        const auto expression = package.find<QString>("expr");  // older packages show one expression
        if (expression && !expression->isEmpty()) samples.push_back({.exprId = expression});
    }
    return samples;
}

LayerDeltas legacyDeltasFromJson(const Json& object) {
    LayerDeltas deltas;
    // Points come as a flat list: [1,2,3,4] reads as (1, 2) and (3, 4). A key that is no layer id
    // throws.
    for (const auto& [key, points] : object.items()) deltas.set(layerIdFromKey(key), pointsFromFlat(points));
    return deltas;
}

}  // namespace

QPointF slotPoint(DirectionSlot slot) {
    switch (slot) {
        case DirectionSlot::centre: return {0, 0};
        case DirectionSlot::up: return {0, -1};
        case DirectionSlot::left: return {-1, 0};
        case DirectionSlot::down: return {0, 1};
        case DirectionSlot::right: return {1, 0};
    }
    // Reached only by a value outside the enum, which then lands on the centre.
    return {};
}

const KeyPackageSample* KeyPackage::sampleForSlot(QPointF slotPoint) const {
    constexpr double kReach = 0.01;
    const auto found = std::find_if(samples.begin(), samples.end(), [&](const KeyPackageSample& sample) {
        // Squared lengths are compared, which saves the root. For the centre, a sample at (0.005,
        // 0) gives 0.000025, below 0.0001, and matches; one at (0.02, 0) gives 0.0004 and doesn't.
        // The first match in the list wins, not the nearest.
        const QPointF way = sample.pos - slotPoint;
        return QPointF::dotProduct(way, way) < kReach * kReach;
    });
    return found == samples.end() ? nullptr : &*found;
}

QString KeyPackage::comboLabel(const std::function<QString(const QString& key)>& keyName) const {
    QStringList names;
    // The keys are a sorted set, so the label doesn't depend on the order in which they were
    // added.
    for (const QString& key : keys) names.append(keyName(key));
    return names.join(QStringLiteral(" + "));
}

Json keyPackageToJson(const KeyPackage& package) {
    Json json = Json::object();
    json["id"] = package.id;
    json["label"] = package.label;
    json["keys"] = package.keys;
    // Left out when there is no region, which the reader turns back into none.
    if (package.region) json["region"] = *package.region;
    json["gesture"] = package.gesture;
    json["steps"] = package.steps;
    json["easeMs"] = package.easeMs;
    json["useDirection"] = package.useDirection;
    json["directionRelease"] = package.directionRelease;
    json["mouseSensitivity"] = package.mouseSensitivity;
    // Set even without samples, so the record then holds an empty list.
    Json& samples = json["samples"] = Json::array();
    for (const KeyPackageSample& sample : package.samples) samples.push_back(keyPackageSampleToJson(sample));
    return json;
}

Json keyPackageSampleToJson(const KeyPackageSample& sample) {
    Json json = Json::object();
    json["id"] = sample.id;
    json["label"] = sample.label;
    json["pos"] = pointToJson(sample.pos);
    if (sample.exprId) json["expr"] = *sample.exprId;
    return json;
}

KeyPackage keyPackageFromJson(const Json& json) {
    const JsonRecord record(json);
    // Its defaults serve as fallbacks below, including the fresh id. Steps and easing are read as
    // doubles and cut off, so 6.9 steps become 6. "useMouse" and "mouseRelease" are the older
    // keys, read only where the newer ones are absent.
    KeyPackage package;
    package.id = record.get<QString>("id", package.id);
    package.label = record.get<QString>("label", {});
    // Duplicates fall together in the set, also across types: a number 1 and a text "1" are the
    // same key.
    for (const Json& key : record.list("keys")) package.keys.insert(textOf(key));
    package.region = record.find<int>("region");
    package.gesture = record.choice("gesture", package.gesture);
    package.steps = truncatedInt(record.get<double>("steps", package.steps));
    package.easeMs = truncatedInt(record.get<double>("easeMs", package.easeMs));
    package.useDirection = record.get<bool>(record.has("useDirection") ? "useDirection" : "useMouse", false);
    package.directionRelease =
        record.choice(record.has("directionRelease") ? "directionRelease" : "mouseRelease", package.directionRelease);
    package.mouseSensitivity = record.get<double>("mouseSensitivity", package.mouseSensitivity);
    package.samples = samplesFromJson(record);
    return package;
}

KeyPackageSample keyPackageSampleFromJson(const Json& json) {
    const JsonRecord record(json);
    KeyPackageSample sample;
    sample.id = record.get<QString>("id", sample.id);
    sample.label = record.get<QString>("label", {});
    sample.pos = record.get<QPointF>("pos", {});
    // A sample may hold both an expression and old deltas; KeyPackageList::adoptLegacySamples()
    // settles which one counts.
    sample.exprId = record.find<QString>("expr");
    sample.legacyDeltas = legacyDeltasFromJson(record.object("deltas"));
    return sample;
}

}  // namespace quillo
