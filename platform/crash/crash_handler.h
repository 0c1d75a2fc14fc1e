#pragma once

#include <string_view>

namespace quillo::platform {

// From now on a crash of this process leaves "crash-<time>-<process id>.txt" and ".dmp" in the folder, which is made if
// it is missing; then the process goes down as it would have. Only the first crash is reported. On the calling thread
// this works for an exhausted stack too. Calling it again changes the folder.
//
// False when the folder's path is longer than the system can open, or the thread that writes can't be started.
bool installCrashHandler(std::string_view folder);

}  // namespace quillo::platform
