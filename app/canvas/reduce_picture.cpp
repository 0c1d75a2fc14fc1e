#include "app/canvas/reduce_picture.h"

#include <cstdint>
#include <vector>

namespace quillo {

QImage reducePicture(const QImage& picture, int level) {
    if (level <= 0) return picture;
    Q_ASSERT(level <= 8 && picture.depth() == 32);  // 2^8 rows of bytes still fit the 16-bit sums
    const int side = 1 << level;
    const int width = (picture.width() + side - 1) >> level;
    const int height = (picture.height() + side - 1) >> level;
    QImage reduced(width, height, picture.format());
    if (reduced.isNull()) return reduced;

    const std::size_t rowBytes = std::size_t(picture.width()) * 4;
    std::vector<std::uint16_t> columns(rowBytes);  // sums over the rows of a square
    for (int y = 0; y < height; ++y) {
        std::fill(columns.begin(), columns.end(), std::uint16_t{0});
        const int lastRow = std::min((y + 1) << level, picture.height());
        for (int row = y << level; row < lastRow; ++row) {
            const uchar* source = picture.constScanLine(row);
            for (std::size_t i = 0; i < rowBytes; ++i) columns[i] = std::uint16_t(columns[i] + source[i]);
        }
        uchar* target = reduced.scanLine(y);
        for (int x = 0; x < width; ++x, target += 4) {
            const int first = x << level, last = std::min((x + 1) << level, picture.width());
            std::uint32_t total[4] = {};
            for (int i = first; i < last; ++i) {
                for (int channel = 0; channel < 4; ++channel) total[channel] += columns[std::size_t(i) * 4 + channel];
            }
            const std::uint32_t count = std::uint32_t(last - first) * std::uint32_t(lastRow - (y << level));
            for (int channel = 0; channel < 4; ++channel) target[channel] = uchar((total[channel] + count / 2) / count);
        }
    }
    return reduced;
}

}  // namespace quillo
