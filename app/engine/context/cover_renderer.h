#pragma once

#include <QImage>
#include <QSize>

namespace quillo {

class LayerViewSource;

/// Paints a whole document off screen, for covers, thumbnails and exports.
class CoverRenderer {
public:
    virtual ~CoverRenderer() = default;
    /// Does a small part of what makes the first picture of a large document slow. True when render() is quick; else
    /// call it again, after everybody else had a turn.
    virtual bool prepare(LayerViewSource&, QSize) { return true; }
    /// The document scaled to fill `size`, without paper or overlays; null when nothing could be painted.
    virtual QImage render(LayerViewSource& source, QSize size) = 0;
};

}  // namespace quillo
