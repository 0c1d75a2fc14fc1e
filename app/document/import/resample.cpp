/*
 * Resamples in two stages: it first works out, for each wanted column and row, which two source
 * pixels to mix and in what shares, then mixes four pixels for each one of the result. Columns and
 * rows don't depend on each other, so each list is made once.
 */
#include "app/document/import/resample.h"

#include <cmath>
#include <stdexcept>
#include <vector>

namespace quillo {

namespace {

/// The two pixels between which a sample lies, and how near it is to the second.
struct Between {
    qsizetype first;
    qsizetype second;
    // From 0 up to, but not including, 1; at 0 only the first pixel counts.
    double share;
};

std::vector<Between> samplesAlong(int wanted, double start, double length, int size) {
    std::vector<Between> samples;
    samples.reserve(std::size_t(wanted));
    for (int i = 0; i < wanted; ++i) {
        // From the centre of a wanted pixel to a source position where whole numbers are pixel
        // centres. For 4 wanted of 2 over the full length, i = 1 gives 1.5 / 4 * 2 - 0.5 = 0.25.
        double at = ((i + 0.5) / wanted * length + start) * size - 0.5;
        // Must come before the conversion to an integer, which is undefined for NaN and for values
        // out of range.
        at = at < size - 1 ? std::max(at, 0.0) : size - 1;  // the last pixel for NaN too
        const auto first = qsizetype(at);
        // At the last pixel `second` would lie outside, so it is the same pixel again.
        samples.push_back({first, std::min<qsizetype>(first + 1, size - 1), at - double(first)});
    }
    return samples;
}

}  // namespace

QByteArray resampleBilinear(QByteArrayView rgba, QSize size, QSize wanted, const QRectF& part) {
    // The empty size is tested first, or the division could be by zero. Dividing the bytes avoids
    // a product of the sides that might overflow.
    if (size.isEmpty() || rgba.size() / 4 / size.width() < size.height())
        throw std::invalid_argument("resampleBilinear: the picture has no pixels for its size");
    if (wanted.isEmpty()) return {};

    const auto columns = samplesAlong(wanted.width(), part.x(), part.width(), size.width());
    const auto rows = samplesAlong(wanted.height(), part.y(), part.height(), size.height());
    QByteArray result(qsizetype(wanted.width()) * wanted.height() * 4, Qt::Uninitialized);
    auto* out = reinterpret_cast<uchar*>(result.data());
    const auto* pixels = reinterpret_cast<const uchar*>(rgba.data());
    for (const Between& row : rows) {
        const uchar* upper = pixels + row.first * size.width() * 4;
        const uchar* lower = pixels + row.second * size.width() * 4;
        for (const Between& column : columns) {
            for (int channel = 0; channel < 4; ++channel) {
                const qsizetype left = column.first * 4 + channel;
                const qsizetype right = column.second * 4 + channel;
                // The two shares add up to 1, so a mix stays between 0 and 255 and fits into a
                // byte.
                const double above = upper[left] * (1 - column.share) + upper[right] * column.share;
                const double below = lower[left] * (1 - column.share) + lower[right] * column.share;
                *out++ = uchar(std::lround(above * (1 - row.share) + below * row.share));
            }
        }
    }
    return result;
}

}  // namespace quillo
