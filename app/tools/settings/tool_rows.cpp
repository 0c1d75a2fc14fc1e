/*
 * Builds rows of hints, status lines, label and value pairs, checkboxes and steppers. The
 * functions keep no state: a row shows the values it is given and reports changes through a
 * callback, so the caller has to build it again to show a new value. The rows take their spacing
 * from the theme tokens of the context widget.
 */
#include "app/tools/settings/tool_rows.h"

#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/text.h"

namespace quillo {

namespace {

View rowText(QString text, Qt::Alignment align = Qt::AlignLeft | Qt::AlignVCenter) {
    return view<KText>({.text = std::move(text), .style = &TextStyleSet::bodySecondary, .align = align});
}

}  // namespace

View hintText(QString text) {
    return view<KText>({.text = std::move(text),
                        .style = &TextStyleSet::smallMuted,
                        .align = Qt::AlignLeft | Qt::AlignTop,
                        .maxLines = 0});
}

View hintRow(const QWidget* context, QString text) {
    // An empty text gives no row, so callers can pass it without asking first.
    return when(!text.isEmpty(), [&] { return column({.padding = appThemeTokensOf(context).spacing.sm}, {hintText(std::move(text))}); });
}

View statusLine(const QWidget* context, QString text) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    return row({.padding = {theme.spacing.sm, 0}},
               {view<KText>({.text = std::move(text), .style = &TextStyleSet::smallMuted}).expand()})
        .height(theme.sizes.row);
}

View valueRow(const QWidget* context, QString label, QString value) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    // The label takes the spare width, which pushes the value towards the right edge.
    return row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}},
               {rowText(std::move(label)).expand(), rowText(std::move(value), Qt::AlignRight | Qt::AlignVCenter)})
        .height(theme.sizes.row);
}

View checkRow(const QWidget* context, QString label, bool value, Callback<void(bool)> onChanged) {
    return row({.padding = {appThemeTokensOf(context).spacing.sm, 0}},
               {view<KCheckRow>({.label = std::move(label), .value = value, .onChanged = std::move(onChanged)}).expand()});
}

View stepperRow(const QWidget* context, StepperRow stepper) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    const auto step = [&](const char* sign, Icon icon, int by) {
        // The new value is worked out while building. At value 5 with a maximum of 5, plus would
        // give 6 and is disabled, while minus offers 4 if the minimum allows it.
        const int next = stepper.value + by;
        return KStripAction{.icon = icon,
                            .tooltip = stepper.label + QLatin1String(sign),
                            .enabled = next >= stepper.min && next <= stepper.max,
                            .onTap = [next, changed = stepper.onChanged] { changed(next); }};
    };
    // The label is copied here, not moved, because step() reads it again for both buttons.
    return row({row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, 0}},
                    {rowText(stepper.label).expand(),
                     rowText(QString::number(stepper.value), Qt::AlignRight | Qt::AlignVCenter)})
                    .expand(),
                view<KActionStrip>({.actions = {step(" −1", "minus", -1), step(" +1", "plus", 1)}})
                    .width(2.5 * theme.sizes.row)})
        .height(theme.sizes.row);
}

}  // namespace quillo
