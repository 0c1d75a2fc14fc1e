/*
 * Encodes pictures as PNG bytes, and spreads a renderer's preparation over turns of the event
 * loop, one caller at a time.
 */
#include "app/engine/context/cover_renderer.h"

#include <QBuffer>
#include <QCoroTimer>
#include <QScopeGuard>

namespace quillo {

QByteArray pngOf(const QImage& picture) {
    QByteArray png;
    QBuffer buffer(&png);
    buffer.open(QIODevice::WriteOnly);
    if (!picture.save(&buffer, "PNG")) png.clear();
    return png;
}

Task<> CoverRenderer::prepareInSteps(LayerViewSource& source, QSize size, std::function<bool()> isWanted) {
    while (isPreparing_) co_await QCoro::sleepFor(std::chrono::milliseconds(5));
    // The wait above may have outlasted the need for this picture.
    if (!isWanted()) co_return;
    isPreparing_ = true;
    // Gives the turn back on an exception too; otherwise later callers would wait forever.
    const auto end = qScopeGuard([this] { isPreparing_ = false; });
    while (isWanted() && !prepare(source, size)) co_await QCoro::sleepFor(std::chrono::milliseconds(0));
}

}  // namespace quillo
