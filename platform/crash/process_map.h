// What lies where in this process: its stacks, and the program and libraries that addresses belong to.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace quillo::platform {

struct Mapping {
    std::uintptr_t begin = 0;
    std::uintptr_t end = 0;
};

struct Module {
    std::uintptr_t begin = 0;
    std::uintptr_t end = 0;
    std::string_view path;
    bool hasCode = false;

    std::string_view name() const { return path.substr(path.rfind('/') + 1); }
};

class ProcessMap {
public:
    explicit ProcessMap(std::pmr::memory_resource& memory);

    std::span<const Module> modules() const { return modules_; }
    // Null for an address in none.
    const Module* findModule(std::uintptr_t address) const;
    // The mapping that holds the address, or else the next one above it.
    Mapping mappingFrom(std::uintptr_t address) const;

private:
    void addLine(std::string_view line);

    std::pmr::string text_;
    std::pmr::vector<Mapping> mappings_;
    std::pmr::vector<Module> modules_;
};

}  // namespace quillo::platform
