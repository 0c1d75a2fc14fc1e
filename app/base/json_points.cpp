#include "app/base/json_points.h"

namespace quillo {

QPointF JsonReader<QPointF>::read(const Json& json) {
    if (!json.is_array() || json.size() < 2 || !json[0].is_number() || !json[1].is_number())
        throwJsonType("a point [x, y]", json);
    return {json[0].get<double>(), json[1].get<double>()};
}

Json pointToJson(QPointF point) {
    Json json = Json::array();
    json.push_back(double(point.x()));
    json.push_back(double(point.y()));
    return json;
}

Json pointsToJson(std::span<const QPointF> points) {
    Json json = Json::array();
    for (const QPointF point : points) json.push_back(pointToJson(point));
    return json;
}

std::vector<QPointF> pointsFromFlat(const Json& json) {
    const auto numbers = readJson<std::vector<double>>(json);
    std::vector<QPointF> points;
    points.reserve(numbers.size() / 2);
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2) points.emplace_back(numbers[i], numbers[i + 1]);
    return points;
}

Json pointsToFlat(std::span<const QPointF> points) {
    Json json = Json::array();
    for (const QPointF point : points) {
        json.push_back(double(point.x()));
        json.push_back(double(point.y()));
    }
    return json;
}

}  // namespace quillo
