#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/texture/file_descriptor.h"

namespace quillo::platform {

/// The textures that this user's programs publish now. Other processes wait while an object of this class lives, so
/// keep it for a moment only. Every call may throw std::system_error.
class TextureRegistry {
public:
    struct Sender {
        std::string name;
        std::string memory;
    };

    /// Clears away what crashed senders left.
    TextureRegistry();

    const std::vector<Sender>& senders() const { return senders_; }
    /// Gives the name under which the sender is known: "name_1" and so on when the name is taken.
    std::string add(const std::string& name, const std::string& memory);
    void remove(const std::string& memory);

private:
    std::filesystem::path fileOf(const std::string& memory) const { return folder_ / memory.substr(1); }

    std::filesystem::path folder_;
    FileDescriptor lock_;
    std::vector<Sender> senders_;
};

}  // namespace quillo::platform
