/*
 * Solves the damped spring equation in closed form, so a step of any length gives the exact motion
 * instead of an approximation. The damping ratio picks one of three formulas, each filling the
 * same matrix.
 */
#include "native/core/softbody/damped_spring.h"

#include <cmath>

namespace Vantor::Core {

Matrix2 dampedSpringMotion(double omega, double dampingRatio, double seconds) {
    const double decay = dampingRatio * omega;
    double xx, xy, yx, yy;
    // The other two formulas divide by a term that goes to 0 as the ratio nears 1, so a narrow
    // band around 1 has its own. Outside it omega must be above 0 for the same reason.
    if (std::abs(dampingRatio - 1) < 1e-4) {
        const double fade = std::exp(-decay * seconds), turn = decay * seconds;
        xx = (1 + turn) * fade;
        xy = seconds * fade;
        yx = -decay * turn * fade;
        yy = (1 - turn) * fade;
    } else if (dampingRatio < 1) {
        const double swing = omega * std::sqrt(1 - dampingRatio * dampingRatio);
        const double fade = std::exp(-decay * seconds);
        const double cosine = fade * std::cos(swing * seconds), sine = fade * std::sin(swing * seconds) / swing;
        xx = cosine + decay * sine;
        xy = sine;
        yx = -omega * omega * sine;
        yy = cosine - decay * sine;
    } else {
        const double fast = -decay - omega * std::sqrt(dampingRatio * dampingRatio - 1);
        // Subtracting two nearly equal numbers would lose digits at high ratios. With omega 4 and
        // ratio 1.25, fast is -5 - 3 = -8 and slow is 16 / -8 = -2.
        const double slow = omega * omega / fast;  // the product of both rates is omega squared
        const double fastFade = std::exp(fast * seconds), slowFade = std::exp(slow * seconds);
        xy = (fastFade - slowFade) / (fast - slow);
        xx = slowFade - slow * xy;
        yy = (fast * fastFade - slow * slowFade) / (fast - slow);
        yx = slow * (slowFade - yy);
    }
    return {float(xx), float(xy), float(yx), float(yy)};
}

}  // namespace Vantor::Core
