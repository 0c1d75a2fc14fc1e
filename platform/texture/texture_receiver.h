#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/texture/shared_memory.h"

namespace quillo::platform {

struct TextureFrame {
    std::vector<std::uint8_t> rgba;  // premultiplied, rows top first, packed
    int width = 0;
    int height = 0;
    std::uint64_t number = 0;  // counted by the sender, from 1
};

/// The names under which this user's programs publish frames now, sorted. Throws std::system_error.
std::vector<std::string> textureSenders();

/// Reads the frames of one sender. It only looks: the sender neither waits for it nor knows of it.
///
///     TextureReceiver receiver("vantor");
///     for (TextureFrame frame; receiver.isSenderAlive(); wait()) {
///         if (receiver.receive(frame)) show(frame);
///     }
class TextureReceiver {
public:
    /// Throws std::runtime_error when nobody sends under this name, or nothing that this class understands.
    explicit TextureReceiver(const std::string& name);

    /// Puts the newest frame in the place of `frame`. False, and nothing changes, when there is none since the last call.
    bool receive(TextureFrame& frame);
    /// Once false, it stays so: make a new receiver for the next sender of the name.
    bool isSenderAlive() const { return memory_.isInUse(); }

private:
    SharedMemory memory_;
    std::uint64_t received_ = 0;
    std::vector<std::uint8_t> spare_;
};

}  // namespace quillo::platform
