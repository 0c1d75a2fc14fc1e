/*
 * Mixes colours by weight of their alpha and fades a fill with that. next() belongs in painting:
 * it takes the target, gives the colour of the moment and asks for another repaint until the
 * target is reached.
 */
#include "app/ui/kit/fading_color.h"

#include <algorithm>

#include <QTimer>
#include <QWidget>

namespace quillo {

QColor mixColors(const QColor& from, const QColor& to, double fraction) {
    const double a = from.alphaF() * (1 - fraction);
    const double b = to.alphaF() * fraction;
    if (a + b <= 0) return QColor(0, 0, 0, 0);
    // Red fading to transparent black is at half time still pure red with alpha 0.5, since black
    // weighs nothing.
    const auto mix = [&](double x, double y) { return std::clamp((x * a + y * b) / (a + b), 0.0, 1.0); };
    return QColor::fromRgbF(float(mix(from.redF(), to.redF())), float(mix(from.greenF(), to.greenF())),
                            float(mix(from.blueF(), to.blueF())), float(std::min(1.0, a + b)));
}

QColor withOpacity(QColor color, double opacity) {
    color.setAlphaF(float(color.alphaF() * opacity));
    return color;
}

QColor FadingColor::now() const {
    const double fraction = clock_.isValid() ? double(clock_.elapsed()) / duration_ : 1.0;
    return fraction >= 1 ? to_ : mixColors(from_, to_, fraction);
}

QColor FadingColor::next(const QColor& target) {
    const QColor color = target.isValid() ? target : QColor(0, 0, 0, 0);
    if (!to_.isValid()) {
        to_ = color;
    } else if (to_ != color) {
        // Taken before to_ changes, so a change in mid-fade starts from the colour on screen.
        from_ = now();
        to_ = color;
        clock_.start();
    }
    const QColor shown = now();
    if (shown != to_) QTimer::singleShot(15, owner_, qOverload<>(&QWidget::update));
    return shown;
}

}  // namespace quillo
