#pragma once

#include <vector>

#include "app/files/tracker/recording.h"
#include "app/rig/model/groups/keyframe_group.h"
#include "app/tracker/model/tracked_keyframe.h"

namespace quillo {

class ZipArchive;
class ZipReader;

/// All that the tracker gave a document.
struct TrackerDataSet {
    std::vector<TrackerFrame> snapshots{};
    std::vector<Recording> recordings{};
    std::vector<TrackedKeyframe> keyframes{};
    std::vector<KeyframeGroup> groups{};  // only kept in files beside keyframes

    bool isEmpty() const { return snapshots.empty() && recordings.empty() && keyframes.empty() && groups.empty(); }
};

/// Adds the entries below "tracker/" that the set needs; borrows it until the archive is written.
void addBundleTrackerEntries(ZipArchive& archive, const TrackerDataSet& set);
/// Throws JsonError, FrameFileError or ZipError when an entry is damaged. Also reads what older releases wrote.
TrackerDataSet readTrackerEntries(ZipReader& archive);

/// Recordings as frame files only, so that the set can go to a background thread at little cost.
TrackerDataSet prepareTrackerDataForBundle(TrackerDataSet set);

/// A mocap set file (.qilmocap). Equal sets give equal bytes.
QByteArray encodeMocapFile(const TrackerDataSet& set);
TrackerDataSet decodeMocapFile(const QByteArray& file);

}  // namespace quillo
