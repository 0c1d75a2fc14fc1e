#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QPointF>
#include <QString>

#include "app/base/ordered_set.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"
#include "app/rig/model/live/pose_layer_registry.h"

namespace quillo {

class DocumentState;
class EngineBindings;

/// Head and gaze of the rig as the artist has them, to be given back after it was at rest.
class RestPose {
public:
    /// Turns head and gaze to the front. What was sculpted and taken into no key stays: of pose layers it is all that
    /// moves their cages then, of what rides on them it belongs to their own shapes.
    RestPose(DocumentState& document, const EngineBindings& engine);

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
        std::vector<QPointF> shape{};
        PoseLayerRegistry::Departure departure{};
    };
    struct EyeLayer {
        int id = 0;
        std::optional<EyeQuery> query{};
        EyeGaze gaze{};                // of a layer that the artist has shaped since,
        std::vector<QPointF> shape{};  // and how; else empty
    };

    void rest(int poseLayer);
    void restChild(int layer);
    void lookAhead(const EngineBindings& engine);

    DocumentState& document_;
    std::vector<PoseLayer> poseLayers_;
    std::vector<ChildLayer> children_;
    std::vector<EyeLayer> eyeLayers_;
};

}  // namespace quillo
