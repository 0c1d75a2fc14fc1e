#pragma once

#include <map>

#include "app/rig/commands/cage_fitter.h"

namespace quillo {

class DocumentState;
class EngineSessionHolder;
class FfdBasisCache;

/// Deforms layers and fits cages by the bases of a session.
class EngineCageFitter final : public CageFitter {
public:
    /// Borrows all three.
    EngineCageFitter(DocumentState& document, const EngineSessionHolder& session, FfdBasisCache& bases)
        : document_(document), session_(session), bases_(bases) {}

    void prepare(const Cage& cage) override;
    std::optional<std::vector<float>> deform(const Cage& cage, std::span<const QPointF> deltas) override;
    std::optional<Fit> fit(const Cage& cage, std::span<const float> vertices, std::span<const QPointF> start) override;

private:
    bool prepareFit(int layer, int vertexCount);

    DocumentState& document_;
    const EngineSessionHolder& session_;
    FfdBasisCache& bases_;
    std::map<int, int> preparedGenerations_;  // by layer: the basis that the engine is ready to fit with
};

}  // namespace quillo
