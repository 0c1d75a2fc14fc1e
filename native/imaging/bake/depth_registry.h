#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "native/imaging/bake/depth_bake_job.h"
#include "native/imaging/inference/depth_inference.h"

namespace Vantor::Depth {

// The loaded models and the bakes that weren't freed yet, by handles from one counter. Its lock is never held while
// anything is loaded, run or waited for.
class DepthRegistry {
public:
    static DepthRegistry& instance();

    // 0 on failure; `lastError` then tells why.
    std::uint64_t loadDepthModel(const std::string& path, bool preferGpu);
    // Null for an unknown handle.
    std::shared_ptr<const DepthInference> findDepthModel(std::uint64_t handle) const;
    void removeDepthModel(std::uint64_t handle);
    std::string lastError() const;

    std::uint64_t addBake(std::shared_ptr<DepthBakeJob> job);
    std::shared_ptr<const DepthBakeJob> findBake(std::uint64_t handle) const;
    // The bake ends with its last reference.
    std::shared_ptr<const DepthBakeJob> takeBake(std::uint64_t handle);

private:
    mutable std::mutex mutex_;
    std::uint64_t nextHandle_ = 1;
    std::unordered_map<std::uint64_t, std::shared_ptr<const DepthInference>> models_;
    std::unordered_map<std::uint64_t, std::shared_ptr<const DepthBakeJob>> bakes_;
    std::string lastError_;
};

}  // namespace Vantor::Depth
