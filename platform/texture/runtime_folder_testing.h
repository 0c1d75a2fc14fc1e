#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include <unistd.h>

namespace quillo::platform {

/// Senders and receivers of this process and its children meet in a folder of their own.
class OwnRuntimeFolder {
public:
    OwnRuntimeFolder() {
        std::filesystem::create_directory(path);
        setenv("XDG_RUNTIME_DIR", path.c_str(), 1);
    }
    ~OwnRuntimeFolder() { std::filesystem::remove_all(path); }

    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("runtime folder " + std::to_string(getpid()));
};

}  // namespace quillo::platform
