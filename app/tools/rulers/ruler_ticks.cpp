/*
 * Works out where a ruler's ticks stand and what they say, with a step that grows as the zoom
 * shrinks so that labels keep their distance.
 */
#include "app/tools/rulers/ruler_ticks.h"

#include <cmath>

namespace quillo {

namespace {

constexpr double kLabelDistance = 60;  // at least, in pixels of the screen
constexpr int kMinorTicks = 5;

QString labelOf(double value) {
    const bool isWhole = std::abs(value - std::round(value)) < 1e-9;
    // Adding 0.0 turns negative zero into zero, so that no label reads "-0".
    return QString::number(isWhole ? std::round(value) + 0.0 : value, 'f', isWhole ? 0 : 1);
}

}  // namespace

double niceStep(double atLeast) {
    if (!(atLeast > 0)) return 1;
    const double power = std::pow(10, std::floor(std::log10(atLeast)));
    // For 240 the power is 100 and the ratio 2.4, so the step is 500.
    const double ratio = atLeast / power;
    return power * (ratio <= 1 ? 1 : ratio <= 2 ? 2 : ratio <= 5 ? 5 : 10);
}

std::vector<RulerTick> rulerTicks(double zoom, double origin, double length) {
    std::vector<RulerTick> ticks;
    if (!(zoom > 0) || !(length > 0)) return ticks;
    const double minor = niceStep(kLabelDistance / zoom) / kMinorTicks;
    // At zoom 1, origin 30 and length 260 the ticks are 20 apart and run from -1 to 11, which is
    // 10 to 250 pixels.
    const auto first = qint64(std::ceil(-origin / zoom / minor)), last = qint64(std::floor((length - origin) / zoom / minor));
    for (qint64 i = first; i <= last; ++i)
        ticks.push_back({double(i) * minor * zoom + origin, i % kMinorTicks == 0 ? labelOf(double(i) * minor) : QString()});
    return ticks;
}

}  // namespace quillo
