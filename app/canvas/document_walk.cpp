#include "app/canvas/document_walk.h"

#include <chrono>
#include <cmath>

#include "app/canvas/canvas_device.h"
#include "app/canvas/lighting_uniforms.h"
#include "app/document/model/layer_tree.h"
#include "app/document/model/live_mesh.h"
#include "app/engine/context/layer_view_source.h"
#include "app/settings/theme/theme_tokens.h"
#include "app/stage/model/stage_lighting.h"

namespace quillo {

namespace {

// While layers are collected, the selected ones are looked at and the others step back.
enum class PreviewPass { none, background, kept, previewed };
constexpr double kBackgroundOpacity = 0.15;
constexpr double kKeptOpacity = 0.55;
constexpr double kPreviewedOpacity = 0.7;  // when there are several, so that each is seen

// Groups begin and end at multiples of it: they keep their size while a layer moves a little.
constexpr double kGroupGrid = 64;
constexpr double kGroupPadding = 2;

constexpr double kThinnestWire = 0.6;  // pixels; thinner lines can't be seen

/// One paint of one document.
class DocumentWalk {
public:
    DocumentWalk(CanvasDevice& device, LayerViewSource& source, const LayerDocument& document, const CanvasPaint& paint,
                 StepwisePicture* steps)
        : device_(device),
          steps_(steps),
          source_(source),
          document_(document),
          paint_(paint),
          size_(document.width, document.height),
          canvas_(QPoint(), paint.pixels),
          isLit_(paint.lighting && device.hasLightingProgram() && lightingActive(*paint.lighting)) {}

    void run() {
        if (paint_.wait) preparePictures();
        if (paint_.allLayers) {
            paintLayerStack(document_.rootLayers, true, 1);
            return;
        }
        // Art ends with its paper, at the same whole pixel.
        const QRect paper = paint_.transform.mapRect(QRectF(QPointF(), size_)).toRect();
        if (!steps_ || steps_->isFirstStep())
            device_.drawPaper(paint_.transform, paint_.transform.inverted().mapRect(QRectF(paper)), appThemeTokens().canvas);
        device_.groups.clip(paper & canvas_);
        if (!source_.collectModeActive() || (selected_.empty() && collected_.empty())) {
            paintLayerStack(document_.rootLayers, true, 1);
            return;
        }
        for (const PreviewPass pass : {PreviewPass::background, PreviewPass::kept, PreviewPass::previewed}) {
            if (pass == PreviewPass::kept && collected_.empty()) continue;
            if (pass == PreviewPass::previewed && selected_.empty()) continue;
            pass_ = pass;
            paintLayerStack(document_.rootLayers, true, 1);
        }
    }

    void sendPictures() {
        preparePictures();
        forEachPicture([](LayerTextures& textures, int layer, const QImage& image, double density) {
            textures.picture(layer, image, density);
        });
    }

private:
    /// Lets all pictures be reduced side by side, before the first is waited for.
    void preparePictures() {
        forEachPicture([](LayerTextures& textures, int layer, const QImage& image, double density) {
            textures.prepare(layer, image, density);
        });
    }

    void paintLayerStack(const LayerList& layers, bool parentVisible, double opacityFactor) {
        for (std::size_t i = layers.size(); i-- > 0;) {  // the first layer ends on top
            const LayerNode& layer = *layers[i];
            const bool isVisible = source_.layerFlag(layer.id, layer.isVisible).value() && parentVisible;
            if (const auto* group = layerAs<GroupLayer>(&layer)) {
                // Not its stored opacity: a live model's layers already look as their groups make them.
                paintLayerStack(group->children, isVisible, opacityFactor * source_.layerOpacity(group->id).value());
            } else if (!isVisible || (steps_ && !steps_->takesNextLayer())) {
                continue;
            } else if (const auto* image = layerAs<ImageLayer>(&layer)) {
                if (image->hasPixelData) paintImageLayer(*image, opacityFactor);
            } else {
                if (showsWireframe(layer)) paintWireframe(layer);
            }
        }
    }

    /// The layer's opacity in this pass; none when the pass leaves it out.
    std::optional<double> opacityInPass(int layer) const {
        const bool isSelected = selected_.contains(layer), isKept = collected_.contains(layer);
        switch (pass_) {
            case PreviewPass::none: return 1;
            case PreviewPass::background:
                return isSelected || isKept ? std::nullopt : std::optional(kBackgroundOpacity);
            case PreviewPass::kept: return isKept && !isSelected ? std::optional(kKeptOpacity) : std::nullopt;
            case PreviewPass::previewed:
                if (!isSelected) return std::nullopt;
                return selected_.size() > 1 ? kPreviewedOpacity : 1;
        }
        return std::nullopt;
    }

