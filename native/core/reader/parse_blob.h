#pragma once

// The one way from the bytes of a runtime model file to its records.

#include <cstdint>
#include <string>

#include "native/core/reader/model_data.h"

namespace Vantor::Core {

// Reads and checks a whole file into `out`, replacing what was there. Nothing in `out` refers to
// `data` afterwards. On failure returns false with one message in `error`, and `out` is to be
// dropped. Messages that begin with "not a runtime blob" mean that the bytes are no such file at all.
//
// Every layer that passed has as many uvs as vertices, indices within its vertices, and a basis that
// is empty or fits its cage and mesh. What records say of each other is checked when a model is built.
// Never throws.
bool parseBlob(const std::uint8_t* data, std::uint64_t size, ModelData& out, std::string& error);

}  // namespace Vantor::Core
