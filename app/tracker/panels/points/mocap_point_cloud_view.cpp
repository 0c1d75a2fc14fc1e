/*
 * Keeps yaw, pitch, zoom and pan for a face drawn as points and changes them on pointer, wheel and
 * key input. Listeners set up in the constructor react to new modes, frames and clips, and paint()
 * draws what painting() gathers from the state of that moment. Fitting is put off: a request sets
 * needsFit_, and fitZoom() acts on it at the start of the next paint, once there are points and a
 * size. Until then painting() gives the old zoom.
 */
#include "app/tracker/panels/points/mocap_point_cloud_view.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <QWheelEvent>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/poses/manual_head_pose.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

constexpr double kNearest = 20;
constexpr double kFarthest = 0.05;
constexpr double kZoomStep = 1.1;
constexpr double kNotch = 120;  // in the wheel's own unit
// A drag of 100 pixels turns the face by 0.5 radians, about 29 degrees.
constexpr double kRadiansPerPixel = 0.005;
constexpr double kFilledShare = 0.8;  // of the view, when a face is shown whole
constexpr double kKeyStep = 20;       // pixels

float degrees(double radians) { return float(radians * 180 / std::numbers::pi); }

}  // namespace

MocapPointCloudView::MocapPointCloudView(EditorContext& session, Shows shows)
    : session_(session), shows_(shows), mocap_(session.part<MocapController>()), empty_(new KEmptyState(this)),
      mode_(mocap_.mode()) {
    // It covers the whole view, so without this it would take the presses and wheel turns meant
    // for the view.
    empty_->setAttribute(Qt::WA_TransparentForMouseEvents);
    showWhetherEmpty();
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // Qt clears nothing beforehand then, so paint() has to fill the whole area itself.
    setAttribute(Qt::WA_OpaquePaintEvent);
    listeners_.listen(mocap_, [this] { follow(); });
    listeners_.listen(session.document.part<MocapLibrary>(), [this] { showWhetherEmpty(); });
    listeners_.listen(session.document.layers, [this] { showWhetherEmpty(); });
    // Pan and fit start afresh here, while yaw and pitch stay as the user left them.
    listeners_.listen(mocap_.revision(), [this] {
        pan_ = {};
        needsFit_ = true;
    });
    if (shows_ == Shows::headAndGaze) listeners_.listen(session.part<ManualHeadPose>(), [this] { update(); });
}

ControlInfo MocapPointCloudView::info() const {
    return {.role = QAccessible::Graphic, .label = trackerMessages().mocap()};
}

// ---- What it shows ----

void MocapPointCloudView::changeEvent(QEvent* event) {
    KControl::changeEvent(event);
    if (event->type() == QEvent::LanguageChange) showWhetherEmpty();
}

void MocapPointCloudView::follow() {
    // exchange() stores the new mode and returns the one before. Dragging can't turn the face in
    // live mode, so an earlier turn would be stuck there if it weren't reset.
    if (std::exchange(mode_, mocap_.mode()) != mocap_.mode()) lookAhead();
    if (std::exchange(shown_, mocap_.currentFrame()) != mocap_.currentFrame()) update();
    showWhetherEmpty();
}

void MocapPointCloudView::showWhetherEmpty() {
    const bool isLive = mocap_.mode() == MocapSourceMode::live;
    const bool hasClips = !session_.document.part<MocapLibrary>().data().recordings.empty();
    empty_->setProps({.icon = isLive ? Icon("camera") : Icon("film"),
                      .message = isLive     ? trackerMessages().nothingCapturedYet()
                                 : hasClips ? trackerMessages().chooseAClipToShowIt()
                                            : wayToTakes(session_)});
    // Equal means the label already fits. isHidden() tells what was asked of the label itself,
    // whereas isVisible() would also be false while the view isn't on screen.
    if (empty_->isHidden() == hasFace()) return;
    empty_->setVisible(!hasFace());
    update();
}

void MocapPointCloudView::lookAhead() {
    yaw_ = pitch_ = 0;
    pan_ = {};
    needsFit_ = true;
}

// With headAndGaze a manual pose, if there is one, goes before the frame's own.
TrackerFrame::Transform MocapPointCloudView::head() const {
    if (shows_ == Shows::headAndGaze)
        if (const auto turned = session_.part<ManualHeadPose>().transform()) return *turned;
    return mocap_.currentFrame()->headTransform;
}

QMatrix4x4 MocapPointCloudView::viewMatrix() const {
    // rotate() multiplies from the right, so a point is turned by yaw first and by pitch after
    // that. Pitch therefore tilts about the screen's horizontal axis, however far the face is
    // turned.
    QMatrix4x4 view;
    view.rotate(degrees(pitch_), 1, 0, 0);
    view.rotate(degrees(yaw_), 0, 1, 0);
    return view;
}

