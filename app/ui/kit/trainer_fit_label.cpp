/*
 * Words how long ago a moment was and shows that beside the smoothing of the last fit; without a
 * fit or its time the row stays empty and drops its padding too.
 */
#include "app/ui/kit/trainer_fit_label.h"

#include "app/l10n/common_messages.h"
#include "app/ui/kit/text.h"

namespace quillo {

QString relativeAgeText(const QDateTime& time, const QDateTime& now) {
    // Each division cuts off: 3599 s are 59 min, 86399 s are 23 h. A time in the future gives zero
    // or less and so reads as just now.
    const qint64 minutes = time.secsTo(now) / 60;
    if (minutes < 1) return commonMessages().justNow();
    if (minutes < 60) return commonMessages().minutesMinAgo(int(minutes));
    const qint64 hours = minutes / 60;
    return hours < 24 ? commonMessages().hoursHAgo(int(hours)) : commonMessages().daysDAgo(int(hours / 24));
}

TrainerFitLabel::TrainerFitLabel(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
}

void TrainerFitLabel::setProps(Props next) {
    Views text;
    const bool shown = next.hasFit && next.fitTime;
    if (shown) {
        text.add(view<KText>({.text = commonMessages().leftRightText(next.smoothing, relativeAgeText(*next.fitTime)),
                              .style = &TextStyleSet::smallSecondary}));
    }
    arrange({.direction = Direction::Row, .padding = {0, 0, shown ? theme().spacing.md : 0, 0}, .align = Align::Center}, std::move(text));
}

}  // namespace quillo
