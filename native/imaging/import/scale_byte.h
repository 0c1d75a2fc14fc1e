#pragma once

#include <cstdint>

namespace Vantor::Psd {

// value * by / 255, cut off, without a division, so that loops of it run on vector instructions.
inline std::uint8_t scaleByte(std::uint8_t value, std::uint8_t by) {
    const auto product = static_cast<std::uint16_t>(value * by);
    return static_cast<std::uint8_t>(static_cast<std::uint16_t>(product + 1 + (product >> 8)) >> 8);
}

}  // namespace Vantor::Psd
