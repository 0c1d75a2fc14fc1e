#pragma once

#include <optional>
#include <variant>
#include <vector>

#include <QPoint>
#include <QWidget>

#include "app/base/change_notifier.h"
#include "app/base/shell_enums.h"
#include "app/shell/quick_menu/radial_tool_picker.h"

namespace quillo {

class WorkspacePort;

/// Something that the quick menu switches.
struct QuickMenuEntry {
    std::variant<AppMode, AppTool, RigPanel, ToolLatch> value;
    QString label = {};
    bool active = false;
};
/// Tools and side panels, the panels of the rig, and the workspaces; one ring each.
using QuickMenuGroups = std::vector<std::vector<QuickMenuEntry>>;

/// The entries of one workspace; `port` tells which of them are active.
QuickMenuGroups quickMenuGroups(AppMode workspace, const WorkspacePort& port);

/// The menu that is open while its key is held:
///   key pressed: open(pointer)      key let go: if (!commit()) focus moves on, as after any Tab
///   Escape: close()
class QuickMenu final : public ChangeNotifier {
public:
    explicit QuickMenu(WorkspacePort& port);

    /// Around a place on the screen. Nothing when it is open.
    void open(QPoint pointer);
    /// Applies what is pointed at, unless a click has applied something already, and closes. False when nothing was
    /// chosen at all: it was only a tap of the key.
    bool commit();
    void close();

    const std::optional<QPoint>& anchor() const { return anchor_; }
    const QuickMenuGroups& groups() const { return groups_; }

    /// What the pointer does in the open menu.
    void hover(std::optional<PickerHit> hit) { hovered_ = hit; }
    void select(PickerHit hit);

private:
    void apply(PickerHit hit, bool toggles);
    void readGroups();

    WorkspacePort& port_;
    std::optional<QPoint> anchor_;
    QuickMenuGroups groups_;
    std::optional<PickerHit> hovered_;
    bool used_ = false;
    Subscription changes_;
};

/// Shows the open menu over all of its parent.
class QuickMenuHost final : public QWidget {
    Q_OBJECT

public:
    QuickMenuHost(QuickMenu& menu, const WorkspacePort& port, QWidget& parent);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void showMenu();

    QuickMenu& menu_;
    const WorkspacePort& port_;
    RadialToolPicker* picker_ = nullptr;
    Subscription changes_;
};

}  // namespace quillo
