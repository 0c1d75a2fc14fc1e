#pragma once

#include <optional>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/engine/context/editor_part.h"
#include "app/tracker/model/tracker_frame.h"

namespace quillo {

struct EditorContext;
struct LiveDriveTakers;

/// Angles of the head, in radians. Positive yaw turns it to the viewer's right, positive pitch down.
struct HeadAngles {
    double yaw = 0;
    double pitch = 0;
    double roll = 0;

    friend bool operator==(const HeadAngles&, const HeadAngles&) = default;
};

/// One unit of the head directions that keyframes hold.
inline constexpr double kDirectionRadians = 1.0471975511965976;

HeadAngles headAnglesOf(const TrackerFrame::Transform& head);

/// Where head and eyes of a document are turned, whoever did so last: `session.part<ManualHeadPose>()`.
class ManualHeadPose final : public ChangeNotifier, public EditorPart {
public:
    explicit ManualHeadPose(EditorContext& session);

    struct Turn {
        std::optional<double> yaw{};  // radians
        std::optional<double> pitch{};
        std::optional<double> roll{};
    };
    /// The first turn begins where the tracker had the head last.
    void setHeadPose(const TrackerFrame::Transform& tracked, Turn turn);
    void setGaze(std::optional<double> x, std::optional<double> y);
    /// Somebody else has turned both: the artist goes on from there.
    void follow(HeadAngles angles, QPointF gaze);
    /// Who turned them lets go: what is not by hand looks ahead.
    void lookAhead();

    const HeadAngles& angles() const { return angles_; }
    /// Of a head that a phone turns, keyframes take the tilt that the artist gave it last.
    double ownRoll() const { return ownRoll_; }
    QPointF gaze() const { return gaze_; }  // -1 to 1 on each axis
    /// The head as trackers tell it; none before it was turned.
    std::optional<TrackerFrame::Transform> transform() const;

    void reset() override;

private:
    LiveDriveTakers& takers_;
    bool isSet_ = false;
    HeadAngles angles_;
    double ownRoll_ = 0;
    QPointF gaze_;
};

}  // namespace quillo
