/*
 * Prepares a document's layers for the depth bake and brings the results back into the layers' own
 * axes. Before the bake, the layers with pixels are collected and each is drawn alone on a page of
 * the bake's size, placed by the transform that bakePlaceOf builds. Afterwards finishBakedLayer
 * undoes the layer's turn, in the pixels' places as well as in the normals they hold, and packs
 * the result as PNG.
 */
#include "app/stage/depth/bake_layers.h"

#include <algorithm>
#include <cmath>

#include <QPainter>
#include <QtMath>

#include "app/document/model/layer_tree.h"
#include "app/engine/context/layer_view_source.h"
#include "app/stage/depth/png_writer.h"

namespace quillo {

namespace {

constexpr int kLongestSide = 1024;

bool hasPixels(const LayerNode& layer) {
    const auto* const image = layerAs<ImageLayer>(&layer);
    return image && image->hasPixelData;
}

// Maps -1..1 to 0..255, so 0 becomes 127.5 and is rounded to 128. Blended and turned normals can
// come out slightly beyond the range, and without the clamp the cast would wrap them round to the
// other end.
uchar encoded(double component) { return uchar(std::clamp(std::lround((component * 0.5 + 0.5) * 255), 0L, 255L)); }
double decoded(double value) { return value / 255 * 2 - 1; }

/// Undoes the turn of a layer about its pivot. All four channels are values of their own: alpha is depth.
QImage turnedBack(const QImage& baked, double turn, QPointF pivot) {
    const double c = std::cos(turn), s = std::sin(turn);
    const int width = baked.width(), height = baked.height();
    QImage result(baked.size(), QImage::Format_RGBA8888);
    for (int y = 0; y < height; ++y) {
        uchar* out = result.scanLine(y);
        for (int x = 0; x < width; ++x, out += 4) {
            // Works backwards: for each pixel of the result it finds the place in the baked
            // picture, which leaves no holes. Offsets are measured between pixel centres, hence
            // the 0.5. With a quarter turn (c = 0, s = 1) the pixel at offset (1, 0) from the
            // pivot reads from offset (0, 1). Places beyond the edge take the nearest edge pixel.
            const double dx = x + 0.5 - pivot.x(), dy = y + 0.5 - pivot.y();
            const double fromX = std::clamp(c * dx - s * dy + pivot.x() - 0.5, 0.0, width - 1.0);
            const double fromY = std::clamp(s * dx + c * dy + pivot.y() - 0.5, 0.0, height - 1.0);
            const int left = int(fromX), top = int(fromY);
            // In the last column or row the neighbour would lie outside the picture, so the pixel
            // is blended with itself.
            const int right = std::min(left + 1, width - 1), bottom = std::min(top + 1, height - 1);
            const double u = fromX - left, v = fromY - top;
            const uchar* const upper = baked.constScanLine(top);
            const uchar* const lower = baked.constScanLine(bottom);
            double value[4];
            for (int k = 0; k < 4; ++k) {
                const double above = upper[4 * left + k] * (1 - u) + upper[4 * right + k] * u;
                const double below = lower[4 * left + k] * (1 - u) + lower[4 * right + k] * u;
                value[k] = above * (1 - v) + below * v;
            }
            // Moving the pixels isn't enough, as the normals still point along the page's axes.
            // They are turned the opposite way: after a quarter turn, (0, 1) on the page is (1, 0)
            // in the layer. A turn within the page leaves the third component and the depth as
            // they are.
            const double nx = decoded(value[0]), ny = decoded(value[1]);
            out[0] = encoded(c * nx + s * ny);
            out[1] = encoded(-s * nx + c * ny);
            out[2] = uchar(std::lround(value[2]));
            out[3] = uchar(std::lround(value[3]));
        }
    }
    return result;
}

}  // namespace

// Keeps the proportions and never enlarges: 4000 x 3000 becomes 1024 x 768. A very narrow side is
// held at 1 pixel, since 5000 x 2 would otherwise round to a height of 0.
QSize bakeSizeFor(QSize document) {
    const int longest = std::max(document.width(), document.height());
    if (longest <= kLongestSide) return document;
    const auto reduced = [longest](int side) {
        return std::clamp(int(std::lround(double(side) * kLongestSide / longest)), 1, kLongestSide);
    };
    return {reduced(document.width()), reduced(document.height())};
}

BakeLayers collectBakeLayers(LayerViewSource& source) {
    BakeLayers found;
    // Walks the groups depth first and gets itself as an argument, because a lambda can't name
    // itself. Visibility and opacity are handed down: a layer of 0.4 in a group of 0.5 counts as
    // 0.2, and a hidden group hides all it holds. Hidden layers still get into `ids`, as they are
    // baked too.
    const auto add = [&](const auto& self, const LayerList& layers, bool isVisible, double opacity) -> void {
        for (const auto& layer : layers) {
            const bool shows = isVisible && source.layerFlag(layer->id, layer->isVisible).value();
            if (const auto* const group = layerAs<GroupLayer>(layer.get())) {
                self(self, group->children, shows, opacity * layer->opacity);
                continue;
            }
            if (!hasPixels(*layer)) continue;
            found.ids.push_back(layer->id);
            if (shows && opacity * source.layerOpacity(layer->id).value() > 0) found.visible.insert(layer->id);
        }
    };
    if (const LayerDocument* const tree = source.layerTree()) add(add, tree->rootLayers, true, 1);
    return found;
}

// Each call acts before those above it, so a point of the picture is first stretched to the
// layer's size, then scaled, turned, moved and at last brought to the bake's scale. With a picture
// 200 wide, a layer 100 wide at x = 40 and a bake scale of 0.5, the right edge goes 200, 100, 140,
// 70. The picture must not be empty, as its size is a divisor.
QTransform bakePlaceOf(const LayerNode& layer, QSize picture, double scale) {
    QTransform place = QTransform::fromScale(scale, scale);
    place.translate(layer.x, layer.y);
    place.rotateRadians(layer.rotation);
    place.scale(layer.scale, layer.verticalScale());
    place.scale(double(layer.width) / picture.width(), double(layer.height) / picture.height());
    return place;
}

QImage renderLayerForBake(const QImage& picture, const QTransform& place, QSize size) {
    QImage page(size, QImage::Format_RGBA8888_Premultiplied);
    page.fill(Qt::transparent);
    QPainter painter(&page);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setTransform(place);
    painter.drawImage(QPointF(), picture);
    // The painter has to let go of the page before its pixels are converted and moved out.
    painter.end();
    return std::move(page).convertToFormat(QImage::Format_RGBA8888);
}

LayerDepth finishBakedLayer(QImage baked, double turn, QPointF pivot) {
    // An unturned layer skips the resampling and keeps its exact values.
    if (turn != 0) baked = turnedBack(baked, turn, pivot);
    // Points into the pixels of `baked`, so the PNG must be written before the image is moved into
    // the result.
    const std::span<const uchar> bytes(baked.constBits(), std::size_t(baked.sizeInBytes()));
    QByteArray png = writePngChunks(bytes, baked.width(), baked.height());
    return {.image = std::move(baked), .png = std::move(png)};
}

}  // namespace quillo
