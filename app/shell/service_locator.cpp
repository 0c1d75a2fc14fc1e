/*
 * Keeps services by type and builds the lazy ones on demand. A factory may call back into find()
 * for what it needs, so those services are finished and noted in built_ before the one that asked.
 * disposeAll() walks that list backwards, which ends each service before the ones it was built
 * from.
 */
#include "app/shell/service_locator.h"

#include <cxxabi.h>

#include <cstdlib>
#include <stdexcept>
#include <string>

namespace quillo {

namespace {

std::string nameOf(std::type_index type) {
    // __cxa_demangle allocates with malloc, hence free; it gives null on failure.
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
    return name ? name.get() : type.name();
}

}  // namespace

void ServiceLocator::addEntry(std::type_index type, Entry entry) {
    // Read before the entry is moved away.
    const bool ready = entry.service != nullptr;
    if (!entries_.emplace(type, std::move(entry)).second) {
        throw std::logic_error("service registered twice: " + nameOf(type));
    }
    if (ready) built_.push_back(type);
}

void* ServiceLocator::find(std::type_index type) {
    const auto found = entries_.find(type);
    if (found == entries_.end()) throw std::logic_error("no such service: " + nameOf(type));
    Entry& entry = found->second;
    if (entry.service) return entry.service.get();
    if (entry.building) throw std::logic_error("service needs itself: " + nameOf(type));
    entry.building = true;
    try {
        entry.service = entry.factory();
    } catch (...) {
        // Cleared on failure, so that a later request tries again instead of being told that the
        // service needs itself.
        entry.building = false;
        throw;
    }
    entry.building = false;
    built_.push_back(type);
    return entry.service.get();
}

void ServiceLocator::disposeAll() {
    while (!built_.empty()) {
        const std::type_index type = built_.back();
        // Taken off before the service ends, so whatever its destructor causes to be built lands
        // on the list and is disposed of, too.
        built_.pop_back();
        entries_.at(type).service.reset();
    }
    entries_.clear();
}

ServiceLocator& services() {
    static auto* locator = new ServiceLocator;  // disposed by the app's end, not by the program's
    return *locator;
}

}  // namespace quillo
