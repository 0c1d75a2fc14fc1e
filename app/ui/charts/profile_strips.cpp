/*
 * Paints two strips of a take, one column of pixels at a time. Both painters hand a lambda to
 * eachColumn, which maps the columns between the insets to frames; the lambda reads the shared
 * profile and fills a bar one pixel wide. Without a profile nothing is drawn.
 */
#include "app/ui/charts/profile_strips.h"

#include <algorithm>
#include <cmath>

#include "app/ui/kit/fading_color.h"

namespace quillo {

namespace {

/// Calls `line` with x and the frame of each column of pixels.
template <class Line>
void eachColumn(const QSizeF& size, std::size_t frames, Line line) {
    const double room = size.width() - 2 * kProfileInset;
    if (room <= 0 || frames == 0) return;
    // Columns pick single frames and don't average them: a width of 420 leaves a room of 400, so
    // 600 frames advance by 1.5 a column and some are skipped.
    for (int column = 0; column < room; ++column) {
        const auto frame = std::size_t(column / room * double(frames));
        line(column + kProfileInset, std::min(frame, frames - 1));
    }
}

}  // namespace

QColor colorOf(EmotionId emotion) {
    switch (emotion) {
        case EmotionId::neutral: return {84, 110, 122};
        case EmotionId::joy: return {255, 213, 79};
        case EmotionId::sadness: return {100, 181, 246};
        case EmotionId::surprise: return {186, 104, 200};
        case EmotionId::anger: return {229, 115, 115};
        case EmotionId::disgust: return {129, 199, 132};
        case EmotionId::fear: return {255, 138, 101};
    }
    return {};
}

void EmotionStripPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens&) const {
    if (!profile) return;
    // The shorter list sets the range, so that one index fits both.
    eachColumn(size, std::min(profile->emotions.size(), profile->intensities.size()), [&](double x, std::size_t frame) {
        const EmotionId emotion = profile->emotions[frame];
        const bool neutral = emotion == EmotionId::neutral;
        // Even an intensity of 0 leaves 2 pixels; in a height of 60, 0.5 gives 0.5 * 58 + 2 = 31.
        const double height = neutral ? 1.5 : profile->intensities[frame] * (size.height() - 2) + 2;
        painter.fillRect(QRectF(x, size.height() - height, 1, height),
                         withOpacity(colorOf(emotion), neutral ? 0.35 : 0.9));
    });
}

void EnergyStripPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    if (!profile) return;
    const QColor color = withOpacity(theme.colors.textMuted, 0.55);
    eachColumn(size, profile->energy.size(), [&](double x, std::size_t frame) {
        painter.fillRect(QRectF(x, 0, 1, profile->energy[frame] * (size.height() - 1) + 1), color);
    });
}

}  // namespace quillo
