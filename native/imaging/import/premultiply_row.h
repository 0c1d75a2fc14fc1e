#pragma once

#include <cstddef>
#include <cstdint>

namespace Vantor::Psd {

// Joins one row of each channel to pixels whose colours are multiplied by their alpha.
void premultiplyRow(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue,
                    const std::uint8_t* alpha, std::size_t width, std::uint8_t* rgba);

}  // namespace Vantor::Psd
