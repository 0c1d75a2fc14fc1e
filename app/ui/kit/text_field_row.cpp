/*
 * Joins a text field and its button into one row; Enter and the button both end in apply. The
 * typed text lives in a controller that belongs to the row, so it outlasts each rebuild of the
 * views. The button stands beside the field or below it, depending on the width: build records its
 * choice in isStacked_, and resizeEvent asks for a rebuild once isTight disagrees with it.
 */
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
    // Has to run before props_ is replaced, as it compares with the former value. When "A" becomes
    // "B", a field that shows "A" or nothing turns to "B", while one with "Ax" keeps it.
    if (next.value != props_.value && (text_.text().isEmpty() || text_.text() == props_.value))
        text_.setText(next.value);
    const bool differs = !(props_ == next);
    props_ = std::move(next);
    if (differs) requestRebuild();
}

void KTextFieldRow::apply() {
    // Enter in the field gets here even while the button is disabled.
    if (props_.busy || !props_.enabled) return;
    const QString typed = text_.text().trimmed();
    const QString text = typed.isEmpty() ? props_.value : typed;
    // The field goes back to the value before the callback runs. If that hands in a new value
    // through setProps, the field counts as untouched and shows it. With the value "Untitled",
    // typing " Dawn " submits "Dawn" and typing only blanks submits "Untitled".
    text_.setText(props_.value);
    props_.onSubmit(text);
}

QString KTextFieldRow::button() const { return props_.button.isEmpty() ? commonMessages().apply() : props_.button; }

bool KTextFieldRow::isTight() const {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const TextStyle style = TextStyleSet(theme).bodySecondary();
    // What is being typed is left out, so the button doesn't change its place under the user's
    // hands.
    const QString& shown = props_.value.isEmpty() ? props_.hint : props_.value;
    const double texts = textWidth(props_.label, style) + textWidth(shown, style) + textWidth(button(), style);
    // With spacings of 8 and 12, texts of 180 pixels need 220 and are tight in a width of 200. A
    // width of 0 never counts as tight.
    return width() > 0 && texts + 2 * (theme.spacing.sm + theme.spacing.md) > width();
}

void KTextFieldRow::resizeEvent(QResizeEvent* event) {
    Panel::resizeEvent(event);
    // Rebuilding only when the answer changes keeps a drag of the window's edge from building the
    // row anew at each step.
    if (isTight() != isStacked_) requestRebuild();
}

View KTextFieldRow::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QString button = this->button();
    const bool enabled = props_.enabled && !props_.busy;
    isStacked_ = isTight();
    View field = edgedGroup(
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
             .expand(),
         when(!isStacked_, [&] {
             // A strip with one segment that is never selected serves as a plain button here.
             return view<KSegmentedStrip>({.segments = {{.label = button, .tooltip = props_.buttonTooltip, .enabled = enabled}},
                                           .isSelected = [](int) { return false; },
                                           .onSelect = [this](int) { apply(); },
                                           .stretch = false,
                                           .height = theme.panel.rowSmall,
                                           .leadingDivider = true});
         })});
    return column({std::move(field), when(isStacked_, [&] {
                       return view<KActionStrip>({.actions = {{.label = button,
                                                               .tooltip = props_.buttonTooltip,
                                                               .enabled = enabled,
                                                               .onTap = [this] { apply(); }}}});
                   })});
}

}  // namespace quillo
