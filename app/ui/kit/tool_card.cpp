/*
 * Builds tool cards and the sections in them, and opens or closes a section in place. A section's
 * setProps() arranges two children one upon the other, the open column and the upright tab, and
 * showOpenOrClosed() shows one and hides the other. A click on either runs setClosed(), which
 * stores the new state first and then calls showOpenOrClosed(), since isClosed() reads what was
 * stored. The state lives in the KClosedSections of the scope above, or in the section itself if
 * there is none. Widths go up the same way: a card adds up the size hints of its sections, and
 * these depend on whether they are closed.
 */
#include "app/ui/kit/tool_card.h"

#include <QApplication>
#include <QPainter>

#include "app/ui/kit/text_block.h"
#include "app/ui/kit/vertical_label.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

// A width of `flex` falls out of the switch and gives nullopt, so callers have to bring their own
// number: usualWidth() takes rackWide instead.
std::optional<double> toolSectionWidth(const ThemeTokens& theme, KToolWidth width) {
    const ThemeSizes& sizes = theme.sizes;
    switch (width) {
        case KToolWidth::compact: return sizes.rackCompact;
        case KToolWidth::narrow: return sizes.rackNarrow;
        case KToolWidth::regular: return sizes.rackRegular;
        case KToolWidth::wide: return sizes.rackWide;
        case KToolWidth::pad: return sizes.rackPad;
        case KToolWidth::flex: break;
    }
    return std::nullopt;
}

namespace {

/// The title over a section; a click closes the section.
class SectionHeading final : public KControl {
public:
    struct Props {
        QString title = {};
        HeadingStyle style = {};
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit SectionHeading(QWidget* parent) : KControl(parent) {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }
    void setProps(Props next) {
        // next.onTap is read here because the following line moves next away.
        setTappable(bool(next.onTap));
        if (replace(props_, std::move(next))) refresh();
    }
    ControlInfo info() const override {
        return {.role = isTappable() ? QAccessible::Button : QAccessible::Heading, .label = props_.title};
    }
    QSize sizeHint() const override {
        // Measured in capitals and with the same side gap that paint() uses, otherwise the title
        // would not fit the width asked for.
        const double label = textWidth(props_.title.toUpper(), text().labelMutedStrong()) + 2 * theme().spacing.sm;
        return {qRound(label), qRound(theme().dynamicCard.horizontalHeight)};
    }
    // The heading may be squeezed to nothing in width, so a long title doesn't keep its section
    // wide; the height stays.
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override {
        const ThemeTokens& theme = this->theme();
        painter.fillRect(rect(), fill_.next(hovered() && isTappable() ? theme.colors.bgHover : props_.style.fill));
        TextStyle style = text().labelMutedStrong();
        style.color = hovered() && isTappable() ? theme.colors.textPrimary : props_.style.text;
        const double side = theme.spacing.sm;
        paintText(painter, QRectF(rect()).adjusted(side, 0, -side, 0), props_.title.toUpper(), style);
    }
    // Relies on setProps(), which makes the heading tappable only when there is a callback.
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }

private:
    Props props_;
    FadingColor fill_{this};
};

// Goes up the parents to the nearest card; null for a section that stands outside any card.
const KToolCard* cardAbove(const QWidget* widget) {
    for (QWidget* above = widget->parentWidget(); above; above = above->parentWidget()) {
        if (const auto* card = qobject_cast<KToolCard*>(above)) return card;
    }
    return nullptr;
}

// Null in two cases: no scope above the widget, or a scope that holds a null pointer. Callers then
// fall back on isChanged_.
KClosedSections* memoryOf(const QWidget* widget) {
    KClosedSections* const* memory = KClosedSectionsScope::find(widget);
    return memory ? *memory : nullptr;
}

}  // namespace

KToolSection::KToolSection(QWidget* parent) : KContainer(parent) {}

