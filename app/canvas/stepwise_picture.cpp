/*
 * Spreads the painting of a picture over several steps and shows the last whole one meanwhile. A
 * step runs from beginStep() over takesNextLayer() and addPixels() for the layers to endStep(),
 * which swaps the two targets once no layer is left; show() then copies the result to the
 * framebuffer that beginStep() found.
 */
#include "app/canvas/stepwise_picture.h"

#include <QOpenGLFramebufferObject>

namespace quillo {

namespace {

// Drivers draw in threads of their own. To learn how long they take, they are waited for after so many pixels.
constexpr double kPixelsBetweenLooks = 2e6;

}  // namespace

StepwisePicture::StepwisePicture(Gl& gl) : gl_(gl) {}
StepwisePicture::~StepwisePicture() = default;

void StepwisePicture::clear() {
    // A missing transform marks a target as empty; its framebuffer stays for reuse.
    whole_.transform.reset();
    coming_.transform.reset();
}

void StepwisePicture::Target::makeRoom(QSize size) {
    if (!framebuffer || framebuffer->size() != size) framebuffer = std::make_unique<QOpenGLFramebufferObject>(size);
}

void StepwisePicture::makeRoom(QSize size) {
    if (whole_.transform || coming_.transform) return;
    whole_.makeRoom(size);
    coming_.makeRoom(size);
}

bool StepwisePicture::beginStep(QSize size, const QTransform& transform, std::chrono::milliseconds time) {
    shownIn_ = currentFramebuffer(gl_);
    if (std::exchange(size_, size) != size) {
        coming_.transform.reset();
        isStale_ = true;
    }
    // A picture under way keeps its old transform and is finished first. Being stale then starts
    // another one.
    if ((coming_.transform ? coming_ : whole_).transform != transform) isStale_ = true;
    if (!isUnfinished()) return false;
    if (!coming_.transform) {
        coming_.makeRoom(size);
        coming_.transform = transform;
        isStale_ = false;
        done_ = 0;
        copy(shownIn_, size, coming_.framebuffer->handle(), QRect(QPoint(), size));
    }
    gl_.glBindFramebuffer(GL_FRAMEBUFFER, coming_.framebuffer->handle());
    seen_ = 0;
    waitingPixels_ = 0;
    isOver_ = false;
    end_ = std::chrono::steady_clock::now() + time;
    return true;
}

bool StepwisePicture::takesNextLayer() {
    if (isOver_) return false;
    // With 3 layers done, the first three calls return false and the fourth true. Once time is up
    // nothing is counted, so seen_ ends as the number of layers painted so far.
    return ++seen_ > done_;
}

void StepwisePicture::addPixels(double count) {
    waitingPixels_ += count;
    if (waitingPixels_ < kPixelsBetweenLooks) return;
    waitingPixels_ = 0;
    gl_.glFinish();
    isOver_ = std::chrono::steady_clock::now() >= end_;
}

void StepwisePicture::endStep() {
    done_ = seen_;
    if (isOver_) return;
    std::swap(whole_, coming_);
    coming_.transform.reset();
}

void StepwisePicture::show(const QTransform& transform) {
    const Target& shown = whole_.transform ? whole_ : coming_;
    const QSize size = shown.framebuffer->size();
    // From the picture back to the document and on to the present view: painted at zoom 1 and
    // shown at zoom 2, 800 x 600 pixels fill 1600 x 1200.
    const QRectF place = (shown.transform->inverted() * transform).mapRect(QRectF(QPointF(), size));
    constexpr QRectF kWithinNumbers(-1e6, -1e6, 2e6, 2e6);
    if (kWithinNumbers.contains(place)) copy(shown.framebuffer->handle(), size, shownIn_, place.toRect());
    gl_.glBindFramebuffer(GL_FRAMEBUFFER, shownIn_);
}

/// Framebuffers count from the bottom, `place` from the top.
void StepwisePicture::copy(GLuint from, QSize size, GLuint to, const QRect& place) {
    const int bottom = size_.height() - place.y() - place.height();
    gl_.glDisable(GL_SCISSOR_TEST);
    gl_.glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    gl_.glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    gl_.glBlitFramebuffer(0, 0, size.width(), size.height(), place.x(), bottom, place.x() + place.width(),
                          bottom + place.height(), GL_COLOR_BUFFER_BIT, place.size() == size ? GL_NEAREST : GL_LINEAR);
}

}  // namespace quillo
