#pragma once

#include <functional>
#include <vector>

#include "app/engine/context/editor_part.h"
#include "platform/ticker/frame_ticker.h"

namespace quillo {

class LiveRigPort;
struct EditorContext;

/// The beat of one editing session: once per frame of the screen it moves on what plays by itself, such as
/// keys that ease, recordings and clips, and keeps the live preview running as long as something moves.
class EditorTicker final : public EditorPart {
public:
    explicit EditorTicker(LiveRigPort& rig);
    explicit EditorTicker(EditorContext& session);

    struct Beat {
        double stepMs = 0;     // since the beat before; at most 100
        double elapsedMs = 0;  // since the first beat after a rest
    };
    /// True while the rig is moved by it.
    using Step = std::function<bool(const Beat&)>;
    /// Steps run in the order in which they were added. One that throws is logged, and the rest go on. `isNeeded` tells
    /// whether the step has anything to do at present: while none has, there is no beat, until wake() is called.
    void add(Step step, std::function<bool()> isNeeded = [] { return true; });

    void start();
    void wake();
    void stop();
    void dispose() override { stop(); }

    /// What each frame does.
    void tick(std::chrono::microseconds elapsed);

private:
    struct Part {
        Step run;
        std::function<bool()> isNeeded;
    };
    bool isNeeded() const;

    LiveRigPort& rig_;
    std::vector<Part> steps_;
    bool isStarted_ = false;
    platform::FrameTicker ticker_;
    std::chrono::microseconds lastTick_{};
};

}  // namespace quillo
