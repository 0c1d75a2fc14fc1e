// Hands out the 64-bit ids under which the outside world holds engine objects that belong to no
// editing session: appearance models, pose models, clips, soft bodies and layer meshes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

namespace Vantor::Core {

// One family's objects by id. Ids count up from 1 and are never used twice, so a stale id finds
// nothing; 0 is never an id.
//
// The lock guards the map alone. Calls on one object, its destruction included, must be put in
// sequence by the caller; different objects may be used on different threads at once.
//
// Each family keeps one registry for the whole process in a function of its own .cpp file:
//     HandleRegistry<ClipSampler>& clipRegistry() {
//         static HandleRegistry<ClipSampler> registry;
//         return registry;
//     }
template <class Object>
class HandleRegistry {
public:
    using Id = std::uint64_t;

    HandleRegistry() = default;
    HandleRegistry(const HandleRegistry&) = delete;
    HandleRegistry& operator=(const HandleRegistry&) = delete;

    // Registers a new object in its empty state.
    Id create() { return add(std::make_unique<Object>()); }

    // Registers an object that was built beforehand. It must not be null.
    Id add(std::unique_ptr<Object> object) {
        const std::lock_guard lock(mutex_);
        const Id id = nextId_++;
        objects_.emplace(id, std::move(object));
        return id;
    }

    // Null for an id that names nothing.
    Object* find(Id id) const {
        const std::lock_guard lock(mutex_);
        const auto found = objects_.find(id);
        return found == objects_.end() ? nullptr : found->second.get();
    }

    // Frees the object; an id that names nothing is ignored.
    void destroy(Id id) {
        const std::lock_guard lock(mutex_);
        objects_.erase(id);
    }

private:
    mutable std::mutex mutex_;
    std::map<Id, std::unique_ptr<Object>> objects_;
    Id nextId_ = 1;
};

}  // namespace Vantor::Core
