/*
 * Shows the layers of an editing session through OpenGL and turns Qt's input events into calls on
 * that session. Changes of layers, tools or theme only set flags and ask for an update; paintGL
 * takes the flags, brings the painter up to date and draws the tools' overlays and the rulers on
 * top. A mouse move is offered to the rig's steering first, then to a ruler drag, then to the
 * editor's pointer. setEditor swaps the session and rebuilds what hangs on it, and the helpers for
 * pointer and overlays count on a session being there.
 */
#include "app/shell/screen/canvas_host.h"

#include <cmath>

#include <QAccessibleWidget>
#include <QApplication>
#include <QInputDevice>
#include <QMouseEvent>
#include <QNativeGestureEvent>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QPainter>
#include <QPointingDevice>

#include "app/base/guarded.h"
#include "app/canvas/gl_paint_device.h"
#include "app/canvas/selection_outline_overlay.h"
#include "app/engine/context/canvas_marks.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/canvas_messages.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/panels/settings_page/action_titles.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/shell/editor/editor_controller.h"
#include "app/shell/screen/pointer_action.h"
#include "app/shell/screen/rig_notice.h"
#include "app/shell/tool_names/tool_names.h"
#include "app/tools/rulers/canvas_rulers.h"
#include "app/tools/rulers/mirror_toggle.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

constexpr double kZoomStep = 1.1;         // of one notch of the wheel
constexpr double kNotch = 120;            // in the wheel's own unit
constexpr double kTrackpadDistance = 40;  // logical pixels that count as a notch

// The rulers take a strip of the same width at the left and at the top, so one number serves both
// axes.
QPointF insetOf(const Viewport& view) { return {view.inset, view.inset}; }

/// How far one event of a wheel or trackpad zooms.
double zoomOf(const QWheelEvent& event) {
    const bool isTrackpad = event.pointingDevice() && event.pointingDevice()->type() == QInputDevice::DeviceType::TouchPad;
    if (isTrackpad) {
        // Without pixel deltas the angle is brought to the same scale: an angle of 60 counts as 60
        // * 40 / 120 = 20 pixels, half a notch, which zooms by the square root of 1.1, about
        // 1.049.
        const double distance =
            event.hasPixelDelta() ? event.pixelDelta().y() : event.angleDelta().y() * kTrackpadDistance / kNotch;
        return std::pow(kZoomStep, distance / kTrackpadDistance);
    }
    const int turn = event.angleDelta().y();
    if (turn == 0) return event.angleDelta().x() == 0 ? 1 : kZoomStep;
    // Divided as a double, so a fine wheel that reports 60 zooms by half a notch instead of being
    // rounded away. A turn of -120 gives 1 / 1.1, which undoes one of 120.
    return std::pow(kZoomStep, turn / kNotch);
}

/// Tells assistive technology what it is.
class AccessibleCanvas final : public QAccessibleWidget {
public:
    explicit AccessibleCanvas(QWidget* canvas) : QAccessibleWidget(canvas, QAccessible::Canvas) {}
    QString text(QAccessible::Text kind) const override {
        return kind == QAccessible::Name ? canvasMessages().canvas() : QAccessibleWidget::text(kind);
    }
};

// Qt asks its factories about objects of other classes too; null leaves those to the next one.
QAccessibleInterface* makeAccessibleCanvas(const QString&, QObject* object) {
    auto* canvas = qobject_cast<CanvasHost*>(object);
    return canvas ? new AccessibleCanvas(canvas) : nullptr;
}

}  // namespace

// The theme and the layers go through showChanges(), which marks the picture as different. When
// the painter asks for another frame, only update() is called, so that paintGL can tell it that
// nothing has changed since.
CanvasHost::CanvasHost(const InputMappingService& bindings, QWidget* parent)
    : QOpenGLWidget(parent),
      bindings_(bindings),
      changes_("CanvasHost", std::chrono::milliseconds(0), [this] { update(); }),
      theme_(listenToAppTheme([this] { showChanges(); })),
      paintAgain_(painter_.listen([this] { update(); })),
      layersRepaint_(layers_.listen([this] { showChanges(); })) {
    QAccessible::installFactory(makeAccessibleCanvas);
    // Must come before the widget is first shown: once its context exists, a new format has no
    // effect.
    setFormat(canvasSurfaceFormat());
    // Without tracking, Qt sends moves only while a button is down, and hovering, the rulers'
    // cursor and the steering of the rig would stop.
    setMouseTracking(true);
}

