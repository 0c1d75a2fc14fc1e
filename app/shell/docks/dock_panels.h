#pragma once

#include <memory>

#include "app/settings/layout/workspace_layout.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/docks/workspace_docks.h"
#include "app/ui/kit/scopes.h"
#include "app/ui/kit/tool_card.h"
#include "app/ui/view/panel.h"

namespace quillo {

class AppOrchestrator;
class MultiWindowService;
class TabManager;
struct DocumentTab;

/// What the docks work with. All of it outlives them.
struct DockServices {
    const PanelTable& panels;
    AppOrchestrator& orchestrator;
    TabManager& documents;
    MultiWindowService& windows;
};

/// The document that the docks show, and a number that no other session had.
struct ShownSession {
    std::shared_ptr<DocumentTab> tab;
    int number = 0;
};

/// The base of the docks: a panel that follows the workspace, the windows and the document in front.
class DockPanel : public Panel {
public:
    DockPanel(const DockServices& services, QWidget* parent) : Panel(parent), with_(services) {}

    /// Takes what belongs to the session before off the screen at once.
    void setSession(const ShownSession& session);

protected:
    /// For build(): rebuilds when the workspace, its layout or a window of a dock changes.
    void watchWorkspace();
    View panelAt(PanelPlace place) const;
    /// Panels one below the other; the first takes the room.
    View panelsAt(const std::vector<PanelPlace>& places) const;
    PanelTable::Session session() const;
    const WorkspaceDocks& docks() const;
    WorkspaceLayout layout() const;
    View popOutButton(const QString& panel, QSize size) const;

    // What the docks show, without their headings; also in windows of their own.
    View leftContent() const;
    /// The panel that the right dock shows, or would open with.
    const RightDockEntry* rightEntry(std::optional<ModeRightPanel> remembered = {}) const;
    View rightContent(const RightDockEntry& shown) const;
    Views controlCards();
    View controlContent(Views cards) const;

    const DockServices with_;
    ShownSession shown_;
};

/// Layers, scenes, library or cloud pages.
class LeftDock final : public DockPanel {
public:
    using DockPanel::DockPanel;
    static bool isOpen(const DockServices& services);

private:
    View build() override;
};

/// One panel of those that the workspace has for it.
class RightDock final : public DockPanel {
public:
    RightDock(const DockServices& services, QWidget* parent);

    bool isOpen() const;
    void toggle();

private:
    View build() override;
    void setOpen(bool open);

    bool fixedIsCollapsed_ = false;  // where the layout names no panel
    std::optional<ModeRightPanel> remembered_;
};

/// Sections of tool cards stay as the artist left them while the studio runs.
class ClosedSections final : public KClosedSections {
public:
    bool isClosed(const QString& section) const override { return closed_.contains(section); }
    void setClosed(const QString& section, bool closed) override {
        closed ? void(closed_.insert(section)) : void(closed_.erase(section));
    }

private:
    OrderedSet<QString> closed_;
};

/// The settings of what the artist works with, below the canvas.
class ControlDock final : public DockPanel {
public:
    /// `onFirstCard` is called when something is opened in it for the first time in a workspace.
    ControlDock(const DockServices& services, QWidget* parent, std::function<void()> onFirstCard);
    bool hasHadCards() const;  // in this workspace
    static bool isOffered(const DockServices& services);
    /// It has a window of its own, and tells so in its place.
    static bool isAway(const DockServices& services);

private:
    View build() override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void setFolded(bool folded);

    const std::function<void()> onFirstCard_;
    OrderedSet<AppMode> hadCards_;
    std::optional<QPoint> pressedHeadings_;
    ClosedSections closed_;
    KClosedSectionsScope closedScope_{this, &closed_};
    std::optional<KToolCardStripScope> folded_;  // cards show only their headings then
};

/// A dock in a window of its own; `panel` is one of the keys in pop_out.
class PopOutDock final : public DockPanel {
public:
    PopOutDock(const DockServices& services, QString panel);

private:
    View build() override;
    void showEvent(QShowEvent* event) override;
    QString title() const;
    void nameWindow() { window()->setWindowTitle(title()); }

    const QString panel_;
    PopOutWindowScope scope_{this};
};

/// The second pane of the rig workspace: what the performer does, and how the expressions hang together.
class MocapPane final : public DockPanel {
public:
    using DockPanel::DockPanel;

private:
    View build() override;
};

/// The quiet line over the canvas with the open documents.
class CentreHeader final : public DockPanel {
public:
    CentreHeader(const DockServices& services, QWidget* parent);

private:
    View build() override;
};

/// What a workspace without a canvas has in its middle. It is kept while the artist works in others: views of the
/// graphics card are slow to make.
class CentrePage final : public DockPanel {
public:
    CentrePage(const DockServices& services, AppMode workspace, QWidget* parent)
        : DockPanel(services, parent), workspace_(workspace) {}

    bool isOffered() const;

private:
    View build() override;

    const AppMode workspace_;
};

}  // namespace quillo