void KToolSection::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    title_ = next.title;
    // The id is part of the name under which the closed state is stored. Without one the title
    // serves, so two sections of a card with the same title need ids to be told apart.
    id_ = next.id.isEmpty() ? next.title : next.id;
    width_ = next.width;
    minWidth_ = next.minWidth;
    elastic_ = next.elastic;
    startsClosed_ = next.startsClosed;
    const KToolCard* card = cardAbove(this);
    // The heading takes its colours from the card above, so the section must already lie in its
    // card when this runs; elsewhere it gets the theme's general style.
    const HeadingStyle heading = card ? card->style().horizontal : theme.dynamicCard.style.horizontal;
    const double gap = theme.spacing.sm;
    // `rows` goes before `padded`: with both set there is a gap above and none at the sides.
    const Padding around = next.rows ? Padding(0, gap, 0, 0) : next.padded ? Padding(gap) : Padding();
    Callback<void()> close;
    // Without a title there is no callback, so the heading can't be clicked. This agrees with
    // isClosed(), which is false for an untitled section.
    if (!title_.isEmpty()) close = [this] { setClosed(true); };

    // The line at the foot of the last row would double the edge of the dock.
    const double line = next.footer ? theme.card.borderWidth : 0;
    // The order of the two children matters: child(0) is the open column and child(1) the tab, and
    // other methods reach them by these numbers. The padding at the right keeps free the strip
    // where paint() draws the dividing line. With a footer, the negative padding lets the column
    // reach one border width below the section.
    arrange({.direction = Direction::Stack, .padding = {0, 0, theme.card.borderWidth, 0}},
            {column({.padding = {0, 0, 0, -line}}, {
                 view<SectionHeading>({.title = title_, .style = heading, .onTap = std::move(close)}),
                 std::move(next.header),
                 // In a low dock it is cut: what applies it, at the foot, stays in sight.
                 column({.padding = around}, {std::move(next.content).expand()}).expand().minHeight(0),
                 when(line > 0, [&] { return row({.fill = theme.colors.borderSubtle}, {}).height(line); }),
                 std::move(next.footer),
             }),
             view<KVerticalTab>({.title = title_, .color = theme.colors.bgSurface, .centred = true, .onTap = [this] {
                                     setClosed(false);
                                 }}).align(Align::Stretch)});
    // Has to follow arrange(), which makes the two children it shows and hides.
    showOpenOrClosed();
}

// Gives "cage/Points" for the section "Points" in the card with the key "cage", and "/Points"
// without a card.
QString KToolSection::storedName() const {
    const KToolCard* card = cardAbove(this);
    return (card ? card->key() : QString()) + u'/' + id_;
}

bool KToolSection::isClosed() const {
    if (title_.isEmpty()) return false;
    const KClosedSections* memory = memoryOf(this);
    // What is remembered is a departure from the starting state, so the two are compared. A
    // section that starts closed and is marked as changed is open (true != true); one that starts
    // open and is marked is closed (false != true).
    return startsClosed_ != (memory ? memory->isClosed(storedName()) : isChanged_);
}

void KToolSection::setClosed(bool closed) {
    // Asked before anything is hidden, because Qt takes the focus away from a widget that gets
    // hidden.
    const bool hadFocus = isAncestorOf(QApplication::focusWidget());
    isChanged_ = closed != startsClosed_;
    // The memory gets the departure, not the state itself: opening a section that starts closed
    // stores true, closing it again stores false.
    if (KClosedSections* memory = memoryOf(this)) memory->setClosed(storedName(), isChanged_);
    showOpenOrClosed();
    // The part that had the focus is now hidden, so the focus goes to the control that undoes the
    // step: the tab after closing, the heading after opening.
    if (hadFocus) (closed ? child(1) : child(0)->findChild<KControl*>())->setFocus(Qt::PopupFocusReason);
}

void KToolSection::showOpenOrClosed() {
    const bool closed = isClosed();
    child(0)->setVisible(!closed);
    child(1)->setVisible(closed);
    const bool flexes = !closed && width_ == KToolWidth::flex;
    const bool bounded = isInside<KRackFlexScope>(this);
    // A section of fixed width may not grow beyond its hint, which leaves the spare room to the
    // flexible ones. A flexible section is held to its hint too while it is closed, and to
    // rackFlex inside a KRackFlexScope.
    setMaximumWidth(!flexes ? sizeHint().width() : bounded ? qRound(theme().sizes.rackFlex) : QWIDGETSIZE_MAX);
    // The size hint depends on the state, so the layout has to ask for it again.
    updateGeometry();
    refresh();
}

