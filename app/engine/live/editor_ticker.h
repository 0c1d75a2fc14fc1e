#pragma once

#include <functional>
#include <vector>

#include "app/engine/context/editor_part.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class LiveRigPort;

/// The beat of one editing session: once per frame of the screen it moves on what plays by itself, such as
/// keys that ease, recordings and clips, and keeps the live preview running as long as something moves.
class EditorTicker final : public EditorPart {
public:
    explicit EditorTicker(LiveRigPort& rig);

    struct Beat {
        double stepMs = 0;     // since the beat before; at most 100
        double elapsedMs = 0;  // since start()
    };
    /// True while the rig is moved by it.
    using Step = std::function<bool(const Beat&)>;
    /// Before start(): without a step there is no beat. Steps run in the order in which they were added. One that
    /// throws is logged, and the rest go on.
    void add(Step step) { steps_.push_back(std::move(step)); }

    void start();
    void stop() { ticker_.stop(); }
    void dispose() override { stop(); }

    /// What each frame does.
    void tick(std::chrono::microseconds elapsed);

private:
    LiveRigPort& rig_;
    std::vector<Step> steps_;
    platform::FrameTicker ticker_;
    std::chrono::microseconds lastTick_{};
};

}  // namespace quillo
