/*
 * Puts finite numbers where NaN or infinity stand in a project's JSON sections, depth manifest and
 * tracker data, counting them so that each place gets one log line. JSON is changed in place,
 * while typed records go through JSON and are read back only if something was replaced. Recordings
 * are stored as they are first, and only a frame error leads to a cleaned copy.
 */
#include "app/document/project/clean_numbers.h"

#include <algorithm>
#include <cmath>

#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/files/bundle/project_bundle.h"
#include "app/files/tracker/frame_file.h"

namespace quillo {

namespace {

/// Where 0 would hide a layer or take the weight out of a body.
bool isFactor(std::string_view key) {
    return key == "opacity" || key == "o" || key == "scale" || key == "scaleY" || key == "mass";
}

/// `usual` takes the place of a bad number.
int clean(Json& value, double usual) {
    // Integers, strings and booleans cannot be NaN or infinite, so they fall through to a count of
    // 0.
    if (value.is_number_float()) {
        if (std::isfinite(value.get<double>())) return 0;
        value = usual;
        return 1;
    }
    int count = 0;
    if (value.is_object()) {
        // A key that is an id hands on the parent's replacement, a factor sets 1 and other keys
        // set 0. So {"x": NaN} becomes 0, and "scale": [NaN, 2] becomes [1, 2] because array
        // elements inherit it too.
        for (auto& [key, member] : value.items())
            count += clean(member, idFromKey(key) ? usual : isFactor(key) ? 1.0 : 0.0);
    } else if (value.is_array()) {
        for (Json& element : value) count += clean(element, usual);
    }
    return count;
}

template <class Record>
int cleanRecord(std::optional<Record>& record) {
    if (!record) return 0;
    Json json = record->toJson();
    const int count = cleanNumbers(json);
    if (count > 0) record = readJson<Record>(json);
    return count;
}

bool isFinite(const TrackerFrame::Point& point) {
    return std::all_of(point.begin(), point.end(), [](double coordinate) { return std::isfinite(coordinate); });
}

int cleanFrames(std::vector<TrackerFrame>& frames) {
    int count = 0;
    // A point with any bad coordinate is reset whole and counted once, even if two of its
    // coordinates are bad.
    for (TrackerFrame& frame : frames)
        for (TrackerFrame::Point& point : frame.points)
            if (!isFinite(point)) point = {}, ++count;
    return count;
}

int cleanTracker(TrackerDataSet& tracker) {
    int count = cleanFrames(tracker.snapshots);
    for (TrackedKeyframe& keyframe : tracker.keyframes) {
        for (TrackerFrame::Point& point : keyframe.tracking.frame.points)
            if (!isFinite(point)) point = {}, ++count;
        count += cleanRecord(keyframe.rigState) + cleanRecord(keyframe.cagePose);
    }
    return count;
}

void report(const std::string& where, int count) {
    if (count == 0) return;
    logLine("ProjectBundleService", QStringLiteral("%1 numbers in %2 are not finite and were replaced")
                                        .arg(count)
                                        .arg(QString::fromStdString(where)));
}

}  // namespace

int cleanNumbers(Json& value) { return clean(value, 0.0); }

Recording storedRecording(const Recording& recording) {
    try {
        return recording.stored();
    } catch (const FrameFileError&) {
        // The recording is const, so its frames are cleaned in a copy and a new one is built with
        // the same id, name and creation time. An error from this second attempt reaches the
        // caller.
        Recording copy = recording;
        std::vector<TrackerFrame> frames = copy.frames();
        report("the take " + recording.name().toStdString(), cleanFrames(frames));
        return Recording(recording.id(), recording.name(), recording.createdAt(), std::move(frames)).stored();
    }
}

void cleanNumbers(ProjectBundle& bundle) {
    for (auto& [key, value] : bundle.sections.items()) report(key, cleanNumbers(value));
    if (bundle.depthManifest) report("the depth manifest", cleanNumbers(*bundle.depthManifest));
    report("the tracker's data", cleanTracker(bundle.tracker));
}

}  // namespace quillo
