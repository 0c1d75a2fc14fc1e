#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "native/imaging/depth/depth_mask.h"

namespace Vantor::Depth {

// A mask put away: one bit per pixel.
class PackedMask {
public:
    PackedMask() = default;
    PackedMask(const DepthMask& mask);

    DepthMask unpack() const;
    std::size_t setCount() const { return setCount_; }

private:
    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
    std::size_t setCount_ = 0;
    std::vector<std::uint8_t> bits_;
};

}  // namespace Vantor::Depth
