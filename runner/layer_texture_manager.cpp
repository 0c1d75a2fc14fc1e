/*
 * Keeps, for each layer, a chain of ever smaller pictures in memory and hands the registrar the
 * one that fits the size a painter asks for. New pixels go through generateMipChain, which builds
 * a whole new chain and then swaps it in; PresentFrame must follow to announce them. lock_ guards
 * the map of entries, while each entry has its own lock for its levels, so fetching a picture does
 * not wait for the manager. Where both are needed, lock_ is taken first.
 */
#include "runner/layer_texture_manager.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace quillo {

namespace {

// The limit itself is allowed. At 32768 by 32768 a picture takes 4294967296 bytes, one more than
// 32 bits can count, which is why sizes are computed in 64 bits.
constexpr std::uint32_t kLargestSide = 32768;

// The values go to fprintf as they are, so callers cast 64-bit numbers to the long long types that
// their formats name.
template <class... Values>
void say(std::FILE* stream, const char* format, Values... values) {
    std::fprintf(stream, format, values...);
    std::fputc('\n', stream);
}

// Halves a picture; each pixel is the average of four, rounded down. A last odd column or row is left out.
MipLevel halved(const MipLevel& from) {
    MipLevel level{std::max(1u, from.width / 2), std::max(1u, from.height / 2), {}};
    // Left uninitialised, since the loops below write each byte.
    auto pixels = std::make_shared_for_overwrite<std::uint8_t[]>(std::size_t(level.width) * level.height * 4);
    std::uint8_t* out = pixels.get();
    // A picture one pixel wide or high has no neighbour on that side, so the offset 0 reads the
    // same pixel twice. A column of 10 and 21 gives (10 + 10 + 21 + 21) >> 2 = 15.
    const std::size_t right = from.width > 1 ? 4 : 0;
    const std::size_t below = from.height > 1 ? std::size_t(from.width) * 4 : 0;
    for (std::uint32_t y = 0; y < level.height; ++y) {
        // Output row y starts at input row 2y, and each output pixel moves on by two input pixels,
        // or 8 bytes.
        const std::uint8_t* in = from.pixels.get() + std::size_t(y) * 2 * from.width * 4;
        for (std::uint32_t x = 0; x < level.width; ++x, in += 8) {
            for (int channel = 0; channel < 4; ++channel) {
                const std::uint8_t* at = in + channel;
                *out++ = std::uint8_t((at[0] + at[right] + at[below] + at[below + right]) >> 2);
            }
        }
    }
    level.pixels = std::move(pixels);
    return level;
}

}  // namespace

// Expects exactly width * height * 4 bytes, which generateMipChain checks beforehand. The pixels
// are copied, so the caller's buffer may go afterwards. A picture of 256 by 128 gives nine levels:
// 128 by 64 comes next, and 2 by 1 is the last before 1 by 1.
std::vector<MipLevel> mipChain(std::span<const std::uint8_t> pixels, std::uint32_t width, std::uint32_t height) {
    auto copy = std::make_shared_for_overwrite<std::uint8_t[]>(pixels.size());
    std::memcpy(copy.get(), pixels.data(), pixels.size());
    std::vector<MipLevel> levels{{width, height, std::move(copy)}};
    while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(halved(levels.back()));
    return levels;
}

// Relies on the levels running from large to small. For 100 by 50 out of 256 by 128, the level 128
// by 64 still covers and 64 by 32 ends the search. The first level is taken unseen, so a request
// larger than the picture gets the full one.
const MipLevel* coveringLevel(const std::vector<MipLevel>& levels, std::size_t width, std::size_t height) {
    const MipLevel* found = nullptr;
    for (const MipLevel& level : levels) {
        if (found && (level.width < width || level.height < height)) break;
        found = &level;
    }
    return found;
}

// The size is fixed for the life of the entry, so new pixels must have the same byte count. The
// registrar's callback holds a plain pointer to the entry, which therefore must not move or go
// before it is unregistered.
struct LayerTextureManager::LayerTextureEntry {
    const std::uint32_t width;
    const std::uint32_t height;
    std::int64_t textureId = -1;
    std::mutex lock{};  // guards the levels
    std::vector<MipLevel> levels{};

    std::uint64_t byteCount() const { return std::uint64_t(width) * height * 4; }

    void generateMipChain(std::span<const std::uint8_t> bytes) {
        if (bytes.size() != byteCount()) {
            say(stderr, "[Mip] GenerateMipChain: size mismatch (%zu vs %llu)", bytes.size(), (unsigned long long)(byteCount()));
            return;
        }
        // The slow work is done before the lock is taken, so painters wait only for the swap. The
        // old chain is released after the guard, as chain was declared before it.
        std::vector<MipLevel> chain = mipChain(bytes, width, height);
        const std::lock_guard guard(lock);
        levels.swap(chain);
    }

