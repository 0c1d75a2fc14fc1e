/*
 * Lets the user choose a colour on a pad for saturation and brightness, on a hue strip or as hex
 * text, either in place or in a popup. The picker keeps the parts of the colour as separate
 * numbers, which the pads, keys and text all write to. Each such change asks for a rebuild and
 * calls onChanged; onEnd follows once the drag, key step or typed entry is over. The popup puts
 * the same picker in a box and stores each chosen colour in its props, so that later builds start
 * from it.
 */
#include "app/ui/kit/color_picker.h"

#include <algorithm>
#include <cmath>

#include <QMouseEvent>
#include <QPainter>

#include "app/settings/theme/hex_color.h"
#include "app/ui/kit/color_painters.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/shadow.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// A drag beyond the pad stays at its edge: 250 on a length of 200 gives 1. A length of 0 gives 0
// instead of a division by zero.
double within(double position, double length) { return length > 0 ? std::clamp(position / length, 0.0, 1.0) : 0; }

}  // namespace

void KColorPicker::setProps(Props next) {
    onChanged_ = std::move(next.onChanged);
    onEnd_ = std::move(next.onEnd);
    // An owner may pass back the colour it was just given. Skipping an equal one keeps the finer
    // positions held here, which would otherwise be read back from a rounded colour. An invalid
    // colour leaves the last one in place.
    if (next.color.isValid() && next.color.rgba() != color().rgba()) take(next.color);
}

QColor KColorPicker::color() const {
    // Hue is kept in degrees and alpha from 0 to 255, while fromHsvF takes shares: a hue of 180
    // and an alpha of 255 become 0.5 and 1.
    return QColor::fromHsvF(float(hue_ / 360), float(saturation_), float(value_), float(alpha_ / 255.0));
}

/// A grey has no hue, and black no saturation: the knobs stay where they were.
void KColorPicker::take(const QColor& color) {
    // Qt gives -1 as the hue of a colour that has none.
    if (color.hsvHueF() >= 0) hue_ = color.hsvHueF() * 360;
    if (color.valueF() > 0) saturation_ = color.hsvSaturationF();
    value_ = color.valueF();
    alpha_ = color.alpha();
    hex_.setText(colorToHex(color));
    requestRebuild();
}

// The common end of pad and key input, called after the parts are written. The owner is told last,
// when the text already matches the new colour.
void KColorPicker::change() {
    hex_.setText(colorToHex(color()));
    requestRebuild();
    onChanged_(color());
}

// Text that can't be read is replaced by the current colour, and no callback runs. A readable
// entry is a finished choice, so onChanged and onEnd follow at once. They are called here and not
// in take(), which also serves setProps, where the colour comes from the owner.
void KColorPicker::typed(const QString& text) {
    const std::optional<QColor> read = parseHexColor(text.trimmed());
    if (!read) return hex_.setText(colorToHex(color()));
    take(*read);
    onChanged_(color());
    onEnd_();
}

View KColorPicker::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor shown = color();
    // Looks up onEnd_ when it is called, so a callback replaced by setProps in the meantime is the
    // one that runs.
    const auto end = [this] { onEnd_(); };
    return column(
        {.gap = theme.spacing.xs},
        {view<KTouchPad>({.height = 4 * theme.sizes.row,
                          .painter = SatValSquarePainter{hue_, saturation_, value_},
                          .onPoint =
                              [this](QPointF at, QSizeF size) {
                                  saturation_ = within(at.x(), size.width());
                                  // The pad counts y downwards and brightness upwards: 50 of 200
                                  // gives 0.75.
                                  value_ = 1 - within(at.y(), size.height());
                                  change();
                              },
                          .onEnd = end,
                          .label = colorToHex(shown),
                          .onStep =
                              [this](QPoint direction) {
                                  saturation_ = std::clamp(saturation_ + direction.x() * 0.01, 0.0, 1.0);
                                  // A positive y lowers the value, as it does on the pad.
                                  value_ = std::clamp(value_ - direction.y() * 0.01, 0.0, 1.0);
                                  change();
                                  // A key step has no drag that could end later, so it is finished
                                  // at once.
                                  onEnd_();
                              }}),
         view<KTouchPad>({.height = theme.sizes.icon,
                          .painter = HueStripPainter{hue_},
                          .onPoint =
                              [this](QPointF at, QSizeF size) {
                                  // Keeps the hue below 360: the right edge gives 360, which
                                  // becomes 0, the same red.
                                  hue_ = std::fmod(within(at.x(), size.width()) * 360, 360.0);
                                  change();
                              },
                          .onEnd = end,
                          .label = QStringLiteral("%1°").arg(qRound(hue_)),
                          .fraction = hue_ / 360,
                          .onStep =
                              [this](QPoint direction) {
                                  // The full turn added first keeps the sum from going negative,
                                  // so steps wrap both ways: 0 - 1 + 360 gives 359, and 359 + 1 +
                                  // 360 = 720 gives 0.
                                  hue_ = std::fmod(hue_ + direction.x() + 360, 360.0);
                                  change();
                                  onEnd_();
                              }}),
         row({.gap = theme.spacing.xs},
             {row({.fill = shown, .border = theme.colors.border, .borderWidth = theme.card.borderWidth}, {})
                  .width(theme.sizes.icon)
                  .height(theme.sizes.icon),
              view<KTextField>(
                  {.text = hex_, .label = colorToHex(shown), .onSubmit = [this](QString text) { typed(text); }})
                  .expand()})});
}

