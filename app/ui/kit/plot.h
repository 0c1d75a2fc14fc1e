#pragma once

#include <QBasicTimer>

#include "app/ui/kit/control.h"
#include "app/ui/kit/painting.h"
#include "app/ui/kit/wheel_steps.h"
#include "app/ui/view/live.h"

namespace quillo {

/// Where something was done on a plot.
struct PlotPoint {
    QPointF at;  // pixels from the top left corner
    QSizeF size;
    Qt::KeyboardModifiers modifiers = {};

    /// The place as shares of the width and height, y downwards, within the plot.
    QPointF share() const;
    bool isNear(const QPointF& share, double pixels) const;
};

/// A painted area with gestures: a curve, a strip of marks, a direction pad. The panel paints it (see
/// app/ui/charts) and answers what is done on it.
///
/// A press that hardly moves is a tap; a drag begins at the place of its press. Turns of the wheel and
/// arrow keys that follow each other are one change, between onStepsStart and onStepsEnd. Escape takes back
/// an open drag or steps: then the Cancel callback comes in place of the End.
class KPlot final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // its name for assistive technology
        QString tooltip = {};
        Live<Painting> painting = {};
        Live<QString> valueText = {};  // what assistive technology says of its state
        QSize size = {};               // that it wishes; without one it fills the room it is given
        bool square = false;           // takes the largest square in its room, at the top left
        std::function<Qt::CursorShape(PlotPoint)> cursorAt = {};

        Callback<void(PlotPoint)> onDragStart = {};
        Callback<void(PlotPoint)> onDrag = {};
        Callback<void()> onDragEnd = {};
        Callback<void()> onDragCancel = {};

        Callback<void(PlotPoint)> onTap = {};
        Callback<void(PlotPoint)> onDoubleTap = {};  // with it, both taps of a double tap come as onTap too
        Callback<void(PlotPoint)> onSecondaryTap = {};

        Callback<void()> onStepsStart = {};
        Callback<void(PlotPoint, int)> onWheel = {};                     // notches, down is positive
        Callback<void(QPointF, Qt::KeyboardModifiers)> onArrowKey = {};  // (±1, 0) or (0, ±1), y downwards
        Callback<void()> onStepsEnd = {};
        Callback<void()> onStepsCancel = {};
        Callback<void()> onDelete = {};  // the Delete key

        Callback<void(std::optional<PlotPoint>)> onHover = {};  // none: the pointer left
    };

    explicit KPlot(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    double focusRadius() const override { return 0; }
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    PlotPoint pointAt(const QPointF& position, Qt::KeyboardModifiers modifiers) const;
    QSizeF area() const;
    bool canDrag() const { return props_.onDragStart || props_.onDrag; }
    void step(const std::function<void()>& tell);
    void endSteps(bool keep);
    void endDrag(bool keep);

    Props props_;
    LiveValue<Painting> painting_{[this] { update(); }};
    LiveValue<QString> valueText_{[this] { refresh(); }};
    std::optional<QPointF> press_;
    bool dragging_ = false;
    bool stepping_ = false;
    QBasicTimer pause_;
    WheelSteps wheel_;
};

}  // namespace quillo
