/*
 * Lays out form dialogs so that field frames and plain texts share one left edge, with all
 * distances taken from the theme of the widget passed in.
 */
#include "app/cloud/pages/parts/forms.h"

#include "app/ui/view/boxes.h"

namespace quillo {

View formDialog(const QWidget* dialog, KSheetDialog::Props props) {
    const ThemeSpacing& spacing = appThemeTokensOf(dialog).spacing;
    const double side = spacing.lg - spacing.sm;  // a field has this room around its frame
    // Each side loses sm of padding, so the width grows by twice that. formText() adds sm again,
    // which brings texts back to lg from the edge.
    props.contentWidth += 2 * spacing.sm;
    props.contentPadding = Padding(side, spacing.md, side, spacing.sm);
    return view<KSheetDialog>(std::move(props));
}

View formText(const QWidget* dialog, View text) {
    return column({.padding = {appThemeTokensOf(dialog).spacing.sm, 0}}, {std::move(text)});
}

View formSelect(const QWidget* form, View select) {
    const ThemeTokens& theme = appThemeTokensOf(form);
    return row({.padding = {theme.spacing.sm, 0, theme.spacing.xs, 0},
                .align = Align::Center,
                .border = theme.colors.border,
                .radius = theme.sizes.controlRadius},
               {std::move(select).expand()})
        .height(theme.sizes.row - 2);
}

}  // namespace quillo
