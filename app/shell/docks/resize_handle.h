/*
 * A narrow widget that reports how far it is dragged along one axis, and calls a press that never
 * passed the threshold a tap.
 */
#pragma once

#include <functional>

#include <QWidget>

namespace quillo {

/// The edge between two docks, which the artist drags.
class ResizeHandle final : public QWidget {
public:
    // The strip that takes the mouse; the painted line is only two pixels of it.
    static constexpr int kThickness = 10;

    struct Actions {
        // `dragged` and `released` are called without a check and must be set; `tapped` may stay
        // empty.
        std::function<void(int delta)> dragged;  // since the last call
        std::function<void()> released;
        std::function<void()> tapped = {};
    };
    ResizeHandle(Qt::Orientation moves, Actions actions, QWidget* parent);

protected:
    void paintEvent(QPaintEvent* event) override;
    void enterEvent(QEnterEvent*) override { update(); }
    void leaveEvent(QEvent*) override { update(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int along(const QMouseEvent& event) const;

    const Qt::Orientation moves_;
    const Actions actions_;
    // Where the last reported step ended; empty while no press is live.
    std::optional<int> last_;
    bool moved_ = false;
};

}  // namespace quillo
