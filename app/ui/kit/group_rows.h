/*
 * Declares two rows that stand for groups, one a mere heading and one that can be chosen and
 * folded. Both keep their props as one comparable value, so that setProps can skip the refresh
 * when nothing has changed. Their height follows from their width, and the private rectangles
 * serve measuring, painting and, for the chevron, the mouse.
 */
#pragma once

#include "app/ui/kit/control.h"

namespace quillo {

/// The heading of a group of rows, with their number.
class KGroupHeaderRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        int count = 0;
        bool indented = false;

        bool operator==(const Props&) const = default;
    };

    explicit KGroupHeaderRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Heading, .label = props_.title}; }
    // The 160 is only a proposal; at another width the layout asks heightForWidth again.
    QSize sizeHint() const override { return {160, heightForWidth(160)}; }
    QSize minimumSizeHint() const override { return {60, 0}; }
    int heightForWidth(int width) const override;

protected:
    void paint(QPainter& painter) override;

private:
    // Gives the title's left edge and width with a height of zero, as heightForWidth needs it
    // before there is a height.
    QRectF titleRect(int width) const;

    Props props_;
};

/// A row that stands for a group: it can be chosen, and its chevron (or the left and right arrow keys)
/// folds and unfolds it.
class KCollapsibleGroupRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        int count = 0;
        bool collapsed = false;
        bool selected = false;
        Callback<void()> onTap = {};
        Callback<void()> onToggle = {};

        // The callbacks are compared too, so a changed callback counts as a change of the props.
        bool operator==(const Props&) const = default;
    };

    explicit KCollapsibleGroupRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override { return {160, heightForWidth(160)}; }
    QSize minimumSizeHint() const override { return {60, 0}; }
    int heightForWidth(int width) const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    double focusRadius() const override { return 0; }

private:
    QRectF chevronRect() const;
    QRectF titleRect(int width) const;

    Props props_;
    // Set by a press and used up by tapped().
    bool pressedChevron_ = false;
    // Needs the row itself, which it repaints while a fade is running.
    FadingColor fill_{this};
};

}  // namespace quillo
