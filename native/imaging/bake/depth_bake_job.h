#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "native/imaging/bake/bake_stages.h"
#include "native/imaging/inference/depth_inference.h"

namespace Vantor::Depth {

struct DepthBakeRequest {
    std::int32_t width = 0;
    std::int32_t height = 0;
    PictureShelf layers;  // lowest first
    PictureShelf composites;
    std::vector<std::vector<std::int32_t>> visibleLayers;  // per composite, lowest first
    DepthBakeParams params;
};

// One bake on a thread of its own. Any thread may look at it.
class DepthBakeJob {
public:
    enum class State : std::int32_t { Running = 0, Done = 1, Failed = 2 };

    DepthBakeJob(std::shared_ptr<const DepthInference> model, DepthBakeRequest request);
    // Waits for the thread, which stops at its next step.
    ~DepthBakeJob() = default;

    State state() const { return state_; }
    std::int32_t done() const { return done_; }
    std::int32_t total() const { return total_; }
    // What it is at, or why it failed.
    std::string stage() const;
    // Null until the bake is done.
    const DepthBakeResult* result() const { return state_ == State::Done ? &result_ : nullptr; }

private:
    void run(const std::stop_token& stop);
    DepthBakeInput inferComposites();
    void setStage(std::string text);

    std::shared_ptr<const DepthInference> model_;
    DepthBakeRequest request_;
    std::atomic<State> state_ = State::Running;
    std::atomic<std::int32_t> done_ = 0;
    std::atomic<std::int32_t> total_;
    mutable std::mutex stageMutex_;
    std::string stage_;
    std::string errorText_;   // complete before the state says `Failed`
    DepthBakeResult result_;  // complete before the state says `Done`
    std::jthread thread_;     // last: it ends before what it works on
};

}  // namespace Vantor::Depth