    void paintImageLayer(const ImageLayer& layer, double opacityFactor) {
        const std::optional<double> passOpacity = opacityInPass(layer.id);
        if (!passOpacity) return;
        const double opacity =
            std::clamp(source_.layerOpacity(layer.id).value() * *passOpacity * opacityFactor, 0.0, 1.0);
        if (!(opacity > 0)) return;
        const LayerBlendMode blend = source_.layerBlend(layer.id).value();
        const std::vector<const ImageLayer*> clipLayers = clipLayersOf(layer);
        const bool showsWireframe = this->showsWireframe(layer);

        if (opacity >= 1 && blend == LayerBlendMode::normal && clipLayers.empty()) {
            paintLayerTimed(layer);
            if (showsWireframe) paintWireframe(layer);
            return;
        }
        const QRect area = layerSaveBounds(layer, showsWireframe);
        if (area.isEmpty()) return;
        device_.groups.open(area);
        paintLayerTimed(layer);
        if (showsWireframe) paintWireframe(layer);
        if (!clipLayers.empty()) {
            device_.groups.open(area);
            for (const ImageLayer* clip : clipLayers) paintClipLayer(*clip, area);
            device_.groups.closeAsMask();
        }
        device_.groups.close(blend, opacity);
    }

    std::vector<const ImageLayer*> clipLayersOf(const LayerNode& layer) {
        std::vector<const ImageLayer*> clips;
        std::vector<int> waiting = source_.layerIndexList(layer.id).value();
        OrderedSet<int> seen{layer.id};
        for (std::size_t i = 0; i < waiting.size(); ++i) {
            if (!seen.insert(waiting[i])) continue;
            const LayerNode* target = source_.layerById(waiting[i]);
            if (const auto* image = layerAs<ImageLayer>(target)) {
                if (image->hasPixelData) clips.push_back(image);
            } else if (const auto* unified = layerAs<UnifiedImageLayer>(target)) {
                waiting.insert(waiting.end(), unified->memberLayerIds.begin(), unified->memberLayerIds.end());
            }
        }
        return clips;
    }

    void paintClipLayer(const ImageLayer& layer, const QRect& area) {
        const double opacity = source_.layerOpacity(layer.id).value();
        if (!(opacity > 0)) return;
        if (opacity >= 1) {
            paintLayerTimed(layer);
            return;
        }
        device_.groups.open(area);
        paintLayerTimed(layer);
        device_.groups.close(LayerBlendMode::normal, opacity);
    }

    void paintLayerTimed(const ImageLayer& layer) {
        if (!paint_.onLayerPainted) {
            paintLayer(layer);
            return;
        }
        const auto begin = std::chrono::steady_clock::now();
        paintLayer(layer);
        const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - begin;
        paint_.onLayerPainted(layer.id, taken.count());
    }

    void paintLayer(const ImageLayer& layer) {
        source_.ensureLayerImage(layer.id);  // the one that is there may be of former pixels
        const QImage* image = source_.layerImage(layer.id);
        if (!image || image->isNull()) return;
        VertexCacheEntry* mesh = updatedMesh(layer.id);
        if (!mesh) return;
        const QTransform transform = toCanvas(layer);
        if (!transform.mapRect(mesh->bounds()).intersects(canvas_)) return;

        const LayerPicture* picture = device_.textures.picture(layer.id, *image, density(layer, *image, transform));
        if (picture) {
            if (steps_) {
                const QRectF seen = transform.mapRect(mesh->bounds()) & QRectF(canvas_);
                steps_->addPixels(seen.width() * seen.height());
            }
            const QSizeF layerSize(std::max(layer.width, 1), std::max(layer.height, 1));
            const LayerLight light = isLit_ ? source_.layerLightingMode(layer.id).value() : LayerLight::off;
            const QImage* depthImage = light == LayerLight::off ? nullptr : source_.bakedImage(layer.id);
            const GLuint depth =
                depthImage && !depthImage->isNull() ? device_.textures.depthPicture(layer.id, *depthImage) : 0;
            if (depth) {
                const QSizeF document = size_.isEmpty() ? QSizeF(image->size()) : size_;
                device_.drawLitLayer(
                    *mesh, transform, layerSize, *picture, depth,
                    lightingUniforms(*paint_.lighting, layer, document, depthImage->size(), light == LayerLight::flat));
            } else {
                device_.drawLayer(*mesh, transform, layerSize, *picture);
            }
        }
    }

    bool showsWireframe(const LayerNode& layer) const { return !paint_.allLayers && selected_.contains(layer.id); }

