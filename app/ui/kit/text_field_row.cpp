#include "app/ui/kit/text_field_row.h"

#include "app/l10n/common_messages.h"
#include "app/ui/kit/row_groups.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"

namespace quillo {

/// A new value shows unless the artist is typing another one.
void KTextFieldRow::setProps(Props next) {
    if (next.value != props_.value && (text_.text().isEmpty() || text_.text() == props_.value))
        text_.setText(next.value);
    const bool differs = !(props_ == next);
    props_ = std::move(next);
    if (differs) requestRebuild();
}

void KTextFieldRow::apply() {
    if (props_.busy || !props_.enabled) return;
    const QString typed = text_.text().trimmed();
    const QString text = typed.isEmpty() ? props_.value : typed;
    text_.setText(props_.value);
    props_.onSubmit(text);
}

View KTextFieldRow::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString button = props_.button.isEmpty() ? commonMessages().apply() : props_.button;
    const bool enabled = props_.enabled && !props_.busy;
    return edgedGroup(
        {.bottom = true},
        {when(!props_.label.isEmpty(),
              [&] {
                  return row({.padding = {theme.spacing.sm, 0, 0, 0}},
                             {view<KText>({.text = props_.label, .style = &TextStyleSet::bodySecondary})});
              }),
         view<KTextField>({.text = text_,
                           .hint = props_.hint,
                           .label = !props_.label.isEmpty()  ? props_.label
                                    : props_.hint.isEmpty() ? button
                                                            : props_.hint,
                           .onSubmit = [this](QString) { apply(); },
                           .endsWithEnter = true})
             .expand()
             .enabled(props_.enabled),
         view<KSegmentedStrip>({.segments = {{.label = button, .tooltip = props_.buttonTooltip, .enabled = enabled}},
                                .isSelected = [](int) { return false; },
                                .onSelect = [this](int) { apply(); },
                                .stretch = false,
                                .height = theme.panel.rowSmall,
                                .leadingDivider = true})});
}

}  // namespace quillo
