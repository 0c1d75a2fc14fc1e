/*
 * Evaluates a piecewise linear curve in both directions, cuts it into stretches of equal travel,
 * and edits its stops. The lookups walk the stops from left to right and rely on ascending x.
 * addStop and shapeRange leave the stops in that order; after writing to the stops directly, call
 * sortStops before the next lookup.
 */
#include "app/animation/model/clips/timing_curve.h"

#include <algorithm>
#include <cmath>

#include "app/base/json_points.h"

namespace quillo {

namespace {

bool isBefore(QPointF a, QPointF b) { return a.x() < b.x(); }

double clampToUnit(double value) { return std::clamp(value, 0.0, 1.0); }

}  // namespace

// Flat before the first stop and after the last. With (0, 0), (0.5, 0.2), (1, 1), x = 0.75 gives
// 0.2 + 0.25 / 0.5 * 0.8 = 0.6.
double TimingCurve::valueAt(double x) const {
    x = clampToUnit(x);
    if (stops.empty()) return x;
    if (x <= stops.front().x()) return stops.front().y();
    for (std::size_t i = 1; i < stops.size(); ++i) {
        const QPointF from = stops[i - 1], to = stops[i];
        // What passes here has to.x() > x >= from.x(), so the division below never meets a zero
        // width.
        if (to.x() <= x) continue;  // of two stops in one place the right one counts
        return from.y() + (x - from.x()) / (to.x() - from.x()) * (to.y() - from.y());
    }
    return stops.back().y();
}

double TimingCurve::positionOf(double y) const {
    if (stops.empty()) return clampToUnit(y);
    if (y <= stops.front().y()) return stops.front().x();
    for (std::size_t i = 1; i < stops.size(); ++i) {
        const QPointF from = stops[i - 1], to = stops[i];
        // Takes rising segments only, which also keeps the divisor above zero.
        if (from.y() < y && y <= to.y()) return from.x() + (y - from.y()) / (to.y() - from.y()) * (to.x() - from.x());
    }
    return 1;
}

double TimingCurve::inverse(double y) const {
    constexpr int kSteps = 200;
    // Rounds up to a sample: on the straight line y = 0.5012 gives 0.505.
    for (int i = 0; i < kSteps; ++i)
        if (const double x = double(i) / kSteps; valueAt(x) >= y) return x;
    return 1;
}

std::vector<double> TimingCurve::arcLengthTable(int count) const {
    constexpr int kSteps = 800;
    constexpr double kFlat = 1e-9;
    std::vector<double> steps(kSteps);
    double total = 0;
    double before = valueAt(0);
    for (int i = 0; i < kSteps; ++i) {
        const double after = valueAt(double(i + 1) / kSteps);
        // Falling counts as travel too, so a curve that goes up and back down covers both ways.
        steps[i] = std::abs(after - before);
        total += steps[i];
        before = after;
    }

    std::vector<double> positions{0};
    if (total > kFlat) {
        double travelled = 0;
        int next = 1;
        for (int i = 0; i < kSteps; ++i) {
            travelled += steps[i];
            // One steep step can pass several marks and then adds the same time repeatedly, which
            // keeps the table at count + 1 entries. The last mark is left to the closing 1.
            for (; next < count && travelled >= total * next / count; ++next)
                positions.push_back(double(i + 1) / kSteps);
        }
    }
    positions.push_back(1);
    return positions;
}

void TimingCurve::sortStops() { std::stable_sort(stops.begin(), stops.end(), isBefore); }

int TimingCurve::addStop(QPointF stop) {
    // Lands behind stops with the same x, so the new one counts from there on.
    const auto index = std::upper_bound(stops.begin(), stops.end(), stop, isBefore) - stops.begin();
    stops.insert(stops.begin() + index, stop);
    return int(index);
}

void TimingCurve::shapeRange(double from, double to, std::span<const QPointF> shape) {
    constexpr double kSamePlace = 1e-9;
    from = clampToUnit(from);
    to = clampToUnit(to);
    if (to <= from || shape.size() < 2) return;
    // Read before the stops between are erased, since that would change both values.
    const QPointF start(from, valueAt(from)), end(to, valueAt(to));
    const auto isStop = [&](double x) {
        return std::any_of(stops.begin(), stops.end(),
                           [&](QPointF stop) { return std::abs(stop.x() - x) <= kSamePlace; });
    };

    std::erase_if(stops, [&](QPointF stop) { return from < stop.x() && stop.x() < to; });
    if (!isStop(from)) stops.push_back(start);
    if (!isStop(to)) stops.push_back(end);
    for (const QPointF point : shape) {
        const double x = clampToUnit(point.x()), y = clampToUnit(point.y());
        // Points at x 0 or 1 are skipped because the ends already stand. For a range 0.2 to 0.6
        // with values 0.1 and 0.5, the point (0.5, 0.25) becomes (0.4, 0.2).
        if (x > 0 && x < 1) stops.emplace_back(from + x * (to - from), start.y() + y * (end.y() - start.y()));
    }
    sortStops();
}

Json timingCurveToJson(const TimingCurve& curve) {
    Json json = Json::object();
    json["p"] = pointsToFlat(curve.stops);
    return json;
}

TimingCurve JsonReader<TimingCurve>::read(const Json& json) {
    const Json& numbers = JsonRecord(json).list("p");
    if (numbers.empty()) return {};
    return {pointsFromFlat(numbers)};
}

std::vector<QPointF> easingPreviewPoints(const std::function<double(double)>& easing) {
    constexpr int kSteps = 8;
    std::vector<QPointF> points;
    for (int i = 0; i <= kSteps; ++i) {
        const double x = double(i) / kSteps;
        points.emplace_back(x, clampToUnit(easing(x)));
    }
    return points;
}

}  // namespace quillo
