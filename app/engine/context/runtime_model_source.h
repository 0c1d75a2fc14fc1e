#pragma once

#include <optional>
#include <vector>

#include <QByteArray>

#include "app/base/task.h"
#include "app/engine/context/live_model_inputs.h"
#include "app/files/runtime/runtime_blob.h"

namespace quillo {

/// A runtime model file and the hash of its structure: equal hashes mean that only places and looks differ.
struct RuntimeModelBytes {
    QByteArray bytes{};
    quint64 structureHash = 0;
    /// The records that the bytes were written from: what a model loaded from them already knows.
    std::vector<RuntimeChunk> chunks{};
};

/// Makes the runtime model of the open document for the live preview: no pictures, no normal maps.
class RuntimeModelSource {
public:
    virtual ~RuntimeModelSource() = default;
    /// None when there is no document, or when it was replaced meanwhile. Throws what the writer refuses.
    virtual Task<std::optional<RuntimeModelBytes>> buildLive() = 0;
};

}  // namespace quillo
