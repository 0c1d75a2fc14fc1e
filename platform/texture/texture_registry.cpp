/*
 * Keeps one small file per sender in a folder below the runtime folder: the file is named after
 * the shared memory and holds the name by which the sender is known. The constructor locks the
 * folder, drops entries whose creator is gone and reads the rest. Adding and removing then change
 * both the file and the list in memory.
 */
#include "platform/texture/texture_registry.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <iterator>
#include <system_error>

#include <fcntl.h>
#include <sys/file.h>

#include "platform/texture/runtime_folder.h"
#include "platform/texture/shared_memory.h"

namespace quillo::platform {

namespace {

std::filesystem::path registryFolder() {
    const std::filesystem::path folder = runtimeFolder() / "textures";
    std::filesystem::create_directory(folder);
    return folder;
}

}  // namespace

TextureRegistry::TextureRegistry()
    : folder_(registryFolder()), lock_(open(folder_.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    // The lock goes when lock_ is closed. A second object in the same thread would wait here for
    // ever, as each opens the folder anew.
    while (flock(lock_.number(), LOCK_EX) != 0) {
        if (errno != EINTR) throw std::system_error(errno, std::generic_category(), folder_);
    }
    for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
        // fileOf drops this slash again: /vantor-12-0 has the file vantor-12-0.
        const std::string memory = "/" + entry.path().filename().string();
        if (SharedMemory::isInUse(memory)) {
            std::ifstream file(entry.path(), std::ios::binary);
            senders_.push_back({{std::istreambuf_iterator<char>(file), {}}, memory});
        } else {
            // A killed sender ran no destructor, so its memory may still be there along with its
            // entry.
            SharedMemory::remove(memory);
            std::filesystem::remove(entry.path());
        }
    }
    std::sort(senders_.begin(), senders_.end(), [](const Sender& a, const Sender& b) { return a.name < b.name; });
}

std::string TextureRegistry::add(const std::string& name, const std::string& memory) {
    const auto isTaken = [&](const std::string& wanted) {
        return std::any_of(senders_.begin(), senders_.end(),
                           [&](const Sender& sender) { return sender.name == wanted; });
    };
    std::string free = name;
    // With vantor and vantor_1 taken, this ends at vantor_2.
    for (int number = 1; isTaken(free); ++number) free = name + "_" + std::to_string(number);

    std::ofstream file(fileOf(memory), std::ios::binary);
    file << free << std::flush;
    if (!file) throw std::system_error(errno, std::generic_category(), fileOf(memory));
    senders_.push_back({free, memory});
    return free;
}

void TextureRegistry::remove(const std::string& memory) {
    std::filesystem::remove(fileOf(memory));
    std::erase_if(senders_, [&](const Sender& sender) { return sender.memory == memory; });
}

}  // namespace quillo::platform
