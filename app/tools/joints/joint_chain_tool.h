#pragma once

#include <optional>
#include <set>
#include <vector>

#include "app/animation/commands/joint_commands.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/base/subscription.h"
#include "app/document/commands/document_command.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/marquee.h"

namespace quillo {

class GizmoPainter;
struct EditorContext;

/// Lays joints over the selected layer, turns them, and binds points of the layer's cage to them. What a press does is
/// chosen by JointRigStore::phase().
class JointChainTool final : public CanvasTool {
public:
    explicit JointChainTool(EditorContext& context);

    std::vector<int> selectedJoints() const;  // of the active rig
    bool deleteSelectedJoints();

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    bool claims(const CanvasPointer& pointer) override;
    bool alsoSelects(const CanvasPointer& pointer) override;
    bool takesClick(const CanvasPointer& pointer) override;
    bool deleteSelection() override { return isActive() && deleteSelectedJoints(); }
    void paint(QPainter& painter) override;

protected:
    void deactivated() override;

private:
    struct JointHit {
        QString rigId;
        int joint = 0;
    };
    struct Turn {
        JointTurn before;
        QPointF centre{};      // where the joint's parent stands
        double pressedAt = 0;  // angle of the pointer about it, radians
    };

    void followLayer();
    JointRigStore& rigs() const;
    const JointRig* activeRig() const;  // null for one of a layer that isn't selected
    std::optional<JointHit> jointAt(QPointF point, double radius) const;
    JointPlaces::CagePoints cagePoints(int layer) const;  // where the preview shows them
    JointPlaces placesOf(const JointRig& rig) const;

    void selectJoint(const JointHit& hit);
    void startTurn(const JointHit& hit, QPointF point);
    void turnTo(QPointF point);
    void setAngle(double angle);
    void placeJoint(QPointF point);
    void beginChain(int layer, QPointF point);
    void bindAt(QPointF point);
    void bind(const std::set<JointCageRef>& points);
    void push(std::unique_ptr<DocumentCommand> edit);
    void selectInMarquee();
    void paintRig(GizmoPainter& gizmos, const JointRig& rig) const;
    void paintSelected(GizmoPainter& gizmos) const;

    EditorContext& context_;
    std::optional<int> layer_;  // that was selected last
    std::optional<Turn> turn_;
    std::optional<Marquee> marquee_;
    std::vector<QPointF> lasso_;  // in the document
    ListenerScope listeners_;
};

}  // namespace quillo
