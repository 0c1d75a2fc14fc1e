#pragma once

#include <vector>

#include <QString>

namespace quillo {

/// The next larger of 1, 2, 5 and 10 times a power of ten; 1 for nothing and less.
double niceStep(double atLeast);

struct RulerTick {
    double position = 0;  // pixels of the screen, from the ruler's beginning
    QString label{};      // only on every fifth
};

/// What stands on a ruler of this length. `origin` is where the document's 0 lies on it.
std::vector<RulerTick> rulerTicks(double zoom, double origin, double length);

}  // namespace quillo
