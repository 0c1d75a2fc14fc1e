/*
 * Draws one small thing per step into a framebuffer of its own, through the same CanvasDevice
 * methods as real painting. Steps 0 to 7 go through the kinds of layer pictures, 8 to 15 through
 * groups, clipping, paper, wireframe and a QPainter outline; 16 is the first to return false. All
 * but the outline use a Sample, which begins a paint when it is made and ends it when it is
 * destroyed.
 */
#include "app/canvas/canvas_rehearsal.h"

#include <memory>

#include <QOpenGLFramebufferObject>
#include <QOpenGLPaintDevice>
#include <QPainter>

#include "app/canvas/canvas_device.h"
#include "app/document/model/live_mesh.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

namespace {

constexpr QSize kSize(16, 16);
constexpr QRect kArea(QPoint(0, 0), kSize);

/// A square with a mesh, a picture and a framebuffer for it.
class Sample {
public:
    /// Drivers tell sides that are powers of two from others.
    Sample(CanvasDevice& device, QSize picture, int tiles) : device_(device), mesh_(device.gl()), target_(kSize) {
        QImage image(picture, QImage::Format_RGBA8888_Premultiplied);
        image.fill(Qt::red);
        // Two tiles are the same whole picture twice: more than one is enough to select the tiled
        // program.
        for (int i = 0; i < tiles; ++i)
            picture_.tiles.push_back(
                {.texture = uploadPicture(device.gl(), image, image.rect()), .part = {0, 0, 1, 1}});

        auto square = std::make_shared<LiveMeshRecord>(kSize.width(), kSize.height());
        const std::vector<float> corners{0, 0, 16, 0, 0, 16, 16, 16};
        // Two triangles that share the diagonal from top right to bottom left and fill the square.
        square->setVertices(corners, corners, {0, 1, 2, 1, 3, 2});
        mesh_.update(std::move(square));

        // Must come before beginPaint(), which takes the bound framebuffer as its target.
        target_.bind();
        device.beginPaint(kSize, Sending::nothing);
    }
    ~Sample() {
        device_.endPaint();
        // Waits until the drawing is really done, so that the driver's work falls into this step
        // and not into a later frame.
        device_.gl().glFinish();
        for (const PictureTile& tile : picture_.tiles) device_.gl().glDeleteTextures(1, &tile.texture);
    }
    Sample(const Sample&) = delete;
    Sample& operator=(const Sample&) = delete;

    void drawLayer() { device_.drawLayer(mesh_, {}, kSize, picture_); }
    void drawWireframe() { device_.drawWireframe(mesh_, {}, 1, Qt::red, kArea); }

private:
    CanvasDevice& device_;
    LayerPicture picture_;
    VertexCacheEntry mesh_;
    QOpenGLFramebufferObject target_;
};

void drawGroup(CanvasDevice& device, Sample& sample, LayerBlendMode mode) {
    device.groups.open(kArea);
    sample.drawLayer();
    device.groups.close(mode, 0.5);
}

void drawClippedLayer(CanvasDevice& device, Sample& sample) {
    device.groups.open(kArea);
    sample.drawLayer();
    // The second group lies inside the first and is closed as its mask, so the closing calls run
    // from the inside out.
    device.groups.open(kArea);
    sample.drawLayer();
    device.groups.closeAsMask();
    device.groups.close(LayerBlendMode::normal, 1);
}

/// As windows have it.
void drawOutline() {
    QOpenGLFramebufferObject target(kSize, QOpenGLFramebufferObject::CombinedDepthStencil);
    target.bind();
    QOpenGLPaintDevice device(kSize);
    // Declared last and so destroyed first: painting ends while the device and the framebuffer
    // still exist.
    QPainter painter(&device);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::white, 1.5));
    painter.drawRect(QRectF(2, 2, 10, 10));
}

}  // namespace

bool rehearsePainting(CanvasDevice& device, int step) {
    constexpr int kPictureKinds = 8;
    if (step < kPictureKinds) {
        // The bits of the step choose the kind: 1 for a width of 15, 2 for a height of 15, 4 for
        // two tiles. Step 5 is thus 15 by 16 in two tiles. The temporary lives until the layer is
        // drawn.
        Sample(device, {step & 1 ? 15 : 16, step & 2 ? 15 : 16}, step & 4 ? 2 : 1).drawLayer();
        return true;
    }
    const auto withSample = [&](auto draw) {
        Sample sample(device, kSize, 1);
        draw(sample);
        return true;
    };
    const auto group = [&](LayerBlendMode mode) {
        return withSample([&](Sample& sample) { drawGroup(device, sample, mode); });
    };
    switch (step - kPictureKinds) {
        case 0: return group(LayerBlendMode::normal);
        case 1: return group(LayerBlendMode::screen);
        case 2: return group(LayerBlendMode::add);
        case 3: return group(LayerBlendMode::multiply);
        case 4: return withSample([&](Sample& sample) { drawClippedLayer(device, sample); });
        // The sample isn't drawn here; it provides the framebuffer and the begun paint.
        case 5: return withSample([&](Sample&) { device.drawPaper({}, QRectF(QPointF(), kSize), appThemeTokens().canvas); });
        case 6: return withSample([](Sample& sample) { sample.drawWireframe(); });
        case 7: drawOutline(); return true;
        default: return false;
    }
}

}  // namespace quillo
