/*
 * Draws a label in a filled strip of fixed height, with colours and measures taken from the theme
 * of the widget it is given.
 */
#include "app/rig/panels/parts/sub_heading.h"

#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

View subHeading(const QWidget* context, QString title) {
    const ThemeTokens& theme = appThemeTokensOf(context);
    return row({.padding = {theme.spacing.sm, 0}, .align = Align::Center, .fill = theme.colors.bgSurface},
               {upperLabel(std::move(title))})
        .height(theme.dynamicCard.horizontalHeight);
}

}  // namespace quillo
