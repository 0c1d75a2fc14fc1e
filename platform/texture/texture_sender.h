#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/texture/shared_memory.h"

namespace quillo::platform {

struct TextureHeader;

/// Publishes frames under a name for as long as it lives. Use it from one thread at a time.
class TextureSender {
public:
    /// Throws std::system_error when this user's programs cannot share memory.
    explicit TextureSender(const std::string& name);
    TextureSender(const TextureSender&) = delete;
    ~TextureSender();

    /// The wanted name, or with "_1" and so on behind it when another sender had it.
    const std::string& name() const { return name_; }

    /// Width x height RGBA8 pixels, premultiplied, rows top first; both sizes are above 0. Throws std::system_error when
    /// there is no room for the frame; the one before stays.
    void send(const std::uint8_t* rgba, int width, int height);

private:
    TextureHeader& header() const;
    void makeRoom(std::size_t pixelsPerFrame);

    SharedMemory memory_;
    std::string name_;
    std::size_t pixelsPerFrame_ = 0;
};

}  // namespace quillo::platform
