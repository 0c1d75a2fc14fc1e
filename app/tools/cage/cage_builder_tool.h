#pragma once

#include <optional>
#include <vector>

#include "app/base/lifetime_guard.h"
#include "app/base/subscription.h"
#include "app/base/task.h"
#include "app/engine/context/live_rig_port.h"
#include "app/rig/commands/edit_cage_command.h"
#include "app/rig/mesh/hugging_mesh.h"
#include "app/tools/cage/cage_build.h"
#include "app/tools/cage/outline_polygons.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/common/cage_gesture.h"
#include "app/tools/marquee.h"

namespace quillo {

class GizmoPainter;
class MeshStore;
struct EditorContext;

/// Draws a cage over the selected layer, node by node or around the drawing by itself. Otherwise selects and drags the
/// points of the cages that the layer has.
class CageBuilderTool final : public CanvasTool {
public:
    explicit CageBuilderTool(EditorContext& context);

    // ---- The cage that is being drawn ----

    bool isBuilding() const { return isBuilding_; }
    const CageBuild& build() const { return build_; }
    /// The layer that has the cage, or gets one: no group.
    std::optional<int> layer() const;
    void startNew();
    /// Around the drawing of all selected layers. With every change of the two values below it is made anew.
    void startOutline();
    bool canOutline() const;
    /// Takes up the cage that the layer has.
    void startEditing();
    void toggleBreakpoint();  // of the current node; else of the selected point of the layer's cage
    std::optional<bool> isBreakpoint() const;  // none while there is no such node
    /// Gives the layer its cage. Two or more layers become one image with a cage of its own.
    void commitBuild() { spawn(commitDraft(), "CageBuilderTool: commit"); }
    Task<> commitDraft() override;
    bool hasDraft() const override;
    /// What was drawn and not committed goes with the tool, also points without lines. Undo brings both back; after the
    /// stage they are there by themselves.
    void leaveEdit() override;
    void cancelBuild();

    bool isOutlining() const { return isOutlining_; }
    double outlinePadding() const { return padding_; }
    double outlineSpacing() const { return spacing_; }
    void setOutline(double padding, double spacing);

    // ---- The cage that the layer has ----

    const Cage* cage() const;  // null for none
    void deleteCage();
    std::vector<int> selectedPoints() const;  // of the layer's first cage, ascending
    void deletePoints();  // those; of a cage that is being drawn, the current node
    /// New points between the two that are selected.
    void fillPoints();
    int fillCount() const { return fillCount_; }
    void setFillCount(double count);

    enum class Overlay { Displacement, Classify, Bind };
    bool shows(Overlay overlay) const { return overlays_[std::size_t(overlay)]; }
    void toggle(Overlay overlay);

    // ---- The pointer ----

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    bool claims(const CanvasPointer& pointer) override;
    bool alsoSelects(const CanvasPointer& pointer) override;
    bool takesClick(const CanvasPointer& pointer) override;
    bool undo() override;
    bool redo() override;
    bool deleteSelection() override;
    void paint(QPainter& painter) override;

protected:
    void activated() override;
    void deactivated() override;

private:
    struct NodeDrag {
        int node = 0;
        QPointF grip{};  // from the pointer to the node, in the layer's pixels
        bool hasMoved = false;
    };
    struct PointDrag {
        CageGesture cage;
        int layer = 0;
        int point = 0;
        QPointF pressedAt{};  // in the layer's pixels
    };

    /// All that is drawn at one moment.
    struct Draft {
        int document = 0;  // LayerModel::documentRevision()
        int layer = 0;
        bool isEdit = false;
        CageBuild build{};
        std::vector<CageBuild> steps{};
        bool isOutlining = false;
        OrderedSet<int> outlined{};
    };
    class LeaveDraftCommand;

    MeshStore& cages() const;
    void forgetUnselectedNode();
    void setBuilding(bool building);
    bool hasDrawn() const;
    Draft drawn() const;
    void takeUp(const Draft& draft);
    void remember();
    void go(std::vector<CageBuild>& from, std::vector<CageBuild>& to);

    std::optional<int> nodeAt(QPointF inLayer) const;
    void pressNode(QPointF inLayer, bool joins);
    QPointF snappedToAxis(QPointF inLayer) const;
    void addPartner(int node);
    void moveNode(QPointF inLayer);
    void deleteNode();
    void pressPoint(const CanvasPointer& pointer, QPointF point);
    void movePoints(QPointF point);
    void selectInMarquee();

    std::vector<int> outlinedLayers() const;
    Task<> outline();
    void takeOutline(const Polygon& polygon, int layer);

    CageShape drawnShape() const;
    void commitShape(CageShape shape, bool endsBuild);
    Task<> commitUnified(std::vector<int> layers, CageShape shape);

    // Painting: cage_gizmos.cpp
    struct Net;
    void paintNet(GizmoPainter& gizmos, const Net& net) const;
    void paintOverlays(GizmoPainter& gizmos, int layer) const;
    void paintSelectedPoints(GizmoPainter& gizmos) const;

    EditorContext& context_;
    bool isBuilding_ = false;
    PreviewHold atRest_;  // while it builds: a cage is drawn around the drawing
    std::optional<int> buildLayer_;
    CageBuild build_;
    std::vector<CageBuild> steps_;
    std::vector<CageBuild> undone_;
    bool isBroughtBack_ = false;  // by an undo of the document, which goes on with the steps before
    bool isDrawnOn_ = false;      // since then: it can't be put aside again by a redo
    std::optional<Draft> waiting_;  // until cages are drawn again, and its layer is there
    std::optional<NodeDrag> draggedNode_;
    std::optional<PointDrag> drag_;
    std::optional<Marquee> marquee_;

    bool isOutlining_ = false;
    OrderedSet<int> outlined_;  // selected when the outline was begun
    double padding_ = 15;
    double spacing_ = 12;
    bool suggestsSpacing_ = false;  // until the artist chooses one
    int outlineRequests_ = 0;
    std::optional<HuggingMesh> preview_;  // of the image that several layers become

    int fillCount_ = 5;
    bool overlays_[3] = {};
    LifetimeGuard guard_;
    ListenerScope listeners_;
};

}  // namespace quillo
