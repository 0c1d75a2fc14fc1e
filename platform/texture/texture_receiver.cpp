/*
 * Finds a sender by name in the registry, maps its memory for reading and copies frames out
 * without holding a lock. A read counts only if the slot shows the same frame number before and
 * after the copy. Otherwise it is dropped, and a later call tries again.
 */
#include "platform/texture/texture_receiver.h"

#include <cstddef>
#include <cstring>
#include <stdexcept>

#include "platform/texture/texture_memory.h"
#include "platform/texture/texture_registry.h"

namespace quillo::platform {

namespace {

SharedMemory openMemoryOf(const std::string& name) {
    // Its lock is held until the memory is open, so no other process can clear the entry away in
    // between.
    const TextureRegistry registry;
    for (const TextureRegistry::Sender& sender : registry.senders()) {
        if (sender.name == name) return SharedMemory::openForReading(sender.memory);
    }
    throw std::runtime_error("nobody sends as " + name);
}

const TextureHeader& headerOf(const SharedMemory& memory) {
    return *reinterpret_cast<const TextureHeader*>(memory.data());
}

}  // namespace

std::vector<std::string> textureSenders() {
    const TextureRegistry registry;
    std::vector<std::string> names;
    for (const TextureRegistry::Sender& sender : registry.senders()) names.push_back(sender.name);
    return names;
}

TextureReceiver::TextureReceiver(const std::string& name) : memory_(openMemoryOf(name)) {
    if (memory_.size() < sizeof(TextureHeader) || headerOf(memory_).format != kPremultipliedRgba8)
        throw std::runtime_error(name + " sends in an unknown format");
}

bool TextureReceiver::receive(TextureFrame& frame) {
    const std::uint64_t newest = headerOf(memory_).newestFrame.load(std::memory_order_acquire);
    if (newest == received_) return false;
    // The newest frame may lie beyond the part mapped so far. Mapping again can move the memory,
    // so the slot is looked up afterwards.
    memory_.followGrowth();
    const TextureSlot& slot = headerOf(memory_).slotOf(newest);
    if (slot.frame.load(std::memory_order_acquire) != newest) return false;

    // The sender may write over the slot all the while: nothing of it counts until the number is seen again.
    const std::uint64_t offset = slot.offset.load(std::memory_order_acquire);
    const std::uint64_t width = slot.width.load(std::memory_order_acquire);
    const std::uint64_t height = slot.height.load(std::memory_order_acquire);
    // Pixels from the offset to the end. For a first frame of 2x2 the memory has 88 + 3 * 4 * 4 =
    // 136 bytes and the offset is 104, so room is 8. The division by height below can't overflow,
    // as width * height could.
    const std::uint64_t room = offset < memory_.size() ? (memory_.size() - offset) / sizeof(TexturePixel) : 0;
    if (width == 0 || height == 0 || width > room / height || offset % sizeof(TexturePixel) != 0) return false;
    // Filled aside, so that a dropped read leaves the caller's frame as it was.
    spare_.resize(width * height * 4);
    const auto* pixels = reinterpret_cast<const TexturePixel*>(memory_.data() + offset);
    for (std::size_t i = 0; i < width * height; ++i) {
        const std::uint32_t pixel = pixels[i].load(std::memory_order_acquire);
        std::memcpy(&spare_[4 * i], &pixel, sizeof pixel);
    }
    // The acquiring loads above keep this one behind them: whoever has read a newer pixel no
    // longer sees the old number here.
    if (slot.frame.load(std::memory_order_relaxed) != newest) return false;
    received_ = newest;
    frame.rgba.swap(spare_);
    frame.width = static_cast<int>(width);
    frame.height = static_cast<int>(height);
    frame.number = newest;
    return true;
}

}  // namespace quillo::platform