// Members are destroyed before the base class, which lets go of the context. Its signal from
// initializeGL would then call a painter that is gone, so the link is cut and the painter released
// here, while the context can still be made current.
CanvasHost::~CanvasHost() {
    if (context()) context()->disconnect(this);  // it ends after the painter
    releasePainter();
}

// The order matters: a drag is taken back while editor_ is still the old session, since its tools
// have to cancel it. The old rulers, listeners and notice go before the new session is followed.
// Setting the same session again returns at once and leaves a drag alone.
void CanvasHost::setEditor(EditorController* editor) {
    if (editor == editor_) return;
    takeDragBack();
    editor_ = editor;
    setRulers();
    // Two sessions may have the same revision number. Were the old one kept, paintGL would take
    // the new document for the one already painted and keep its picture.
    painted_.reset();
    document_.clear();
    layers_.stop();
    rigNotice_.reset();
    showChanges();
    if (!editor_) return;

    DocumentState& document = editor_->context().document;
    rigNotice_ = std::make_unique<RigNotice>(editor_->rig(), document.layers, this);
    // The listeners differ in how much they make stale: follow has the layers taken over anew,
    // show only marks the picture as different, and repaint leaves the layers as they are and
    // draws again what lies over them.
    const auto follow = [this] { followLayers(); };
    document_.listen(document.layers, follow);
    document_.listen(document.meshes, follow);
    document_.listen(editor_->rig().status(), follow);
    const auto show = [this] { showChanges(); };
    document_.listen(*editor_, show);
    document_.listen(editor_->tools(), show);
    const auto repaint = [this] { update(); };  // they lie over the layers
    document_.listen(editor_->tools().gizmosChanged(), repaint);
    CanvasMarks& marks = document.part<CanvasMarks>();
    document_.listen(marks.outlinesSelection, repaint);
    document_.listen(marks.highlights, repaint);
    document_.listen(marks.highlighted, repaint);
    // A new session brings no resize event, so its view gets the present size here.
    layOutView();
    followLayers();
}

void CanvasHost::setRulers() {
    rulers_.reset();
    mirrorToggle_.reset();
    if (!editor_) return;
    EditorContext& session = editor_->context();
    rulers_ = std::make_unique<CanvasRulers>(session, *this, [this] { update(); });
    mirrorToggle_ = std::make_unique<MirrorToggle>(
        session,
        boundGestureLabel(bindings_, session.workspace.workspace(), latchAction(ToolLatch::mirror)).value_or(QString()),
        this);
    // The corner where both ruler strips meet: with an inset of 28 the toggle is 28 by 28 pixels.
    const int side = qRound(session.viewport.inset);
    mirrorToggle_->setGeometry(0, 0, side, side);
    // A child that is made after its parent was shown stays hidden until it is shown itself.
    mirrorToggle_->show();
}

/// While a document is loaded, its layers change one by one: the next paint looks at them together.
void CanvasHost::followLayers() {
    layersChanged_ = true;
    // A view that was fitted once is left alone, so edits to the layers don't move it under the
    // user's hands.
    if (!editor_->context().viewport.fitted) fitSoon();
    showChanges();
}

/// In the event loop's next turn: what changes a document may take its time as well.
void CanvasHost::showChanges() {
    // A paint that comes before the request is due takes this flag and cancels the request.
    looksDifferent_ = true;
    changes_.request();
}

// ---- The view ----

void CanvasHost::resizeEvent(QResizeEvent* event) {
    layOutView();
    resizeUnpainted(*this, [&] { QOpenGLWidget::resizeEvent(event); });
}