void KToolSection::setStretch(double stretch) {
    // The new share is stored even if the section is closed or not elastic, so a closed elastic
    // section opens at the current share.
    if (std::exchange(stretch_, stretch) != stretch && isElastic()) showOpenOrClosed();
}

double KToolSection::usualWidth() const {
    const ThemeTokens& theme = this->theme();
    // The tab stands upright, so the height of a heading is its width: 22 and a line of 1 make the
    // 23 pixels that the test expects. minWidth_ has no say here.
    if (isClosed()) return theme.panel.headingHeight + theme.card.borderWidth;
    return std::max(toolSectionWidth(theme, width_).value_or(theme.sizes.rackWide), minWidth_);
}

double KToolSection::contentWidth() const { return child(0)->minimumSizeHint().width() + theme().card.borderWidth; }

QSize KToolSection::sizeHint() const {
    const int height = isClosed() ? 60 : KContainer::sizeHint().height();
    // A closed section isn't elastic and keeps its width. An open elastic one with a usual width
    // of 260 and a stretch of 1.5 asks for 390.
    return {qRound(usualWidth() * (isElastic() ? stretch_ : 1)), height};
}

/// The line that parts it from what follows.
void KToolSection::paint(QPainter& painter) {
    const double line = theme().card.borderWidth;
    painter.fillRect(QRectF(width() - line, 0, line, height()), theme().colors.borderSubtle);
}

View toolSection(KToolSection::Props props) {
    // Read before props is moved into the view.
    const bool flex = props.width == KToolWidth::flex;
    View section = view<KToolSection>(std::move(props));
    return flex ? std::move(section).expand() : std::move(section);
}

KToolCard::KToolCard(QWidget* parent) : KContainer(parent) {}

void KToolCard::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    title_ = next.title;
    // Must be stored before style() is called, which looks up the colours by this key.
    key_ = next.key;
    const KeyedStyle& style = this->style();
    const HeadingStyle& band = style.vertical;
    // In a strip of cards only the headings are seen; one of them opens its card.
    if (isInside<KToolCardStripScope>(this)) {
        // The sections handed over are dropped here, so a card in a strip has none below it and
        // sizeHint() falls back on the container's.
        return arrange({}, {view<SectionHeading>({.title = title_, .style = style.horizontal}).expand()});
    }

    View sections = row({std::move(next.sections)});
    // Sections that don't fit can be scrolled sideways, except inside a KRackFlexScope, where they
    // lie in the card directly.
    if (!isInside<KRackFlexScope>(this)) sections = scrolling(ScrollAxis::Horizontal, std::move(sections));
    if (style.heading == HeadingOrientation::horizontal) {
        return arrange(
            {}, {view<SectionHeading>({.title = title_, .style = style.horizontal}), std::move(sections).expand()});
    }
    arrange({.direction = Direction::Row},
            {row({.fill = band.fill}, {view<KVerticalLabel>({.text = title_, .color = band.text, .centred = true})
                                           .width(theme.panel.headingHeight)}),
             std::move(sections).expand()});
    refresh();
}

/// What its sections wish: asked of them, since it takes a while until all between have heard of a change.
QSize KToolCard::sizeHint() const {
    // Sections on their way out are skipped by partsBelow(), so the card doesn't keep room for
    // them.
    const std::vector<KToolSection*> sections = partsBelow<KToolSection>(this);
    if (sections.empty()) return KContainer::sizeHint();
    // The upright band at the left takes width of its own; a heading across the top takes none.
    double width = style().heading == HeadingOrientation::horizontal ? 0 : theme().panel.headingHeight;
    for (const KToolSection* section : sections) width += section->sizeHint().width();
    return {qRound(width), KContainer::sizeHint().height()};
}

/// The line of headings runs on to the end of the card.
void KToolCard::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    if (style().heading == HeadingOrientation::horizontal) return;
    // Painted on the card itself, beneath its children, so it shows where no section covers it, as
    // to the right of the last one.
    painter.fillRect(QRectF(0, 0, width(), theme.dynamicCard.horizontalHeight), style().horizontal.fill);
}

}  // namespace quillo
