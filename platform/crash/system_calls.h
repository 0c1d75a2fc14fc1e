// What a process in an unknown state can still ask of the system: without the heap and without locks, by system calls
// alone, in memory that the caller provides.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include <sys/types.h>

namespace quillo::platform {

// What can be read; empty for a file that can't be opened.
std::pmr::string readProcessFile(const char* path, std::pmr::memory_resource& memory);
// Replaces a file of that name. Only its owner may read it.
bool writePrivateFile(const char* path, std::string_view bytes);
// How much of this process' memory could be read, from `address` on.
std::size_t readMemory(std::uintptr_t address, std::span<char> bytes);
// Ids of all threads.
std::pmr::vector<pid_t> listThreads(std::pmr::memory_resource& memory);
// Below a second.
void sleepMilliseconds(int duration);

}  // namespace quillo::platform