PointCloudPainting MocapPointCloudView::painting() const {
    PointCloudPainting painting{
        .frame = mocap_.currentFrame(), .head = head(), .view = viewMatrix(), .zoom = zoom_, .pan = pan_};
    if (shows_ == Shows::headAndGaze)
        painting.gaze = mocap_.mode() == MocapSourceMode::live ? gazeFromEyeLook(painting.frame->blendShapes)
                                                               : session_.part<ManualHeadPose>().gaze();
    return painting;
}

void MocapPointCloudView::paint(QPainter& painter) {
    fitZoom();
    // At 150 % its edge may lie within a pixel of the screen, which nobody else paints.
    painter.fillRect(rect().adjusted(0, 0, 1, 1), hasFace() ? QColor(Qt::black) : theme().colors.bgPanel);
    if (!hasFace()) return;
    painting().paint(painter, size(), theme());
}

/// The docks around it may come after its first picture.
void MocapPointCloudView::resizeEvent(QResizeEvent*) {
    empty_->setGeometry(rect());
    // While zoom_ equals fitted_ the fit is still in force and follows the new size; a zoom chosen
    // by hand is kept.
    needsFit_ = needsFit_ || zoom_ == fitted_;
}

void MocapPointCloudView::fitZoom() {
    const auto& points = mocap_.currentFrame()->points;
    // The request stays pending until there are points and room. For an empty face minmax_element
    // would return end(), which must not be read.
    if (!needsFit_ || points.empty() || size().isEmpty()) return;
    const auto range = [&](std::size_t axis) {
        const auto [least, greatest] = std::minmax_element(
            points.begin(), points.end(), [axis](const auto& a, const auto& b) { return a[axis] < b[axis]; });
        // Keeps the divisor below above zero when all points share a coordinate.
        return std::max((*greatest)[axis] - (*least)[axis], 0.001);
    };
    const double scale = kFilledShare / PointCloudPainting::kPixelsPerMetre;
    // The tighter side decides. For a face of 0.19 m both ways in a view of 400 by 300, 320 / 228
    // = 1.40 across and 240 / 228 = 1.05 down give 1.05.
    zoom_ = fitted_ = std::clamp(std::min(width() * scale / range(0), height() * scale / range(1)), kFarthest, kNearest);
    needsFit_ = false;
}

// ---- Pointer and keys ----

void MocapPointCloudView::move(Drag kind, QPointF by) {
    if (kind == Drag::orbit && mocap_.mode() != MocapSourceMode::live) {
        yaw_ += kRadiansPerPixel * by.x();
        // Stops at a quarter turn either way, about 314 pixels from level; yaw has no bound.
        pitch_ = std::clamp(pitch_ + kRadiansPerPixel * by.y(), -std::numbers::pi / 2, std::numbers::pi / 2);
    } else if (kind == Drag::pan) {
        pan_ += by;
    }
    update();
}

void MocapPointCloudView::zoomBy(double factor) {
    zoom_ = std::clamp(zoom_ * factor, kFarthest, kNearest);
    update();
}

void MocapPointCloudView::mousePressEvent(QMouseEvent* event) {
    const bool turns = event->modifiers() & Qt::ControlModifier;
    const bool moves = event->button() == Qt::LeftButton || event->button() == Qt::MiddleButton;
    // Ctrl is looked at first, so with it any button turns. The kind is settled at the press and
    // holds until the release, even if Ctrl is let go meanwhile.
    drag_ = turns ? Drag::orbit : moves ? Drag::pan : Drag::none;
    pointer_ = event->position();
}

void MocapPointCloudView::mouseMoveEvent(QMouseEvent* event) {
    move(drag_, event->position() - std::exchange(pointer_, event->position()));
}

void MocapPointCloudView::mouseReleaseEvent(QMouseEvent*) { drag_ = Drag::none; }

void MocapPointCloudView::wheelEvent(QWheelEvent* event) {
    // Parts of a notch add up to the same zoom: 60 units give 1.1 to the power 0.5, about 1.049,
    // and twice that makes 1.1. Turning back gives a factor below 1.
    zoomBy(std::pow(kZoomStep, event->angleDelta().y() / kNotch));
    event->accept();
}

void MocapPointCloudView::keyPressEvent(QKeyEvent* event) {
    // With Ctrl a key press counts as a drag of 20 pixels, a turn of 0.1 radians.
    const Drag kind = event->modifiers() & Qt::ControlModifier ? Drag::orbit : Drag::pan;
    switch (event->key()) {
        case Qt::Key_Left: return move(kind, {-kKeyStep, 0});
        case Qt::Key_Right: return move(kind, {kKeyStep, 0});
        case Qt::Key_Up: return move(kind, {0, -kKeyStep});
        case Qt::Key_Down: return move(kind, {0, kKeyStep});
        case Qt::Key_Plus:
        case Qt::Key_Equal: return zoomBy(kZoomStep);
        case Qt::Key_Minus: return zoomBy(1 / kZoomStep);
        default: KControl::keyPressEvent(event);
    }
}

}  // namespace quillo
