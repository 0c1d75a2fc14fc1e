#pragma once

#include <functional>
#include <span>

#include "app/animation/model/joint_rig.h"
#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/base/tool_enums.h"

namespace quillo {

/// The joint rigs of a document, where their cage points stood when they were bound, and what the
/// joint chain tool has chosen. Tells its listeners after every change.
class JointRigStore : public ChangeNotifier {
public:
    using RestPositions = std::map<JointCageRef, QPointF>;  // in document coordinates

    const std::map<QString, JointRig>& rigs() const { return rigs_; }
    const JointRig* rig(const QString& rigId) const;
    const RestPositions& restPositions() const { return restPositions_; }

    void put(JointRig rig);
    void remove(const QString& rigId);
    /// A point that has a rest position keeps it.
    void rememberRestPosition(const JointCageRef& ref, QPointF position);
    /// None forgets it.
    void setRestPosition(const JointCageRef& ref, std::optional<QPointF> position);
    /// Carries the rigs of a layer, and the rest positions of their points, along with it.
    void mapRigsOfLayer(int layerId, const std::function<QPointF(QPointF)>& map);

    // The joint chain tool. Selected joints are joints of the active rig.
    std::optional<QString> activeRigId() const { return activeRigId_; }
    std::optional<int> activeJointId() const { return activeJointId_; }
    const OrderedSet<int>& selectedJoints() const { return selectedJoints_; }
    RotationToolPhase phase() const { return phase_; }
    /// Another rig begins without selected joints.
    void setActiveRig(std::optional<QString> rigId);
    /// Makes a joint the only selected one, or clears the selection.
    void selectJoint(std::optional<int> jointId);
    void toggleJoint(int jointId);
    void addJoints(std::span<const int> jointIds);
    void setPhase(RotationToolPhase phase);

    /// What a layer took with it, for undo.
    struct ForgottenRigs {
        std::map<QString, JointRig> rigs;
        RestPositions restPositions;
    };
    ForgottenRigs forgetLayer(int layerId);
    void restore(const ForgottenRigs& forgotten);

    /// Keeps the rigs of these layers, and the rest positions that they need.
    void pruneLayers(const OrderedSet<int>& layerIds);

    /// Rewrites every reference to a cage point; one that `map` gives nothing for is dropped.
    void remapRefs(const std::function<std::optional<JointCageRef>(const JointCageRef&)>& map);

    /// Empties the store and sets the tool back.
    void reset();

    Json toJson() const;
    /// Replaces everything. Throws JsonError, and changes nothing, when a part can't be read.
    void replaceFromJson(const Json& json);

private:
    void clearSelection();
    void keepSelectionWithinActiveRig();
    RestPositions takeUnboundRestPositions();

    std::map<QString, JointRig> rigs_;
    RestPositions restPositions_;
    std::optional<QString> activeRigId_;
    std::optional<int> activeJointId_;
    OrderedSet<int> selectedJoints_;
    RotationToolPhase phase_ = RotationToolPhase::idle;
};

}  // namespace quillo
