/*
 * Hands out numbers for models and bakes, so that callers hold no pointers. Lookups return shared
 * pointers, so an object taken out of its map lives on while somebody still uses it. Slow work,
 * such as loading a model or ending a bake, is kept outside the one mutex that guards both maps,
 * the counter and the last error.
 */
#include "native/imaging/bake/depth_registry.h"

#include <utility>

#include "native/imaging/inference/depth_cache.h"

namespace Vantor::Depth {

DepthRegistry& DepthRegistry::instance() {
    DepthCache::instance();  // bakes that run when the process ends still use it
    static DepthRegistry registry;
    return registry;
}

std::uint64_t DepthRegistry::loadDepthModel(const std::string& path, bool preferGpu) {
    auto model = std::make_shared<DepthInference>();
    std::string error = model->load(path, preferGpu);
    const std::lock_guard lock(mutex_);
    // A successful load wipes the error of an earlier one.
    lastError_ = std::move(error);
    if (!lastError_.empty()) return 0;
    // The counter starts at 1 and serves both maps, so 0 is free to mean failure and a model never
    // shares its handle with a bake.
    models_.emplace(nextHandle_, std::move(model));
    return nextHandle_++;
}

std::shared_ptr<const DepthInference> DepthRegistry::findDepthModel(std::uint64_t handle) const {
    const std::lock_guard lock(mutex_);
    const auto found = models_.find(handle);
    return found == models_.end() ? nullptr : found->second;
}

void DepthRegistry::removeDepthModel(std::uint64_t handle) {
    decltype(models_)::node_type removed;  // destroyed after the lock
    const std::lock_guard lock(mutex_);
    removed = models_.extract(handle);
}

std::string DepthRegistry::lastError() const {
    const std::lock_guard lock(mutex_);
    return lastError_;
}

std::uint64_t DepthRegistry::addBake(std::shared_ptr<DepthBakeJob> job) {
    const std::lock_guard lock(mutex_);
    bakes_.emplace(nextHandle_, std::move(job));
    return nextHandle_++;
}

std::shared_ptr<const DepthBakeJob> DepthRegistry::findBake(std::uint64_t handle) const {
    const std::lock_guard lock(mutex_);
    const auto found = bakes_.find(handle);
    return found == bakes_.end() ? nullptr : found->second;
}

std::shared_ptr<const DepthBakeJob> DepthRegistry::takeBake(std::uint64_t handle) {
    const std::lock_guard lock(mutex_);
    const auto taken = bakes_.extract(handle);
    // The copy returned here outlives the lock, so a bake whose last reference this is ends in the
    // caller and not under the mutex.
    return taken ? taken.mapped() : nullptr;
}

}  // namespace Vantor::Depth
