/*
 * Sends preview weights to the live rig and remembers which expressions they moved.
 */
#include "app/rig/expressions/driven_expressions.h"

#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/session/live_drive_request.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

void DrivenExpressions::release() {
    session_.part<TrackerRelease>()();
    session_.part<LookedAt>().endAll();
    drive({});
}

void DrivenExpressions::drive(OrderedMap<QString, double> weights) {
    OrderedSet<QString> driven;
    for (const auto& [id, weight] : weights) driven.insert(id);
    // The zeros are not added to `driven`, so each is sent once: after {a, b}, driving b at 0.5
    // sends b 0.5 and a 0, and the next call no longer mentions a.
    for (const QString& id : driven_)
        if (!driven.contains(id)) weights.set(id, 0);
    driven_ = std::move(driven);
    if (weights.empty()) return;
    session_.liveRig.forwardLiveDrive({.expressions = std::move(weights), .isWholeFace = true});
    session_.liveRig.requestFrame();
}

}  // namespace quillo
