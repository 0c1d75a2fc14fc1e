#pragma once

#include <QList>
#include <QSizeF>
#include <QString>

#include "app/ui/kit/text_style.h"

class QPainter;

namespace quillo {

/// A text of one or more lines, always taken as it stands: no markup, no "&" for keys.
/// Paints into a rectangle and cuts what does not fit with an ellipsis.
class TextBlock {
public:
    TextBlock() = default;
    /// `maxLines` 0: as many as it takes. With one line, line breaks are shown as blanks.
    TextBlock(QString text, const TextStyle& style, int maxLines = 1);

    /// The size on its own lines, none of them broken.
    QSize size() const;
    int heightFor(int width) const;
    void paint(QPainter& painter, const QRectF& rect, const QColor& color,
               Qt::Alignment align = Qt::AlignLeft | Qt::AlignVCenter) const;

private:
    QStringList linesFor(double width) const;
    double lineHeight() const;

    QString text_;
    QFont font_;
    int maxLines_ = 1;
};

/// One line, cut with an ellipsis.
void paintText(QPainter& painter, const QRectF& rect, const QString& text, const TextStyle& style,
               Qt::Alignment align = Qt::AlignLeft | Qt::AlignVCenter);
int textWidth(const QString& text, const TextStyle& style);
int textHeight(const TextStyle& style);

}  // namespace quillo
