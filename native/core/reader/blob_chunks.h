#pragma once

// The frame of a runtime model file: a header, then tagged chunks back to back.

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "native/core/reader/blob_reader.h"
#include "native/rigbridge.h"

namespace Vantor::Core {

inline constexpr std::string_view kBlobMagic{"QILRT\0\0\0", 8};
inline constexpr std::uint32_t kNewestBlobVersion = kModelFileVersion;

// Takes a chunk's tag (cut at its first zero byte) and a reader over its payload. False stops the
// walk; what it leaves unread is skipped.
using BlobChunkCallback = std::function<bool(std::string_view tag, BlobReader& reader)>;

// Checks the header and hands over every chunk in file order. False with a message in `error`;
// a message that the callback put there stands. `version` is set as soon as it is read.
bool walkBlobChunks(const std::uint8_t* data, std::uint64_t size, std::uint32_t maxVersion,
                    std::uint32_t& version, std::string& error, const BlobChunkCallback& callback);

}  // namespace Vantor::Core