void CanvasHost::layOutView() {
    if (!editor_) return;
    Viewport& view = editor_->context().viewport;
    // The view is what the rulers leave: 1128 by 728 with an inset of 28 gives 1100 by 700. A
    // widget narrower than the strip gives 0, not a negative size.
    view.setSize({std::max(width() - view.inset, 0.0), std::max(height() - view.inset, 0.0)});
    // Exists whenever editor_ does by now, as setEditor makes the notice before it comes here.
    rigNotice_->setGeometry(rect());
    if (!view.fitted) fitSoon();
}

/// Before the next frame, but after the docks, which come with a document and leave the canvas less room. While another
/// workspace shows there is no room to fit into yet.
void CanvasHost::fitSoon() {
    const auto fit = [this] {
        // Asked when the call runs, not when it is queued: by then the session may be gone, the
        // widget hidden, or the view fitted by an earlier call. A fit that is dropped for a hidden
        // widget is asked for again by showEvent.
        if (editor_ && isVisible() && !editor_->context().viewport.fitted) editor_->fitDocumentInView();
    };
    QMetaObject::invokeMethod(this, fit, Qt::QueuedConnection);
}

void CanvasHost::wheelEvent(QWheelEvent* event) {
    const double factor = zoomOf(*event);
    // zoomAt takes the position in the widget, rulers included, unlike the editor's pointer, which
    // gets it from pointerOf without them.
    if (editor_ && factor != 1) editor_->context().viewport.zoomAt(event->position(), factor);
    // Accepted even when nothing zooms, so that Qt doesn't pass the event on to the parent.
    event->accept();
}

bool CanvasHost::event(QEvent* event) {
    if (event->type() == QEvent::NativeGesture) {
        const auto& gesture = static_cast<QNativeGestureEvent&>(*event);
        if (gesture.gestureType() == Qt::ZoomNativeGesture) {
            // The gesture tells the change since its last event: 0.05 zooms by 1.05. A value of -1
            // or less would shrink the view to nothing or mirror it, so it is dropped.
            const double factor = 1 + gesture.value();
            if (editor_ && factor > 0) editor_->context().viewport.zoomAt(gesture.position(), factor);
            return true;
        }
    }
    return QOpenGLWidget::event(event);
}

// ---- The pointer ----

CanvasPointer CanvasHost::pointerOf(QPointF position, Qt::KeyboardModifiers keys, Qt::MouseButton button) const {
    // Needs an editor. With an inset of 28, (328, 228) in the widget becomes (300, 200) in the
    // view. The action is looked up anew on each call, from the keys held at that moment.
    return {.position = position - insetOf(editor_->context().viewport),
            .keys = keys,
            .action = resolveMouseAction(bindings_.pointerBindings(), button, keys)};
}

/// The first button down has the pointer until all are up.
void CanvasHost::mousePressEvent(QMouseEvent* event) {
    if (QWidget* const focus = QApplication::focusWidget()) focus->clearFocus();  // Delete means what is chosen here
    if (!editor_) return;
    // If the button just pressed is the only one down, no drag can still be going on. One that is
    // left over ends at pointer_, the last known place; without one, endDrag does nothing.
    if (event->buttons() == event->button()) endDrag(pointer_, event->modifiers());  // its release got lost
    if (pressed_ != Qt::NoButton) return;
    pointer_ = event->position();
    // A drag of the rulers leaves pressed_ at NoButton: isDragging() alone tells of it later.
    if (event->button() == Qt::LeftButton && rulers_->press(event->position())) return;
    pressed_ = event->button() == Qt::RightButton ? Qt::RightButton : Qt::LeftButton;
    runGuarded("CanvasHost: press", [&] {
        const CanvasPointer pointer = pointerOf(event->position(), event->modifiers(), pressed_);
        // Settled at the press and kept until the release, so that letting go of a key midway
        // can't send the release to the other kind of drag.
        isSecondary_ = pressed_ == Qt::RightButton && pointer.action != AppAction::panCanvas;
        if (isSecondary_) {
            editor_->pointer().pressSecondary(pointer.position);
        } else {
            // Panning and zooming leave the document alone, so the tracker isn't released for
            // them. For other actions that comes before the tools see the press.
            const bool movesView = pointer.action == AppAction::panCanvas || pointer.action == AppAction::zoomCanvas;
            if (!movesView) editor_->context().part<TrackerRelease>()();
            editor_->pointer().press(pointer);
        }
    });
}

