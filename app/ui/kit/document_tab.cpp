/*
 * Shows a document's tab: a label and, where it applies, a small closing button. New props and a
 * change of hover both go through describe(), which builds the content anew from the stored
 * fields, so ink and button follow the state. paint() adds the ground behind a selected or hovered
 * tab.
 */
#include "app/ui/kit/document_tab.h"

#include <QMouseEvent>
#include <QPainter>

#include "app/l10n/common_messages.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

KDocumentTab::KDocumentTab(QWidget* parent) : KContainer(parent) {
    // With Maximum the size hint is the upper bound, so a layout may squeeze the tab but not widen
    // it.
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void KDocumentTab::setProps(Props next) {
    label_ = std::move(next.label);
    selected_ = next.selected;
    height_ = next.height;
    quiet_ = next.quiet;
    onTap_ = std::move(next.onTap);
    onClose_ = std::move(next.onClose);
    setTappable(bool(onTap_));
    describe();
    refresh();
}

ControlInfo KDocumentTab::info() const {
    return {.role = QAccessible::PageTab, .label = label_, .selected = selected_};
}

// A long label doesn't widen the tab beyond 160, and the height comes from the props, not from the
// content.
QSize KDocumentTab::sizeHint() const { return {std::min(KContainer::sizeHint().width(), 160), qRound(height_)}; }

void KDocumentTab::hoverChanged() {
    describe();
    update();
}

void KDocumentTab::describe() {
    const ThemeTokens& theme = this->theme();
    const QColor ink = selected_   ? theme.colors.textPrimary
                       : hovered() ? theme.colors.textSecondary
                                   : theme.colors.textMuted;
    // A quiet tab shows the button only while it is selected or hovered.
    const bool closes = onClose_ && (!quiet_ || selected_ || hovered());
    const double side = quiet_ ? theme.spacing.sm : theme.spacing.md + 2;
    arrange({.direction = Direction::Row, .gap = 6, .padding = {side, 0}},
            {view<KText>({.text = label_,
                          .style = quiet_ ? &TextStyleSet::smallSecondary : &TextStyleSet::bodySecondary,
                          .color = ink})
                 .expand(),
             when(closes, [&] {
                 return view<KTabIconButton>(
                     {.icon = "x", .tooltip = commonMessages().close(), .onTap = [this] { onClose_(); }});
             })});
}

void KDocumentTab::mouseReleaseEvent(QMouseEvent* event) {
    // The middle button has to be released inside the tab, so dragging off it calls the closing
    // off.
    if (event->button() == Qt::MiddleButton && onClose_ && rect().contains(event->position().toPoint())) onClose_();
    else KContainer::mouseReleaseEvent(event);
}

void KDocumentTab::paint(QPainter& painter) {
    if (quiet_ || (!selected_ && !hovered())) return;
    const ThemeTokens& theme = this->theme();
    painter.setClipRect(rect());
    // The box is taller than the tab by the radius and clipped, which leaves the lower corners
    // square.
    paintBox(painter, QRectF(rect()).adjusted(0, 0, 0, theme.card.radius),
             selected_ ? theme.colors.bgSurface : theme.colors.bgElevated,
             selected_ ? theme.colors.borderSubtle : QColor(), theme.card.borderWidth, theme.card.radius);
}

}  // namespace quillo
