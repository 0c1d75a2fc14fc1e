/*
 * Declares a panel with a head section and a gaze section, both served by the shared helpers pad()
 * and keyframeTools(). The private methods split into those that build or paint, those that read
 * the current pose, and those that change it. Document, controllers and manual pose are held as
 * references to shared state, so what they refer to has to outlive the panel.
 */
#pragma once

#include <optional>
#include <utility>

#include "app/rig/poses/manual_head_pose.h"
#include "app/ui/kit/plot.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/panel.h"

namespace quillo {

class DocumentState;
class MocapController;
struct LiveDriveTakers;
class PoseEyeController;
struct EditorContext;
struct PoseDirection;
struct PoseKeyframe;

/// Turns head and eyes by hand, and keys what the artist draws for them. While a performer is tracked it shows them, and
/// takes no changes.
class PosePanel final : public Panel {
public:
    explicit PosePanel(EditorContext& session);

protected:
    View build() override;

private:
    // The two flags are references: a change made through the tools lands in the caller's own
    // variable, which must live as long as the callbacks that use it.
    struct KeyframeTools {
        QString hint;
        bool& drives;
        bool& isByHand;  // what the pad turns
        QString drivesTooltip = {};
        bool hasSelected;
        bool canUpdate;
        QString whyNoneSelected;
        QString updateTooltip;
        QString mirrorTooltip;
        Callback<void()> onUpdate;
        Callback<void()> onMirror;
        QString nextName;
        bool canAdd;
        QString addTooltip;
        Callback<void(QString)> onAdd;
    };
    View headSection(int poseLayer);
    View gazeSection();
    View keyframeTools(KeyframeTools tools);
    View pad(QString label, Painting painting, const std::function<void(QPointF)>& move,
             const std::function<void(QPointF)>& nudge, const std::function<void(PlotPoint)>& tap);
    Painting headPainting(int poseLayer) const;
    Painting gazePainting() const;
    bool needsRefit(const PoseKeyframe& keyframe) const;

    QPointF head() const;
    QPointF gaze() const;
    double roll() const;  // degrees
    PoseDirection headOfEyes() const;
    std::pair<bool, std::optional<int>> cagesToKey() const;
    void turnHead(ManualHeadPose::Turn turn);
    void pointHead(QPointF direction);
    void look(std::optional<double> x, std::optional<double> y);
    void drive(bool headHasMoved);
    void followPerformer();

    void tapHead(int poseLayer, PlotPoint point);
    void tapGaze(PlotPoint point);
    void mirrorHead(int layer);
    void mirrorGaze();

    EditorContext& session_;
    DocumentState& document_;
    PoseEyeController& poses_;
    ManualHeadPose& manual_;
    MocapController& mocap_;
    LiveDriveTakers& takers_;
    TrackerFramePtr seen_;
    bool drivesPose_ = true;
    bool drivesEyes_ = true;
    std::pair<bool, std::optional<int>> shownCages_;
    // Declared last and so destroyed first, while the members above still exist for a listener
    // that uses them.
    ListenerScope listeners_;
};

}  // namespace quillo
