/*
 * Measures, breaks and paints plain text. A TextBlock holds a text, its font and a line limit;
 * linesFor turns these and a width into the lines to show. Both heightFor and paint take their
 * lines from there, so a widget made as high as the one says has room for what the other draws at
 * the same width. Text widths, font heights and broken lines stay in caches shared by the whole
 * process. These have no lock, so the code has to stay on one thread.
 */
#include "app/ui/kit/text_block.h"

#include <cmath>

#include <QCache>
#include <QFontMetricsF>
#include <QPainter>
#include <QTextLayout>

namespace quillo {

namespace {

/// Layouts ask for the same few hundred texts over and over; each kind of key has one kind of answer. Never deleted: at
/// the end the toolkit's fonts go first.
template <class Value, class Key, class Measure>
Value remembered(const Key& key, Measure measure) {
    // The lambda's type is a template argument too, so each place that calls this has a cache of
    // its own, with room for 4096 answers. The key must name everything that the lambda reads, or
    // a stale answer comes back.
    static auto& known = *new QCache<Key, Value>(4096);
    if (const Value* const value = known.object(key)) return *value;
    const Value value = measure();
    // The cache owns the new object and may delete it or older ones to make room, so callers get a
    // copy and never a pointer into it.
    known.insert(key, new Value(value));
    return value;
}

double lineWidth(const QFont& font, const QString& line) {
    return remembered<double>(std::pair(font, line), [&] { return QFontMetricsF(font).horizontalAdvance(line); });
}

QStringList brokenLines(const QString& text, const QFont& font, double width, int maxLines) {
    const QFontMetricsF metrics(font);
    if (maxLines == 1) return {metrics.elidedText(text, Qt::ElideRight, width)};

    QStringList lines;
    const QStringList paragraphs = text.split(QLatin1Char('\n'));
    for (qsizetype i = 0; i < paragraphs.size(); ++i) {
        const QString& paragraph = paragraphs[i];
        QTextLayout layout(paragraph, font);
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(option);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            // A width of zero or less would leave the layout nothing to work with, so a line is at
            // least one pixel wide.
            line.setLineWidth(std::max(1.0, width));
            // With a limit of 0 this never holds, as the left side is at least 1; that is what
            // makes 0 mean no limit.
            const bool last = lines.size() + 1 == maxLines;
            const bool more = line.textStart() + line.textLength() < paragraph.size() || i + 1 < paragraphs.size();
            if (last && more) {
                // The added ellipsis marks the cut even where this line would fit. With a limit of
                // 2, "a", "b" and "c" on three lines become "a" and "b…".
                lines.append(
                    metrics.elidedText(paragraph.mid(line.textStart()) + QChar(0x2026), Qt::ElideRight, width));
                layout.endLayout();
                return lines;
            }
            lines.append(paragraph.mid(line.textStart(), line.textLength()));
        }
        layout.endLayout();
        if (paragraph.isEmpty()) lines.append(QString());
        if (lines.size() == maxLines) break;
    }
    return lines;
}

}  // namespace

TextBlock::TextBlock(QString text, const TextStyle& style, int maxLines)
    : text_(std::move(text)), font_(style.font()), maxLines_(maxLines) {
    if (maxLines_ == 1) text_.replace(QLatin1Char('\n'), QLatin1Char(' '));
}

double TextBlock::lineHeight() const {
    const double height = remembered<double>(font_, [this] {
        const QFontMetricsF metrics(font_);
        return metrics.ascent() + metrics.descent();
    });
    // The language's factor stays out of the remembered value, which is keyed by the font alone
    // and would outlive a change of language. A height of 14 with a factor of 1.25 gives 17.5, so
    // 18.
    return std::ceil(height * currentLocaleFonts().lineHeight);
}

QSize TextBlock::size() const {
    double width = 0;
    const QStringList lines = text_.split(QLatin1Char('\n'));
    for (const QString& line : lines) width = std::max(width, lineWidth(font_, line));
    // Splitting an empty text still gives one empty line, so it is one line high. textHeight
    // relies on this.
    const qsizetype count = maxLines_ > 0 ? std::min<qsizetype>(maxLines_, lines.size()) : lines.size();
    return {int(std::ceil(width)), int(lineHeight() * double(count))};
}

QStringList TextBlock::linesFor(double width) const {
    // A single line that fits needs no breaking and takes no place in the second cache.
    if (maxLines_ == 1 && lineWidth(font_, text_) <= width) return {text_};
    return remembered<QStringList>(std::pair(std::pair(font_, text_), std::pair(width, maxLines_)),
                                   [&] { return brokenLines(text_, font_, width, maxLines_); });
}

int TextBlock::heightFor(int width) const { return int(lineHeight() * double(linesFor(width).size())); }

void TextBlock::paint(QPainter& painter, const QRectF& rect, const QColor& color, Qt::Alignment align) const {
    if (text_.isEmpty() || rect.width() <= 0) return;
    const QFontMetricsF metrics(font_);
    const QStringList lines = linesFor(rect.width());
    const double height = lineHeight();
    // Negative when the lines are higher than the rectangle: three lines of 18 in a height of 40
    // give -14, and centred text then starts 7 above the top. Nothing is clipped here.
    const double left = rect.height() - height * double(lines.size());
    double y = rect.top() + (align & Qt::AlignVCenter ? left / 2 : align & Qt::AlignBottom ? left : 0);
    // Puts the letters in the middle of the line's height. With a height of 18, an ascent of 11
    // and a descent of 3 it is 13, which leaves 2 above and 2 below.
    const double baseline = (height + metrics.ascent() - metrics.descent()) / 2;
    painter.setFont(font_);
    painter.setPen(color);
    for (const QString& line : lines) {
        double x = rect.left();
        if (align & (Qt::AlignHCenter | Qt::AlignRight)) {
            const double spare = rect.width() - lineWidth(font_, line);
            x += align & Qt::AlignRight ? spare : spare / 2;
        }
        painter.drawText(QPointF(x, std::round(y + baseline)), line);
        y += height;
    }
}

void paintText(QPainter& painter, const QRectF& rect, const QString& text, const TextStyle& style,
               Qt::Alignment align) {
    TextBlock(text, style).paint(painter, rect, style.color, align);
}

int textWidth(const QString& text, const TextStyle& style) { return TextBlock(text, style).size().width(); }
int textHeight(const TextStyle& style) { return TextBlock(QString(), style).size().height(); }

}  // namespace quillo
