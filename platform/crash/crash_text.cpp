/*
 * Writes a crash as text: a first line with the cause and the place, then the frames numbered from
 * 0, each as module and offset, or as a bare address where no module is found.
 */
#include "platform/crash/crash_text.h"

#include <algorithm>
#include <cstdio>

namespace quillo::platform {
namespace {

constexpr std::size_t kLongestText = 16383;

template <class... Values>
void append(std::pmr::string& text, const char* format, Values... values) {
    // A longer piece is cut to 95 characters, so module names, which may be longer, are appended
    // without this function.
    char piece[96];
    std::snprintf(piece, sizeof piece, format, values...);
    text += piece;
}

void appendPlace(std::pmr::string& text, std::uintptr_t address, const ProcessMap& map) {
    const Module* module = map.findModule(address);
    if (module) text.append(module->name()).append("+");
    append(text, "0x%lx\n", module ? address - module->begin : address);
}

}  // namespace

std::pmr::string describeCrash(const Crash& crash, const ProcessMap& map, std::pmr::memory_resource& memory) {
    std::pmr::string text(&memory);
    append(text, "%s (0x%08X) at ", crash.cause.name, crash.cause.code);
    appendPlace(text, crash.address(), map);
    int number = 0;
    for (const std::uintptr_t address : crash.stack.frames()) {
        append(text, "#%d ", number++);
        appendPlace(text, address, map);
    }
    text.resize(std::min(text.size(), kLongestText));
    return text;
}

}  // namespace quillo::platform
