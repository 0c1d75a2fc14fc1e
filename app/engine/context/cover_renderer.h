#pragma once

#include <functional>

#include <QImage>
#include <QSize>

#include "app/base/task.h"

namespace quillo {

class LayerViewSource;

/// As covers and thumbnails are kept; empty for no picture.
QByteArray pngOf(const QImage& picture);

/// Paints a whole document off screen, for covers, thumbnails and exports.
class CoverRenderer {
public:
    virtual ~CoverRenderer() = default;
    /// Does a small part of what makes the first picture of a large document slow. True when render() is quick; else
    /// call it again, after everybody else had a turn.
    virtual bool prepare(LayerViewSource&, QSize) { return true; }
    /// The document scaled to fill `size`, without paper or overlays; null when nothing could be painted.
    virtual QImage render(LayerViewSource& source, QSize size) = 0;

    /// All that prepare() does, while the window answers in between; ends early when the picture isn't wanted any more.
    /// One after the other: a renderer keeps the pictures of one document in one size, and two that take turns would never
    /// be done.
    Task<> prepareInSteps(LayerViewSource& source, QSize size, std::function<bool()> isWanted);

private:
    bool isPreparing_ = false;
};

}  // namespace quillo
