/*
 * Ties the parts of an engine together where one call concerns several of them. A composed
 * transport stage ends in the frame, releasing or clearing transport reaches both the pairs and
 * the composer, and the map of deformed vertices is entered under its mutex.
 */
#include "native/core/engine/live_engine.h"

#include "native/core/pool/worker_pool.h"

using namespace Vantor::Core;

std::vector<float>& LiveEngine::layerEntry(std::int32_t layer) {
    const std::lock_guard lock(vertexMutex_);
    // Map nodes stay where they are, so the reference outlives the lock and changes to other
    // layers, until this layer is erased.
    return deformedVertices_[layer];
}

void LiveEngine::eraseLayer(std::int32_t layer) {
    const std::lock_guard lock(vertexMutex_);
    deformedVertices_.erase(layer);
}

DenseBasis* LiveEngine::findLayer(std::int32_t layer) {
    const auto found = bases.find(layer);
    return found == bases.end() ? nullptr : &found->second;
}

bool LiveEngine::composeTransport(const TransportStage& stage, WorkerPool& pool, const TransportSteps& steps) {
    const auto findBasis = [this](std::int32_t layer) { return findLayer(layer); };
    if (!transportComposer.compose(stage, transportPairs, findBasis, pool, steps)) return false;
    for (std::int32_t i = 0; i < stage.childCount; ++i) {
        // Offsets count floats, two a vertex: from 6 to 14 are 4 vertices. Children whose status
        // isn't 1 leave the frame as it was.
        const std::int32_t from = stage.vertexOffsets[i], to = stage.vertexOffsets[i + 1];
        if (stage.status[i] == 1) frame.storeLayerVertices(stage.children[i], stage.vertices + from, (to - from) / 2);
    }
    return true;
}

void LiveEngine::releaseTransportChild(std::int32_t child) {
    transportPairs.releaseChild(child);
    transportComposer.releaseChild(child);
}

void LiveEngine::clearTransport() {
    transportPairs.clear();
    transportComposer.clear();
}

std::int64_t LiveEngine::rigMemoryBytes() const {
    std::size_t bytes = 0;
    for (const auto& [layer, basis] : bases) bytes += basis.memoryBytes();
    for (const auto& [layer, setup] : multiLoopSetups) bytes += setup.memoryBytes();
    return static_cast<std::int64_t>(bytes);
}
