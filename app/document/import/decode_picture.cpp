#include "app/document/import/decode_picture.h"

#include <mutex>
#include <stdexcept>

#include <QImageReader>

namespace quillo {

namespace {

constexpr int kMaxSide = 16384;  // pixels; what graphics cards draw

/// Lets Qt read pictures above its limit for unknown ones, which holds for the whole program, while one
/// is read whose size is known to be fine.
class WithoutAllocationLimit {
public:
    WithoutAllocationLimit() : lock_(mutex_), limit_(QImageReader::allocationLimit()) {
        QImageReader::setAllocationLimit(0);
    }
    ~WithoutAllocationLimit() { QImageReader::setAllocationLimit(limit_); }

private:
    static inline std::mutex mutex_;
    std::lock_guard<std::mutex> lock_;
    int limit_;  // megabytes
};

bool isAboveAllocationLimit(QSize size) {
    constexpr qint64 bytesPerPixel = 8;  // 16 bits a channel
    const qint64 bytes = qint64(size.width()) * size.height() * bytesPerPixel;
    return bytes >= qint64(QImageReader::allocationLimit()) << 20;
}

}  // namespace

QImage decodeImageFile(const QString& path, const QString& name, DocumentMessages messages) {
    const auto refuseTooLarge = [&](QSize size) {
        if (size.width() <= kMaxSide && size.height() <= kMaxSide) return;
        const QString text = messages.layerLayerIsAWidthHeightPicture(name, size.width(), size.height());
        throw std::runtime_error(text.toStdString());
    };

    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);  // cameras tell how the picture was held
    const QSize size = reader.size();  // not valid when the format doesn't tell
    refuseTooLarge(size);

    QImage image;
    if (size.isValid() && isAboveAllocationLimit(size)) {
        const WithoutAllocationLimit unlimited;
        image = reader.read();
    } else {
        image = reader.read();
    }
    refuseTooLarge(image.size());
    if (!image.isNull()) image.convertTo(QImage::Format_RGBA8888_Premultiplied);
    if (image.isNull()) throw std::runtime_error("Could not decode " + path.toStdString());
    return image;
}

}  // namespace quillo
