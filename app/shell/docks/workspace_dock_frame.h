#pragma once

#include <QWidget>

#include "app/base/subscription.h"
#include "app/shell/docks/dock_panels.h"

namespace quillo {

class CardCorner;
class ResizeHandle;

/// The docks of a workspace around its centre: lays them out as the layout says, and lets the artist drag and fold
/// them. The layout is kept by the workspace.
class WorkspaceDockFrame final : public QWidget {
public:
    /// Shows `canvas` in the centre of the workspaces that edit a document, and `start` in its place while there is none.
    WorkspaceDockFrame(const DockServices& services, QWidget& canvas, QWidget& start, QWidget* parent);
    ~WorkspaceDockFrame() override;

    void setSession(const ShownSession& session);

protected:
    void resizeEvent(QResizeEvent*) override { place(); }
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    enum class Edge { left, right, split, control };

    void place();
    double controlHeight(const WorkspaceLayout& layout, int room) const;
    void placeCentre(const QRect& centre);
    void drag(Edge edge, int delta);
    void endDrag();
    void roundCorners();
    QRect card(QWidget& dock, const QRect& rect);
    ResizeHandle& handle(Edge edge) { return *handles_[std::size_t(edge)]; }

    const DockServices with_;
    QWidget& canvas_;
    QWidget& start_;
    LeftDock* left_;
    RightDock* right_;
    ControlDock* control_;
    MocapPane* mocap_;
    CentreHeader* header_;
    std::vector<CentrePage*> pages_;  // of the workspaces without a canvas
    std::array<ResizeHandle*, 4> handles_;
    std::vector<QRect> cards_;  // painted behind the docks
    std::vector<CardCorner*> corners_;
    ShownSession shown_;
    std::optional<WorkspaceLayout> dragged_;  // while the artist drags an edge
    ListenerScope listeners_;
    Subscription document_;
};

}  // namespace quillo
