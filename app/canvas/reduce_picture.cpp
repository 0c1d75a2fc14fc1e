/*
 * Shrinks a picture by averaging squares of pixels, rounded to the nearest value. reducePicture()
 * walks the rows of the result, gives the run of whole squares to averageSquares(), which is
 * compiled for each level and adds two pixels at a time, and leaves squares cut by the edge to the
 * slower averageEdge(). Higher levels are reached in several passes.
 */
#include "app/canvas/reduce_picture.h"

#include <cstdint>
#include <cstring>

namespace quillo {

namespace {

// The highest level whose sums of bytes fit 16 bits.
constexpr int kLargestStep = 4;

// Two pixels side by side, and sums of such pairs.
using PixelPair = std::uint8_t __attribute__((vector_size(8)));
using PairSum = std::uint16_t __attribute__((vector_size(16)));

/// The average of a square that may end early at the picture's edge.
void averageEdge(const uchar* pixels, qsizetype bytesPerLine, int width, int height, uchar* target) {
    std::uint32_t total[4] = {};
    for (int y = 0; y < height; ++y) {
        for (int i = 0; i < width * 4; ++i) total[i % 4] += pixels[y * bytesPerLine + i];
    }
    const auto count = std::uint32_t(width * height);
    for (int channel = 0; channel < 4; ++channel) target[channel] = uchar((total[channel] + count / 2) / count);
}

template <int level>
void averageSquares(const uchar* pixels, qsizetype bytesPerLine, int count, uchar* target) {
    constexpr int kSide = 1 << level;
    for (int x = 0; x < count; ++x, pixels += kSide * 4, target += 4) {
        PairSum sum{};
        for (int y = 0; y < kSide; ++y) {
            for (int pair = 0; pair < kSide / 2; ++pair) {
                PixelPair two;
                std::memcpy(&two, pixels + y * bytesPerLine + pair * 8, sizeof(two));
                sum += __builtin_convertvector(two, PairSum);
            }
        }
        constexpr int kCount = kSide * kSide;
        // The sums hold the left pixels' channels in 0 to 3 and the right pixels' in 4 to 7.
        // Adding half the count before the shift rounds to nearest.
        for (int channel = 0; channel < 4; ++channel)
            target[channel] = uchar((sum[channel] + sum[channel + 4] + kCount / 2) >> (2 * level));
    }
}

}  // namespace

QImage reducePicture(const QImage& picture, int level) {
    if (level <= 0) return picture;
    // Level 6 is done as 4 and then 2, so 300 x 100 becomes 19 x 7 and then 5 x 2.
    if (level > kLargestStep) return reducePicture(reducePicture(picture, kLargestStep), level - kLargestStep);
    Q_ASSERT(picture.depth() == 32);
    const int side = 1 << level;
    const int width = (picture.width() + side - 1) >> level;
    const int height = (picture.height() + side - 1) >> level;
    QImage reduced(width, height, picture.format());
    if (reduced.isNull()) return reduced;

    constexpr decltype(&averageSquares<1>) kAverages[] = {averageSquares<1>, averageSquares<2>, averageSquares<3>,
                                                          averageSquares<4>};
    const qsizetype line = picture.bytesPerLine();
    for (int y = 0; y < height; ++y) {
        const uchar* source = picture.constScanLine(y << level);
        uchar* target = reduced.scanLine(y);
        const int rows = std::min(side, picture.height() - (y << level));
        // A row of squares cut at the bottom has no whole ones. At level 4, a height of 70 leaves
        // 6 rows for the last, which averageEdge() does alone.
        const int whole = rows == side ? picture.width() >> level : 0;
        kAverages[level - 1](source, line, whole, target);
        for (int x = whole; x < width; ++x) {
            averageEdge(source + (qsizetype(x) << level) * 4, line, std::min(side, picture.width() - (x << level)),
                        rows, target + x * 4);
        }
    }
    return reduced;
}

}  // namespace quillo
