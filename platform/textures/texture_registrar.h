#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <shared_mutex>

namespace quillo::platform {

/// RGBA8 rows from top to bottom without padding. Whoever holds it keeps the pixels alive.
struct PixelBufferDescriptor {
    std::shared_ptr<const std::uint8_t[]> pixels;
    std::size_t width = 0;
    std::size_t height = 0;
};

/// Gives a texture's pixels for the size at which they are drawn; called on the painter's thread.
using PixelBufferTexture = std::function<std::optional<PixelBufferDescriptor>(std::size_t width, std::size_t height)>;

/// The textures on offer. Every call may come from any thread.
class TextureRegistrar {
public:
    /// The texture's id, from 0 up.
    std::int64_t registerTexture(PixelBufferTexture texture);
    /// Afterwards its callback neither runs nor will run.
    void unregisterTexture(std::int64_t id);
    /// Painters take the pixels anew.
    void markFrameAvailable(std::int64_t id);

    /// For painters: rises with each frame; 0 before the first one and for an unknown id.
    std::uint64_t frame(std::int64_t id) const;
    /// For painters: none for an unknown id.
    std::optional<PixelBufferDescriptor> pixels(std::int64_t id, std::size_t width, std::size_t height) const;

private:
    struct Entry {
        PixelBufferTexture texture;
        std::uint64_t frame = 0;
    };

    mutable std::shared_mutex lock_;
    std::map<std::int64_t, Entry> textures_;
    std::int64_t nextId_ = 0;
};

}  // namespace quillo::platform
