/*
 * Paints text along a tall strip, as a plain label and as a tab with a background. The locale's
 * fonts decide how: either upright characters are stacked from the top down, or the upper-cased
 * line is turned to read from bottom to top. Both controls take their size hint from lengthOf(),
 * so measuring and painting must follow the same rule, or the text no longer fits the strip.
 */
#include "app/ui/kit/vertical_label.h"

#include <QPainter>
#include <QTextBoundaryFinder>

namespace quillo {

namespace {

/// Long vowels, dashes, quotes and brackets follow the line of writing. A long vowel that lay flat would read as "one".
constexpr QStringView kTurnedWithLine = u"ー～—…“”「」（）";

QStringList charactersOf(const QString& text) {
    QStringList characters;
    // Splitting by graphemes keeps a letter with its combining marks, and a surrogate pair, in one
    // cell. At the end, or for empty text, toNextBoundary() gives -1 and the loop stops.
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    for (qsizetype begin = 0, end = finder.toNextBoundary(); end > 0; begin = end, end = finder.toNextBoundary()) {
        characters.append(text.mid(begin, end - begin));
    }
    return characters;
}

/// How long the title is along the strip.
int lengthOf(const QString& text, const TextStyle& style) {
    // Upper case is mostly wider, so the measured text is changed just as paintTurned() changes
    // it.
    if (!currentLocaleFonts().verticalStacking) return textWidth(text.toUpper(), style);
    return int(charactersOf(text).size()) * textHeight(style);
}

void paintStacked(QPainter& painter, const QRectF& rect, const QString& text, const TextStyle& style, double gap,
                  bool centred) {
    const double line = textHeight(style);
    double y = centred ? rect.top() + (rect.height() - lengthOf(text, style)) / 2 : rect.top() + gap;
    for (const QString& character : charactersOf(text)) {
        // A character that would cross the lower edge by more than one pixel is left out, with all
        // after it.
        if (y + line > rect.bottom() + 1) return;
        const QRectF place(rect.left(), y, rect.width(), line);
        if (kTurnedWithLine.contains(character)) {
            // The origin moves to the middle of the cell first, so that the character turns on the
            // spot.
            painter.save();
            painter.translate(place.center());
            painter.rotate(90);
            paintText(painter, place.translated(-place.center()), character, style, Qt::AlignCenter);
            painter.restore();
        } else {
            paintText(painter, place, character, style, Qt::AlignCenter);
        }
        y += line;
    }
}

// The far end of the turned text is the upper end of the strip.
void paintTurned(QPainter& painter, const QRectF& rect, const QString& text, const TextStyle& style, double gap,
                 bool centred) {
    painter.save();
    // From the lower left corner, x now runs up the strip and y to the right. The gap shortens the
    // upper end: in a strip 200 high with a gap of 8, right-aligned text ends 8 below the top.
    painter.translate(rect.left(), rect.bottom());
    painter.rotate(-90);
    const QRectF along(0, 0, rect.height() - gap, rect.width());
    TextBlock(text.toUpper(), style, 2)
        .paint(painter, along, style.color, (centred ? Qt::AlignHCenter : Qt::AlignRight) | Qt::AlignVCenter);
    painter.restore();
}

}  // namespace

KVerticalLabel::KVerticalLabel(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
}

void KVerticalLabel::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QSize KVerticalLabel::sizeHint() const {
    const TextStyle style = (text().*props_.style)();
    return {textHeight(style), lengthOf(props_.text, style) + qRound(props_.gap)};
}

void KVerticalLabel::paint(QPainter& painter) {
    TextStyle style = (text().*props_.style)();
    if (props_.color.isValid()) style.color = props_.color;
    const auto paintIt = currentLocaleFonts().verticalStacking ? paintStacked : paintTurned;
    paintIt(painter, rect(), props_.text, style, props_.gap, props_.centred);
}

KVerticalTab::KVerticalTab(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
}

void KVerticalTab::setProps(Props next) {
    // onTap is read before next is moved from.
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

QSize KVerticalTab::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(theme.panel.headingHeight),
            lengthOf(props_.title, text().labelMutedStrong()) + qRound(2 * theme.spacing.sm)};
}

void KVerticalTab::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const bool stacked = currentLocaleFonts().verticalStacking;
    TextStyle style = text().labelMutedStrong();
    style.letterSpacing = 0;
    style.color = labelForeground(theme, props_.color);
    painter.fillRect(rect(), theme.colors.bgPanel);
    // Painted over the panel colour, so a translucent one mixes with that.
    if (props_.color.isValid()) painter.fillRect(rect(), props_.color);
    if (isTappable() && hovered()) painter.fillRect(rect(), withOpacity(style.color, pressed() ? 0.14 : 0.08));
    (stacked ? paintStacked : paintTurned)(painter, rect(), props_.title, style, props_.centred ? 0 : theme.spacing.sm,
                                           props_.centred);
}

}  // namespace quillo