    std::optional<platform::PixelBufferDescriptor> selectMipLevel(std::size_t wantedWidth, std::size_t wantedHeight) {
        const std::lock_guard guard(lock);
        const MipLevel* level = coveringLevel(levels, wantedWidth, wantedHeight);
        if (!level) return std::nullopt;
        // The descriptor shares ownership of the pixels, so a later swap does not free them under
        // the painter.
        return platform::PixelBufferDescriptor{level->pixels, level->width, level->height};
    }
};

LayerTextureManager::LayerTextureManager(platform::TextureRegistrar& registrar, LayerPixels enginePixels)
    : registrar_(registrar), enginePixels_(std::move(enginePixels)) {
    say(stdout, "[TextureManager] Initialized (CPU mipmap mode)");
}

LayerTextureManager::~LayerTextureManager() { DisposeAll(); }

// The caller must hold lock_, also for as long as it uses the result.
LayerTextureManager::LayerTextureEntry* LayerTextureManager::find(std::int32_t layer) const {
    const auto found = entries_.find(layer);
    return found == entries_.end() ? nullptr : found->second.get();
}

std::int64_t LayerTextureManager::CreateLayerTexture(std::int32_t layer, std::uint32_t width, std::uint32_t height) {
    const std::lock_guard guard(lock_);
    // An existing layer is answered before the size is looked at, so even a size of 0 then returns
    // its id.
    if (const LayerTextureEntry* entry = find(layer)) return entry->textureId;
    if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) {
        say(stderr, "[TextureManager] Failed to register texture for layer %d", layer);
        return -1;
    }
    std::unique_ptr<LayerTextureEntry> entry(new LayerTextureEntry{.width = width, .height = height});
    // Starts with zeroed pixels, transparent black, so that there is a level to serve as soon as
    // the texture is registered.
    entry->generateMipChain(std::vector<std::uint8_t>(entry->byteCount()));
    // The callback keeps the raw address, which stays valid when the unique_ptr moves into the
    // map.
    entry->textureId = registrar_.registerTexture(
        [entry = entry.get()](std::size_t w, std::size_t h) { return entry->selectMipLevel(w, h); });
    say(stdout, "[TextureManager] Created texture ID=%lld layer=%d (%ux%u) mips=%zu", (long long)(entry->textureId), layer, width,
        height, entry->levels.size());
    return entries_.emplace(layer, std::move(entry)).first->second->textureId;
}

void LayerTextureManager::UpdateLayerPixels(std::int32_t layer, std::span<const std::uint8_t> bytes) {
    const std::lock_guard guard(lock_);
    LayerTextureEntry* entry = find(layer);
    if (!entry) {
        say(stderr, "[TextureManager] UpdateLayerPixels: layer %d not found", layer);
        return;
    }
    entry->generateMipChain(bytes);
    // Reading levels without the entry's lock is possible here because its writers run under
    // lock_.
    say(stdout, "[TextureManager] Updated layer %d (%zu bytes, %zu mip levels)", layer, bytes.size(), entry->levels.size());
}

void LayerTextureManager::UploadLayerFromPsd(std::int32_t layer) {
    std::int32_t width = 0, height = 0, size = 0;
    const std::uint8_t* pixels = enginePixels_(layer, &width, &height, &size);
    say(stdout, "[TextureManager] UploadLayerFromPsd layer=%d size=%d", layer, size);
    if (!pixels || size <= 0) {
        say(stderr, "[TextureManager] Warning: no pixels for layer %d", layer);
        return;
    }
    // lock_ is not held here: both calls take it themselves, and a std::mutex must not be locked
    // twice by one thread.
    UpdateLayerPixels(layer, {pixels, std::size_t(size)});
    PresentFrame(layer);
}

void LayerTextureManager::PresentFrame(std::int32_t layer) {
    const std::lock_guard guard(lock_);
    const LayerTextureEntry* entry = find(layer);
    if (!entry) return;
    registrar_.markFrameAvailable(entry->textureId);
    say(stdout, "[TextureManager] Frame available: layer=%d", layer);
}

void LayerTextureManager::PresentAllLayers() {
    const std::lock_guard guard(lock_);
    for (const auto& [layer, entry] : entries_) registrar_.markFrameAvailable(entry->textureId);
}

void LayerTextureManager::DisposeLayerTexture(std::int32_t layer) {
    const std::lock_guard guard(lock_);
    const LayerTextureEntry* entry = find(layer);
    if (!entry) return;
    // Unregistering comes before erasing, since the callback points into the entry.
    registrar_.unregisterTexture(entry->textureId);
    entries_.erase(layer);
}

void LayerTextureManager::DisposeAll() {
    const std::lock_guard guard(lock_);
    for (const auto& [layer, entry] : entries_) registrar_.unregisterTexture(entry->textureId);
    entries_.clear();
}

std::int64_t LayerTextureManager::GetTextureId(std::int32_t layer) const {
    const std::lock_guard guard(lock_);
    const LayerTextureEntry* entry = find(layer);
    return entry ? entry->textureId : -1;
}

}  // namespace quillo
