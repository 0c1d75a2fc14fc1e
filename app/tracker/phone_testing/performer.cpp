/*
 * Turns a face file and a take file into complete tracker frames. The face is kept as its points
 * at rest and, for each expression, the offsets of the points it moves. Every row of the take
 * gives a head pose and expression values, from which the face computes the points, so it has to
 * be loaded before the take is read.
 */
#include "app/tracker/phone_testing/performer.h"

#include <QMatrix4x4>
#include <QQuaternion>

#include "app/base/files.h"
#include "app/base/json_record.h"

namespace quillo {

PerformerFace::PerformerFace(const QString& path) {
    const Json face = parseJson(readFile(path));
    rest_ = face.at("points").get<std::vector<TrackerFrame::Point>>();
    for (const auto& [name, expression] : face.at("expressions").items()) {
        const auto points = expression.at("points").get<std::vector<std::size_t>>();
        const auto moves = expression.at("moves").get<std::vector<TrackerFrame::Point>>();
        std::vector<Move> list;
        // The two lists belong together by place: moves[i] is the offset of points[i], so they
        // must be equally long.
        for (std::size_t i = 0; i < points.size(); ++i) list.push_back({points[i], moves[i]});
        expressions_.set(QString::fromStdString(name), std::move(list));
    }
}

std::vector<QString> PerformerFace::expressionNames() const {
    std::vector<QString> names;
    for (const auto& [name, moves] : expressions_) names.push_back(name);
    return names;
}

// Offsets add up: a coordinate at 0.10, moved by 0.02 at value 0.5 and by 0.01 at value 1, ends at
// 0.12.
std::vector<TrackerFrame::Point> PerformerFace::pointsFor(const OrderedMap<QString, double>& expressions) const {
    std::vector<TrackerFrame::Point> points = rest_;
    for (const auto& [name, value] : expressions) {
        const std::vector<Move>* const moves = expressions_.get(name);
        // A take may name expressions that this face lacks; they move no point but stay among the
        // frame's blend shapes.
        if (!moves || value == 0) continue;
        for (const auto& [point, by] : *moves)
            for (std::size_t axis = 0; axis < 3; ++axis) points[point][axis] += value * by[axis];
    }
    return points;
}

std::vector<TrackerFrame> readPerformance(const QString& path, const PerformerFace& face) {
    const Json take = parseJson(readFile(path));
    const auto columns = take.at("columns").get<std::vector<QString>>();
    std::vector<TrackerFrame> frames;
    for (const Json& row : take.at("frames")) {
        OrderedMap<QString, double> values;
        for (std::size_t i = 0; i < columns.size(); ++i) values.set(columns[i], row.at(i).get<double>());
        // Removes the column it reads. Once time and pose are taken out, only expressions are left
        // in `values`, wherever the columns stood in the file.
        const auto takeOut = [&](const char* column) {
            const double value = *values.get(QString::fromLatin1(column));
            values.erase(QString::fromLatin1(column));
            return float(value);
        };
        TrackerFrame frame{.time = qint64(takeOut("time"))};
        QMatrix4x4 head;
        const float x = takeOut("x"), y = takeOut("y"), z = takeOut("z");
        head.translate(x, y, z);
        const float qx = takeOut("qx"), qy = takeOut("qy"), qz = takeOut("qz"), qw = takeOut("qw");
        // QQuaternion takes the scalar first. As the rotation follows the translation here, a
        // point is turned about the head's own origin and then moved.
        head.rotate(QQuaternion(qw, qx, qy, qz));
        // Qt stores the matrix column by column, which puts the translation into elements 12 to
        // 14.
        std::copy_n(head.constData(), 16, frame.headTransform.begin());
        // Has to come before the values are moved away in the next step.
        frame.points = face.pointsFor(values);
        frame.blendShapes = std::move(values);
        frames.push_back(std::move(frame));
    }
    return frames;
}

}  // namespace quillo
