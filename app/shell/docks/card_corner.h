#pragma once

#include <QWidget>

namespace quillo {

/// Rounds one corner of a card over what fills it, such as a heading or the canvas.
class CardCorner final : public QWidget {
public:
    explicit CardCorner(QWidget* parent);
    /// `corner` as in Qt::Corner.
    void placeAt(const QRect& card, Qt::Corner corner);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Qt::Corner corner_ = Qt::TopLeftCorner;
};

}  // namespace quillo
