/*
 * Waits briefly, grabs the window once and encodes it as PNG at full and then half size until one
 * fits the byte limit.
 */
#include "app/shell/menus/feedback_screenshot.h"

#include <chrono>

#include <QBuffer>
#include <QCoroTimer>

namespace quillo {

namespace {

constexpr qsizetype kMostBytes = 1'800'000;
constexpr std::chrono::milliseconds kOneFrame(50);

QByteArray pngOf(const QImage& image) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    return buffer.data();
}

}  // namespace

Task<QByteArray> captureFeedbackScreenshot(QPointer<QWidget> window) {
    co_await QCoro::sleepFor(kOneFrame);  // the menu that asked for it has gone by then
    // The window may have been destroyed during the wait.
    if (!window) co_return QByteArray();
    const QImage whole = window->grab().toImage();
    for (const double ratio : {1.0, 0.5}) {
        // The size is in logical units: a 1200x800 window grabbed at 2400x1600 pixels is tried at
        // 1200x800, then 600x400.
        const QSize size = window->size() * ratio;
        const QByteArray png = pngOf(whole.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        if (png.size() <= kMostBytes) co_return png;
    }
    co_return QByteArray();
}

}  // namespace quillo
