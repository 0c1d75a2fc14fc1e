/*
 * Keeps a colour as hue, saturation, value and opacity, and lets two pads and a hex field edit
 * those numbers. The pads write the fields and call change(); typed text goes through take(). Both
 * ways rewrite the hex text and ask for a rebuild, in which build() derives the knobs, labels and
 * swatch from the fields. The popup wraps the same picker in a box and keeps the latest colour in
 * the box's props, so that a later build doesn't go back to the first one.
 */
#include "app/ui/kit/colour_picker.h"

#include <algorithm>
#include <cmath>

#include <QMouseEvent>
#include <QPainter>

#include "app/settings/theme/hex_colour.h"
#include "app/ui/kit/colour_painters.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/pads.h"
#include "app/ui/kit/shadow.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// A drag that runs past the edge stays at the end of the range: 250 on a length of 200 gives 1,
// -10 gives 0. An empty pad gives 0 instead of a division by zero.
double within(double position, double length) { return length > 0 ? std::clamp(position / length, 0.0, 1.0) : 0; }

}  // namespace

void KColourPicker::setProps(Props next) {
    onChanged_ = std::move(next.onChanged);
    onEnd_ = std::move(next.onEnd);
    // Compared as 8-bit RGBA, so a colour that the owner merely hands back doesn't pass through
    // take(). There the rounding of RGB would move the knobs, most of all for dark colours. An
    // invalid colour leaves the picker as it is.
    if (next.colour.isValid() && next.colour.rgba() != colour().rgba()) take(next.colour);
}

QColor KColourPicker::colour() const {
    return QColor::fromHsvF(float(hue_ / 360), float(saturation_), float(value_), float(alpha_ / 255.0));
}

/// A grey has no hue, and black no saturation: the knobs stay where they were.
void KColourPicker::take(const QColor& colour) {
    // Qt gives a hue of -1 for greys, which must not reach hue_.
    if (colour.hsvHueF() >= 0) hue_ = colour.hsvHueF() * 360;
    if (colour.valueF() > 0) saturation_ = colour.hsvSaturationF();
    value_ = colour.valueF();
    alpha_ = colour.alpha();
    hex_.setText(colorToHex(colour));
    requestRebuild();
}

// Expects the fields to be set already. The owner is told last, when the text and the fields
// agree.
void KColourPicker::change() {
    hex_.setText(colorToHex(colour()));
    requestRebuild();
    onChanged_(colour());
}

void KColourPicker::typed(const QString& text) {
    const std::optional<QColor> read = parseHexColour(text.trimmed());
    // Text that can't be read is replaced by the current colour, and neither callback runs.
    if (!read) return hex_.setText(colorToHex(colour()));
    take(*read);
    onChanged_(colour());
    onEnd_();
}

View KColourPicker::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const QColor shown = colour();
    const auto end = [this] { onEnd_(); };
    return column(
        {.gap = theme.spacing.xs},
        {view<KTouchPad>({.height = 4 * theme.sizes.row,
                          .painter = SatValSquarePainter{hue_, saturation_, value_},
                          .onPoint =
                              [this](QPointF at, QSizeF size) {
                                  saturation_ = within(at.x(), size.width());
                                  // Screen y grows downwards but the value grows upwards: a
                                  // quarter of the way down gives 0.75.
                                  value_ = 1 - within(at.y(), size.height());
                                  change();
                              },
                          .onEnd = end,
                          .label = colorToHex(shown),
                          .onStep =
                              [this](QPoint direction) {
                                  saturation_ = std::clamp(saturation_ + direction.x() * 0.01, 0.0, 1.0);
                                  // The minus matches the square: a positive y is a step down,
                                  // towards black.
                                  value_ = std::clamp(value_ - direction.y() * 0.01, 0.0, 1.0);
                                  change();
                                  // A step is a whole change in itself, so it reports its own end;
                                  // a drag leaves that to onEnd.
                                  onEnd_();
                              }}),
         view<KTouchPad>({.height = theme.sizes.icon,
                          .painter = HueStripPainter{hue_},
                          .onPoint =
                              [this](QPointF at, QSizeF size) {
                                  // The right end would be 360, which is the same red as 0;
                                  // folding it keeps hue_ below 360.
                                  hue_ = std::fmod(within(at.x(), size.width()) * 360, 360.0);
                                  change();
                              },
                          .onEnd = end,
                          .label = QStringLiteral("%1°").arg(qRound(hue_)),
                          .fraction = hue_ / 360,
                          .onStep =
                              [this](QPoint direction) {
                                  // fmod keeps the sign of its first argument, so 360 is added
                                  // first: a step of -1 from 0 gives 359, and one of 1 from 359
                                  // gives 0.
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
class KColourPopup final : public KOverlay {
public:
    KColourPopup(QWidget* owner, QPoint anchor, const QColor& colour, Callback<void(QColor)> onChanged,
                 Callback<void()> onEnd)
        : KOverlay(owner), box_(new Box(this)), anchor_(anchor) {
        // Stores the colour before telling the owner. Without that, the next build of the box
        // would hand the picker the colour the popup opened with, and setProps() would take it.
        const auto keep = [box = box_, onChanged](QColor chosen) {
            box->props.colour = chosen;
            onChanged(chosen);
        };
        box_->props = {.colour = colour, .onChanged = keep, .onEnd = std::move(onEnd)};
        new KShadow(box_);
    }

protected:
    void arrange() override {
        const QSize size(qRound(appThemeTokensOf(this).sizes.rackRegular), box_->sizeHint().height());
        box_->setGeometry(placeMenu(this->size(), anchor_, size, false));
    }
    void mousePressEvent(QMouseEvent* event) override {
        // Qt passes a press that a child ignores on to its parent, so one inside the box can
        // arrive here too and must not close the popup.
        if (!box_->geometry().contains(event->position().toPoint())) dismiss();
    }

private:
    class Box final : public Panel {
    public:
        using Panel::Panel;
        KColourPicker::Props props;

    protected:
        View build() override {
            const ThemeTokens& theme = appThemeTokensOf(this);
            return column({.padding = Padding(theme.spacing.sm),
                           .fill = theme.colors.bgPanel,
                           .border = theme.colors.border,
                           .borderWidth = theme.card.borderWidth,
                           .radius = theme.card.radius},
                          {view<KColourPicker>(props)});
        }
    };

    Box* box_;
    // In the window's coordinates; showColourPopup() converts it from the screen's.
    QPoint anchor_;
};

}  // namespace

void showColourPopup(QWidget* context, QPoint anchor, const QColor& colour, Callback<void(QColor)> onChanged,
                     Callback<void()> onEnd) {
    const QPoint at = context->window()->mapFromGlobal(anchor);
    (new KColourPopup(context, at, colour, std::move(onChanged), std::move(onEnd)))->open();
}

}  // namespace quillo
