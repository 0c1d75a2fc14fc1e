#include "app/engine/session/bare_model.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <QTransform>

#include "app/engine/bindings/engine_values.h"
#include "app/engine/session/boundary_loops.h"
#include "app/engine/session/load_live_model.h"

namespace quillo {

namespace {

// A picture's pixels where the engine keeps them; null when there are none or too few.
QImage viewOf(std::span<const std::uint8_t> rgba, int width, int height, QImage::Format format) {
    if (width < 1 || height < 1 || qint64(rgba.size()) != qint64(width) * height * 4) return {};
    return QImage(rgba.data(), width, height, qsizetype(width) * 4, format);
}

constexpr qint64 kMegabyte = 1 << 20;

// What pictures that a model's file doesn't hold as such may take together. A small file can ask for any amount, when
// many of its layers show the whole of an atlas; in the studio's own each place is shown once.
struct PictureRoom {
    qint64 left;  // bytes

    // Throws when that is too much.
    void take(QSize picture) {
        left -= 4 * qint64(picture.width()) * picture.height();
        if (left < 0)
            throw LiveRigError(QStringLiteral("the pictures of its layers take far more than the file holds"));
    }
};

// Reads pictures of one kind: a layer has one of its own, or a place in one of the atlases.
class PictureReader {
public:
    PictureReader(const CoreBindings& core, CoreModel* model, bool depth) : core_(core), model_(model), depth_(depth) {
        for (int i = 0; i < core.Core_AtlasCount(model); ++i) {
            int width = 0, height = 0;
            core.Core_AtlasSize(model, i, &width, &height);
            const auto& pixels = depth ? core.Core_AtlasDepthPixels : core.Core_AtlasPixels;
            atlases_.push_back(viewOf(engineList(pixels, model, i), width, height, format()));
            room_.left += 4 * atlases_.back().sizeInBytes();
        }
    }

    /// Null when the layer has none. One from an atlas has the pixels that are there, however many the layer had.
    QImage picture(int layer, QSize size) {
        const auto& pixels = depth_ ? core_.Core_LayerDepthPixels : core_.Core_LayerTexturePixels;
        const QImage own = viewOf(engineList(pixels, model_, layer), size.width(), size.height(), format());
        if (!own.isNull()) return own.copy();
        const int atlas = core_.Core_LayerAtlasIndex(model_, layer);
        if (atlas < 0 || atlas >= int(atlases_.size()) || size.isEmpty()) return {};
        float shares[4] = {};
        core_.Core_LayerAtlasRect(model_, layer, shares);
        const QImage& whole = atlases_[atlas];
        const auto pixel = [](float share, int side) { return share > 0 ? qRound(std::min(share, 1.0f) * side) : 0; };
        const QPoint from(pixel(shares[0], whole.width()), pixel(shares[1], whole.height()));
        const QPoint to(pixel(shares[2], whole.width()), pixel(shares[3], whole.height()));
        const QRect place(from, to - QPoint(1, 1));
        if (place.isEmpty()) return {};
        room_.take(place.size());
        return whole.copy(place);
    }

private:
    QImage::Format format() const { return depth_ ? QImage::Format_RGBA8888 : QImage::Format_RGBA8888_Premultiplied; }

