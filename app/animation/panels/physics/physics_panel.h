#pragma once

#include "app/animation/panels/physics/physics_values.h"
#include "app/base/task.h"
#include "app/ui/kit/number_slider.h"
#include "app/ui/view/panel.h"

namespace quillo {

class PhysicsEditor;
struct EditorContext;

/// The soft body of the selected layer: a card of the control dock. While a node with values of its own is chosen, the
/// sliders and the pad set those of all chosen nodes.
class PhysicsPanel final : public Panel {
public:
    explicit PhysicsPanel(EditorContext& session);

protected:
    View build() override;

private:
    bool isNodeMode() const;
    bool hasCage();
    QString howToBegin();
    View nodeSection();
    View padSection();
    View settingsSection();
    KNumberSlider::Props slider(const PhysicsSliderSpec& spec);
    void setValue(const PhysicsSliderSpec& spec, double value);
    void movePoint(int index, QPointF place);
    void finishChange();
    void copySettings();
    void pasteSettings();

    EditorContext& session_;
    PhysicsEditor& editor_;
};

}  // namespace quillo
