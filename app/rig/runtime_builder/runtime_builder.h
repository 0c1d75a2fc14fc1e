#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/engine/context/editor_part.h"
#include "app/engine/context/runtime_model_source.h"
#include "app/rig/runtime_builder/kernel_record.h"
#include "app/rig/runtime_builder/layer_bindings.h"
#include "app/rig/runtime_builder/layer_records.h"

namespace quillo {

class FfdBasisCache;

/// Makes runtime models of a session's document.
class RuntimeModelBuilder final : public EditorPart, public RuntimeModelSource {
public:
    /// Borrows all of them.
    RuntimeModelBuilder(DocumentState& document, const LayerPixelStore& pixels, const EngineSessionHolder& session,
                        FfdBasisCache& bases)
        : document_(document), pixels_(pixels), bases_(bases), bindings_(document, session) {}

    /// Asked at each build; models have no kernel while it gives none.
    std::function<std::optional<TrainedKernel>()> trainedKernel = [] { return std::nullopt; };
    /// Puts aside what is only looked at, until the last copy of the result is gone.
    std::function<std::shared_ptr<const void>()> putAside = [] { return nullptr; };

    // Both give none when there is no document and when another one was opened meanwhile. They throw
    // RuntimeBlobError for a document that no runtime model can hold; the text is for the artist.

    Task<std::optional<RuntimeModelBytes>> buildLive() override;
    /// A whole model with its pictures, to give away. What is only looked at isn't in it, and goes on meanwhile.
    /// `edit` may change the kernel that it gets.
    Task<std::optional<QByteArray>> buildExport(std::function<void(TrainedKernel&)> edit = {});

    void reset() override { bindings_.clear(); }
    void dispose() override;

private:
    std::vector<RuntimeChunk> buildRuntimeChunks(const LayerPayloads& payloads,
                                                 const std::optional<TrainedKernel>& kernel, bool withDepartures);
    /// None when another document was opened meanwhile.
    Task<std::optional<LayerPayloads>> gatherPayloads();
    void refuseLostPictures() const;
    std::function<bool()> watchDocument() const;

    DocumentState& document_;
    const LayerPixelStore& pixels_;
    FfdBasisCache& bases_;
    LayerBindings bindings_;
    LifetimeGuard guard_;
};

}  // namespace quillo
