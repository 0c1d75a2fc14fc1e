// The two geometric questions behind a Delaunay triangulation, answered exactly: an ordinary
// floating-point estimate decides nearly always, and exact arithmetic the cases too close to call.
#pragma once

#include <cmath>

namespace Vantor::Core {

struct PlanePoint {
    double x = 0;
    double y = 0;

    friend bool operator==(const PlanePoint&, const PlanePoint&) = default;
};

// Coordinates up to this magnitude keep every product below within the range of a double.
inline constexpr double kLargestCoordinate = 1e60;

// Positive when a, b, c turn counter-clockwise (y upwards), negative when clockwise, 0 on one line.
double orientation(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c);

// Positive when d lies inside the circle through a, b, c, negative outside, 0 on it, for a, b, c
// counter-clockwise. Quickest when d is close to the others.
double insideCircle(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c, const PlanePoint& d);

namespace Detail {

double exactOrientation(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c);
double exactInsideCircle(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c, const PlanePoint& d);

inline constexpr double kRoundingUnit = 0x1p-53;
// First-order bounds on the estimates' errors, relative to the sum of their terms' magnitudes, are
// 3 and 11 rounding units; one more covers the higher orders.
inline constexpr double kOrientationError = 4 * kRoundingUnit;
inline constexpr double kInsideCircleError = 12 * kRoundingUnit;

}  // namespace Detail

inline double orientation(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c) {
    const double left = (a.x - c.x) * (b.y - c.y);
    const double right = (a.y - c.y) * (b.x - c.x);
    const double estimate = left - right;
    if (std::abs(estimate) > Detail::kOrientationError * (std::abs(left) + std::abs(right))) return estimate;
    return Detail::exactOrientation(a, b, c);
}

inline double insideCircle(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c, const PlanePoint& d) {
    const double ax = a.x - d.x, ay = a.y - d.y;
    const double bx = b.x - d.x, by = b.y - d.y;
    const double cx = c.x - d.x, cy = c.y - d.y;
    const double bxcy = bx * cy, cxby = cx * by;
    const double cxay = cx * ay, axcy = ax * cy;
    const double axby = ax * by, bxay = bx * ay;
    const double aLift = ax * ax + ay * ay;
    const double bLift = bx * bx + by * by;
    const double cLift = cx * cx + cy * cy;
    const double estimate = aLift * (bxcy - cxby) + bLift * (cxay - axcy) + cLift * (axby - bxay);
    const double magnitude = aLift * (std::abs(bxcy) + std::abs(cxby)) + bLift * (std::abs(cxay) + std::abs(axcy)) +
                             cLift * (std::abs(axby) + std::abs(bxay));
    if (std::abs(estimate) > Detail::kInsideCircleError * magnitude) return estimate;
    return Detail::exactInsideCircle(a, b, c, d);
}

}  // namespace Vantor::Core
