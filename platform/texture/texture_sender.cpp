#include "platform/texture/texture_sender.h"

#include <cstring>
#include <exception>
#include <new>

#include "platform/texture/texture_memory.h"
#include "platform/texture/texture_registry.h"

namespace quillo::platform {

TextureSender::TextureSender(const std::string& name) : memory_(SharedMemory::create(sizeof(TextureHeader))) {
    new (memory_.data()) TextureHeader{.format = kPremultipliedRgba8, .newestFrame = 0, .slots = {}};
    name_ = TextureRegistry().add(name, memory_.name());
}

TextureSender::~TextureSender() {
    try {
        TextureRegistry().remove(memory_.name());
    } catch (const std::exception&) {
        // The next one to look into the registry clears it away.
    }
}

TextureHeader& TextureSender::header() const { return *reinterpret_cast<TextureHeader*>(memory_.data()); }

void TextureSender::send(const std::uint8_t* rgba, int width, int height) {
    const std::size_t count = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    if (count > pixelsPerFrame_) makeRoom(count);

    const std::uint64_t frame = header().newestFrame.load(std::memory_order_relaxed) + 1;
    TextureSlot& slot = header().slotOf(frame);
    const std::size_t offset =
        sizeof(TextureHeader) + frame % header().slots.size() * pixelsPerFrame_ * sizeof(TexturePixel);
    // Each store is a release, so whoever sees any of them also sees that the slot's old frame is gone.
    slot.frame.store(0, std::memory_order_relaxed);
    slot.offset.store(offset, std::memory_order_release);
    slot.width.store(static_cast<std::uint32_t>(width), std::memory_order_release);
    slot.height.store(static_cast<std::uint32_t>(height), std::memory_order_release);
    auto* pixels = reinterpret_cast<TexturePixel*>(memory_.data() + offset);
    for (std::size_t i = 0; i < count; ++i) {
        std::uint32_t pixel = 0;
        std::memcpy(&pixel, rgba + 4 * i, sizeof pixel);
        pixels[i].store(pixel, std::memory_order_release);
    }
    slot.frame.store(frame, std::memory_order_release);
    header().newestFrame.store(frame, std::memory_order_release);
}

void TextureSender::makeRoom(std::size_t pixelsPerFrame) {
    memory_.grow(sizeof(TextureHeader) + header().slots.size() * pixelsPerFrame * sizeof(TexturePixel));
    pixelsPerFrame_ = pixelsPerFrame;
    // The slots have moved: a new frame may lie over any of the old ones.
    for (TextureSlot& slot : header().slots) slot.frame.store(0, std::memory_order_relaxed);
}

}  // namespace quillo::platform