/// Keys that are held for a direction of the rig have the mouse too.
bool CanvasHost::steerRig(QPointF position) {
    // pointer_ moves on whether or not the rig takes the movement, so a key that is pressed later
    // steers from here and not from some older place.
    const QPointF way = position - std::exchange(pointer_, position);
    return editor_->context().part<RigInputState>().applyMouseDelta(way);
}

void CanvasHost::mouseMoveEvent(QMouseEvent* event) {
    if (!editor_) return;
    // Must come before steerRig, which overwrites pointer_: the drag ends where it was last seen,
    // not where the pointer turned up afterwards.
    if (event->buttons() == Qt::NoButton) endDrag(pointer_, event->modifiers());  // its release got lost
    if (steerRig(event->position())) return;
    if (rulers_->isDragging()) return rulers_->move(event->position());
    if (pressed_ == Qt::NoButton) {
        setCursor(rulers_->cursorAt(event->position()).value_or(Qt::ArrowCursor));
        setToolTip(tooltipAt(event->position()));
    }
    runGuarded("CanvasHost: move", [&] {
        const CanvasPointer pointer = pointerOf(event->position(), event->modifiers(), pressed_);
        if (pressed_ == Qt::NoButton) {
            editor_->pointer().hover(pointer);
        } else {
            editor_->pointer().move(pointer);
        }
    });
}

/// The rulers tell how the view is moved: nothing else on the canvas does.
QString CanvasHost::tooltipAt(QPointF position) const {
    const double inset = editor_->context().viewport.inset;
    if (position.x() >= inset && position.y() >= inset) return {};
    for (const PointerBinding& binding : bindings_.pointerBindings())
        if (binding.action == AppAction::panCanvas) return canvasMessages().panCanvasLabel(gestureText(binding));
    return {};
}

void CanvasHost::mouseReleaseEvent(QMouseEvent* event) {
    // A ruler's drag ends with the first release, a tool's only when no button is left down.
    if (editor_ && (rulers_->isDragging() || event->buttons() == Qt::NoButton)) endDrag(event->position(), event->modifiers());
}

void CanvasHost::endDrag(QPointF position, Qt::KeyboardModifiers keys) {
    if (rulers_->isDragging()) return rulers_->release(position);
    // Cleared before the tool runs, so the drag is over even if its release fails or leads back
    // here. The button is kept aside because pointerOf needs it to find the action.
    const Qt::MouseButton button = std::exchange(pressed_, Qt::NoButton);
    if (button == Qt::NoButton) return;
    runGuarded("CanvasHost: release", [&] {
        const CanvasPointer pointer = pointerOf(position, keys, button);
        if (isSecondary_) {
            editor_->pointer().releaseSecondary(pointer.position);
        } else {
            editor_->pointer().release(pointer);
        }
    });
}

void CanvasHost::leaveEvent(QEvent* event) {
    QOpenGLWidget::leaveEvent(event);
    if (editor_ && editor_->tools().active()) editor_->tools().active()->pointerLeft();
}

void CanvasHost::showEvent(QShowEvent* event) {
    QOpenGLWidget::showEvent(event);
    update();  // with its parent, the last picture is shown again
    // The size or the document may have changed while it was hidden, and fits asked for then were
    // dropped.
    layOutView();
}

void CanvasHost::hideEvent(QHideEvent* event) {
    takeDragBack();
    QOpenGLWidget::hideEvent(event);
}

/// Of a drag whose release won't come here any more.
void CanvasHost::takeDragBack() {
    if (rulers_) rulers_->letGo();
    // pressed_ is cleared even without a session. When nothing was pressed, the tools' edits are
    // left alone.
    if (std::exchange(pressed_, Qt::NoButton) == Qt::NoButton || !editor_) return;
    editor_->tools().cancelEdits();
    editor_->pointer().reset();
}

// ---- Painting ----

