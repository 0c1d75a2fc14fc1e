#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Vantor::Psd {

// In document pixels; right and bottom lie outside.
struct Rect {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;

    std::int32_t width() const { return right - left; }
    std::int32_t height() const { return bottom - top; }
    bool isEmpty() const { return left >= right || top >= bottom; }
};

enum class LayerKind {
    Group,
    Image,
    SmartObject,
    Shape,  // a fill cut out by a vector mask
    Other,  // text, fill, adjustment: nothing drawn by hand
};

// In the order of the format's list.
enum class BlendMode {
    PassThrough, Normal, Dissolve, Darken, Multiply, ColorBurn, LinearBurn, DarkerColor, Lighten, Screen,
    ColorDodge, LinearDodge, LighterColor, Overlay, SoftLight, HardLight, VividLight, LinearLight, PinLight,
    HardMix, Difference, Exclusion, Subtract, Divide, Hue, Saturation, Color, Luminosity,
};

// The numbers by which a layer's channels go in an RGB file.
enum class ChannelId : std::int16_t {
    Red = 0,
    Green = 1,
    Blue = 2,
    Alpha = -1,
    Mask = -2,
    UserMask = -3,  // the mask as painted, where `Mask` is joined with a vector mask
};

struct StoredChannel {
    ChannelId id;
    std::uint64_t offset;  // in the file
    std::uint64_t size;
};

// A mask that is switched on.
struct PixelMask {
    ChannelId channel = ChannelId::Mask;
    Rect rect;                        // where its samples lie; may be empty
    std::uint8_t defaultColor = 0;   // holds outside `rect`
    std::optional<std::uint8_t> density;
    std::optional<double> feather;    // in pixels
};

struct Layer {
    std::string name;  // valid UTF-8
    LayerKind kind = LayerKind::Image;
    Rect rect;
    bool isVisible = true;
    bool isClipped = false;  // to the layer below it
    std::uint8_t opacity = 255;
    BlendMode blendMode = BlendMode::Normal;
    std::optional<PixelMask> mask;
    std::vector<StoredChannel> channels;
    std::vector<Layer> children;  // of a group, top-most first

    // Null when the file holds no such channel.
    const StoredChannel* findChannel(ChannelId id) const {
        const auto found =
            std::find_if(channels.begin(), channels.end(), [&](const auto& channel) { return channel.id == id; });
        return found == channels.end() ? nullptr : &*found;
    }
};

}  // namespace Vantor::Psd
