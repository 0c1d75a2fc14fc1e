/*
 * Paints a soft shadow on a widget of its own, a sibling that lies right under the box. An event
 * filter on the box calls follow() when the box moves, resizes, shows, hides or changes its place
 * in the stack. The box must have its parent before the shadow is made, as stackUnder works
 * between siblings.
 */
#include "app/ui/kit/shadow.h"

#include <QEvent>
#include <QPainter>

#include "app/ui/kit/scopes.h"

namespace quillo {

KShadow::KShadow(QWidget* box) : QWidget(box->parentWidget()), box_(box) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    box->installEventFilter(this);
    connect(box, &QObject::destroyed, this, &QObject::deleteLater);
    follow();
}

void KShadow::follow() {
    const ThemeGlass& glass = appThemeTokensOf(box_).glass;
    // Room for the blur and the shift downwards: a blur of 24 and a shadowY of 8 give 12 + 8 = 20
    // on each side.
    const int reach = qRound(glass.shadowBlur / 2 + glass.shadowY);
    setGeometry(box_->geometry().adjusted(-reach, -reach, reach, reach));
    // isHidden() rather than isVisible(): a box under a parent not yet shown isn't hidden itself,
    // so its shadow will appear together with it.
    setVisible(!box_->isHidden());
    stackUnder(box_);
}

bool KShadow::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::ShowToParent:
        case QEvent::HideToParent:
        case QEvent::ZOrderChange: follow(); break;
        default: break;
    }
    // The box still gets the event.
    return false;
}

void KShadow::paintEvent(QPaintEvent*) {
    const ThemeTokens& theme = appThemeTokensOf(box_);
    const QRectF box = QRectF(box_->geometry().translated(-pos())).translated(0, theme.glass.shadowY / 2);
    const double reach = theme.glass.shadowBlur / 2;
    constexpr int kSteps = 10;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QColor color = theme.glass.shadow;
    color.setAlphaF(color.alphaF() / kSteps);  // the steps lie upon each other
    painter.setBrush(color);
    for (int i = 0; i < kSteps; ++i) {
        // Runs from 0.8 down to -0.64 of the reach: for 12, from 9.6 outside the box to 7.68
        // inside. The rectangles overlap more towards the middle, which makes the edge fade.
        const double grown = reach * (1 - 2.0 * i / kSteps) * 0.8;
        const double corner = std::max(1.0, theme.card.radius + grown);
        painter.drawRoundedRect(box.adjusted(-grown, -grown, grown, grown), corner, corner);
    }
}

}  // namespace quillo
