#pragma once

#include <optional>

#include "app/animation/physics/physics_tuner.h"
#include "app/base/timers.h"
#include "app/ui/view/panel.h"

namespace quillo {

class PhysicsEditor;
struct EditorContext;

/// How the soft body answers a test motion: as a curve, as a picture that moves, and in numbers.
class PhysicsTuneView final : public Panel {
public:
    explicit PhysicsTuneView(EditorContext& session);

protected:
    View build() override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void ask();
    TuneMotion motion() const;
    int testedNode() const;
    View charts();
    View signals_();
    View sliders();
    View figures();

    PhysicsEditor& editor_;
    PhysicsTuner tuner_;

    PreviewInput signal_ = PreviewInput::step;
    PreviewDirection direction_ = PreviewDirection::across;
    std::optional<double> amplitude_;  // in place of what suits the body
    std::optional<double> speed_;

    ValueNotifier<double> playhead_{0};  // of the moving picture; 0 to 1
    IntervalTimer play_;
};

/// "117ms", or "—" for none.
QString formatPreviewMs(double seconds);

}  // namespace quillo
