#include "native/imaging/import/layer_extraction.h"

#include <algorithm>

namespace Vantor::Psd {

namespace {

// A thread's rows and buffers take a small part of this.
constexpr std::uint64_t kPixelBytesPerThread = std::uint64_t{2} << 20;

bool hasPicture(const Layer& layer) {
    if (layer.kind == LayerKind::Group) return std::ranges::any_of(layer.children, hasPicture);
    return layer.kind != LayerKind::Other && !layer.rect.isEmpty() && layer.findChannel(ChannelId::Red);
}

// With the masks around them. What a clipped layer is clipped to has been cut by them already.
void collect(const std::vector<Layer>& layers, const MaskingGroups& groups, std::vector<MaskedLayer>& found) {
    bool hasClippingBase = false;
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        const bool isGroup = layer->kind == LayerKind::Group;
        if (isGroup) {
            MaskingGroups inside = groups;
            if (layer->mask) inside.push_back(&*layer);
            collect(layer->children, inside, found);
        } else {
            found.push_back({&*layer, layer->isClipped && hasClippingBase ? MaskingGroups() : groups});
        }
        if (!layer->isClipped && (isGroup || hasPicture(*layer))) hasClippingBase = hasPicture(*layer);
    }
}

// Half of the processors are left to the rest of the program.
std::uint64_t usefulThreads(const std::vector<MaskedLayer>& layers, std::int32_t factor) {
    std::uint64_t size = 0;
    for (const MaskedLayer& each : layers) size += reducedSize(*each.layer, factor).size();
    const std::uint64_t most = std::max(std::thread::hardware_concurrency() / 2, 1u);
    return std::min<std::uint64_t>({size / kPixelBytesPerThread, layers.size(), most});
}

}  // namespace

LayerExtraction::LayerExtraction(const LayeredView& view, std::int32_t factor) : view_(view), factor_(factor) {
    std::vector<MaskedLayer> layers;
    collect(view.layers(), {}, layers);
    pieces_ = std::vector<Piece>(layers.size());
    for (std::size_t i = 0; i < layers.size(); ++i) pieces_[i].source = std::move(layers[i]);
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
        piece.pixels = extractLayerPixels(view_, piece.source, factor_, piece.lines);
    } catch (...) {
        piece.failure = std::current_exception();
    }
    piece.isDone = true;
    piece.isDone.notify_one();
    return true;
}

}  // namespace Vantor::Psd
