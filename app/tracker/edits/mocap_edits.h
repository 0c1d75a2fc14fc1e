#pragma once

#include <functional>
#include <span>

#include "app/files/tracker/tracker_entries.h"

namespace quillo {

struct EditorContext;

/// Changes the document's mocap library as one undo step, which keeps only what is different. False, and no step, when
/// nothing is.
bool editMocapLibrary(EditorContext& session, const std::function<void(TrackerDataSet&)>& edit);

// Takes by their id, snapshots by their place in the list.

void renameRecording(EditorContext& session, const QString& id, const QString& name);
void deleteRecording(EditorContext& session, const QString& id);
void renameSnapshot(EditorContext& session, std::size_t snapshot, const QString& name);
void deleteSnapshot(EditorContext& session, std::size_t snapshot);

// Captured keyframes and their groups.

void addMocapKeyframe(EditorContext& session, TrackedKeyframe keyframe);
void renameMocapKeyframe(EditorContext& session, const QString& id, const QString& name);
/// It leaves its groups, and its pair with an expression goes.
void deleteMocapKeyframe(EditorContext& session, const QString& id);
/// Captures these frames together. Without a name the group gets the next number.
void addMocapGroup(EditorContext& session, const QString& name, std::span<const TrackerFrame> frames);
/// Its keyframes and their pairs stay.
void deleteKeyframeGroup(EditorContext& session, const QString& id);
/// "Mocap group 4": the first number above those in use.
QString nextMocapGroupName(const TrackerDataSet& data);
/// "Take 4".
QString nextTakeName(const TrackerDataSet& data);
/// "Mocap 4".
QString nextMocapKeyframeName(const TrackerDataSet& data);

/// What the artist does to get takes while there are none.
QString wayToTakes(const EditorContext& session);

/// Adds all of another set. Keyframes and groups whose id is there already are left out.
void mergeMocapSet(EditorContext& session, TrackerDataSet set);

}  // namespace quillo
