/*
 * Paints pairs of colours in every blend mode and compares each pixel with the same mix worked out
 * on the processor. strip() spreads six top colours from left to right and six bottom colours from
 * top to bottom, so one 6 by 6 picture holds all 36 pairs. blended() has the formula for one
 * channel, and composed() adds alpha and opacity to it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "app/canvas/offscreen_canvas_testing.h"
#include "app/canvas/painted_document_testing.h"

namespace quillo {
namespace {

// Plain colours and alpha in [0, 1].
struct Color {
    double channel[3];
    double alpha;
};

// Takes and returns plain values, not premultiplied ones; alpha comes in later, in composed().
double blended(LayerBlendMode mode, double top, double bottom) {
    const auto multiply = [](double a, double b) { return a * b; };
    const auto screen = [](double a, double b) { return a + b - a * b; };
    const auto hardLight = [&](double a, double b) { return a <= 0.5 ? multiply(2 * a, b) : screen(2 * a - 1, b); };
    switch (mode) {
        case LayerBlendMode::multiply: return multiply(top, bottom);
        case LayerBlendMode::screen: return screen(top, bottom);
        // Overlay is hard light with the layers swapped, so the bottom chooses between multiply
        // and screen. Top 0.2 over bottom 0.8 gives screen(0.6, 0.2) = 0.68, where hard light
        // gives multiply(0.4, 0.8) = 0.32.
        case LayerBlendMode::overlay: return hardLight(bottom, top);
        case LayerBlendMode::hardLight: return hardLight(top, bottom);
        case LayerBlendMode::softLight: {
            if (top <= 0.5) return bottom - (1 - 2 * top) * bottom * (1 - bottom);
            // The two curves meet at 0.25, where both give 0.5.
            const double d = bottom <= 0.25 ? ((16 * bottom - 12) * bottom + 4) * bottom : std::sqrt(bottom);
            return bottom + (2 * top - 1) * (d - bottom);
        }
        // The order of the checks matters: a black bottom stays black even under a top of 1, and
        // that top never reaches the division by zero. Burn mirrors this for a white bottom and a
        // black top.
        case LayerBlendMode::colorDodge: return bottom == 0 ? 0 : top >= 1 ? 1 : std::min(1.0, bottom / (1 - top));
        case LayerBlendMode::colorBurn: return bottom >= 1 ? 1 : top <= 0 ? 0 : 1 - std::min(1.0, (1 - bottom) / top);
        default: return top;
    }
}

/// Premultiplied, as bytes.
std::array<double, 4> composed(LayerBlendMode mode, const Color& top, const Color& bottom, double opacity) {
    const double topAlpha = top.alpha * opacity;
    std::array<double, 4> result{};
    for (int i = 0; i < 3; ++i) {
        const double above = top.channel[i] * topAlpha, below = bottom.channel[i] * bottom.alpha;
        // Three shares add up: the top where the bottom is missing, the bottom where the top is
        // missing, and the blend where both are. With a bottom alpha of 0 only the top is left,
        // whatever the mode.
        result[i] = mode == LayerBlendMode::add
                        ? above + below
                        : above * (1 - bottom.alpha) + below * (1 - topAlpha) +
                              blended(mode, top.channel[i], bottom.channel[i]) * topAlpha * bottom.alpha;
    }
    result[3] =
        mode == LayerBlendMode::add ? topAlpha + bottom.alpha : topAlpha + bottom.alpha - topAlpha * bottom.alpha;
    // Sums can pass 1 with `add`, which a byte can't hold: alphas 0.8 and 0.6 make 1.4 and end at
    // 255.
    for (double& value : result) value = 255 * std::min(value, 1.0);
    return result;
}

std::vector<Color> colors(double alpha) {
    std::vector<Color> all;
    // The levels include 0 and 1 for the special cases of dodge and burn, and lie on both sides of
    // 0.5, where other formulas change branch.
    for (const double level : {0.0, 0.2, 0.4, 0.6, 0.8, 1.0}) all.push_back({{level, 1 - level, 0.2}, alpha});
    return all;
}

QImage strip(const std::vector<Color>& colors, bool isColumn) {
    const int count = int(colors.size());
    QImage image(count, count, QImage::Format_RGBA8888_Premultiplied);
    for (int y = 0; y < count; ++y) {
        for (int x = 0; x < count; ++x) {
            const Color& color = colors[std::size_t(isColumn ? y : x)];
            uchar* pixel = image.scanLine(y) + 4 * x;
            for (int i = 0; i < 3; ++i) pixel[i] = uchar(std::lround(255 * color.channel[i] * color.alpha));
            pixel[3] = uchar(std::lround(255 * color.alpha));
        }
    }
    return image;
}

TEST(BlendModes, MatchTheirFormulas) {
    OffscreenCanvas canvas({6, 6});
    for (const LayerBlendMode mode : enumMembers<LayerBlendMode>()) {
        // Both opaque, a translucent bottom, a translucent top with opacity, and nothing below.
        for (const auto& [topAlpha, bottomAlpha, opacity] : {std::array{1.0, 1.0, 1.0}, std::array{1.0, 0.6, 1.0},
                                                             std::array{0.8, 1.0, 0.6}, std::array{0.8, 0.0, 1.0}}) {
            const std::vector<Color> tops = colors(topAlpha), bottoms = colors(bottomAlpha);
            PaintedDocument document(6, 6);
            document.addLayer({.id = 1, .opacity = opacity}, strip(tops, false), 1, mode);
            document.addLayer({.id = 2}, strip(bottoms, true));
            const QImage painted = canvas.picture(document, {.allLayers = true, .wait = true});
            for (int y = 0; y < 6; ++y) {
                for (int x = 0; x < 6; ++x) {
                    const auto expected = composed(mode, tops[std::size_t(x)], bottoms[std::size_t(y)], opacity);
                    const uchar* pixel = painted.constScanLine(y) + 4 * x;
                    // The wider tolerance goes to colorDodge and all modes declared after it,
                    // since `>=` follows the enum's order, and only when the top lets something
                    // through.
                    for (std::size_t i = 0; i < 4; ++i) {
                        // Bytes in between are rounded, which a steep burn or dodge makes more of.
                        const double tolerance = mode >= LayerBlendMode::colorDodge && topAlpha * opacity < 1 ? 5 : 2;
                        ASSERT_NEAR(pixel[i], expected[i], tolerance)
                            << enumName(mode).data() << " at " << x << ", " << y << ", channel " << i << ", alphas "
                            << topAlpha << " over " << bottomAlpha << ", opacity " << opacity;
                    }
                }
            }
        }
    }
}

}  // namespace
}  // namespace quillo
