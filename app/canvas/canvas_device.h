#pragma once

#include <memory>
#include <optional>
#include <span>
#include <unordered_map>

#include <QTransform>

#include "app/canvas/layer_groups.h"
#include "app/canvas/layer_textures.h"
#include "app/canvas/stepwise_picture.h"
#include "app/canvas/vertex_cache.h"

class QColor;

namespace quillo {

struct ThemeCanvas;

/// Everything that painting keeps on the graphics card, and the few things that are drawn with it. Transforms
/// lead to pixels of the framebuffer, counted from the top left.
class CanvasDevice {
public:
    explicit CanvasDevice(Gl& gl);
    ~CanvasDevice();

    void beginPaint(QSize pixels, Sending sending);
    void endPaint();

    /// The layer's mesh, empty when it is new.
    VertexCacheEntry& mesh(int layer);
    void forget(const std::function<bool(int layer)>& isGone);
    std::size_t uploadedBytes() const;

    /// `area` in the document.
    void drawPaper(const QTransform& transform, const QRectF& area, const ThemeCanvas& look);
    void drawLayer(VertexCacheEntry& mesh, const QTransform& transform, QSizeF layerSize, const LayerPicture& picture);
    /// Needs the lights' program. `depth` is a texture.
    void drawLitLayer(VertexCacheEntry& mesh, const QTransform& transform, QSizeF layerSize,
                      const LayerPicture& picture, GLuint depth, std::span<const float> lights);
    /// `width` in pixels; `area` holds the whole mesh.
    void drawWireframe(VertexCacheEntry& mesh, const QTransform& transform, double width, const QColor& color,
                       const QRect& area);

    bool hasLightingProgram() const { return litLayer_.has_value(); }
    /// Throws std::runtime_error with the compiler's words.
    void buildLightingProgram(const QByteArray& fragmentSource);

    Gl& gl() { return gl_; }
    /// Whether the processor does the work of a graphics card.
    bool isSoftware() const { return isSoftware_; }

    LayerTextures textures;
    GroupBuffers groups;
    StepwisePicture picture;

private:
    struct LayerProgram {
        std::unique_ptr<QOpenGLShaderProgram> program;
        int place = -1;
        int layerShare = -1;
        int tileShare = -1;
        int part = -1;
        int lights = -1;
    };
    /// The same for plain and fine pictures, of one texture or several.
    class LayerPrograms {
    public:
        explicit LayerPrograms(const QByteArray& fragmentSource);
        const LayerProgram& of(const LayerPicture& picture) const {
            return programs_[picture.isFine][picture.tiles.size() > 1];
        }

    private:
        LayerProgram programs_[2][2];
    };

    void setPlace(int location, const QTransform& transform);
    void drawTiles(const LayerProgram& program, VertexCacheEntry& mesh, const QTransform& transform, QSizeF layerSize,
                   const LayerPicture& picture);

    Gl& gl_;
    bool isSoftware_;
    LayerPrograms layer_;
    std::optional<LayerPrograms> litLayer_;
    std::unique_ptr<QOpenGLShaderProgram> wireframe_;
    std::unique_ptr<QOpenGLShaderProgram> paper_;
    GLuint emptyArray_ = 0;
    std::unordered_map<int, VertexCacheEntry> meshes_;
    std::size_t forgottenBytes_ = 0;
    std::vector<PicturePart> parts_;
    QSize pixels_;
};

}  // namespace quillo
