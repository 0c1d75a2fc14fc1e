#pragma once

#include <algorithm>
#include <chrono>

#include <QApplication>
#include <QWheelEvent>
#include <QWidget>

namespace quillo {

/// Turns the wheel over a shown panel again and again. The longest time until what one turn changed is painted, in
/// milliseconds.
inline double longestScroll(QWidget& panel, int turns = 100) {
    using Clock = std::chrono::steady_clock;
    double longest = 0;
    const QPointF place = QRectF(panel.rect()).center();
    for (int i = 0; i < turns; ++i) {
        const auto start = Clock::now();
        QWidget* const below = panel.childAt(place.toPoint());
        QWidget* const target = below ? below : &panel;
        QWheelEvent turn(target->mapFrom(&panel, place), panel.mapToGlobal(place), {}, {0, -360}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(target, &turn);
        QApplication::processEvents();
        panel.grab();
        if (i > 0) longest = std::max(longest, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return longest;
}

}  // namespace quillo
