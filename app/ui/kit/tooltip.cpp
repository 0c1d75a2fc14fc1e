/*
 * Answers Qt's tooltip events for the whole application with a box that is a child of the asking
 * widget's window. The filter, installed on the application object, keeps at most one box: a help
 * event opens it, and a click, a key, the wheel, or leaving or hiding its owner closes it. The
 * text comes from the widget's own tooltip and a picture from a dynamic property. Both are read
 * once, when the box is built, so a later change shows only in the next box.
 */
#include "app/ui/kit/tooltip.h"

#include <cmath>

#include <QApplication>
#include <QHelpEvent>
#include <QPainter>
#include <QPointer>
#include <QVariant>

#include "app/ui/kit/scopes.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr char kPicture[] = "quilloTooltipPicture";
constexpr int kMaxWidth = 320;
constexpr int kMargin = 4;  // to the edges of the window

/// Lies in the window itself, so that it has round corners everywhere and costs no window.
class TooltipBox final : public QWidget {
public:
    explicit TooltipBox(QWidget* owner) : QWidget(owner->window()), scope_(this, owner), owner_(owner) {
        // Without this the box could catch the pointer where it covers its owner, and the owner's
        // Leave would close it.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        const ThemeTokens& theme = appThemeTokensOf(this);
        const TextStyleSet styles(theme);
        picture_ = owner->property(kPicture).value<QPixmap>();
        text_ = TextBlock(owner->toolTip(), picture_.isNull() ? styles.bodyPrimary() : styles.smallMuted(), 0);

        const QSize picture = picture_.deviceIndependentSize().toSize();
        // In a window 200 wide, 200 - 2 * (4 + 8) leaves 176 for the text instead of 320.
        const int room = owner->window()->width() - 2 * (kMargin + padding().width());
        const int most = std::max(std::min(kMaxWidth, room), picture.width());
        textWidth_ = std::min(most, text_.size().width() + 1);
        gap_ = picture_.isNull() || owner->toolTip().isEmpty() ? 0 : qRound(theme.spacing.xs);
        const int textHeight = owner->toolTip().isEmpty() ? 0 : text_.heightFor(textWidth_);
        resize(QSize(std::max(textWidth_, picture.width()), textHeight + gap_ + picture.height()) + 2 * padding());
    }

    QWidget* owner() const { return owner_; }

protected:
    void paintEvent(QPaintEvent*) override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        paintBox(painter, rect(), theme.colors.bgElevated, theme.colors.border, 1, 4);
        const QPoint corner(padding().width(), padding().height());
        int top = corner.y();
        if (!picture_.isNull()) {
            painter.drawPixmap(corner, picture_);
            top += picture_.deviceIndependentSize().toSize().height() + gap_;
        }
        text_.paint(painter, QRectF(corner.x(), top, width() - 2 * corner.x(), height() - top - corner.y()),
                    picture_.isNull() ? theme.colors.textPrimary : theme.colors.textMuted,
                    Qt::AlignLeft | Qt::AlignTop);
    }

private:
    static QSize padding() { return {8, 5}; }

    KOverlayOwnerScope scope_;
    QPointer<QWidget> owner_;
    QPixmap picture_;
    TextBlock text_;
    int textWidth_ = 0;
    int gap_ = 0;
};

class TooltipFilter final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* event) override {
        switch (event->type()) {
            case QEvent::ToolTip:
                return object->isWidgetType() && show(static_cast<QWidget*>(object), *static_cast<QHelpEvent*>(event));
            case QEvent::Leave:
            case QEvent::Hide:
                if (box_ && (object == box_->owner() || object == box_->window())) close();
                break;
            case QEvent::MouseButtonPress:
            case QEvent::Wheel:
            case QEvent::KeyPress:
            case QEvent::WindowDeactivate: close(); break;
            default: break;
        }
        return false;
    }

private:
    // The next widget above that has something to say gets the event when this one has not.
    bool show(QWidget* widget, const QHelpEvent& event) {
        if (widget->toolTip().isEmpty() && !widget->property(kPicture).isValid()) return false;
        // A repeated event over the same widget is still answered with true, or the search would
        // go on to its parents.
        if (box_ && box_->owner() == widget) return true;
        close();
        box_ = new TooltipBox(widget);
        // Below the control, or below the pointer on something large.
        const QWidget* window = widget->window();
        QRect area(widget->mapTo(window, QPoint()), widget->size());
        if (area.height() > 64 || area.width() > 320)
            area = QRect(window->mapFromGlobal(event.globalPos()), QSize(1, 14));
        // The inner max keeps the upper bound from falling below kMargin in a narrow window, which
        // std::clamp requires. With a window of 300 and a box of 100, x stays within 4 to 196.
        const int x =
            std::clamp(area.center().x() - box_->width() / 2, kMargin,
                                 std::max(kMargin, window->width() - box_->width() - kMargin));
        // QRect::bottom() is the last row inside, so 5 leaves 4 free rows: a control at 10 with
        // height 20 ends at 29, and the box starts at 34.
        int y = area.bottom() + 5;
        if (y + box_->height() > window->height() - kMargin) y = area.top() - box_->height() - kMargin;
        box_->move(x, std::max(kMargin, y));
        box_->show();
        box_->raise();
        return true;
    }

    // hide() sends events at once, so the pointer is tested again after it. Deletion waits for the
    // event loop, as an event may still be under way.
    void close() {
        if (box_) box_->hide();
        if (box_) box_->deleteLater();
        box_.clear();
    }

    QPointer<TooltipBox> box_;
};

}  // namespace

void installTooltips() { qApp->installEventFilter(new TooltipFilter(qApp)); }

void setTooltipPicture(QWidget* widget, const QPixmap& picture) {
    // An invalid QVariant removes the dynamic property, so show() finds nothing to say.
    widget->setProperty(kPicture, picture.isNull() ? QVariant() : QVariant(picture));
}

void setLabelTooltip(QWidget* widget, const QString& own, const QString& label, const TextStyle& style, double room) {
    // With no text of its own and a label that fits, this is empty, which also clears a label set
    // earlier when the room was smaller.
    const QString tooltip = !own.isEmpty() || textWidth(label, style) <= std::ceil(room) ? own : label;
    if (widget->toolTip() != tooltip) widget->setToolTip(tooltip);
}

}  // namespace quillo
