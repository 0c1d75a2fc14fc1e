#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/ordered_set.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"

namespace quillo {

class DocumentState;

/// Head and gaze of the rig as the artist has them, to be given back after it was at rest.
class RestPose {
public:
    /// Turns head and gaze to the front. Pose layers lie at rest then, and what rides on them departs no longer.
    explicit RestPose(DocumentState& document);

    /// Turns everything back, except for the layers that were edited since.
    void restore(const OrderedSet<int>& editedLayers) const;

private:
    struct PoseLayer {
        int id = 0;
        QString cageId{};
        std::vector<QPointF> deltas{};
        std::optional<PoseDirection> direction{};
    };
    struct ChildLayer {
        int id = 0;
        double baseBlend = 0;
        bool isRelaxed = false;
        std::optional<std::vector<QPointF>> residual{};
    };
    struct EyeLayer {
        int id = 0;
        std::optional<EyeQuery> query{};
        EyeGaze gaze{};                // of a layer that the artist has shaped since,
        std::vector<QPointF> shape{};  // and how; else empty
    };

    void rest(int poseLayer);
    void rememberChild(int layer);
    void lookAhead();

    DocumentState& document_;
    std::vector<PoseLayer> poseLayers_;
    std::vector<ChildLayer> children_;
    std::vector<EyeLayer> eyeLayers_;
};

}  // namespace quillo
