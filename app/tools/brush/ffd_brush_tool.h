#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/base/subscription.h"
#include "app/base/tool_enums.h"
#include "app/rig/ffd/ffd_basis.h"
#include "app/tools/canvas_tool.h"
#include "app/tools/common/cage_gesture.h"

namespace quillo {

struct EditorContext;

/// Sculpts the selected layer with a round brush. `grab`, `expand` and `shrink` work on the drawing, and the layer's cage
/// is fitted to it; `push` and `pull` move the cage's points themselves. A stroke is one undo step.
class FfdBrushTool final : public CanvasTool {
public:
    explicit FfdBrushTool(EditorContext& context);

    struct Settings {
        BrushMode mode = BrushMode::grab;
        double radius = 90;      // pixels of the screen
        double strength = 0.05;  // of the radius, with each step
        double damping = 1;      // how much cage points far from the brush are held back
    };
    const Settings& settings() const { return settings_; }
    void setSettings(const Settings& settings);

    bool hasBasis() const { return basis_ != nullptr; }
    /// Builds anew what the brush solves against.
    void recalibrate();

    void press(const CanvasPointer& pointer) override;
    void move(const CanvasPointer& pointer) override;
    void hover(const CanvasPointer& pointer) override;
    void pointerLeft() override;
    void release(const CanvasPointer&) override { edit().commit(); }
    PointerPress::Kind pressKind() const override { return PointerPress::Kind::stroke; }
    /// A stroke is done when it is seen: only Escape takes it back.
    void leaveEdit() override { edit().commit(); }
    void paint(QPainter& painter) override;

protected:
    void activated() override;
    void deactivated() override { pointerLeft(); }

private:
    struct Stroke {
        int layer = 0;
        CageGesture cage;
        std::optional<QPointF> last{};  // where the drawing was grabbed, in the layer's pixels
    };
    /// The brush in the pixels of a layer.
    struct Tip {
        QPointF centre{};
        double radius = 0;
        /// 1 in the middle, 0 at the rim and outside.
        double weightAt(double distance) const;
    };

    void fetchBasis();
    Tip tipOn(int layer, QPointF point) const;
    void step(QPointF point);
    void sculpt(const Tip& tip);
    void moveHandles(const Tip& tip);

    EditorContext& context_;
    Settings settings_;
    std::shared_ptr<const FfdBasis> basis_;
    std::optional<Stroke> stroke_;
    std::optional<QPointF> pointer_;  // in the document
    std::vector<VertexTarget> targets_;  // kept between the steps of a stroke
    ListenerScope listeners_;
};

bool worksOnDrawing(BrushMode mode);

}  // namespace quillo