    /// Not counted as the layer's own cost: the lines need a picture of their own, before which the graphics driver may
    /// have to finish all that was drawn until then.
    void paintWireframe(const LayerNode& layer) {
        VertexCacheEntry* const mesh = updatedMesh(layer.id);
        if (!mesh) return;
        const QTransform transform = toCanvas(layer);
        const ThemeWireframe& look = appThemeTokens().wireframe;
        const double scale = std::sqrt(std::abs(paint_.transform.determinant()));
        const double width = std::max(look.lineWidth * scale * largestScale(layer), kThinnestWire);
        const QRect area = transform.mapRect(mesh->bounds()).toAlignedRect().adjusted(-2, -2, 2, 2) & canvas_;
        if (!area.isEmpty()) device_.drawWireframe(*mesh, transform, width, look.lineColor, area);
    }

    /// Null when the layer has no mesh to paint.
    VertexCacheEntry* updatedMesh(int layer) {
        std::shared_ptr<const LiveMeshRecord> record = source_.mesh(layer);
        if (!record || record->vertices().empty() || record->indices().empty() || record->uvs().empty()) return nullptr;
        VertexCacheEntry& mesh = device_.mesh(layer);
        mesh.update(std::move(record));
        return mesh.bounds().isNull() ? nullptr : &mesh;
    }

    /// The pixels that a layer painted on its own may touch.
    QRect layerSaveBounds(const LayerNode& layer, bool isHighlighted) {
        const QRectF whole(QPointF(), size_);
        const VertexCacheEntry* mesh = updatedMesh(layer.id);
        if (!mesh) return toPixels(whole);
        const QRectF bounds = toDocument(layer).mapRect(mesh->bounds());
        const double padding =
            kGroupPadding + (isHighlighted ? appThemeTokens().wireframe.lineWidth * largestScale(layer) : 0);
        const auto down = [](double value) { return std::floor(value / kGroupGrid) * kGroupGrid; };
        const auto up = [](double value) { return std::ceil(value / kGroupGrid) * kGroupGrid; };
        return toPixels(whole & QRectF(QPointF(down(bounds.left() - padding), down(bounds.top() - padding)),
                                       QPointF(up(bounds.right() + padding), up(bounds.bottom() + padding))));
    }

    QRect toPixels(const QRectF& area) const {
        return area.isEmpty() ? QRect() : paint_.transform.mapRect(area).intersected(QRectF(canvas_)).toAlignedRect();
    }

    QTransform toDocument(const LayerNode& layer) const {
        const QPointF offset = source_.layerOffset(layer.id).value();
        QTransform transform = QTransform::fromTranslate(layer.x + offset.x(), layer.y + offset.y());
        if (layer.rotation != 0) transform.rotateRadians(layer.rotation);
        transform.scale(layer.scale, layer.verticalScale());
        return transform;
    }
    QTransform toCanvas(const LayerNode& layer) const { return toDocument(layer) * paint_.transform; }

    static double largestScale(const LayerNode& layer) {
        return std::max(std::abs(layer.scale), std::abs(layer.verticalScale()));
    }

    /// How many pixels of the layer's image lie along one pixel of the canvas.
    static double density(const LayerNode& layer, const QImage& image, const QTransform& transform) {
        const double width = layer.width * std::hypot(transform.m11(), transform.m12());
        const double height = layer.height * std::hypot(transform.m21(), transform.m22());
        return std::min(image.width() / width, image.height() / height);
    }

    /// Calls `use(LayerTextures&, layer, image, density)` for each layer that may be seen.
    template <class Use>
    void forEachPicture(Use use) {
        for (const ImageLayer* layer : pixelLayers(document_.rootLayers)) {
            if (!source_.layerFlag(layer->id, layer->isVisible).value()) continue;
            const QImage* image = source_.layerImage(layer->id);
            if (image && !image->isNull())
                use(device_.textures, layer->id, *image, density(*layer, *image, toCanvas(*layer)));
        }
    }

    CanvasDevice& device_;
    StepwisePicture* steps_;
    LayerViewSource& source_;
    const LayerDocument& document_;
    const CanvasPaint& paint_;
    const QSizeF size_;
    const QRect canvas_;
    const bool isLit_;
    const OrderedSet<int>& selected_ = source_.selectedLayerIds();
    const OrderedSet<int>& collected_ = source_.collectedLayerIds();
    PreviewPass pass_ = PreviewPass::none;
};

}  // namespace

void paintDocument(CanvasDevice& device, LayerViewSource& source, const LayerDocument& document,
                   const CanvasPaint& paint, StepwisePicture* steps) {
    DocumentWalk(device, source, document, paint, steps).run();
}

void sendDocumentPictures(CanvasDevice& device, LayerViewSource& source, const LayerDocument& document,
                          const CanvasPaint& paint) {
    DocumentWalk(device, source, document, paint, nullptr).sendPictures();
}

}  // namespace quillo
