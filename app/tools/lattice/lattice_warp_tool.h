#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/base/subscription.h"
#include "app/base/tool_enums.h"
#include "app/rig/ffd/ffd_basis.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/common/cage_gesture.h"
#include "app/tools/lattice/warp_grid.h"

namespace quillo {

struct EditorContext;

/// Bends the part of the selected layer that the artist draws a lasso around, by a grid over it. The layer's cage takes
/// the shape: fitted to the bent drawing (`inverse`), or with its lassoed points moved by the grid (`direct`).
class LatticeWarpTool final : public CanvasTool {
public:
    explicit LatticeWarpTool(EditorContext& context);

    int rows() const { return rows_; }
    int columns() const { return columns_; }
    /// Begins the grid anew.
    void setSize(int rows, int columns);
    LatticeApplyMode applyMode() const { return applyMode_; }
    void setApplyMode(LatticeApplyMode mode);
    /// There is a grid: edit() commits and cancels what it did; in the middle of a drag, it cancels that alone.
    bool isDeforming() const { return warp_.has_value(); }

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void release(const CanvasPointer& pointer) override;
    /// What is seen is done: only Escape and undo take it back.
    void leaveEdit() override { edit().commit(); }
    /// Takes back a grid that has bent nothing yet. What was bent is a step of the document.
    bool undo() override;
    bool redo() override { return isDeforming(); }
    void paint(QPainter& painter) override;

protected:
    void activated() override { prepareSelectedLayer(context_); }
    void deactivated() override {
        edit().cancel();
        lasso_.clear();
    }

private:
    /// Something that the grid moves.
    struct Moved {
        int index = 0;   // of a vertex or a cage point
        QPointF rest{};  // in the layer's pixels
        double u = 0;    // in the grid's box
        double v = 0;
    };
    struct Warp {
        int layer = 0;
        QRectF box{};  // all in the layer's pixels
        WarpGrid grid{};
        CageGesture cage;
        std::shared_ptr<const FfdBasis> basis{};
        std::vector<Moved> vertices{};
        std::vector<Moved> cagePoints{};
    };
    struct Grip {
        WarpGrid::Handle handle{};
        QPointF offset{};  // from the pointer to the handle
        WarpGrid gridBefore{};
        std::vector<QPointF> shapeBefore{};
    };

    std::vector<QPointF> lassoInDocument(int layer) const;
    bool enclosesSomething() const;
    bool setUp();
    void openEdit();
    void pick(QPointF point);
    void apply();
    void show(std::vector<QPointF> deltas);
    void end();

    EditorContext& context_;
    int rows_ = 3;
    int columns_ = 3;
    LatticeApplyMode applyMode_ = LatticeApplyMode::inverse;
    std::vector<QPointF> lasso_;  // in the layer's pixels
    std::optional<Warp> warp_;
    std::optional<Grip> grip_;
    std::vector<VertexTarget> targets_;  // kept between the steps of a drag
    ListenerScope listeners_;
};

}  // namespace quillo
