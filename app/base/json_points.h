#pragma once

#include <span>
#include <vector>

#include <QPointF>

#include "app/base/json_record.h"

namespace quillo {

/// A point is a list that begins with two numbers: [x, y].
template <>
struct JsonReader<QPointF> {
    static QPointF read(const Json& json);
};
Json pointToJson(QPointF point);
Json pointsToJson(std::span<const QPointF> points);  // [[x0, y0], [x1, y1], …]

/// Points as one flat list of numbers: [x0, y0, x1, y1, …]. A number left over is ignored.
std::vector<QPointF> pointsFromFlat(const Json& json);
Json pointsToFlat(std::span<const QPointF> points);

}  // namespace quillo
