/*
 * Fills a block of RGBA pixels with one colour and offers it to the registrar through a callback.
 * Create comes first, since SetColor does nothing without a registered texture. SetColor then
 * swaps in a fresh block and announces a frame, and the callback copies out the current descriptor
 * under the picture's lock.
 */
#include "runner/sample_texture.h"

#include <mutex>

namespace quillo {

struct MyTextureWin::Picture {
    std::mutex lock;
    platform::PixelBufferDescriptor descriptor;

    // Painters may hold the old pixels, so a new colour gets new ones.
    void fill(std::size_t width, std::size_t height, std::uint8_t r, std::uint8_t g, std::uint8_t b) {
        const std::size_t size = width * height * 4;
        auto pixels = std::make_shared_for_overwrite<std::uint8_t[]>(size);
        for (std::size_t i = 0; i < size; i += 4) {
            pixels[i] = r;
            pixels[i + 1] = g;
            pixels[i + 2] = b;
            pixels[i + 3] = 255;
        }
        // Held only for the swap, so a painter never waits for the loop over the pixels.
        const std::lock_guard guard(lock);
        descriptor = {std::move(pixels), width, height};
    }
};

std::int64_t MyTextureWin::Create(std::uint32_t width, std::uint32_t height, std::uint8_t r, std::uint8_t g, std::uint8_t b) {
    Dispose();
    picture_ = std::make_shared<Picture>();
    picture_->fill(width, height, r, g, b);
    // The callback shares ownership of the picture, so resetting picture_ doesn't pull it away
    // from a call still running.
    textureId_ = registrar_.registerTexture([picture = picture_](std::size_t, std::size_t) {
        const std::lock_guard guard(picture->lock);
        return std::optional(picture->descriptor);
    });
    return textureId_;
}

void MyTextureWin::SetColor(std::uint8_t r, std::uint8_t g, std::uint8_t b) {
    if (textureId_ < 0) return;
    picture_->fill(picture_->descriptor.width, picture_->descriptor.height, r, g, b);
    registrar_.markFrameAvailable(textureId_);
}

void MyTextureWin::Dispose() {
    if (textureId_ >= 0) registrar_.unregisterTexture(textureId_);
    textureId_ = -1;
    picture_.reset();
}

}  // namespace quillo
