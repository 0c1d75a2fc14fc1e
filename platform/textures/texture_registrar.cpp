/*
 * Keeps callbacks by id behind a shared mutex: changes take it alone, while painters look up frame
 * numbers and fetch pixels side by side.
 */
#include "platform/textures/texture_registrar.h"

#include <mutex>
#include <utility>

namespace quillo::platform {

std::int64_t TextureRegistrar::registerTexture(PixelBufferTexture texture) {
    const std::unique_lock guard(lock_);
    textures_.emplace(nextId_, Entry{std::move(texture)});
    return nextId_++;
}

void TextureRegistrar::unregisterTexture(std::int64_t id) {
    const std::unique_lock guard(lock_);
    textures_.erase(id);
}

void TextureRegistrar::markFrameAvailable(std::int64_t id) {
    const std::unique_lock guard(lock_);
    // An id that was unregistered meanwhile is passed over.
    if (const auto found = textures_.find(id); found != textures_.end()) ++found->second.frame;
}

std::uint64_t TextureRegistrar::frame(std::int64_t id) const {
    const std::shared_lock guard(lock_);
    const auto found = textures_.find(id);
    return found == textures_.end() ? 0 : found->second.frame;
}

std::optional<PixelBufferDescriptor> TextureRegistrar::pixels(std::int64_t id, std::size_t width, std::size_t height) const {
    const std::shared_lock guard(lock_);
    const auto found = textures_.find(id);
    if (found == textures_.end()) return std::nullopt;
    // Runs under the shared lock, so unregisterTexture waits until it ends; the callback must not
    // call back into this object.
    return found->second.texture(width, height);
}

}  // namespace quillo::platform
