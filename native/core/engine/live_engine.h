// The solvers of one editing session, or of one loaded runtime model, and what they keep between calls.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "native/core/appearance/appearance_memory.h"
#include "native/core/ffd/dense_basis.h"
#include "native/core/ffd/multi_loop_setup.h"
#include "native/core/kernel/kernel_expression_model.h"
#include "native/core/members/member_bindings.h"
#include "native/core/mix/contributor_mixer.h"
#include "native/core/mix/engine_frame.h"
#include "native/core/transport/transport_composer.h"
#include "native/core/transport/transport_pairs.h"
#include "native/rigbridge.h"

// One call at a time, except for `layerEntry` and `eraseLayer`.
struct LiveEngine {
    // The layer's deformed vertices, x and y of each; made empty on first use.
    std::vector<float>& layerEntry(std::int32_t layer);
    void eraseLayer(std::int32_t layer);

    // Null for a layer without a basis.
    Vantor::Core::DenseBasis* findLayer(std::int32_t layer);

    // Composes the stage and keeps the vertices that it gave for the frame.
    bool composeTransport(const Vantor::Core::TransportStage& stage, Vantor::Core::WorkerPool& pool,
                          const Vantor::Core::TransportSteps& steps = {});
    void releaseTransportChild(std::int32_t child);
    void clearTransport();

    // What the FFD bases and multi-loop setups hold.
    std::int64_t rigMemoryBytes() const;

    Vantor::Core::KernelExpressionModel kernelModel;
    std::map<std::int32_t, Vantor::Core::MultiLoopSetup> multiLoopSetups;
    std::unordered_map<std::int32_t, Vantor::Core::DenseBasis> bases;
    Vantor::Core::TransportPairs transportPairs;
    Vantor::Core::TransportComposer transportComposer;
    Vantor::Core::ContributorMixer mixer;
    Vantor::Core::MemberBindings memberBindings;
    Vantor::Core::EngineFrame frame;
    std::shared_ptr<Vantor::Core::AppearanceMemory> appearanceMemory =
        std::make_shared<Vantor::Core::AppearanceMemory>();
    std::vector<float> fieldScratch;  // what was last read of a multi-loop setup

private:
    std::mutex vertexMutex_;  // guards the map, not the lists in it
    std::map<std::int32_t, std::vector<float>> deformedVertices_;
};
