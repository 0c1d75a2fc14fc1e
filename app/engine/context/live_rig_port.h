#pragma once

#include <optional>
#include <vector>

#include <QPointF>

namespace quillo {

/// What edits and tools ask of the live preview.
class LiveRigPort {
public:
    virtual ~LiveRigPort() = default;

    /// Keeps the preview running for the next moment.
    virtual void requestFrame() = 0;
    /// An edit was made that must show at once.
    virtual void pushEditNow() = 0;
    /// The document changed in a way that only a new runtime model shows. Bursts are built once.
    virtual void scheduleRebuild() = 0;
    /// How the layers above move a layer's first cage, a point per control point; none without a live model.
    /// `withPoses` adds the layer's own poses.
    virtual std::optional<std::vector<QPointF>> childComposition(int layer, bool withPoses) = 0;
};

}  // namespace quillo
