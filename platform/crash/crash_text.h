#pragma once

#include <memory_resource>
#include <string>

#include "platform/crash/crash.h"
#include "platform/crash/process_map.h"

namespace quillo::platform {

// What happened where, and the calls that led there, one a line: "#2 librigbridge.so+0x1f3c0".
std::pmr::string describeCrash(const Crash& crash, const ProcessMap& map, std::pmr::memory_resource& memory);

}  // namespace quillo::platform
