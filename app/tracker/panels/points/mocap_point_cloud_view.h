#pragma once

#include "app/tracker/panels/points/face_cloud.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/wheel_steps.h"

namespace quillo {

/// The face that drives the session, on black; a line in its place while there is none. A drag moves it, with Ctrl it
/// turns it (not while the phone does), the wheel brings it nearer; until then it is shown whole. Arrow keys, + and - do
/// the same.
class MocapPointCloudView final : public KControl {
    Q_OBJECT

public:
    enum class Shows { pointsOnly, headAndGaze };
    MocapPointCloudView(EditorContext& session, Shows shows);

    ControlInfo info() const override;

    /// What it shows at this moment.
    PointCloudPainting painting() const;

protected:
    void changeEvent(QEvent* event) override;
    void paint(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum class Drag { none, orbit, pan };

    bool hasFace() const { return !mocap_.currentFrame()->points.empty(); }
    void showWhetherEmpty();
    void follow();
    void lookAhead();
    void fitZoom();
    void move(Drag kind, QPointF by);
    void zoomBy(double factor);
    QMatrix4x4 viewMatrix() const;
    TrackerFrame::Transform head() const;

    EditorContext& session_;
    const Shows shows_;
    MocapController& mocap_;
    KEmptyState* empty_;

    double yaw_ = 0;  // radians
    double pitch_ = 0;
    double zoom_ = 1;
    double fitted_ = 0;  // the zoom that showed the whole face
    QPointF pan_;
    bool needsFit_ = true;
    Drag drag_ = Drag::none;
    QPointF pointer_;
    MocapSourceMode mode_;
    TrackerFramePtr shown_;
    ListenerScope listeners_;
};

}  // namespace quillo
