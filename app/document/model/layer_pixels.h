#pragma once

#include <optional>
#include <stdexcept>

#include <QByteArray>
#include <QString>

namespace quillo {

/// The compressed pixels of a layer can't be inflated, or give others than were saved.
class DamagedPixelsError : public std::runtime_error {
public:
    DamagedPixelsError() : std::runtime_error("the pixels of a layer are damaged") {}
};

/// The pixels of one layer as plain values, for background work to take along: premultiplied RGBA, 8 bits
/// a channel, rows from top to bottom. At least one of the two forms is there.
struct LayerPixels {
    int width = 0;
    int height = 0;
    QByteArray raw{};
    QByteArray compressed{};            // raw DEFLATE, as ZIP entries hold it
    std::optional<quint32> crc32{};     // of the raw bytes
    std::optional<QString> hash{};      // of the raw bytes
    std::optional<double> coverage{};   // see alphaCoverage()

    /// width · height · 4
    qint64 rawSize() const { return qint64(width) * height * 4; }
};

/// Throws std::invalid_argument when the size is not positive or beyond all reason, when the raw bytes don't
/// fit it or when there are none in either form.
void checkPixels(const LayerPixels& pixels);

/// The same pixels in their compressed form alone, with everything known that was missing. Equal pixels give
/// equal bytes.
LayerPixels compressPixels(LayerPixels pixels);

/// The raw bytes, inflated when only the compressed form is there. Throws DamagedPixelsError when that doesn't hold
/// exactly as many bytes as the size asks for, or others than its checksum tells.
QByteArray rawBytesOf(const LayerPixels& pixels);

/// The hash of raw bytes that projects store: a signed number in hexadecimal digits.
QString pixelHash(QByteArrayView raw);

/// The share of a layer's pixels that aren't nearly transparent, judged by every fourth one; 0.6 when
/// there are none.
double alphaCoverage(QByteArrayView raw);

}  // namespace quillo
