/*
 * Packs a mask into bits, lowest bit first, and unpacks it to bytes of 0 or 1.
 */
#include "native/imaging/bake/packed_mask.h"

namespace Vantor::Depth {

// Rounded up: 10 pixels take 2 bytes, and pixel 9 is bit 1 of the second.
PackedMask::PackedMask(const DepthMask& mask)
    : width_(mask.width), height_(mask.height), setCount_(mask.setCount()), bits_((mask.bytes.size() + 7) / 8) {
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) {
        bits_[i / 8] = static_cast<std::uint8_t>(bits_[i / 8] | (mask.bytes[i] != 0) << i % 8);
    }
}

DepthMask PackedMask::unpack() const {
    DepthMask mask(width_, height_);
    for (std::size_t i = 0; i < mask.bytes.size(); ++i) mask.bytes[i] = bits_[i / 8] >> i % 8 & 1;
    return mask;
}

}  // namespace Vantor::Depth
