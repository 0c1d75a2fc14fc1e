#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace Vantor::Psd {

// Both always give valid UTF-8.

// From UTF-16 with the high byte first. Half pairs become U+FFFD; the closing NULs are dropped.
std::string nameFromUtf16(std::span<const std::uint8_t> bytes);

// From the short name of old files, which doesn't tell its code page: UTF-8 where it can be, else Windows-1252.
std::string nameFromLegacyBytes(std::span<const std::uint8_t> bytes);

}  // namespace Vantor::Psd
