#pragma once

#include <vector>

#include "app/ui/kit/control.h"
#include "app/ui/kit/painting.h"

namespace quillo {

/// Something painted that tells where it is pressed and dragged, as the fields of a colour picker.
class KTouchPad final : public KControl {
    Q_OBJECT

public:
    struct Props {
        double height = 0;
        Painting painter = {};
        Callback<void(QPointF position, QSizeF size)> onPoint = {};
        Callback<void()> onEnd = {};
        QString label = {};                            // for assistive technology
        std::optional<double> fraction = {};           // its value, where it has one
        Callback<void(QPoint direction)> onStep = {};  // an arrow key: (1, 0) is right, (0, 1) is down
    };

    explicit KTouchPad(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool needsKey(const QKeyEvent& key) const override;
    void keyPressEvent(QKeyEvent* event) override;
    double focusRadius() const override { return 0; }

private:
    void tell(const QPointF& position);

    Props props_;
};

/// Where a pointer on a square pad is, from -1 to 1 on both axes; y grows downwards.
QPointF normaliseJoystickPosition(QPointF position, double side);

/// Two values at once, each from -1 to 1: a knob in a square. The arrow keys move it too, and Escape takes a drag
/// back.
class KStickPad final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QPointF value = {};
        double reach = 0;                   // a circle around the middle, as a share of the half side; 0: none
        std::optional<QPointF> ghost = {};  // a second, quiet point: where the value comes from or goes to
        bool active = false;                // lit while it has an effect
        Callback<void()> onStart = {};      // before the first change of a drag: the time to remember what was
        Callback<void(QPointF)> onChanged = {};
        Callback<void()> onEnd = {};  // of the drag, also when it is broken off
        QString label = {};           // for assistive technology; the tooltip when left out
        QString tooltip = {};
        std::optional<double> side = {};  // the theme's when left out

        bool operator==(const Props&) const = default;
    };

    explicit KStickPad(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool needsKey(const QKeyEvent& key) const override;
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void moveTo(const QPointF& position);
    void end();

    Props props_;
    std::optional<QPointF> dragStart_;  // the value before the drag
};

/// Points in a square of 0 to 1, y upwards, of which one at a time can be dragged. Escape takes the drag back.
class KPointPad final : public KControl {
    Q_OBJECT

public:
    struct Point {
        double x = 0;
        double y = 0;
        QString label = {};

        bool operator==(const Point&) const = default;
    };
    struct Props {
        std::vector<Point> points = {};
        Callback<void(int index, QPointF position)> onMove = {};
        Callback<void(int index)> onEnd = {};
        QString xLabel = {};  // what grows to the right, and what upwards
        QString yLabel = {};
        double scaleStrip = 0;  // along the left edge, as a share of the width: the
                                // range that means "off"
        QString stripLabel = {};
        QColor color = {};      // of the points; the accent when left out
        int selected = -1;
        QString label = {};  // for assistive technology

        bool operator==(const Props&) const = default;
    };

    explicit KPointPad(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override { return {200, 150}; }
    QSize minimumSizeHint() const override { return {60, 60}; }

protected:
    void paint(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool needsKey(const QKeyEvent& key) const override;
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QPointF onPad(const Point& point) const;
    std::optional<int> pointNear(const QPointF& position) const;
    void end();

    Props props_;
    std::optional<int> dragged_;
    QPointF dragStart_;  // where the point was
    int focused_ = 0;  // what the arrow keys move
};

}  // namespace quillo
