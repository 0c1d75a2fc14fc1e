#pragma once

// Undoable edits of joint rigs. Null when there is nothing to do.

#include <memory>
#include <set>
#include <span>

#include "app/animation/model/joint_rig.h"
#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;
using JointEdit = std::unique_ptr<DocumentCommand>;

// Places are where the rig has them (JointPlaces::inRig).

/// A new rig with its first joint, which is selected.
JointEdit newJointRig(DocumentState& document, int layer, QPointF place);
/// The new joint is selected, so that the next one hangs on it.
JointEdit addJoint(DocumentState& document, const QString& rigId, int parent, QPointF place);
/// Points of cages go with all of these joints; when they all do already, with none of them.
JointEdit bindToJoints(DocumentState& document, const QString& rigId, std::span<const int> joints,
                       const std::set<JointCageRef>& points);
/// With what hangs on them; the whole rig when nothing is left.
JointEdit deleteJoints(DocumentState& document, const QString& rigId, std::span<const int> joints);

/// These joints and all that hang on them.
std::set<int> withDependentJoints(const JointRig& rig, std::span<const int> joints);

}  // namespace quillo
