#include <QPainter>

#include "app/ui/kit/dialog.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

class ActionSheet final : public DialogPanel {
public:
    explicit ActionSheet(std::vector<KMenuItem> actions) : actions_(std::move(actions)) {}

    QRect placeIn(const QSize& window) const override {
        const int width = std::min(window.width(), qRound(appThemeTokensOf(this).sizes.rackWide));
        const int height = std::min(sizeHint().height(), window.height());
        return {(window.width() - width) / 2, window.height() - height, width, height};
    }

protected:
    View build() override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        bool focused = false;
        return column({.padding = {0, theme.spacing.sm}}, {each(actions_, [&](const KMenuItem& action) {
                          View line = actionRow(theme, action);
                          if (!action.onTap || std::exchange(focused, true)) return line;
                          return std::move(line).focus(first_);
                      })});
    }

    void paintEvent(QPaintEvent*) override {
        const ThemeTokens& theme = appThemeTokensOf(this);
        const double corner = 2 * theme.sizes.controlRadius;
        QPainter painter(this);
        paintBox(painter, QRectF(rect()).adjusted(0, 0, 0, corner), theme.colors.bgElevated, {}, 0, corner);
    }

private:
    View actionRow(const ThemeTokens& theme, const KMenuItem& action) {
        if (action.separator) return view<KMenuRow>({.item = action});
        const QColor ink = !action.onTap                           ? theme.colors.textMuted
                           : action.tone == KRowActionTone::danger ? theme.colors.error
                                                                   : theme.colors.textPrimary;
        KHoverCell::Props cell{
            .label = action.label,
            .fillFor = [hover = theme.colors.bgHover](bool hovered) { return hovered ? hover : QColor(); },
            .contentFor =
                [label = action.label, ink, side = theme.spacing.lg](bool) {
                    return row({.padding = {side, 0}}, {view<KText>({.text = label, .color = ink}).expand()});
                }};
        if (action.onTap) {
            cell.onTap = [this, run = action.onTap] {
                cancel();
                run();
            };
        }
        return view<KHoverCell>(std::move(cell)).height(theme.sizes.rowSpacious);
    }

    std::vector<KMenuItem> actions_;
    FocusNode first_ = focusAtOnce();
};

}  // namespace

void showThemedMenu(QWidget* context, std::vector<KMenuItem> actions) {
    spawn(runDialog(context, new ActionSheet(std::move(actions))), "action sheet");
}

}  // namespace quillo
