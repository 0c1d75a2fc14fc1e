/*
 * Shows a text in a named style, on one line or several. Style and text block are made anew for
 * each measuring and painting, so both follow the current theme and properties. setProps()
 * refreshes only if something differs.
 */
#include "app/ui/kit/text.h"

#include <QPainter>

namespace quillo {

KText::KText(QWidget* parent) : KControl(parent) {}

void KText::setProps(Props next) {
    bool differs = text_.set(std::move(next.text));
    const auto take = [&](auto& value, const auto& other) {
        differs = differs || value != other;
        value = other;
    };
    take(style_, next.style);
    take(color_, next.color);
    take(align_, next.align);
    take(upperCase_, next.upperCase);
    // Only a text that may wrap has a height depending on its width. The policy starts out right
    // for one line, so it is set only on a change.
    if (maxLines_ != next.maxLines) {
        take(maxLines_, next.maxLines);
        QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        policy.setHeightForWidth(maxLines_ != 1);
        setSizePolicy(policy);
    }
    if (differs) refresh();
}

ControlInfo KText::info() const { return {.role = QAccessible::StaticText, .label = text_.get()}; }

TextStyle KText::style() const {
    TextStyle style = (text().*style_)();
    if (color_.isValid()) style.color = color_;
    if (upperCase_) style.letterSpacing = 0;
    return style;
}

TextBlock KText::block() const { return {upperCase_ ? text_.get().toUpper() : text_.get(), style(), maxLines_}; }

QSize KText::sizeHint() const { return block().size(); }

QSize KText::minimumSizeHint() const {
    const QSize size = sizeHint();
    // Lets a long line shrink to a square: 200 by 16 may become 16 by 16.
    return {std::min(size.width(), size.height()), size.height()};
}

// -1 is Qt's answer for no such dependence.
int KText::heightForWidth(int width) const { return maxLines_ == 1 ? -1 : block().heightFor(width); }

void KText::paint(QPainter& painter) { block().paint(painter, rect(), style().color, align_); }

View upperLabel(QString text) {
    return view<KText>({.text = std::move(text), .style = &TextStyleSet::labelMutedStrong, .upperCase = true});
}

}  // namespace quillo
