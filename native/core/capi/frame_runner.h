#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace Vantor::Core {

class RuntimeModel;

// Runs a model's frames, on the calling thread or on one of its own. Frames run one at a time; all calls
// come from one thread.
class FrameRunner {
public:
    explicit FrameRunner(RuntimeModel& model) : model_(model) {}
    // Lets a frame that was begun finish; its results are dropped.
    ~FrameRunner();
    FrameRunner(const FrameRunner&) = delete;
    FrameRunner& operator=(const FrameRunner&) = delete;

    // `dt` in seconds.
    void run(float dt);
    // Returns at once. The model must be left alone until `waitIdle` or `collect` has returned.
    void begin(float dt);

    void waitIdle();
    // Waits for the frame that was begun, if any, and publishes it. Returns why it failed; empty when it
    // didn't.
    std::string collect();

    float lastFrameMs() const;

private:
    void runUntilQuit();

    RuntimeModel& model_;
    bool pending_ = false;  // a frame was begun and not collected

    mutable std::mutex mutex_;  // guards everything below
    std::condition_variable changed_;
    std::thread thread_;  // absent until the first `begin`
    bool busy_ = false;
    bool quit_ = false;
    float pendingDt_ = 0;
    float lastFrameMs_ = 0;
    std::string frameError_;
};

}  // namespace Vantor::Core
