#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "native/imaging/inference/depth_estimate.h"

namespace Vantor::Depth {

// A loaded depth model. Any number of threads may run it at once.
class DepthInference {
public:
    DepthInference();
    ~DepthInference();
    DepthInference(const DepthInference&) = delete;
    DepthInference& operator=(const DepthInference&) = delete;

    // Empty on success, else the reason. `preferGpu` falls back to the processor.
    std::string load(const std::string& path, bool preferGpu);

    const std::string& provider() const { return provider_; }
    std::int32_t inputSide() const { return inputSide_; }
    // The model's file, its size and when it was written.
    const std::string& identity() const { return identity_; }

    // Depth as the model gives it, for a picture of packed RGB rows. Empty on failure, with the reason in `errorText`
    // (may be null).
    DepthEstimate estimate(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                           std::string* errorText = nullptr) const;
    // The same for straight RGBA, seen before grey. Pictures seen lately are answered from the `DepthCache`.
    std::shared_ptr<const DepthEstimate> estimateCached(std::span<const std::uint8_t> rgba, std::int32_t width,
                                                        std::int32_t height, std::string* errorText = nullptr) const;

    // Both at the picture's own size.
    Field infer(std::span<const std::uint8_t> rgb, std::int32_t width, std::int32_t height,
                std::string* errorText = nullptr) const;
    Field inferCached(std::span<const std::uint8_t> rgba, std::int32_t width, std::int32_t height,
                      std::string* errorText = nullptr) const;

private:
    struct Runtime;

    std::uint64_t cacheKey(std::span<const std::uint8_t> rgba, std::int32_t width, std::int32_t height) const;

    std::unique_ptr<Runtime> runtime_;  // null until a model is loaded
    std::string provider_;
    std::string identity_;
    std::int32_t inputSide_ = 518;
};

}  // namespace Vantor::Depth
