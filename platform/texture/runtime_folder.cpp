/*
 * Picks this user's folder, makes it if needed, and then checks what stands at that path, whether
 * just made or found.
 */
#include "platform/texture/runtime_folder.h"

#include <cerrno>
#include <cstdlib>
#include <string>
#include <system_error>

#include <sys/stat.h>
#include <unistd.h>

namespace quillo::platform {

std::filesystem::path runtimeFolder() {
    const char* given = std::getenv("XDG_RUNTIME_DIR");
    // An unset, empty or relative value falls back to /tmp: user 1000 gets /tmp/vantor-1000.
    const std::string folder =
        given && *given == '/' ? std::string(given) + "/vantor" : "/tmp/vantor-" + std::to_string(geteuid());
    if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST)
        throw std::system_error(errno, std::generic_category(), folder);

    // Anybody may have made the one in /tmp.
    struct stat found {};
    // lstat doesn't follow links, so a link to a directory is refused too; mode 0755 passes, 0775
    // doesn't.
    const bool isSafe = lstat(folder.c_str(), &found) == 0 && S_ISDIR(found.st_mode) && found.st_uid == geteuid() &&
                        (found.st_mode & (S_IWGRP | S_IWOTH)) == 0;
    if (!isSafe) throw std::system_error(EACCES, std::generic_category(), folder);
    return folder;
}

}  // namespace quillo::platform
