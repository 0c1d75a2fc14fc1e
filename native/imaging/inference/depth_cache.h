#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "native/imaging/inference/depth_estimate.h"

namespace Vantor::Depth {

// The estimates of the pictures used last, so that a second bake runs no model for layers that haven't changed.
class DepthCache {
public:
    static constexpr std::size_t kMostEntries = 200;

    static DepthCache& instance();

    // Null when unknown.
    std::shared_ptr<const DepthEstimate> find(std::uint64_t key);
    // A key that is known keeps its estimate.
    void insert(std::uint64_t key, std::shared_ptr<const DepthEstimate> estimate);
    void clear();

private:
    struct Entry {
        std::uint64_t key;
        std::shared_ptr<const DepthEstimate> estimate;
    };

    std::mutex mutex_;
    std::list<Entry> recent_;  // used last first
    std::unordered_map<std::uint64_t, std::list<Entry>::iterator> places_;
};

}  // namespace Vantor::Depth
