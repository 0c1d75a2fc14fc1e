/*
 * Measures and paints two kinds of group row, a plain heading and one that folds. Both get their
 * height from the title wrapped to the width that is left beside the count badge, and paint with
 * the same rectangles they measured with. In the folding row a press notes whether it began on the
 * chevron, and tapped() then decides between folding and choosing.
 */
#include "app/ui/kit/group_rows.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include "app/ui/kit/badges.h"
#include "app/ui/kit/icon.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

// Measuring and painting both build the title here, so that it breaks into the same lines.
TextBlock titleBlock(const TextStyleSet& styles, const QString& title) { return {title, styles.titleBold(), 2}; }

QRectF countRect(const ThemeTokens& theme, const QSize& row, int count) {
    const QSize size = countBadgeSize(theme, count);
    // Whole pixels keep the badge sharp: 16 high in a row of 29, it starts at 7 and not at 6.5.
    // The titleRect methods need only the left edge and pass a height of zero.
    return QRectF(row.width() - theme.spacing.sm - size.width(), std::round((row.height() - size.height()) / 2.0),
                  size.width(), size.height());
}

void fillWidth(QWidget* row) {
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    // Without this flag a layout wouldn't ask heightForWidth, and a wrapped title would be cut
    // off.
    policy.setHeightForWidth(true);
    row->setSizePolicy(policy);
}

}  // namespace

KGroupHeaderRow::KGroupHeaderRow(QWidget* parent) : KControl(parent) { fillWidth(this); }

void KGroupHeaderRow::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QRectF KGroupHeaderRow::titleRect(int width) const {
    const ThemeTokens& theme = this->theme();
    const double left = std::max(theme.spacing.sm, props_.indented ? theme.sizes.iconLarge : 0.0);
    const double right = countRect(theme, {width, 0}, props_.count).left() - theme.spacing.xs;
    // The width stops at zero in a very narrow row. With a width of 200, sm 8, xs 4 and a badge of
    // 20, the badge starts at 172 and the title runs from 8 to 168. The height stays zero until
    // paint() sets it.
    return {left, 0, std::max(0.0, right - left), 0};
}

int KGroupHeaderRow::heightForWidth(int width) const {
    return 12 + titleBlock(text(), props_.title).heightFor(int(titleRect(width).width()));
}

void KGroupHeaderRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    painter.fillRect(rect(), theme.colors.layerFolder);
    QRectF title = titleRect(width());
    title.setHeight(height());
    titleBlock(text(), props_.title).paint(painter, title, theme.colors.textMuted);
    paintCountBadge(painter, countRect(theme, size(), props_.count), theme, props_.count, false);
}

KCollapsibleGroupRow::KCollapsibleGroupRow(QWidget* parent) : KControl(parent) { fillWidth(this); }

void KCollapsibleGroupRow::setProps(Props next) {
    // Reads the callbacks before next is moved from below. One of the two is enough to make the
    // row tappable.
    setTappable(next.onTap || next.onToggle);
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KCollapsibleGroupRow::info() const {
    return {.role = QAccessible::TreeItem,
            .label = props_.title,
            .selected = props_.selected,
            .expanded = !props_.collapsed};
}

QRectF KCollapsibleGroupRow::chevronRect() const {
    const ThemeTokens& theme = this->theme();
    // Takes the full height of the row, so a press above or below the arrow itself counts as well.
    return {theme.spacing.sm, 0, theme.sizes.iconLarge, double(height())};
}

QRectF KCollapsibleGroupRow::titleRect(int width) const {
    const ThemeTokens& theme = this->theme();
    const double left = theme.spacing.sm + theme.sizes.iconLarge + 2;
    const double right = countRect(theme, {width, 0}, props_.count).left() - theme.spacing.xs;
    return {left, 0, std::max(0.0, right - left), 0};
}

int KCollapsibleGroupRow::heightForWidth(int width) const {
    const ThemeTokens& theme = this->theme();
    const int title = titleBlock(text(), props_.title).heightFor(int(titleRect(width).width()));
    // The row doesn't get lower than its chevron: a title of 17 beside an icon of 20 gives 20 plus
    // the spacing.
    return std::max(title, qRound(theme.sizes.iconLarge)) + qRound(2 * theme.spacing.xs);
}

void KCollapsibleGroupRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const QColor fill = props_.selected ? colors.bgSelection : hovered() ? colors.bgHover : colors.layerFolder;
    painter.fillRect(rect(), fill_.next(fill));
    paintIcon(painter, chevronRect(), props_.collapsed ? Icon("chevron-right") : Icon("chevron-down"), theme.sizes.icon,
              colors.textSecondary);
    QRectF title = titleRect(width());
    title.setHeight(height());
    titleBlock(text(), props_.title).paint(painter, title, colors.textPrimary);
    paintCountBadge(painter, countRect(theme, size(), props_.count), theme, props_.count, true);
}

void KCollapsibleGroupRow::mousePressEvent(QMouseEvent* event) {
    // tapped() isn't told a position, so the place of the press is kept for it.
    pressedChevron_ = chevronRect().contains(event->position());
    KControl::mousePressEvent(event);
}

void KCollapsibleGroupRow::mouseReleaseEvent(QMouseEvent* event) {
    // Forgets the chevron before the base class handles the release; otherwise a later tap by
    // keyboard could fold the group instead of choosing it.
    if (!rect().contains(event->position().toPoint())) pressedChevron_ = false;
    KControl::mouseReleaseEvent(event);
}

void KCollapsibleGroupRow::tapped() {
    if (std::exchange(pressedChevron_, false)) props_.onToggle();
    else props_.onTap();
}

void KCollapsibleGroupRow::keyPressEvent(QKeyEvent* event) {
    // Right unfolds a collapsed row and left folds an open one. The arrow that would change
    // nothing goes to the base class.
    const bool folds = event->key() == (props_.collapsed ? Qt::Key_Right : Qt::Key_Left);
    if (folds && props_.onToggle) props_.onToggle();
    else KControl::keyPressEvent(event);
}

}  // namespace quillo
