#pragma once

#include <QAbstractScrollArea>

#include "app/ui/view/view.h"

namespace quillo {

/// A frameless window on something larger, which scrolls as far as it must to show the control that
/// takes the keyboard focus.
class ScrollBase : public QAbstractScrollArea {
public:
    explicit ScrollBase(QWidget* parent);
    void reveal(const QRect& area);  // in the viewport's coordinates
    QSize minimumSizeHint() const override { return {0, 0}; }

protected:
    bool focusNextPrevChild(bool next) override;
};

/// Scrolls whatever it lies in until it is seen.
void bringIntoSight(const QWidget* control);

enum class ScrollAxis : std::uint8_t { Vertical, Horizontal };

/// The innermost list around what has the focus in a panel, such as a row that was just tapped; else the panel.
QWidget* listWithFocus(QWidget* panel);

/// Shows one child at the size that it wishes along the axis, at least as large as the room that
/// there is; across the axis the child fills the room.
View scrolling(View child);
/// A strip that scrolls sideways has no bar: where it goes on, it fades into its ground.
View scrolling(ScrollAxis axis, View child, QColor ground = {});

}  // namespace quillo
