/*
 * Keeps estimates by key under one mutex, with a list ordered by use and a map from keys to list
 * nodes, so neither a hit nor an eviction has to search the list.
 */
#include "native/imaging/inference/depth_cache.h"

namespace Vantor::Depth {

DepthCache& DepthCache::instance() {
    static DepthCache cache;
    return cache;
}

std::shared_ptr<const DepthEstimate> DepthCache::find(std::uint64_t key) {
    const std::lock_guard lock(mutex_);
    const auto found = places_.find(key);
    if (found == places_.end()) return nullptr;
    // Splicing moves the node itself, so the iterator in places_ stays valid.
    recent_.splice(recent_.begin(), recent_, found->second);
    return found->second->estimate;
}

void DepthCache::insert(std::uint64_t key, std::shared_ptr<const DepthEstimate> estimate) {
    const std::lock_guard lock(mutex_);
    if (places_.contains(key)) return;
    recent_.push_front({key, std::move(estimate)});
    places_.emplace(key, recent_.begin());
    if (recent_.size() > kMostEntries) {
        // The key is read before pop_back destroys it.
        places_.erase(recent_.back().key);
        recent_.pop_back();
    }
}

void DepthCache::clear() {
    const std::lock_guard lock(mutex_);
    places_.clear();
    recent_.clear();
}

}  // namespace Vantor::Depth
