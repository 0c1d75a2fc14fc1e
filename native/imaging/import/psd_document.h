#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/memory/system_memory.h"

namespace Vantor::Psd {

// One imported layer as the app gets to know it.
struct PsdLayerInfo {
    std::int32_t id = 0;
    std::string name;
    // In document pixels, whatever the stored pixels were reduced by.
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t x = 0;
    std::int32_t y = 0;
    bool isVisible = true;
    float opacity = 1.0f;
    std::string blendMode = "normal";
    bool hasPixelData = false;
    bool isGroup = false;
    bool isClipped = false;
    std::vector<PsdLayerInfo> children;  // top-most first
    std::int32_t downsampleFactor = 1;
};

// Premultiplied RGBA8, rows top first.
struct LayerPixels {
    std::int32_t width = 0;
    std::int32_t height = 0;
    quillo::platform::SystemMemory bytes;

    std::size_t size() const { return static_cast<std::size_t>(width) * height * 4; }
};

using LayerPixelTable = std::unordered_map<std::int32_t, LayerPixels>;  // by layer id

struct PsdDocument {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<PsdLayerInfo> rootLayers;  // top-most first
    LayerPixelTable pixels;
};

}  // namespace Vantor::Psd
