#pragma once

#include <optional>

#include <QPointF>

namespace quillo {

struct EditorContext;
class ManualHeadPose;
class MocapController;

/// Where the head of a session is turned: yaw and pitch, where 1 stands for 60 degrees. The artist and the tracker both
/// turn it; whoever did so last counts.
class HeadNow {
public:
    explicit HeadNow(EditorContext& session);
    QPointF direction();

private:
    const MocapController& mocap_;
    const ManualHeadPose& manual_;
    QPointF tracked_;
    std::optional<QPointF> turned_;
    bool isByHand_ = false;
};

}  // namespace quillo
