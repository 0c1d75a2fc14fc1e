#pragma once

#include <functional>
#include <span>
#include <vector>

#include <QPointF>

#include "app/base/json_record.h"

namespace quillo {

/// A line through points of the unit square that bends time: x is the share of playing time, y the
/// share of the way that is reached by then. Transitions into expressions use it the same way.
struct TimingCurve {
    std::vector<QPointF> stops{{0, 0}, {1, 1}};  // by ascending x

    double valueAt(double x) const;

    /// Where the curve first reaches y, exactly; 1 when it stays below.
    double positionOf(double y) const;
    /// The same to the next 1/200, for thresholds.
    double inverse(double y) const;

    /// Playing times from 0 to 1 between which the value always moves by the same amount, `count` steps
    /// in all. A flat curve gives 0 and 1 only.
    std::vector<double> arcLengthTable(int count) const;

    void sortStops();
    /// Adds a stop in its place; gives its index.
    int addStop(QPointF stop);

    /// Gives the stretch between two playing times the course of `shape`, which runs over the unit
    /// square. Its ends keep their values.
    void shapeRange(double from, double to, std::span<const QPointF> shape);

    friend bool operator==(const TimingCurve&, const TimingCurve&) = default;
};

Json timingCurveToJson(const TimingCurve& curve);  // {"p": [x0, y0, x1, y1, …]}

/// Without points it is the straight line.
template <>
struct JsonReader<TimingCurve> {
    static TimingCurve read(const Json& json);
};

/// An easing as a shape for shapeRange(): its values at eighths of the way.
std::vector<QPointF> easingPreviewPoints(const std::function<double(double)>& easing);

}  // namespace quillo
