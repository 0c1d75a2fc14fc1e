/*
 * Puts a label, a slider and a plain number field for the same value in one row. Both controls get
 * the same value and callbacks, so a change in either is told to the owner alike; on a logarithmic
 * row the track runs from 0 to 1 and its positions are converted both ways. alignedSliders()
 * measures a group of rows first, so that their tracks line up.
 */
#include "app/ui/kit/number_slider.h"

#include <algorithm>
#include <cmath>

#include "app/ui/kit/number_field.h"
#include "app/ui/kit/slider.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

double widthOfValue(const ThemeTokens& theme, const KNumberSlider::Props& row) {
    const TextStyle style = TextStyleSet(theme).bodySecondary();
    const int widest = std::max({textWidth(row.format.text(row.min), style), textWidth(row.format.text(row.max), style),
                                 textWidth(QStringLiteral("100%"), style)});
    return widest + 2 * theme.spacing.xs;
}

double widthOfLabel(const ThemeTokens& theme, const QString& label) {
    return textWidth(label, TextStyleSet(theme).bodySecondary());
}

/// An arrow key on the number goes no further than it would on the track, a hundredth of it.
double stepOfNumber(const KNumberSlider::Props& row) {
    // Without decimals the clamp's lower bound would be 1, above its upper 0.1, which std::clamp
    // does not allow, so such rows leave here. Otherwise a range of 0 to 1 with two decimals steps
    // by 0.01, and 0 to 50 by 0.1 instead of 0.5.
    if (row.step > 0 || row.logarithmic || row.format.decimals == 0) return row.step;
    return std::clamp((row.max - row.min) / 100, std::pow(10.0, -row.format.decimals), 0.1);
}

KSlider::Props trackOf(const KNumberSlider::Props& row, const ThemeTokens& theme) {
    const double step = row.step > 0 ? row.step : std::pow(10.0, -row.format.decimals);
    KSlider::Props track{.name = row.label,
                         .value = row.value,
                         .min = row.min,
                         .max = row.max,
                         .step = step,
                         .onChangeStart = row.onChangeStart,
                         .onChanged = row.onChanged,
                         .onChangeEnd = row.onChangeEnd,
                         .trackInset = theme.sizes.iconSmall / 2,
                         .isTabStop = false};
    if (!row.logarithmic) return track;
    track.value = row.value.mapped([min = row.min, max = row.max](double value) { return logarithmicPosition(value, min, max); });
    track.min = 0;
    track.max = 1;
    track.step = 0;
    track.onChanged = [min = row.min, max = row.max, step, changed = row.onChanged](double position) {
        const double value = logarithmicValue(position, min, max);
        // Rounding to the step can leave the range: with a least value of 4 and a step of 10 the
        // left end rounds to 0 and is brought back to 4.
        changed(std::clamp(std::round(value / step) * step, min, max));
    };
    return track;
}

struct LogRange {
    double low;
    double high;

    LogRange(double lowest, double highest) {
        constexpr double kSmallest = 1e-6;
        // The logarithm of 0 has no finite value, so the range starts at a millionth at the least,
        // and its end is kept above its start.
        lowest = std::max(lowest, kSmallest);
        low = std::log(lowest);
        high = std::log(std::max(highest, lowest + kSmallest));
    }
};

}  // namespace

double logarithmicPosition(double value, double lowest, double highest) {
    const LogRange range(lowest, highest);
    // At very large values the added millionth is lost in rounding, and the division below would
    // be by zero.
    if (range.high <= range.low) return 0;
    // Between 1 and 100, the value 10 lies at 0.5: equal stretches of the track multiply the value
    // by the same factor.
    return std::clamp((std::log(std::max(value, lowest)) - range.low) / (range.high - range.low), 0.0, 1.0);
}

double logarithmicValue(double position, double lowest, double highest) {
    const LogRange range(lowest, highest);
    // For a lowest value of 0 the left end gives 0.000001 and not 0; trackOf() rounds that to the
    // step.
    return std::exp(range.low + std::clamp(position, 0.0, 1.0) * (range.high - range.low));
}

KNumberSlider::KNumberSlider(QWidget* parent) : KContainer(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void KNumberSlider::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    const double label = next.labelWidth >= 0 ? next.labelWidth : widthOfLabel(theme, next.label);
    const double value = next.valueWidth >= 0 ? next.valueWidth : widthOfValue(theme, next);
    // The plain number keeps spacing.xs free inside itself, so the right padding is smaller by
    // that, and its text ends as far from the edge as the label begins.
    const double edge = theme.spacing.sm;
    arrange({.direction = Direction::Row, .gap = theme.spacing.xs, .padding = {edge, 0, edge - theme.spacing.xs, 0}},
            {when(!next.label.isEmpty(),
                  [&] {
                      return view<KText>(
                                 {.text = next.label, .style = &TextStyleSet::bodySecondary, .color = next.labelColor})
                          .width(label + theme.spacing.xs);
                  }),
             view<KSlider>(trackOf(next, theme)).expand(),
             view<KNumberField>({.label = next.label,
                                 .value = next.value,
                                 .min = next.min,
                                 .max = next.max,
                                 .step = stepOfNumber(next),
                                 .format = next.format,
                                 .plain = true,
                                 .align = Qt::AlignRight,
                                 .onChangeStart = next.onChangeStart,
                                 .onChanged = next.onChanged,
                                 .onChangeEnd = next.onChangeEnd})
                 .width(value)});
}

Views alignedSliders(const QWidget* context, std::vector<KNumberSlider::Props> rows, double labelWidth) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    double label = labelWidth;
    double value = 0;
    for (const KNumberSlider::Props& row : rows) {
        // Hidden rows are measured as well, so the columns stay put when one of them appears.
        label = std::max(label, widthOfLabel(theme, row.label));
        value = std::max(value, widthOfValue(theme, row));
    }
    return each(rows, [&](KNumberSlider::Props& row) {
        // A hidden row leaves its height empty, so the rows below do not move.
        if (row.isHidden) return space(theme.sizes.row);
        row.labelWidth = label;
        row.valueWidth = value;
        return view<KNumberSlider>(std::move(row));
    });
}

double labelColumnWidth(const QWidget* context, const QStringList& labels) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    const TextStyle style = TextStyleSet(theme).smallMuted();
    double widest = 0;
    for (const QString& label : labels) widest = std::max<double>(widest, textWidth(label, style));
    return widest + 2 * theme.spacing.sm + theme.card.borderWidth;
}

}  // namespace quillo
