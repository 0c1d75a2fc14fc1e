/*
 * Paints a take's profile as columns one pixel wide: moods upwards from the bottom edge, motion
 * downwards from the top edge. With a scrubber between the two strips, both grow away from it.
 * forEachColumn() maps pixels to steps for both paintings, so the same x shows the same moment in
 * each.
 */
#include "app/tracker/panels/takes/profile_paintings.h"

#include <array>

#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr double kMoodOpacity = 0.9;
constexpr double kNeutralOpacity = 0.35;
constexpr double kMotionOpacity = 0.55;

/// Calls back for each column of pixels with its middle and the step of the profile that it shows.
template <class Paint>
void forEachColumn(const ClipProfile& profile, double width, Paint paint) {
    // The inset at both ends matches the scrubber's track. A width of 520 gives 500 columns; a
    // width below the two insets gives none.
    const int columns = int(width - 2 * kTakeInset);
    const auto steps = qint64(profile.steps.size());
    // Spreads the steps over the columns: with 1000 steps on 500 columns, column 250 shows step
    // 500 and column 499 step 998. The count is a qint64, so the product is computed in 64 bits.
    // The 0.5 moves x to the pixel's middle.
    for (int column = 0; column < columns; ++column)
        paint(column + kTakeInset + 0.5, profile.steps[std::size_t(column * steps / columns)]);
}

/// The height that the columns have: the label stands on a line of its own.
double roomForColumns(const QSizeF& size, const ThemeTokens& theme) {
    return size.height() - textHeight(TextStyleSet(theme).smallMuted()) - 2;
}

void paintLabel(QPainter& painter, const QSizeF& size, const ThemeTokens& theme, const QString& label,
                Qt::Alignment align) {
    const TextStyle style = TextStyleSet(theme).smallMuted();
    paintText(painter, QRectF(kTakeInset, 2, size.width() - 2 * kTakeInset, size.height() - 4), label, style,
              align | Qt::AlignLeft);
}

}  // namespace

QColor moodColor(EmotionId mood) {
    // Indexed by the enumerator's number, so the order must follow EmotionId, and a new mood needs
    // a colour here.
    constexpr std::array<QRgb, 7> kColors{0xFF546E7A, 0xFFFFD54F, 0xFF64B5F6, 0xFFBA68C8,
                                           0xFFE57373, 0xFF81C784, 0xFFFF8A65};
    return QColor(kColors[std::size_t(mood)]);
}

void ProfileMoodPainting::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const double room = roomForColumns(size, theme);
    if (profile)
        forEachColumn(*profile, size.width(), [&](double x, const ClipProfile::Step& step) {
            const bool isNeutral = step.mood == EmotionId::neutral;
            // With a room of 30, a strength of 0.5 gives 0.5 * 28 + 2 = 16 pixels and a strength
            // of 1 the full 30. Even the weakest mood is 2 high, above the 1.5 of the neutral
            // line.
            const double height = isNeutral ? 1.5 : double(step.strength) * (room - 2) + 2;
            QColor color = moodColor(step.mood);
            // Neutral is faint whatever is chosen; the others only while a different mood is
            // singled out.
            const bool isFaint = isNeutral || (chosen != EmotionId::neutral && chosen != step.mood);
            color.setAlphaF(float(isFaint ? kNeutralOpacity : kMoodOpacity));
            painter.fillRect(QRectF(x - 0.5, size.height() - height, 1, height), color);
        });
    paintLabel(painter, size, theme, label, Qt::AlignTop);
}

void ProfileMotionPainting::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    QColor color = theme.colors.textMuted;
    color.setAlphaF(float(kMotionOpacity));
    const double room = roomForColumns(size, theme);
    if (profile)
        forEachColumn(*profile, size.width(), [&](double x, const ClipProfile::Step& step) {
            // No motion still leaves a line one pixel high, and a motion of 1 fills the room.
            painter.fillRect(QRectF(x - 0.5, 0, 1, double(step.motion) * (room - 1) + 1), color);
        });
    paintLabel(painter, size, theme, label, Qt::AlignBottom);
}

}  // namespace quillo
