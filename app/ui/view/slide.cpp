/*
 * Scrolls an area sideways by half its viewport, animating the horizontal bar's value.
 */
#include "app/ui/view/slide.h"

#include <QAbstractScrollArea>
#include <QPropertyAnimation>
#include <QScrollBar>

namespace quillo {

void slideByHalf(QAbstractScrollArea& area, bool right) {
    QScrollBar* const bar = area.horizontalScrollBar();
    const int way = area.viewport()->width() / 2;
    // From 30, with a viewport 200 wide, a slide to the left aims at -70 and stops at a minimum of
    // 0.
    const int end = std::clamp(bar->value() + (right ? way : -way), bar->minimum(), bar->maximum());
    if (end == bar->value()) return;
    auto* const slide = new QPropertyAnimation(bar, "value", bar);
    QEasingCurve slowingDown(QEasingCurve::BezierSpline);
    slowingDown.addCubicBezierSegment({0, 0}, {0.58, 1}, {1, 1});
    slide->setEasingCurve(slowingDown);
    slide->setDuration(150);
    slide->setEndValue(end);
    slide->start(QAbstractAnimation::DeleteWhenStopped);
}

}  // namespace quillo
