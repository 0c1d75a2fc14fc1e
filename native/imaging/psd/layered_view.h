#pragma once

#include <vector>

#include "native/imaging/psd/channel_rows.h"
#include "native/imaging/psd/file_structure.h"

namespace Vantor::Psd {

// The nested layers of an RGB file with 8 bits per channel, and their pixels.
class LayeredView {
public:
    // Throws for other files and for files without layers. `file` must outlive the view.
    LayeredView(const FileBytes& file, FileStructure structure);

    std::int32_t width() const { return width_; }
    std::int32_t height() const { return height_; }
    const std::vector<Layer>& layers() const { return layers_; }  // top-most first

    // A colour or alpha channel, which fills the layer's rectangle. Throws when it is missing or too short.
    ChannelRows channel(const Layer& layer, ChannelId id) const;
    // The samples of the layer's mask, which fill the mask's rectangle. The layer must have one.
    ChannelRows mask(const Layer& layer) const { return rows(layer, layer.mask->channel, layer.mask->rect); }

private:
    ChannelRows rows(const Layer& layer, ChannelId id, const Rect& rect) const;

    const FileBytes& file_;
    bool isLargeFile_;
    std::int32_t width_;
    std::int32_t height_;
    std::vector<Layer> layers_;
};

}  // namespace Vantor::Psd
