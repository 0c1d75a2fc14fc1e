#pragma once

#include <memory>
#include <optional>

#include <QEnterEvent>
#include <QOpenGLWidget>

#include "app/base/subscription.h"
#include "app/base/timers.h"
#include "app/canvas/document_canvas_painter.h"
#include "app/canvas/repaint_signal.h"

namespace quillo {

class EditorController;
class CanvasRulers;
class InputMappingService;
struct CanvasPointer;

/// Shows the document of an editing session, moves its view, and gives the pointer to its tools.
class CanvasHost final : public QOpenGLWidget {
    Q_OBJECT

public:
    explicit CanvasHost(const InputMappingService& bindings, QWidget* parent = nullptr);
    ~CanvasHost() override;

    /// Null shows nothing. The session must be taken away before it ends.
    void setEditor(EditorController* editor);

private:
    void initializeGL() override;
    void paintGL() override;
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void enterEvent(QEnterEvent* event) override { pointer_ = event->position(); }
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    void layOutView();
    void fitSoon();
    void followLayers();
    void showChanges();
    void releasePainter();
    void paintOverlays();
    void setRulers();
    void takeDragBack();
    QString tooltipAt(QPointF position) const;
    bool steerRig(QPointF position);
    void endDrag(QPointF position, Qt::KeyboardModifiers keys);
    CanvasPointer pointerOf(QPointF position, Qt::KeyboardModifiers keys, Qt::MouseButton button) const;

    const InputMappingService& bindings_;
    EditorController* editor_ = nullptr;
    Qt::MouseButton pressed_ = Qt::NoButton;  // as the bindings count: right, or left for all others

    QPointF pointer_;
    bool isSecondary_ = false;                // the right one, unless it pans

    std::unique_ptr<CanvasRulers> rulers_;
    std::unique_ptr<QWidget> mirrorToggle_;
    std::unique_ptr<QWidget> rigNotice_;

    DocumentCanvasPainter painter_;
    RepaintSignal layers_;
    bool layersChanged_ = false;
    bool looksDifferent_ = false;  // since the last paint
    Debouncer changes_;
    std::optional<int> painted_;  // the document revision of the last paint
    Subscription theme_;
    Subscription paintAgain_;
    Subscription layersRepaint_;
    ListenerScope document_;
};

}  // namespace quillo
