/*
 * Turns points into JSON and back, in two shapes: a pair for each point, or one flat run of
 * numbers. Coordinates are written as doubles, so a whole 1 becomes 1.0.
 */
#include "app/base/json_points.h"

namespace quillo {

QPointF JsonReader<QPointF>::read(const Json& json) {
    // The size is tested before the elements, since indexing a constant list past its end is
    // undefined. Elements after the second are ignored.
    if (!json.is_array() || json.size() < 2 || !json[0].is_number() || !json[1].is_number())
        throwJsonType("a point [x, y]", json);
    return {json[0].get<double>(), json[1].get<double>()};
}

Json pointToJson(QPointF point) {
    Json::array_t pair;
    pair.reserve(2);
    pair.emplace_back(double(point.x()));
    pair.emplace_back(double(point.y()));
    return pair;
}

Json pointsToJson(std::span<const QPointF> points) {
    Json::array_t list;
    list.reserve(points.size());
    for (const QPointF point : points) list.push_back(pointToJson(point));
    return list;
}

std::vector<QPointF> pointsFromFlat(const Json& json) {
    const auto numbers = readJson<std::vector<double>>(json);
    std::vector<QPointF> points;
    points.reserve(numbers.size() / 2);
    // Comparing i + 1 drops an odd last number and copes with an empty list: of three numbers, 0
    // and 1 make a point, and i = 2 ends the loop.
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) points.emplace_back(numbers[i], numbers[i + 1]);
    return points;
}

Json pointsToFlat(std::span<const QPointF> points) {
    Json::array_t list;
    list.reserve(2 * points.size());
    for (const QPointF point : points) {
        list.emplace_back(double(point.x()));
        list.emplace_back(double(point.y()));
    }
    return list;
}

}  // namespace quillo
