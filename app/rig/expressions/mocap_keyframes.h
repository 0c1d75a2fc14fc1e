#pragma once

// The faces that a performer made, as the document keeps them to be paired with expressions. app/tracker/edits changes
// and removes them.

#include <optional>
#include <vector>

#include <QString>

#include "app/files/tracker/tracker_entries.h"

namespace quillo {

struct EditorContext;
class MocapLibrary;
struct MatchedPair;

const TrackedKeyframe* findMocapKeyframe(const MocapLibrary& library, const QString& id);
const KeyframeGroup* findKeyframeGroup(const MocapLibrary& library, const QString& id);
const KeyframeGroup* groupOfKeyframe(const MocapLibrary& library, const QString& keyframeId);
std::vector<QString> ungroupedKeyframeIds(const MocapLibrary& library);

/// Holds the session's tracker at that face. Nothing for one that is gone.
void showMocapKeyframe(EditorContext& session, const QString& id);
/// Also arms what the pair was made from.
void showFaceOf(EditorContext& session, const MatchedPair& pair);

/// Keeps a tracked face together with the rig's present shape; gives its id.
QString captureMocapKeyframe(EditorContext& session, const TrackerFrame& face, QString name);

}  // namespace quillo
