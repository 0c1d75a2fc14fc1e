#pragma once

#include "app/animation/model/joint_places.h"
#include "app/document/commands/document_command.h"
#include "app/rig/model/poses/own_shape.h"

namespace quillo {

class Cage;

/// The points of a layer's cages, at these places within the layer.
JointPlaces::CagePoints jointCagePoints(DocumentState& document, int layer,
                                        const std::function<std::vector<QPointF>(const Cage&)>& placesOf);
/// The same as the artist has shaped the layer.
JointPlaces::CagePoints jointCagePoints(DocumentState& document, int layer);

/// A joint before it is turned, and what goes along with it.
struct JointTurn {
    JointTurn(DocumentState& document, const JointRig& rig, int joint);

    QString rigId;
    int joint = 0;
    double angle = 0;  // radians
    struct Carried {
        OrderedMap<QString, std::vector<QPointF>> shapes{};  // by cage
        QPointF away{};  // from where the rig has the joint's parent to where it stands in them
    };
    Carried own{};   // as the artist has the cages
    Carried seen{};  // those that a moment changes which is looked at, with what it adds
    KeptShapes layers{};  // of the first cages among them
};

/// Turns the joint to this angle. The bound cage points are carried along from where they stood before, each within its
/// layer's own shape, and within the one that is seen at a moment.
void turnJoint(DocumentState& document, const JointTurn& before, double angle);

/// The drag that ends with this command may have turned the joint already.
class RotateJointCommand final : public DocumentCommand {
public:
    RotateJointCommand(DocumentState& document, JointTurn before, double angle)
        : document_(document), before_(std::move(before)), angle_(angle) {}

    void apply() override { turnJoint(document_, before_, angle_); }
    void undo() override { turnJoint(document_, before_, before_.angle); }
    OrderedSet<int> affectedLayerIds() const override;

private:
    DocumentState& document_;
    const JointTurn before_;
    const double angle_;
};

}  // namespace quillo
