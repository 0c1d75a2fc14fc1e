/*
 * Shows plain, wrapping text that can be selected and copied, styled from the app's theme. Both
 * setProps and a StyleChange event lead to applyStyle, which works out font and colour afresh from
 * props_ and the theme, so props_ must be in place before it runs.
 */
#include "app/ui/kit/selectable_text.h"

#include <QEvent>
#include <QFontDatabase>

namespace quillo {

KSelectableText::KSelectableText(QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

void KSelectableText::setProps(Props next) {
    // Compared before props_ is overwritten.
    const bool isSameText = props_.text == next.text;
    props_ = std::move(next);
    applyStyle();
    if (isSameText) return;  // what is selected stays so
    setText(props_.text);
    setAccessibleName(props_.text);
}

void KSelectableText::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) applyStyle();
    QLabel::changeEvent(event);
}

void KSelectableText::applyStyle() {
    const TextStyleSet styles(appThemeTokensOf(this));
    TextStyle style = (styles.*props_.style)();
    style.size *= props_.scale;
    if (props_.letterSpacing != 0) style.letterSpacing = props_.letterSpacing;
    QFont font = style.font();
    // Takes over the families alone: size and letter spacing still come from the style.
    if (props_.monospace) font.setFamilies(QFontDatabase::systemFont(QFontDatabase::FixedFont).families());
    // Set on a difference only, since a new font makes the label lay itself out again.
    if (font != this->font()) setFont(font);
    QPalette colors = palette();
    colors.setColor(QPalette::WindowText, style.color);
    if (colors != palette()) setPalette(colors);
}

}  // namespace quillo
