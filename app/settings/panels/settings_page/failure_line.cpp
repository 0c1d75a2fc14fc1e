/*
 * Shows a failure's text in at most two lines in the theme's warning colour, with padding around
 * it.
 */
#include "app/settings/panels/settings_page/failure_line.h"

#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

View failureLine(const QWidget* section, const QString& text) {
    // Returned before the padding is made, so callers can add the result to a column
    // unconditionally.
    if (text.isEmpty()) return {};
    const ThemeTokens& theme = appThemeTokensOf(section);
    return column({.padding = {theme.spacing.sm, 6, theme.spacing.sm, 0}},
                  {view<KText>({.text = text,
                                .style = &TextStyleSet::smallSecondary,
                                .color = theme.colors.warning,
                                .maxLines = 2})});
}

}  // namespace quillo
