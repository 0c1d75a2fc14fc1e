/*
 * Turns baked normals into the RGBA bytes of a layer's normal map. The normals are first scaled by
 * the alpha channel, then the layer's part is resampled to the size of its picture, and for flat
 * light the colour channels are overwritten last. Each step works on 8-bit RGBA and keeps no state
 * between calls.
 */
#include "app/rig/runtime_builder/normal_map.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace quillo {

namespace {

/// The two pixels that one of the result lies between, along one axis.
struct Between {
    int first = 0;
    int second = 0;
    float share = 0;  // of the second
};

// Pixel centres lie at half steps, hence the two shifts by 0.5. Stretching 2 pixels to 4 gives
// -0.25, 0.25, 0.75 and 1.25, which are held to 0, 0.25, 0.75 and 1.
std::vector<Between> samplesAlong(int count, double start, double length, int pixels) {
    std::vector<Between> samples(std::size_t(std::max(count, 0)));
    for (int i = 0; i < count; ++i) {
        const double last = pixels - 1;
        double at = ((i + 0.5) / count * length + start) * pixels - 0.5;
        // NaN fails the comparison and so lands on the last pixel; converting it to int would be
        // undefined.
        at = at < last ? std::max(at, 0.0) : last;  // also when it is no number
        const int first = int(at);
        // At the last pixel both indexes are the same, so nothing past the edge is read.
        samples[std::size_t(i)] = {first, std::min(first + 1, pixels - 1), float(at - first)};
    }
    return samples;
}

}  // namespace

QByteArray resampleBilinear(const QImage& picture, const QRectF& area, QSize size) {
    if (picture.width() < 1 || picture.height() < 1) throw std::invalid_argument("a picture without pixels");
    const QImage source = picture.convertToFormat(QImage::Format_RGBA8888);  // depth stands in the alpha channel
    const auto columns = samplesAlong(size.width(), area.x(), area.width(), source.width());
    const auto rows = samplesAlong(size.height(), area.y(), area.height(), source.height());

    // May stay uninitialized because the loops write each byte once. A negative size gives no
    // samples and so an empty result.
    QByteArray result(qsizetype(4 * columns.size() * rows.size()), Qt::Uninitialized);
    auto* out = reinterpret_cast<uchar*>(result.data());
    for (const Between& row : rows) {
        const uchar* const upper = source.constScanLine(row.first);
        const uchar* const lower = source.constScanLine(row.second);
        for (const Between& column : columns) {
            const int left = 4 * column.first, right = 4 * column.second;
            for (int channel = 0; channel < 4; ++channel) {
                const auto across = [&](const uchar* line) {
                    const float from = line[left + channel];
                    return from + (float(line[right + channel]) - from) * column.share;
                };
                // The mix stays within 0 to 255, and the added 0.5 makes the cast round to the
                // nearest value instead of cutting off.
                const float above = across(upper);
                *out++ = uchar(above + (across(lower) - above) * row.share + 0.5f);
            }
        }
    }
    return result;
}

// A channel of 10 at a depth of 40 becomes (400 + 127) / 255 = 2; the 127 rounds to nearest. Alpha
// itself is left as it was.
QImage scaledNormals(const QImage& baked) {
    QImage scaled = baked.convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < scaled.height(); ++y) {
        uchar* const row = scaled.scanLine(y);
        for (int i = 0; i < 4 * scaled.width(); i += 4)
            for (int channel = i; channel < i + 3; ++channel) row[channel] = uchar((row[channel] * row[i + 3] + 127) / 255);
    }
    return scaled;
}

void flattenNormals(QByteArray& normalMap) {
    auto* const rgba = reinterpret_cast<uchar*>(normalMap.data());
    for (qsizetype i = 0; i + 3 < normalMap.size(); i += 4) {
        rgba[i] = rgba[i + 1] = 128;
        rgba[i + 2] = 255;
    }
}

}  // namespace quillo
