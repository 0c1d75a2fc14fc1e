#include "native/imaging/import/layer_extraction.h"

#include <algorithm>

namespace Vantor::Psd {

namespace {

// A thread's rows and buffers take a small part of this.
constexpr std::uint64_t kPixelBytesPerThread = std::uint64_t{2} << 20;

void collect(const std::vector<Layer>& layers, std::vector<const Layer*>& found) {
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        if (layer->kind == LayerKind::Group) {
            collect(layer->children, found);
        } else {
            found.push_back(&*layer);
        }
    }
}

// Half of the processors are left to the rest of the program.
std::uint64_t usefulThreads(const std::vector<const Layer*>& layers, std::int32_t factor) {
    std::uint64_t size = 0;
    for (const Layer* layer : layers) size += reducedSize(*layer, factor).size();
    const std::uint64_t most = std::max(std::thread::hardware_concurrency() / 2, 1u);
    return std::min<std::uint64_t>({size / kPixelBytesPerThread, layers.size(), most});
}

}  // namespace

LayerExtraction::LayerExtraction(const LayeredView& view, std::int32_t factor) : view_(view), factor_(factor) {
    std::vector<const Layer*> layers;
    collect(view.layers(), layers);
    pieces_ = std::vector<Piece>(layers.size());
    for (std::size_t i = 0; i < layers.size(); ++i) pieces_[i].layer = layers[i];
    try {
        // The calling thread is one of them.
        for (std::uint64_t i = usefulThreads(layers, factor); i > 1; --i) {
            threads_.emplace_back([this] { while (extractOne()) {} });
        }
    } catch (const std::exception&) {
        // Those that there are will do.
    }
}

LayerExtraction::~LayerExtraction() { begun_ = pieces_.size(); }

std::optional<LayerPixels> LayerExtraction::next() {
    Piece& piece = pieces_.at(given_++);
    while (!piece.isDone) {
        if (!extractOne()) piece.isDone.wait(false);
    }
    piece.lines.write();
    if (piece.failure) std::rethrow_exception(piece.failure);
    return std::move(piece.pixels);
}

bool LayerExtraction::extractOne() {
    const std::size_t index = begun_++;
    if (index >= pieces_.size()) return false;
    Piece& piece = pieces_[index];
    try {
        piece.pixels = extractLayerPixels(view_, *piece.layer, factor_, piece.lines);
    } catch (...) {
        piece.failure = std::current_exception();
    }
    piece.isDone = true;
    piece.isDone.notify_one();
    return true;
}

}  // namespace Vantor::Psd
