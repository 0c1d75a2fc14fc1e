/*
 * Finds numbers that are not finite, puts harmless ones in their place and counts them for the
 * log. JSON is encoded as it is, and only a failure leads to a mended copy. Tracker points are
 * reset in place, whereas rig states and cage poses are tested by arithmetic first and take the
 * way through JSON text and back only when the test fails.
 */
#include "app/files/bundle/clean_numbers.h"

#include <algorithm>
#include <cmath>

#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/files/tracker/tracker_entries.h"

namespace quillo {

namespace {

/// Where 0 would hide a layer or take the weight out of a body.
bool isFactor(std::string_view key) {
    return key == "opacity" || key == "o" || key == "scale" || key == "scaleY" || key == "mass";
}

/// `usual` takes the place of a bad number.
int clean(Json& value, double usual) {
    // Only floating-point values can be infinite or NaN; integers, texts and the like fall through
    // and count 0.
    if (value.is_number_float()) {
        if (std::isfinite(value.get<double>())) return 0;
        value = usual;
        return 1;
    }
    int count = 0;
    if (value.is_object()) {
        // Below a key that is an id, the default of the enclosing object goes on: a NaN in
        // {"opacity":{"3":NaN}} becomes 1, but one in {"x":NaN} becomes 0.
        for (auto& [key, member] : value.items())
            count += clean(member, idFromKey(key) ? usual : isFactor(key) ? 1.0 : 0.0);
    } else if (value.is_array()) {
        for (Json& element : value) count += clean(element, usual);
    }
    return count;
}

bool isFinite(const TrackerFrame::Point& point) {
    return std::all_of(point.begin(), point.end(), [](double coordinate) { return std::isfinite(coordinate); });
}

// One bad coordinate resets the whole point and counts once, however many of its coordinates are
// bad.
int cleanFrames(std::vector<TrackerFrame>& frames) {
    int count = 0;
    for (TrackerFrame& frame : frames)
        for (TrackerFrame::Point& point : frame.points)
            if (!isFinite(point)) point = {}, ++count;
    return count;
}

// Times 0, a number gives 0 only when it is finite.
bool isFinite(const RigStateSnapshot& rig) {
    // A NaN survives every later addition, so one comparison at the end judges all layers.
    double sum = 0;
    for (const auto& [id, layer] : rig.layers)
        sum += 0 * (layer.translation.x() + layer.translation.y() + layer.scale + layer.opacity);
    return sum == 0;
}

bool isFinite(const CagePoseSnapshot& pose) {
    double sum = 0;
    for (const auto& [layer, deltas] : pose.layerCageDeltas)
        for (const QPointF delta : deltas) sum += 0 * (delta.x() + delta.y());
    if (pose.layerOpacity)
        for (const auto& [layer, opacity] : *pose.layerOpacity) sum += 0 * opacity;
    return sum == 0;
}

template <class Record>
int cleanRecord(std::optional<Record>& record) {
    if (!record || isFinite(*record)) return 0;
    int count = 0;
    const QByteArray text = cleanJsonText(record->toJson(), count);
    // The record is rebuilt only when a number was replaced; otherwise it stays exactly as it was.
    if (count > 0) record = readJson<Record>(parseJson(text));
    return count;
}

}  // namespace

QByteArray cleanJsonText(const Json& value, int& replaced) {
    try {
        return encodeCanonicalJson(value);
    } catch (const JsonError&) {  // rare: a search in every record would cost more
        // The caller's value is const, so the copy is mended. An error that has another cause
        // leaves this function from the second encoding.
        Json copy = value;
        replaced += clean(copy, 0.0);
        return encodeCanonicalJson(copy);
    }
}

void logReplacedNumbers(const std::string& where, int count) {
    if (count == 0) return;
    logLine("ProjectBundleService", QStringLiteral("%1 numbers in %2 are not finite and were replaced")
                                        .arg(count)
                                        .arg(QString::fromStdString(where)));
}

void cleanNumbers(TrackerDataSet& tracker) {
    int count = cleanFrames(tracker.snapshots);
    for (TrackedKeyframe& keyframe : tracker.keyframes) {
        for (TrackerFrame::Point& point : keyframe.tracking.frame.points)
            if (!isFinite(point)) point = {}, ++count;
        count += cleanRecord(keyframe.rigState) + cleanRecord(keyframe.cagePose);
    }
    logReplacedNumbers("the tracker's data", count);
}

}  // namespace quillo
