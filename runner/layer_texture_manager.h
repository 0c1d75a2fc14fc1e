#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/textures/texture_registrar.h"

namespace quillo {

/// One reduced copy of a texture. Never changes: painters may still hold it when the next one is there.
struct MipLevel {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::shared_ptr<const std::uint8_t[]> pixels;  // RGBA8
};

/// One texture per layer id, with reduced copies, so that a painter never scales down from the full
/// picture.
class LayerTextureManager {
public:
    /// The engine's GetLayerPixelsFFI.
    using LayerPixels = std::function<const std::uint8_t*(std::int32_t layer, std::int32_t* width, std::int32_t* height,
                                                          std::int32_t* bytes)>;

    /// Borrows the registrar.
    LayerTextureManager(platform::TextureRegistrar& registrar, LayerPixels enginePixels);
    ~LayerTextureManager();

    /// The texture id; -1 for a size that is not positive or too large. A layer keeps its first texture.
    std::int64_t CreateLayerTexture(std::int32_t layer, std::uint32_t width, std::uint32_t height);
    void UpdateLayerPixels(std::int32_t layer, std::span<const std::uint8_t> bytes);
    /// Takes the pixels from the engine's layer store.
    void UploadLayerFromPsd(std::int32_t layer);
    void PresentFrame(std::int32_t layer);
    void PresentAllLayers();
    void DisposeLayerTexture(std::int32_t layer);
    void DisposeAll();
    std::int64_t GetTextureId(std::int32_t layer) const;

private:
    struct LayerTextureEntry;

    LayerTextureEntry* find(std::int32_t layer) const;

    platform::TextureRegistrar& registrar_;
    LayerPixels enginePixels_;
    std::unordered_map<std::int32_t, std::unique_ptr<LayerTextureEntry>> entries_;
    mutable std::mutex lock_;
};

/// The chain from the full picture down to a single pixel.
std::vector<MipLevel> mipChain(std::span<const std::uint8_t> pixels, std::uint32_t width, std::uint32_t height);

/// The smallest level that still covers the size; null for an empty chain.
const MipLevel* coveringLevel(const std::vector<MipLevel>& levels, std::size_t width, std::size_t height);

}  // namespace quillo
