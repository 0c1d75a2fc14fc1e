#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include <QTransform>

#include "app/canvas/gl.h"

class QOpenGLFramebufferObject;

namespace quillo {

/// A picture of the document that may take several paints to make. Without a graphics card, large layers take longer
/// than a window may stand still: here they are painted a few at a time, while the last whole picture is shown, moved
/// and scaled to where the document is by now.
class StepwisePicture {
public:
    explicit StepwisePicture(Gl& gl);
    ~StepwisePicture();
    StepwisePicture(const StepwisePicture&) = delete;
    StepwisePicture& operator=(const StepwisePicture&) = delete;

    /// So that the first paint needn't do it.
    void makeRoom(QSize size);

    /// The document looks different: another picture is begun as soon as the present one is whole.
    void invalidate() { isStale_ = true; }
    /// Forgets what was painted.
    void clear();

    /// Has the next step painted into this picture, which ends after about `time`. False when there is nothing to do. A
    /// new picture begins with what the current framebuffer shows.
    bool beginStep(QSize size, const QTransform& transform, std::chrono::milliseconds time);
    /// From the document to the picture that is being painted.
    const QTransform& transform() const { return *coming_.transform; }
    bool isFirstStep() const { return done_ == 0; }
    /// Whether the next layer, of those that every step goes through in the same order, belongs to this step.
    bool takesNextLayer();
    /// To be told of each layer: how many pixels it may have touched.
    void addPixels(double count);
    void endStep();

    /// Copies the picture into the framebuffer that was current before the step, where the document has this transform.
    void show(const QTransform& transform);
    /// Whether another step is needed.
    bool isUnfinished() const { return coming_.transform || isStale_; }

private:
    struct Target {
        std::unique_ptr<QOpenGLFramebufferObject> framebuffer;
        std::optional<QTransform> transform;  // from the document; none: nothing of it is painted here

        void makeRoom(QSize size);
    };
    void copy(GLuint from, QSize size, GLuint to, const QRect& place);

    Gl& gl_;
    Target whole_;
    Target coming_;
    QSize size_;
    GLuint shownIn_ = 0;
    bool isStale_ = false;

    // of this step
    std::chrono::steady_clock::time_point end_;
    int seen_ = 0;  // layers
    int done_ = 0;  // layers of the steps before
    double waitingPixels_ = 0;
    bool isOver_ = false;
};

}  // namespace quillo
