#pragma once

#include <set>

#include "app/ui/kit/control.h"

namespace quillo {

/// The base of pads whose knob springs back to the middle: they tell which way and how far it is pushed,
/// for as long as it is held. The arrow keys push it all the way.
class KStickControl : public KControl {
    Q_OBJECT

public:
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    struct Calls {
        Callback<void()> start = {};
        Callback<void(QPointF)> pushed = {};  // within the unit circle, down is positive
        Callback<void()> end = {};
    };

    KStickControl(bool upright, QWidget* parent);
    void setStick(QString label, const QString& tooltip, Calls calls);

    void paint(QPainter& painter) override;
    void paintFocused(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QRectF pad() const;
    void follow(const QPointF& position);
    void followKeys();
    void push(QPointF offset);
    void release();

    bool upright_;
    QString label_;
    Calls calls_;
    QPointF offset_;
    bool held_ = false;
    std::set<int> keys_;
};

/// Pushes in every direction.
class KVectorPad final : public KStickControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        QString tooltip = {};
        Callback<void()> onStart = {};           // before the first push
        Callback<void(QPointF)> onChanged = {};  // within the unit circle, up is negative
        Callback<void()> onEnd = {};             // after it has sprung back and told (0, 0)
    };

    explicit KVectorPad(QWidget* parent = nullptr) : KStickControl(false, parent) {}
    void setProps(Props next);
};

/// Pushes up and down.
class KAxisPad final : public KStickControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        QString tooltip = {};
        Callback<void()> onStart = {};
        Callback<void(double)> onChanged = {};  // -1 to 1, up is positive
        Callback<void()> onEnd = {};
    };

    explicit KAxisPad(QWidget* parent = nullptr) : KStickControl(true, parent) {}
    void setProps(Props next);
};

}  // namespace quillo
