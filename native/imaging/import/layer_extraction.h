#pragma once

#include <atomic>
#include <exception>
#include <optional>
#include <thread>
#include <vector>

#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/layer_pixels.h"

namespace Vantor::Psd {

// Extracts the pixels of a document's layers on a few threads, ahead of the walk that asks for them one by one. They
// inherit the calling thread's priority.
class LayerExtraction {
public:
    LayerExtraction(const LayeredView& view, std::int32_t factor);
    ~LayerExtraction();
    LayerExtraction(const LayerExtraction&) = delete;
    LayerExtraction& operator=(const LayerExtraction&) = delete;

    // What extractLayerPixels() gives or throws for the next layer that is no group, and the lines that it writes.
    // Layers come from the bottom up, those of a group before what lies above it.
    std::optional<LayerPixels> next();

private:
    struct Piece {
        MaskedLayer source;
        DeferredLines lines;
        std::optional<LayerPixels> pixels;
        std::exception_ptr failure;
        std::atomic<bool> isDone = false;  // guards the others
    };

    // False when every piece was begun.
    bool extractOne();

    const LayeredView& view_;
    std::int32_t factor_;
    std::vector<Piece> pieces_;
    std::atomic<std::size_t> begun_ = 0;
    std::size_t given_ = 0;
    std::vector<std::jthread> threads_;
};

}  // namespace Vantor::Psd
