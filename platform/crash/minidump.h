#pragma once

#include <memory_resource>
#include <string>

#include "platform/crash/crash.h"
#include "platform/crash/frozen_threads.h"
#include "platform/crash/process_map.h"

namespace quillo::platform {

// This process as a minidump: what crashed, its modules, and the registers and stacks of its threads.
std::pmr::string makeMinidump(const Crash& crash, const FrozenThreads& others, const ProcessMap& map,
                              std::pmr::memory_resource& memory);

}  // namespace quillo::platform
