#pragma once

#include <filesystem>

namespace quillo::platform {

/// The folder where running programs of this user find each other, made when it is missing. No other user can write
/// there. Throws std::system_error.
std::filesystem::path runtimeFolder();

}  // namespace quillo::platform