    const CoreBindings& core_;
    CoreModel* model_;
    bool depth_;
    PictureRoom room_{64 * kMegabyte};  // and several times what the atlases hold
    std::vector<QImage> atlases_;
};

// From a layer's pixels to the document's.
QTransform placementOf(const CoreBindings& core, CoreModel* model, int layer) {
    float affine[6] = {};
    core.Core_LayerTransform(model, layer, affine);
    const auto [a, b, tx, c, d, ty] = affine;
    return {a, c, b, d, tx, ty};
}

std::unique_ptr<ImageLayer> readLayer(const CoreBindings& core, CoreModel* model, int id, const QTransform& placement,
                                      QSize texture) {
    int width = 0, height = 0;
    core.Core_LayerDocumentSize(model, id, &width, &height);
    const double scaleX = std::hypot(placement.m11(), placement.m12());
    const double scaleY = std::hypot(placement.m21(), placement.m22());
    LayerFields fields{.id = id,
                       .name = engineText(core.Core_LayerName(model, id)),
                       .width = width < 1 ? texture.width() : width,
                       .height = height < 1 ? texture.height() : height,
                       .x = qRound(placement.dx()),
                       .y = qRound(placement.dy()),
                       .scale = scaleX,
                       .rotation = std::atan2(placement.m12(), placement.m11())};
    if (std::abs(scaleY - scaleX) > 1e-6) fields.scaleY = scaleY;

    const auto rest = enginePoints(core.Core_LayerRestVertices, model, id);
    const auto indices = engineList(core.Core_LayerIndices, model, id);
    if (!rest.empty() && !indices.empty())
        fields.boundaryIndices = boundaryLoops(std::vector<std::uint16_t>(indices.begin(), indices.end()));
    auto layer = std::make_unique<ImageLayer>(std::move(fields), true);
    if (!rest.empty()) layer->setOutlineVertices(copied(rest));
    return layer;
}

// Files hold the normals of lit layers scaled by the depth, and those of flat ones as they are: (128, 128, 255), which no
// scaled normal can be.
QImage unscaledNormals(QImage picture) {
    for (int y = 0; y < picture.height(); ++y) {
        uchar* const row = picture.scanLine(y);
        for (int i = 0; i < 4 * picture.width(); i += 4) {
            uchar* const normal = row + i;
            const int depth = normal[3];
            if (std::max({normal[0], normal[1], normal[2]}) > depth) continue;
            if (depth == 0) normal[0] = normal[1] = 128, normal[2] = 255;  // nothing is left of it
            else
                for (int k = 0; k < 3; ++k) normal[k] = uchar((normal[k] * 255 + depth / 2) / depth);
        }
    }
    return picture;
}

QSize reduced(QSize document) {
    const double scale = std::min(1.0, 512.0 / std::max({document.width(), document.height(), 1}));
    const auto side = [&](int length) { return std::clamp(qRound(length * scale), 1, 512); };
    return {side(document.width()), side(document.height())};
}

// Paints a layer's picture where it lies in the document, each pixel as it is: no mixing, since the
// channels are no colours.
QImage inPlace(const QImage& picture, const QTransform& placement, QSize document) {
    QImage canvas(reduced(document), QImage::Format_RGBA8888);
    canvas.fill(Qt::transparent);

    const double canvasScale = double(canvas.width()) / std::max(1, document.width());
    const QTransform toCanvas = placement * QTransform::fromScale(canvasScale, canvasScale);
    bool invertible = false;
    const QTransform toPicture = toCanvas.inverted(&invertible);
    if (!invertible) return canvas;
    const QRect covered = toCanvas.mapRect(QRectF(picture.rect())).toAlignedRect() & canvas.rect();
    for (int y = covered.top(); y <= covered.bottom(); ++y) {
        auto* const row = reinterpret_cast<quint32*>(canvas.scanLine(y));
        for (int x = covered.left(); x <= covered.right(); ++x) {
            const QPointF from = toPicture.map(QPointF(x + 0.5, y + 0.5));
            const QPoint pixel(int(std::floor(from.x())), int(std::floor(from.y())));
            if (picture.rect().contains(pixel))
                row[x] = reinterpret_cast<const quint32*>(picture.constScanLine(pixel.y()))[pixel.x()];
        }
    }
    return canvas;
}

}  // namespace

BareModel readBareModel(const CoreBindings& core, CoreModel* model) {
    BareModel bare;
    core.Core_DocumentSize(model, &bare.document.width, &bare.document.height);
    const QSize document(bare.document.width, bare.document.height);
    PictureReader colors(core, model, false), depths(core, model, true);
    PictureRoom bakedRoom{1024 * kMegabyte};  // for a thousand lit layers
    for (const int id : copied(engineList(core.Core_DrawOrder, model))) {
        QSize texture;
        core.Core_LayerTextureSize(model, id, &texture.rwidth(), &texture.rheight());
        const QTransform placement = placementOf(core, model, id);
        auto layer = readLayer(core, model, id, placement, texture);
        bare.layers[id] = layer.get();
        bare.document.rootLayers.push_back(std::move(layer));

        if (QImage picture = colors.picture(id, texture); !picture.isNull()) bare.pictures[id] = std::move(picture);
        if (!core.Core_LayerHasDepth(model, id)) continue;
        if (QImage depth = depths.picture(id, texture); !depth.isNull()) {
            const LayerNode& placed = *bare.layers[id];  // its depth lies where the layer would without its turn
            const double scaleX = placed.scale * texture.width() / depth.width();
            const double scaleY = placed.verticalScale() * texture.height() / depth.height();
            const QTransform upright(scaleX, 0, 0, scaleY, placement.dx(), placement.dy());
            bakedRoom.take(reduced(document));
            bare.bakedPictures[id] = inPlace(unscaledNormals(std::move(depth)), upright, document);
        }
    }
    // Models name the bottom layer first, documents the top one.
    std::reverse(bare.document.rootLayers.begin(), bare.document.rootLayers.end());
    return bare;
}

}  // namespace quillo
