#include "app/canvas/stepwise_picture.h"

#include <QOpenGLFramebufferObject>

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kStep{12};
// Drivers draw in threads of their own. To learn how long they take, they are waited for after so many pixels.
constexpr double kPixelsBetweenLooks = 2e6;

GLuint currentFramebuffer(Gl& gl) {
    GLint framebuffer = 0;
    gl.glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &framebuffer);
    return GLuint(framebuffer);
}

}  // namespace

StepwisePicture::StepwisePicture(Gl& gl) : gl_(gl) {}
StepwisePicture::~StepwisePicture() = default;

void StepwisePicture::clear() {
    hasWhole_ = false;
    isBegun_ = false;
    isStale_ = true;
}

void StepwisePicture::makeRoom(QSize size) {
    if (size == size_) return;
    clear();
    whole_ = std::make_unique<QOpenGLFramebufferObject>(size);
    coming_ = std::make_unique<QOpenGLFramebufferObject>(size);
    size_ = size;
}

bool StepwisePicture::beginStep(QSize size, const QTransform& transform) {
    shownIn_ = currentFramebuffer(gl_);
    makeRoom(size);
    if (!isBegun_ && hasWhole_ && transform != transform_) isStale_ = true;
    if (!isBegun_ && !isStale_) return false;
    if (!isBegun_) {
        transform_ = transform;
        isStale_ = false;
        isBegun_ = true;
        done_ = 0;
        copy(shownIn_, coming_->handle());
    }
    gl_.glBindFramebuffer(GL_FRAMEBUFFER, coming_->handle());
    seen_ = 0;
    waitingPixels_ = 0;
    isOver_ = false;
    began_ = std::chrono::steady_clock::now();
    return true;
}

bool StepwisePicture::takesNextLayer() {
    if (isOver_) return false;
    return ++seen_ > done_;
}

void StepwisePicture::addPixels(double count) {
    waitingPixels_ += count;
    if (waitingPixels_ < kPixelsBetweenLooks) return;
    waitingPixels_ = 0;
    gl_.glFinish();
    isOver_ = std::chrono::steady_clock::now() - began_ >= kStep;
}

void StepwisePicture::endStep() {
    done_ = seen_;
    if (isOver_) return;
    isBegun_ = false;
    hasWhole_ = true;
    std::swap(whole_, coming_);
}

void StepwisePicture::show() {
    copy((hasWhole_ ? whole_ : coming_)->handle(), shownIn_);
    gl_.glBindFramebuffer(GL_FRAMEBUFFER, shownIn_);
}

void StepwisePicture::copy(GLuint from, GLuint to) {
    gl_.glDisable(GL_SCISSOR_TEST);
    gl_.glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    gl_.glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    gl_.glBlitFramebuffer(0, 0, size_.width(), size_.height(), 0, 0, size_.width(), size_.height(), GL_COLOR_BUFFER_BIT,
                          GL_NEAREST);
}

}  // namespace quillo
