#pragma once

#include <optional>

#include <QByteArray>

#include "app/base/task.h"
#include "app/engine/context/live_model_inputs.h"

namespace quillo {

/// A runtime model file and the hash of its structure: equal hashes mean that only places and looks differ.
struct RuntimeModelBytes {
    QByteArray bytes{};
    quint64 structureHash = 0;
    LiveModelInputs inputs{};  // liveInputsOf() the records that the bytes were made from
};

/// Makes the runtime model of the open document for the live preview: no pictures, no normal maps.
class RuntimeModelSource {
public:
    virtual ~RuntimeModelSource() = default;
    /// None when there is no document, or when it was replaced meanwhile. Throws what the writer refuses.
    virtual Task<std::optional<RuntimeModelBytes>> buildLive() = 0;
};

}  // namespace quillo
