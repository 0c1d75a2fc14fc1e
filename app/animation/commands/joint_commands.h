#pragma once

#include "app/animation/model/joint_rig.h"
#include "app/document/commands/document_command.h"

namespace quillo {

class DocumentState;

/// Moves the cage points that are bound to a rig's joints to where the joints carry them. Gives the layers
/// whose cages have such points.
OrderedSet<int> applyJointPoseToCages(DocumentState& document, const JointRig& rig);

/// Turns a joint. The drag that ends with this command may have done so already.
class RotateJointCommand final : public DocumentCommand {
public:
    struct Turn {
        QString rigId;
        int jointId = 0;
        double angleBefore = 0;  // radians
        double angleAfter = 0;
        CageShifts deltasBefore{};  // of the first cage of each layer that the rig moves
    };
    RotateJointCommand(DocumentState& document, Turn turn) : document_(document), turn_(std::move(turn)) {}

    void apply() override;
    void undo() override;
    OrderedSet<int> affectedLayerIds() const override;
    CageShifts cageShiftsByLayer() const override { return shifts_; }

private:
    const JointRig* setAngle(double angle);

    DocumentState& document_;
    const Turn turn_;
    CageShifts shifts_;
};

}  // namespace quillo
