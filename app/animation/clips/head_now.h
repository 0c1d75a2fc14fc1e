#pragma once

#include <optional>

#include <QPointF>

namespace quillo {

struct EditorContext;
struct LiveDriveTakers;
class ManualHeadPose;
class MocapController;

/// Where the head of a session is turned: yaw and pitch, where 1 stands for 60 degrees. The artist and the tracker both
/// turn it; whoever did so last counts, and a take doesn't turn a head that the artist took from it.
class HeadNow {
public:
    explicit HeadNow(EditorContext& session);
    QPointF direction();

private:
    const MocapController& mocap_;
    const ManualHeadPose& manual_;
    const LiveDriveTakers& takers_;
    QPointF tracked_;
    std::optional<QPointF> turned_;
    bool isByHand_ = false;
};

}  // namespace quillo
