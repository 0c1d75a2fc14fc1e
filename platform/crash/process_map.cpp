/*
 * Reads the list of this process' mappings once, on construction, and answers address lookups from
 * the result. Each line adds a mapping, and neighbouring lines of one file grow into a single
 * module. Module paths are views into the text that the object keeps, so they must not be used
 * after it is gone.
 */
#include "platform/crash/process_map.h"

#include <algorithm>
#include <charconv>

#include "platform/crash/system_calls.h"

namespace quillo::platform {
namespace {

// Takes a hexadecimal number and the character behind it off the text.
std::uintptr_t takeNumber(std::string_view& text) {
    std::uintptr_t number = 0;
    const char* end = std::from_chars(text.data(), text.data() + text.size(), number, 16).ptr;
    // "7f12a000-7f12c000" loses nine characters, the hyphen included. The minimum covers a number
    // that ends the text, with nothing behind it to take.
    text.remove_prefix(std::min<std::size_t>(end - text.data() + 1, text.size()));
    return number;
}

}  // namespace

ProcessMap::ProcessMap(std::pmr::memory_resource& memory)
    : text_(readProcessFile("/proc/self/maps", memory)), mappings_(&memory), modules_(&memory) {
    std::string_view rest = text_;
    while (!rest.empty()) {
        // Without a newline find() gives npos; the minimum then keeps the removal below within the
        // text and ends the loop.
        const std::size_t end = std::min(rest.find('\n'), rest.size() - 1);
        addLine(rest.substr(0, end));
        rest.remove_prefix(end + 1);
    }
    // Has to wait for the last line, since the first part of a file is often not the executable
    // one.
    std::erase_if(modules_, [](const Module& module) { return !module.hasCode; });
}

// As in "7f12a000-7f12c000 r-xp 00002000 fd:01 1234      /usr/lib/libm.so.6", ascending by address.
void ProcessMap::addLine(std::string_view line) {
    const std::uintptr_t begin = takeNumber(line), end = takeNumber(line);
    mappings_.push_back({begin, end});
    const std::size_t path = line.find('/');
    // Stacks and other memory without a file are already in `mappings_` here, but make no module.
    if (path == line.npos) return;
    const std::string_view file = line.substr(path);
    // Both addresses are gone, so the line starts with "r-xp ": the third character tells of code,
    // and the offset follows after five.
    const bool hasCode = line[2] == 'x';
    line.remove_prefix(5);
    const std::uintptr_t offset = takeNumber(line);
    // Parts at offsets 0 and 2000 make one module; a second 0 starts another, even for the same
    // file.
    if (offset == 0 || modules_.empty() || modules_.back().path != file) modules_.push_back({begin, end, file});
    modules_.back().end = end;
    modules_.back().hasCode |= hasCode;
}

const Module* ProcessMap::findModule(std::uintptr_t address) const {
    const auto holds = [=](const Module& module) { return address >= module.begin && address < module.end; };
    const auto found = std::find_if(modules_.begin(), modules_.end(), holds);
    return found == modules_.end() ? nullptr : &*found;
}

Mapping ProcessMap::mappingFrom(std::uintptr_t address) const {
    // The mappings ascend and do not overlap, so their ends ascend too and can be searched by
    // halves. An end is exclusive: for 2000, a mapping 1000-2000 is passed over.
    const auto found =
        std::upper_bound(mappings_.begin(), mappings_.end(), address,
                         [](std::uintptr_t wanted, const Mapping& mapping) { return wanted < mapping.end; });
    return found == mappings_.end() ? Mapping{} : *found;
}

}  // namespace quillo::platform
