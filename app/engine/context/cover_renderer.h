#pragma once

#include <QImage>
#include <QSize>

namespace quillo {

class LayerViewSource;

/// Paints a whole document off screen, for covers, thumbnails and exports.
class CoverRenderer {
public:
    virtual ~CoverRenderer() = default;
    /// The document scaled to fill `size`, without paper or overlays; null when nothing could be painted.
    virtual QImage render(LayerViewSource& source, QSize size) = 0;
};

}  // namespace quillo
