#pragma once

#include <QElapsedTimer>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/document/model/layer_picker.h"
#include "app/engine/context/editor_part.h"
#include "app/tools/canvas_tool.h"

namespace quillo {

struct EditorContext;

/// The layers that were picked to be bound: `session.part<PoseBindPicks>()`.
class PoseBindPicks final : public ValueNotifier<OrderedSet<int>>, public EditorPart {
public:
    explicit PoseBindPicks(EditorContext&) {}
    void reset() override { set({}); }
};

/// Picks layers for the selected pose layer, which stays selected: a click picks one, with Shift one more.
class PoseBindPickTool final : public CanvasTool {
public:
    explicit PoseBindPickTool(EditorContext& session);

    void activated() override { picks_.set({}); }
    void deactivated() override { picks_.set({}); }
    void press(const CanvasPointer& pointer) override;
    void paint(QPainter& painter) override;

private:
    EditorContext& session_;
    PoseBindPicks& picks_;
    LayerPicker picker_;
    QElapsedTimer clock_;
};

}  // namespace quillo