namespace {

/// The picker in a box over the window; what it shows is the popup's own.
class KColorPopup final : public KOverlay {
public:
    KColorPopup(QWidget* owner, QPoint anchor, const QColor& color, Callback<void(QColor)> onChanged,
                 Callback<void()> onEnd)
        : KOverlay(owner), box_(new Box(this)), anchor_(anchor) {
        const auto keep = [this, onChanged](QColor chosen) {
            isChanging_ = true;
            // Stored before the owner is told, so that a build of the box caused by the callback
            // passes on the new colour and not the one the popup opened with.
            box_->props.color = chosen;
            onChanged(chosen);
        };
        const auto end = [this, onEnd = std::move(onEnd)] {
            isChanging_ = false;
            onEnd();
        };
        // The picker gets these two wrappers, so the owner's callbacks are reached only through
        // them and isChanging_ stays in step.
        box_->props = {.color = color, .onChanged = keep, .onEnd = end};
        new KShadow(box_);
    }

protected:
    void arrange() override {
        // The width comes from the theme and the height from what the picker asks for.
        const QSize size(qRound(appThemeTokensOf(this).sizes.rackRegular), box_->sizeHint().height());
        box_->setGeometry(placeMenu(this->size(), anchor_, size, false));
    }
    void mousePressEvent(QMouseEvent* event) override {
        if (!box_->geometry().contains(event->position().toPoint())) dismiss();
    }
    /// Escape in the middle of a drag: the colour that is shown by then is the chosen one.
    void keyPressEvent(QKeyEvent* event) override {
        // Comes before KOverlay gets the key, so the owner hears of the end first. The call also
        // clears isChanging_, so another Escape doesn't report the same change twice.
        if (event->key() == Qt::Key_Escape && isChanging_) box_->props.onEnd();
        KOverlay::keyPressEvent(event);
    }

private:
    class Box final : public Panel {
    public:
        using Panel::Panel;
        // Public so that the popup can fill it in; build() reads it each time it runs.
        KColorPicker::Props props;

    protected:
        View build() override {
            const ThemeTokens& theme = appThemeTokensOf(this);
            return column({.padding = Padding(theme.spacing.sm),
                           .fill = theme.colors.bgPanel,
                           .border = theme.colors.border,
                           .borderWidth = theme.card.borderWidth,
                           .radius = theme.card.radius},
                          {view<KColorPicker>(props)});
        }
    };

    Box* box_;
    QPoint anchor_;
    // True from a colour change until the end of that change is reported.
    bool isChanging_ = false;
};

}  // namespace

void showColorPopup(QWidget* context, QPoint anchor, const QColor& color, Callback<void(QColor)> onChanged,
                     Callback<void()> onEnd) {
    // The anchor comes in screen coordinates, while the popup places its box in those of the
    // window.
    const QPoint at = context->window()->mapFromGlobal(anchor);
    (new KColorPopup(context, at, color, std::move(onChanged), std::move(onEnd)))->open();
}

}  // namespace quillo
