#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace Vantor::Psd {

// Takes from one row of a layer's alpha what the mask hides. The mask's own row begins `maskLeft` pixels from the
// layer's left edge; beside it the mask has the default colour. A lower density lets the hidden shine through.
void applyLayerMask(std::span<std::uint8_t> alpha, std::span<const std::uint8_t> mask, std::int64_t maskLeft,
                    std::uint8_t defaultColor, std::optional<std::uint8_t> density);

}  // namespace Vantor::Psd
