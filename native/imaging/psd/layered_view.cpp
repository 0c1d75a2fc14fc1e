/*
 * Turns the flat list of layer records into a tree and opens the packed channels of its layers.
 * The constructor first refuses files it can't show, then nests the records; after that the view
 * only reads. Pixels aren't kept here: each request finds the stored channel and gives a row
 * reader over its bytes in the file.
 */
#include "native/imaging/psd/layered_view.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace Vantor::Psd {

namespace {

// Far deeper than editors nest, and shallow enough to walk through groups by recursion.
constexpr std::size_t kMaximumDepth = 100;

// Works as a stack: a group's end opens a level, the layers above it gather there, and the group's
// own record takes that level as its children.
std::vector<Layer> nest(std::vector<LayerRecord> records) {
    std::vector<std::vector<Layer>> levels(1);  // the open groups' layers, bottom-most first
    const auto close = [&] {
        std::vector<Layer> layers = std::move(levels.back());
        levels.pop_back();
        std::reverse(layers.begin(), layers.end());
        return layers;
    };
    for (LayerRecord& record : records) {
        if (record.section == Section::GroupEnd) {
            // The outermost level counts too, so 100 open groups make 101 levels and the next end
            // throws.
            if (levels.size() > kMaximumDepth) throw std::runtime_error("The file's groups are nested too deeply");
            levels.emplace_back();
            continue;
        }
        // A group whose end is missing stays empty.
        if (record.section == Section::Group && levels.size() > 1) record.layer.children = close();
        // Comes after `close`, so a group lands in the level around it, not among its own
        // children.
        levels.back().push_back(std::move(record.layer));
    }
    // Layers of groups that never begin belong to the level around them.
    while (levels.size() > 1) {
        // The innermost level goes first and is added at the end, which keeps the order from the
        // bottom up.
        std::vector<Layer> layers = std::move(levels.back());
        levels.pop_back();
        std::move(layers.begin(), layers.end(), std::back_inserter(levels.back()));
    }
    return close();
}

}  // namespace

LayeredView::LayeredView(const FileBytes& file, FileStructure structure)
    : file_(file), isLargeFile_(structure.isLargeFile), width_(structure.width), height_(structure.height) {
    if (structure.bitsPerChannel != 8) {
        throw std::runtime_error("The file has " + std::to_string(structure.bitsPerChannel) +
                                 " bits per channel. Convert it to 8 bits per channel to import it.");
    }
    if (structure.colorMode != ColorMode::Rgb) {
        throw std::runtime_error("The file's colours are not RGB. Convert it to RGB to import it.");
    }
    layers_ = nest(std::move(structure.records));
    if (layers_.empty()) throw std::runtime_error("The file has no layers");
}

// Takes the layer's rectangle whatever the id, so a mask, which has its own, must be read through
// `mask`.
ChannelRows LayeredView::channel(const Layer& layer, ChannelId id) const { return rows(layer, id, layer.rect); }

ChannelRows LayeredView::rows(const Layer& layer, ChannelId id, const Rect& rect) const {
    const StoredChannel* stored = layer.findChannel(id);
    if (!stored) throw std::runtime_error("A channel is missing");
    return ChannelRows(ByteReader(file_, stored->offset, stored->size), {rect.width(), rect.height(), 1, isLargeFile_});
}

}  // namespace Vantor::Psd
