#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "native/imaging/depth/pixels.h"

namespace Vantor::Depth {

// Keeps RGBA8 pictures of one size exactly as they are, in little memory: without the empty rows and columns around
// them, and packed once the shelf holds more than `roomForPlain` bytes.
class PictureShelf {
public:
    static constexpr std::size_t kUsualRoom = std::size_t{1} << 30;

    PictureShelf() = default;
    PictureShelf(std::int32_t width, std::int32_t height, std::size_t roomForPlain = kUsualRoom)
        : width_(width), height_(height), room_(roomForPlain) {}

    void add(const std::uint8_t* rgba);
    std::size_t count() const { return pictures_.size(); }
    std::size_t pictureBytes() const {
        return static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_) * 4;
    }

    // Writes `pictureBytes()` bytes.
    void copyTo(std::size_t index, std::uint8_t* rgba) const;
    Pixels<std::uint8_t> picture(std::size_t index) const;

    std::size_t bytesHeld() const;

private:
    struct Picture {
        std::int32_t left = 0, top = 0, width = 0, height = 0;  // what is left of it
        bool isPacked = false;
        std::vector<std::uint8_t> bytes;
    };

    Picture cutOut(const std::uint8_t* rgba) const;

    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
    std::size_t room_ = 0;
    std::size_t plainBytes_ = 0;
    std::vector<Picture> pictures_;
};

}  // namespace Vantor::Depth
