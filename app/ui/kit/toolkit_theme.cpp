/*
 * Carries the theme over to Qt's stock widgets, through a palette and font on one side and a proxy
 * style over Fusion on the other. The style's methods take the tokens that belong to the widget at
 * hand, answer for the elements they know and pass the rest on to QProxyStyle. For scroll bars the
 * methods build on one another: pixelMetric() gives the least length of the thumb,
 * subControlRect() places the parts with it, and drawComplexControl() paints the thumb in the
 * place so found.
 */
#include "app/ui/kit/toolkit_theme.h"

#include <QLabel>
#include <QPainter>
#include <QStyleOption>

#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"
#include "app/ui/kit/text_style.h"
#include "app/ui/view/boxes.h"

namespace quillo {

ToolkitTheme buildDarkToolkitTheme(const ThemeTokens& theme) {
    const ThemeColors& colors = theme.colors;
    QPalette palette;
    // Without a colour group, setColor() sets the role for active, inactive and disabled widgets
    // alike.
    const auto set = [&](QPalette::ColorRole role, const QColor& color) { palette.setColor(role, color); };
    set(QPalette::Window, colors.bgPanel);
    set(QPalette::WindowText, colors.textPrimary);
    set(QPalette::Base, colors.bgInput);
    set(QPalette::AlternateBase, colors.bgSurface);
    set(QPalette::Text, colors.textPrimary);
    set(QPalette::PlaceholderText, colors.textMuted);
    set(QPalette::Button, colors.bgElevated);
    set(QPalette::ButtonText, colors.textPrimary);
    set(QPalette::BrightText, colors.error);
    set(QPalette::ToolTipBase, colors.bgElevated);
    set(QPalette::ToolTipText, colors.textPrimary);
    set(QPalette::Highlight, colors.bgSelection);
    set(QPalette::HighlightedText, colors.textPrimary);
    set(QPalette::Link, colors.tick);
    set(QPalette::LinkVisited, colors.tick);
    set(QPalette::Light, colors.bgHover);
    set(QPalette::Midlight, colors.bgElevated);
    set(QPalette::Mid, colors.border);
    set(QPalette::Dark, colors.bgDeep);
    set(QPalette::Shadow, colors.bgDeep);
    // Has to come after the calls above, which would overwrite the disabled colours again.
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::PlaceholderText, QPalette::ButtonText}) {
        palette.setColor(QPalette::Disabled, role, withOpacity(colors.textMuted, kDisabledOpacity));
    }
    return {palette, TextStyleSet(theme).bodyPrimary().font()};
}

TintedFill tintedFill(const QColor& color) {
    const auto over = [&](double opacity) {  // the overlay upon the fill, as one colour
        // Two layers let through the product of what each lets through. For the hover layer that
        // is 1 - 0.85 * 0.92 = 0.218, for the pressed one, with 0.18, 1 - 0.85 * 0.82 = 0.303. One
        // fill of that strength looks like both layers, so a button is painted once.
        return withOpacity(color, 1 - (1 - 0.15) * (1 - opacity));
    };
    return {withOpacity(color, 0.15), over(0.08), over(0.10 + 0.08)};
}

// Fusion draws whatever the overrides below don't handle.
ToolkitStyle::ToolkitStyle() : QProxyStyle(QStringLiteral("Fusion")) {}

void ToolkitStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    // Names and messages from outside must not turn into markup.
    auto* label = qobject_cast<QLabel*>(widget);
    // AutoText is a label's default and lets Qt guess whether the text is markup. A label whose
    // format was set to something else beforehand keeps it, so rich text has to be asked for
    // explicitly.
    if (label && label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
}

int ToolkitStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    const ThemeTokens& theme = appThemeTokensOf(widget);
    switch (metric) {
        // The thumb is painted 2 pixels in from either side, so with spacing.xs at 4 the bar is 10
        // wide and the thumb 6.
        case PM_ScrollBarExtent: return qRound(theme.spacing.xs) + 2 + 4;  // the thumb and room beside it
        // subControlRect() uses this as the lower limit for the thumb, so that it can still be
        // grabbed in a very long document.
        case PM_ScrollBarSliderMin: return 28;
        case PM_ScrollView_ScrollBarSpacing: return 0;
        case PM_SmallIconSize: return qRound(theme.sizes.icon);
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        // Check boxes and radio buttons share one size; the check painted in drawPrimitive() is
        // 12, which fits inside.
        case PM_ExclusiveIndicatorHeight: return 14;
        case PM_ToolTipLabelFrameWidth: return 6;
        case PM_MenuPanelWidth: return 4;
        case PM_TextCursorWidth: return 1;
        default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

QSize ToolkitStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                                     const QWidget* widget) const {
    const ThemeTokens& theme = appThemeTokensOf(widget);
    switch (type) {
        // A label of 40 by 16 gives a button of 64 by 28, or higher if the theme's buttonHeight is
        // more.
        case CT_PushButton: return {size.width() + 24, std::max(size.height() + 12, qRound(theme.sizes.buttonHeight))};
        case CT_LineEdit: return size + QSize(qRound(2 * theme.spacing.sm), qRound(2 * theme.spacing.xs) + 4);
        default: return QProxyStyle::sizeFromContents(type, option, size, widget);
    }
}

int ToolkitStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                            QStyleHintReturn* result) const {
    switch (hint) {
        case SH_ToolTip_WakeUpDelay: return 500;
        case SH_ToolTip_FallAsleepDelay: return 300;
        case SH_EtchDisabledText:
        case SH_UnderlineShortcut:
        // Disabled text gets no etched shadow, shortcut letters no underline, and the buttons of
        // dialogs no icons.
        case SH_DialogButtonBox_ButtonsHaveIcons: return 0;
        case SH_ScrollBar_MiddleClickAbsolutePosition:
        // A click in the groove moves the thumb to that place instead of going on by one page.
        case SH_ScrollBar_LeftClickAbsolutePosition: return 1;
        default: return QProxyStyle::styleHint(hint, option, widget, result);
    }
}

void ToolkitStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                 const QWidget* widget) const {
    const ThemeTokens& theme = appThemeTokensOf(widget);
    const ThemeColors& colors = theme.colors;
    const QRectF rect = option->rect;
    const bool hovered = option->state & State_MouseOver;
    const bool enabled = option->state & State_Enabled;
    // The cases below change the pen, brush and render hints; the painter has to go back to Qt as
    // it came, so each way out restores it.
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    switch (element) {
        case PE_PanelLineEdit: {
            const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
            // A line edit without a frame has a line width of 0 and gets neither border nor
            // background here, so it shows what lies behind it.
            if (frame && frame->lineWidth > 0) {
                const bool focused = option->state & State_HasFocus;
                paintBox(*painter, rect, colors.bgInput, focused ? colors.textPrimary : colors.border,
                         theme.card.borderWidth, theme.sizes.controlRadius);
            }
            break;
        }
        // Left empty because PE_PanelLineEdit has drawn the border along with the fill; Fusion's
        // frame would come on top of it.
        case PE_FrameLineEdit: break;
        case PE_PanelButtonCommand: {
            const TintedFill fill = tintedFill(colors.textPrimary);
            // The order decides: a disabled button shows no reaction at all, and a pressed one,
            // which as a rule is under the mouse as well, shows the pressed fill.
            const QColor color = !enabled                       ? colors.bgElevated
                                 : option->state & State_Sunken ? fill.pressed
                                 : hovered                      ? fill.hovered
                                                                : fill.rest;
            paintBox(*painter, rect, color, {}, 0, theme.modal.cornerRadius);
            break;
        }
        case PE_FrameFocusRect: paintFocus(*painter, rect, theme.sizes.controlRadius, colors.tick); break;
        case PE_IndicatorCheckBox: {
            const bool on = option->state & State_On;
            // When checked, fill and outline have the same colour; otherwise the fill is an
            // invalid QColor and the outline is muted.
            paintBox(*painter, rect, on ? colors.tick : QColor(), on ? colors.tick : colors.textMuted, 1, 2);
            if (on) paintIcon(*painter, rect, "check", 12, colors.bgPanel);
            break;
        }
        case PE_IndicatorRadioButton: {
            const QColor line = option->state & State_On ? colors.textPrimary : colors.border;
            painter->setPen(QPen(line, 1));
            painter->setBrush(Qt::NoBrush);
            // A pen of 1 lies half on either side of its path. Moved in by 0.5, the ring stays
            // within the rectangle and falls on whole pixels: 14 wide becomes a path of 13.
            painter->drawEllipse(rect.adjusted(0.5, 0.5, -0.5, -0.5));
            painter->setPen(Qt::NoPen);
            painter->setBrush(line);
            // The last two arguments are radii, so a box of 14 gets a dot 7 across. The pen was
            // taken off before, as it would make the dot larger.
            if (option->state & State_On) painter->drawEllipse(rect.center(), rect.width() / 4, rect.height() / 4);
            break;
        }
        case PE_PanelItemViewItem:
            // Selection goes before hovering, so a selected row doesn't change under the mouse. It
            // shows on a disabled row too, hovering doesn't.
            if (option->state & State_Selected) painter->fillRect(rect, withOpacity(colors.textPrimary, 0.18));
            else if (hovered && enabled) painter->fillRect(rect, colors.bgHover);
            break;
        case PE_PanelTipLabel: paintBox(*painter, rect, colors.bgElevated, colors.border, 1, 0); break;
        case PE_PanelMenu:
        case PE_FrameMenu: paintBox(*painter, rect, colors.bgPanel, colors.border, theme.card.borderWidth, 0); break;
        // Restored before the call, so that the base style gets the painter without the
        // antialiasing set above.
        default: painter->restore(); return QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    painter->restore();
}

void ToolkitStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                               const QWidget* widget) const {
    const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    // Separators with a text are headings within a menu and go on to the base style, which draws
    // the text.
    if (element == CE_MenuItem && item && item->menuItemType == QStyleOptionMenuItem::Separator &&
        item->text.isEmpty()) {
        // One pixel high and 4 short of the item at both ends: 192 wide in an item of 200.
        const int y = option->rect.center().y();
        painter->fillRect(option->rect.left() + 4, y, option->rect.width() - 8, 1,
                          appThemeTokensOf(widget).colors.borderSubtle);
        return;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

QIcon ToolkitStyle::standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const {
    // Built at the first call and shared from then on. It holds names and no pixmaps, since
    // colour, size and pixel ratio depend on the widget.
    static const QHash<StandardPixmap, Icon> icons{{SP_ArrowBack, "arrow-left"},
                                                   {SP_ArrowForward, "arrow-right"},
                                                   {SP_FileDialogBack, "arrow-left"},
                                                   {SP_FileDialogToParent, "arrow-up"},
                                                   {SP_FileDialogNewFolder, "folder-plus"},
                                                   {SP_FileDialogListView, "grid-3x3"},
                                                   {SP_FileDialogDetailedView, "menu"},
                                                   {SP_DirIcon, "folder"},
                                                   {SP_DirClosedIcon, "folder"},
                                                   {SP_DirOpenIcon, "folder-open"},
                                                   {SP_DirHomeIcon, "folder"},
                                                   {SP_FileIcon, "file"},
                                                   {SP_ComputerIcon, "monitor"},
                                                   {SP_DriveHDIcon, "monitor"}};
    const auto found = icons.find(which);
    if (found == icons.end()) return QProxyStyle::standardIcon(which, option, widget);
    const ThemeTokens& theme = appThemeTokensOf(widget);
    // Qt may ask for an icon without a widget; it is then made for a ratio of 1.
    const double ratio = widget ? widget->devicePixelRatioF() : 1;
    QIcon icon(iconPixmap(*found, theme.sizes.icon, theme.colors.textSecondary, ratio));
    // Without a pixmap of its own for the disabled mode, QIcon would have the style derive a
    // greyed one from the normal pixmap.
    icon.addPixmap(iconPixmap(*found, theme.sizes.icon, withOpacity(theme.colors.textMuted, kDisabledOpacity), ratio),
                   QIcon::Disabled);
    return icon;
}

QRect ToolkitStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                   const QWidget* widget) const {
    const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    // Qt uses these rectangles for mouse hits too, so a change here alters what a click does as
    // well as what is seen.
    if (control != CC_ScrollBar || !bar) return QProxyStyle::subControlRect(control, option, part, widget);

    const bool vertical = bar->orientation == Qt::Vertical;
    const int length = vertical ? bar->rect.height() : bar->rect.width();
    const int range = bar->maximum - bar->minimum;
    // The thumb takes the share of the bar that a page has of the whole: length 200, range 300 and
    // page 100 give 50. With a range of 9900 it would be 2 and is raised to 28. The product is
    // taken in 64 bits, as length times page can exceed an int. In a bar shorter than 28 the lower
    // limit drops to its length, because std::clamp needs a lower limit no greater than the upper.
    // With nothing to scroll the thumb fills the bar.
    const int thumb = range <= 0
                          ? length
                          : std::clamp(int(qint64(length) * bar->pageStep / (range + bar->pageStep)),
                                       std::min(length, pixelMetric(PM_ScrollBarSliderMin, bar, widget)), length);
    // The thumb's start moves over length - thumb, so at the maximum its end meets the end of the
    // bar. With 200 and 50, position 150 of 300 gives 75. upsideDown turns the direction round.
    const int start =
        sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - thumb, bar->upsideDown);
    // Turns a stretch along the bar into a rectangle across its full breadth, for both
    // orientations.
    const auto along = [&](int from, int size) {
        return vertical ? QRect(bar->rect.x(), bar->rect.y() + from, bar->rect.width(), size)
                        : QRect(bar->rect.x() + from, bar->rect.y(), size, bar->rect.height());
    };
    // The page areas and the thumb fill the bar without gap or overlap: 0 to 75, 75 to 125 and 125
    // to 200 in the example above. Any other part, such as the arrow buttons, gets an empty
    // rectangle and so can't be hit.
    switch (part) {
        case SC_ScrollBarGroove: return along(0, length);
        case SC_ScrollBarSlider: return along(start, thumb);
        case SC_ScrollBarSubPage: return along(0, start);
        case SC_ScrollBarAddPage: return along(start + thumb, length - start - thumb);
        default: return {};
    }
}

void ToolkitStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                                      const QWidget* widget) const {
    const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control != CC_ScrollBar || !bar) return QProxyStyle::drawComplexControl(control, option, painter, widget);
    // With nothing to scroll the bar stays blank.
    if (bar->maximum <= bar->minimum) return;

    const ThemeTokens& theme = appThemeTokensOf(widget);
    // Comes from the same method that Qt asks for mouse hits, so the thumb is grabbed where it is
    // seen, with 2 pixels around it that count as well.
    const QRectF thumb = QRectF(subControlRect(control, option, SC_ScrollBarSlider, widget)).adjusted(2, 2, -2, -2);
    // Both are needed: State_Sunken alone would also light up the thumb while the groove is
    // pressed.
    const bool held = bar->activeSubControls & SC_ScrollBarSlider && bar->state & State_Sunken;
    const bool hovered = bar->state & State_MouseOver;
    const QColor color = held      ? theme.colors.textMuted
                         : hovered ? mixColors(theme.colors.border, theme.colors.textMuted, 0.4)
                                   : theme.colors.border;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    paintBox(*painter, thumb, color, {}, 0,
             std::min({theme.sizes.controlRadius, thumb.width() / 2, thumb.height() / 2}));
    painter->restore();
}

}  // namespace quillo
