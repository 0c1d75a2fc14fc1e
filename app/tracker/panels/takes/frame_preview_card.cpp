/*
 * A small card that floats in the owner's window and paints a face with a line of text under it.
 * showFrame() stores what to paint and places the card; paintEvent() draws shadow, box, face and
 * text from that.
 */
#include "app/tracker/panels/takes/frame_preview_card.h"

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr int kSide = 120;
constexpr int kShadow = 8;  // around the card
constexpr int kGap = 12;    // to what it explains
constexpr int kEdge = 4;    // to the window's edge
constexpr double kRadius = 6;

/// Fainter layers, each a little larger.
void paintShadow(QPainter& painter, const QRectF& card) {
    // Each of the eight layers has an alpha of 54 * 2 / 8 = 13. They overlap next to the card and
    // only the largest reaches the rim, so the shadow fades outwards.
    for (int i = 1; i <= kShadow; ++i)
        paintBox(painter, card.translated(0, 2).adjusted(-i, -i, i, i), QColor(0, 0, 0, 54 * 2 / kShadow), {}, 0,
                 kRadius + i);
}

}  // namespace

FramePreviewCard::FramePreviewCard(QWidget& owner) : QWidget(owner.window()), owner_(owner), scope_(this, &owner) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    // The two extra pixels in height make room for the shadow's shift downwards: 136 by 138 in
    // all.
    resize(kSide + 2 * kShadow, kSide + 2 * kShadow + 2);
}

void FramePreviewCard::showFrame(FramePointsPainting face, QString text, QPointF above) {
    face_ = std::move(face);
    text_ = std::move(text);
    const QPoint at = owner_.mapTo(owner_.window(), above).toPoint();
    // std::clamp needs its bounds in order, so the upper one is raised to kEdge for a window too
    // narrow for the card. In a window 800 wide, a pointer at 10 gives -50, which becomes 4.
    const int left = std::clamp(at.x() - kSide / 2, kEdge, std::max(kEdge, owner_.window()->width() - kSide - kEdge));
    // The widget begins a shadow's width before the card, hence the kShadow.
    move(left - kShadow, at.y() - kSide - kGap - kShadow);
    show();
    raise();
    update();
}

void FramePreviewCard::paintEvent(QPaintEvent*) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QRectF card(kShadow, kShadow, kSide, kSide);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    paintShadow(painter, card);
    paintBox(painter, card, theme.colors.bgPanel, theme.colors.border, 1, kRadius);

    const TextStyle style = TextStyleSet(theme).smallSecondary();
    const int line = textHeight(style) + 6;
    // Leaves the border's pixel free on three sides, and the line of text at the bottom.
    const QRectF picture = card.adjusted(1, 1, -1, -line);
    painter.fillRect(picture, Qt::black);
    painter.save();
    painter.translate(picture.topLeft());
    face_.paint(painter, picture.size(), theme);
    painter.restore();
    paintText(painter, QRectF(card.left(), card.bottom() - line, card.width(), line), text_, style, Qt::AlignCenter);
}

}  // namespace quillo
