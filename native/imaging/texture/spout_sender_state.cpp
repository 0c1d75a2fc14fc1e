/*
 * Passes frames from a caller to a sending thread through three buffers that are swapped, not
 * copied. The caller fills the open one between `beginFrame` and `endFrame`, the pending one
 * waits, and the thread sends its own without holding the mutex.
 */
#include "native/imaging/texture/spout_sender_state.h"

#include <exception>
#include <utility>

namespace Vantor::Texture {

SpoutSenderState::SpoutSenderState(std::function<void(const SpoutFrame&)> send)
    : send_(std::move(send)), thread_([this] { sendFrames(); }) {}

SpoutSenderState::~SpoutSenderState() {
    {
        const std::lock_guard guard(mutex_);
        isStopRequested_ = true;
    }
    work_.notify_all();
    thread_.join();
}

std::uint8_t* SpoutSenderState::beginFrame(std::int32_t width, std::int32_t height) {
    if (width < 1 || height < 1) return nullptr;
    const std::lock_guard guard(mutex_);
    if (isFrameOpen_) return nullptr;
    try {
        // On failure no frame is open, so the caller can simply try again.
        openFrame_.pixels.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4);
    } catch (const std::exception&) {
        return nullptr;
    }
    openFrame_.width = width;
    openFrame_.height = height;
    isFrameOpen_ = true;
    return openFrame_.pixels.data();
}

bool SpoutSenderState::endFrame() {
    bool isWorking = false;
    {
        const std::lock_guard guard(mutex_);
        if (!isFrameOpen_) return false;
        isFrameOpen_ = false;
        // A pending frame not yet taken comes back as the open buffer and is overwritten.
        std::swap(openFrame_, pendingFrame_);
        isFramePending_ = true;
        isWorking = !hasLastSendFailed_;
    }
    work_.notify_one();
    return isWorking;
}

void SpoutSenderState::sendFrames() {
    SpoutFrame frame;
    std::unique_lock lock(mutex_);
    while (true) {
        work_.wait(lock, [this] { return isStopRequested_ || isFramePending_; });
        // Checked before the pending frame, so stopping wins.
        if (isStopRequested_) return;
        std::swap(frame, pendingFrame_);
        isFramePending_ = false;
        // Lets the caller go on during a slow send.
        lock.unlock();
        bool hasFailed = false;
        try {
            send_(frame);
        } catch (const std::exception&) {
            hasFailed = true;
        }
        lock.lock();
        hasLastSendFailed_ = hasFailed;
    }
}

}  // namespace Vantor::Texture
