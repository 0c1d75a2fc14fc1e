#pragma once

#include <optional>
#include <vector>

#include "app/base/deflate.h"
#include "app/files/tracker/recording.h"
#include "app/rig/model/groups/keyframe_group.h"
#include "app/tracker/model/tracked_keyframe.h"

namespace quillo {

class ZipArchive;
class ZipReader;

/// What an archive holds but nobody here can read: damaged, or from a newer release. It is saved again as it is.
struct UnreadTrackerEntry {
    QString name{};              // in the archive
    std::optional<Json> take{};  // what the archive tells of the take whose frames it has
    DeflatedBytes bytes{};
};

/// All that the tracker gave a document.
struct TrackerDataSet {
    std::vector<TrackerFrame> snapshots{};
    std::vector<Recording> recordings{};
    std::vector<TrackedKeyframe> keyframes{};
    std::vector<KeyframeGroup> groups{};  // only kept in files beside keyframes
    std::vector<UnreadTrackerEntry> unread{};

    /// Whether there is anything to show.
    bool isEmpty() const { return snapshots.empty() && recordings.empty() && keyframes.empty() && groups.empty(); }
    /// With those of its members that are there; they leave their old groups.
    void putGroup(KeyframeGroup group);
};

/// Adds the entries below "tracker/" that the set needs; borrows it until the archive is written.
void addBundleTrackerEntries(ZipArchive& archive, const TrackerDataSet& set);
/// Reads all it can, also what older releases wrote; the rest is `unread`.
TrackerDataSet readTrackerEntries(ZipReader& archive);

/// A mocap set file (.qilmocap). Equal sets give equal bytes.
QByteArray encodeMocapFile(const TrackerDataSet& set);
/// Throws ZipError when the file is no such archive.
TrackerDataSet decodeMocapFile(const QByteArray& file);

}  // namespace quillo