void CanvasHost::initializeGL() {
    // Direct, because the painter's resources can be freed only while the context still lives; a
    // queued call would come too late. Connected here because each new context runs initializeGL
    // again.
    connect(context(), &QOpenGLContext::aboutToBeDestroyed, this, [this] { releasePainter(); }, Qt::DirectConnection);
    // Once the window is there, so that the first document finds the painter ready.
    const auto prepare = [this] {
        // This runs outside paintGL, where the context can't be counted on to be current.
        makeCurrent();
        painter_.prepare(size() * devicePixelRatio());
        doneCurrent();
    };
    connect(this, &QOpenGLWidget::frameSwapped, this, prepare, Qt::SingleShotConnection);
}

void CanvasHost::releasePainter() {
    // A canvas that was never shown has no context, and so nothing to free.
    if (!context()) return;
    makeCurrent();
    painter_.release();
    doneCurrent();
}

void CanvasHost::paintGL() {
    const QColor ground = appThemeTokens().colors.bgViewport;
    QOpenGLFunctions& gl = *context()->functions();
    gl.glClearColor(float(ground.redF()), float(ground.greenF()), float(ground.blueF()), 1);
    gl.glClear(GL_COLOR_BUFFER_BIT);
    const LayerModel* const layers = editor_ ? &editor_->context().document.layers : nullptr;
    const std::optional<int> shown =
        layers && layers->document() ? std::optional(layers->documentRevision()) : std::nullopt;
    // A new revision makes the painter forget: 3 painted and 4 shown does, 3 and 3 doesn't.
    // Without a document both sides may be empty and equal, hence the second condition.
    if (std::exchange(painted_, shown) != shown || !shown) painter_.forgetDocument();
    if (!shown) return;

    runGuarded("CanvasHost: paint", [&] {
        LayerViewSource& source = editor_->rig().canvasSource();
        // Paints that return above leave the flag set, so the first paint that shows a document
        // still takes its layers over, once for however many changes came before.
        if (std::exchange(layersChanged_, false)) layers_.follow(source);
        // Taken before painting, so a change that is signalled meanwhile sets it again for the
        // next frame.
        const bool looksDifferent = std::exchange(looksDifferent_, false);
        changes_.cancel();  // here they are

        static const QString kPaint = QStringLiteral("paint");
        const Viewport& view = editor_->context().viewport;
        const double ratio = devicePixelRatio();
        // The transform goes from the document to the view, past the rulers, then to device
        // pixels. If the view puts a point at (550, 350), an inset of 28 makes it (578, 378), and
        // a ratio of 2 makes it (1156, 756).
        painter_.paint(source, {.pixels = size() * ratio,
                                .transform = view.transform() * QTransform::fromTranslate(view.inset, view.inset) *
                                             QTransform::fromScale(ratio, ratio),
                                .mayTakeSteps = true,
                                .isUnchanged = !looksDifferent,
                                .onLayerPainted = [this](int layer, double milliseconds) {
                                    editor_->timings().recordLayerCost(kPaint, layer, milliseconds);
                                }});
        paintOverlays();
    });
}

void CanvasHost::paintOverlays() {
    const Viewport& view = editor_->context().viewport;
    ToolManager& tools = editor_->tools();
    std::vector<CanvasTool*> shown = tools.overlays();
    if (tools.active()) {
        // Taken out and put back at the end, the active tool paints over the other overlays, and
        // just once even if it was among them. The marquee follows, over every tool.
        std::erase(shown, tools.active());
        shown.push_back(tools.active());
    }
    shown.push_back(&tools.marquee());
    std::vector<CanvasOverlay> overlays;
    for (CanvasTool* tool : shown) overlays.push_back([tool](QPainter& painter) { tool->paint(painter); });

    GlPaintDevice surface(*this);
    QPainter painter(&surface);
    painter.setRenderHint(QPainter::Antialiasing);
    // Lets the tools paint in the document's own coordinates. The device ratio that paintGL works
    // in has no part here.
    painter.setWorldTransform(view.transform() * QTransform::fromTranslate(view.inset, view.inset));
    paintSelectionOutlineOverlay(painter, editor_->context().document, overlays, !tools.active());
    // Last, so that the rulers cover overlays that reach into their strips.
    rulers_->paint(painter);
}

}  // namespace quillo
