#pragma once

#include <map>
#include <optional>
#include <vector>

#include "app/rig/model/kernel/kernel_schema.h"

namespace quillo {

/// The trained expression kernel as the project keeps it: `document.part<SavedKernelFit>()`. Whoever trains the
/// kernel stores its fit here, and takes it up again when a project was opened.
struct SavedKernelFit {
    KernelSchema schema = defaultKernelSchema();
    std::vector<float> values{};         // empty when the kernel was not trained
    std::map<int, std::vector<int>> cloudPoints{};  // what its regions look at
    std::vector<QString> faces{};        // the captured keyframes that it was trained on, in their order
    std::optional<QString> trainedAt{};  // ISO 8601
};

}  // namespace quillo
