#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include <QPointF>

namespace quillo {

struct LiveDriveRequest;

/// Keeps what is shown until the last copy is gone.
using PreviewHold = std::shared_ptr<const void>;

/// What edits and tools ask of the live preview.
class LiveRigPort {
public:
    virtual ~LiveRigPort() = default;

    /// Keeps the preview running for the next moment.
    virtual void requestFrame() = 0;
    /// An edit was made that must show at once.
    virtual void pushEditNow() = 0;
    /// Brings the document's cages to where the rig has them at this moment.
    virtual void bringCages() {}
    /// The document changed in a way that only a new runtime model shows. Bursts are built once.
    virtual void scheduleRebuild() = 0;
    /// The canvas shows the drawing as it was drawn, at once and for as long as the result is kept: for what is drawn
    /// over it. The rig goes on all the same, and an audience sees it.
    [[nodiscard]] virtual PreviewHold holdAtRest() { return {}; }
    /// Head and eyes look ahead, as files hold the rig, at once and for as long as the result is kept. The document
    /// still has where they look, and all goes on from there.
    [[nodiscard]] virtual PreviewHold lookAhead() { return {}; }
    /// How the layers above move a layer's first cage, a point per control point; none without a live model.
    /// `withPoses` adds the layer's own poses.
    virtual std::optional<std::vector<QPointF>> childComposition(int layer, bool withPoses) = 0;
    /// Drives the preview from outside the document, such as by a tracker; nothing while there is no model.
    virtual void forwardLiveDrive(const LiveDriveRequest&) {}
    /// No tracker drives the expressions any more.
    virtual void forgetTrackedFace() {}
    /// How far the canvas shows the points of a layer's first cage moved at this moment, as x, y pairs; empty while
    /// it shows nothing live. Asking has the layer's cage read back from then on. Until the next frame.
    virtual std::span<const float> liveCageDeltas(int /*layer*/) { return {}; }
    /// The same for where physics has the nodes of a layer, in the layer's pixels.
    virtual std::span<const QPointF> livePhysicsNodes(int /*layer*/) { return {}; }
};

}  // namespace quillo
