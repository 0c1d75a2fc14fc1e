#pragma once

#include <vector>

#include <QString>

#include "app/tracker/model/tracker_frame.h"

namespace quillo {

/// A face that can be moved by its expressions.
class PerformerFace {
public:
    /// {"points": [[x, y, z], …], "expressions": {name: {"points": [index, …], "moves": [[x, y, z], …]}}}: how far each
    /// expression moves which points.
    explicit PerformerFace(const QString& path);

    std::vector<QString> expressionNames() const;
    std::vector<TrackerFrame::Point> pointsFor(const OrderedMap<QString, double>& expressions) const;

private:
    struct Move {
        std::size_t point;
        TrackerFrame::Point by;
    };
    std::vector<TrackerFrame::Point> rest_;
    OrderedMap<QString, std::vector<Move>> expressions_;
};

/// What the face does: {"columns": […], "frames": [[…], …]} with the time in milliseconds, the head's place (x, y, z) and
/// turn (qx, qy, qz, qw), and any expressions.
std::vector<TrackerFrame> readPerformance(const QString& path, const PerformerFace& face);

}  // namespace quillo
