#pragma once

#include <vector>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"

namespace quillo {

/// One line of a menu:
///   {.label = say.rename(), .shortcut = "F2", .onTap = [this, id] { rename(id); }}
/// Without `onTap` and without a menu of its own it is disabled; `reason` then tells why, in its tooltip.
struct KMenuItem {
    QString label = {};
    Icon icon = {};
    QString shortcut = {};            // shown at the right end
    std::optional<bool> marked = {};  // for a choice: checked while it holds
    KRowActionTone tone = KRowActionTone::normal;
    QString reason = {};
    std::vector<KMenuItem> items = {};  // a menu of its own, beside this line
    Callback<void()> onTap = {};
    bool separator = false;

    bool enabled() const { return !separator && (onTap || !items.empty()); }
    bool operator==(const KMenuItem&) const = default;
};

/// A line between two groups of a menu's items.
inline KMenuItem menuSeparator() { return {.separator = true}; }

/// Opens a menu with its corner at a place on the screen, such as the pointer's, and moves it so that it
/// stays inside the window. It closes when something is chosen, then the action runs:
///   .onContextMenu([this](QPoint at) { pushThemedPopupRoute(this, layerMenu(), at); })
void pushThemedPopupRoute(QWidget* context, std::vector<KMenuItem> items, QPoint anchor, bool toLeft = false);

/// The same below a control, from its left edge.
void showMenuBelow(QWidget* control, std::vector<KMenuItem> items);

/// Offers actions in a sheet at the foot of the window.
void showThemedMenu(QWidget* context, std::vector<KMenuItem> actions);

/// Where a menu of this size lies in a window, opened at a point of it.
QRect placeMenu(const QSize& window, QPoint anchor, const QSize& menu, bool toLeft);

/// One line as it is painted, in menus of every kind.
class KMenuRow final : public KControl {
    Q_OBJECT

public:
    struct Props {
        KMenuItem item = {};
        bool current = false;     // the pointer or the arrow keys are on it
        bool iconColumn = false;  // other lines of the menu have an icon or a check
        Callback<void()> onTap = {};
        Callback<void()> onHover = {};

        bool operator==(const Props&) const = default;
    };

    explicit KMenuRow(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    void hoverChanged() override;

private:
    Props props_;
};

}  // namespace quillo
