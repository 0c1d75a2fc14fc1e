#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace Vantor::Texture {

struct SpoutFrame {
    std::vector<std::uint8_t> pixels;  // RGBA8, rows top first, packed
    std::int32_t width = 0;
    std::int32_t height = 0;
};

/// Hands frames to a thread that sends them. A frame that is still waiting when the next one comes is dropped, so slow
/// sending never holds up the caller. Frames change places rather than being copied: there are three buffers at most.
class SpoutSenderState {
public:
    /// `send` runs on the thread and throws when it could not send the frame.
    explicit SpoutSenderState(std::function<void(const SpoutFrame&)> send);
    /// A frame that still waits is not sent.
    ~SpoutSenderState();

    /// Where to write the next frame's pixels, all of them; valid until `endFrame`. Null for a size below 1, while a
    /// frame is open, and without the memory.
    std::uint8_t* beginFrame(std::int32_t width, std::int32_t height);
    /// Hands the open frame over. False when there is none, or when the frame sent last had failed.
    bool endFrame();

private:
    void sendFrames();

    const std::function<void(const SpoutFrame&)> send_;
    std::mutex mutex_;  // guards what follows, but not the open frame's pixels
    std::condition_variable work_;
    SpoutFrame openFrame_;
    SpoutFrame pendingFrame_;
    bool isFrameOpen_ = false;
    bool isFramePending_ = false;
    bool isStopRequested_ = false;
    bool hasLastSendFailed_ = false;
    std::thread thread_;
};

}  // namespace Vantor::Texture
