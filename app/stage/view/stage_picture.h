#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include <QTransform>

#include "app/base/change_notifier.h"
#include "app/canvas/gl.h"
#include "app/stage/model/stage_lighting.h"

class QOpenGLFramebufferObject;

namespace quillo {

class GlowFilter;
class LayerViewSource;

/// One rig in the picture.
struct StageFigure {
    qint64 id = 0;
    LayerViewSource* source = nullptr;
    QTransform toStage{};  // from its document
    StageLighting lighting{};

    bool operator==(const StageFigure&) const = default;
};

/// The lit rigs alone, on nothing. Each enters as a whole, however long its layers take to reach the graphics card.
/// Paints only when something changed; a picture can be sent to other programs.
/// Listeners hear when there is more to see than the last picture shows.
class StagePicture : public ChangeNotifier {
public:
    StagePicture();
    ~StagePicture();

    /// The rigs from back to front. Their layers are followed until the next call.
    void setFigures(std::vector<StageFigure> figures);
    /// Something of the rigs' layer trees or meshes is another.
    void followLayers();
    bool isStale() const { return isStale_; }

    /// The texture with the stage's picture in so many pixels; premultiplied, its first row at the bottom. The OpenGL
    /// context must be current; the framebuffer in use is the same afterwards.
    GLuint paint(QSizeF stage, QSize pixels);

    /// Begins to copy the last picture, which takes the graphics card a moment. Nothing when it was copied before.
    void beginCopy();
    /// Gives it: premultiplied RGBA with the first row at the top.
    void takeCopy(const std::function<void(std::span<const uchar> rgba, QSize size)>& take);

    /// Frees everything on the graphics card. The context must be current.
    void release();

private:
    class Figure;
    void markStale();
    Gl& gl();

    std::vector<StageFigure> shown_;
    std::map<qint64, std::unique_ptr<Figure>> figures_;
    std::unique_ptr<GlowFilter> layers_;  // puts one figure over the other
    std::unique_ptr<QOpenGLFramebufferObject> target_;
    std::unique_ptr<QOpenGLFramebufferObject> upright_;
    GLuint copy_ = 0;  // a buffer of the graphics card
    QSize copied_;
    bool isCopied_ = false;  // the last picture
    bool isStale_ = true;
    Gl* gl_ = nullptr;
};

}  // namespace quillo
