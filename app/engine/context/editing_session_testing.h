#pragma once

// A whole editing session over the built engine, for tests of what takes an EditorContext.

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/viewport.h"
#include "app/engine/context/workspace_port.h"
#include "app/engine/session/engine_session_holder.h"

namespace quillo {

/// Shows nothing live but the cage deltas that a test sets.
struct StillLiveRig : LiveRigPort {
    std::vector<float> cageDeltas;
    std::weak_ptr<const void> hold;

    void requestFrame() override {}
    void pushEditNow() override {}
    void scheduleRebuild() override {}
    PreviewHold holdAtRest() override {
        const PreviewHold made = std::make_shared<int>();
        hold = made;
        return made;
    }
    std::optional<std::vector<QPointF>> childComposition(int, bool) override { return std::nullopt; }
    std::span<const float> liveCageDeltas(int) override { return cageDeltas; }
};

/// A window that only remembers what it was asked for.
struct QuietWorkspace : WorkspacePort {
    AppMode shown = AppMode::image;
    AppTool chosen = AppTool::select;
    OrderedSet<RigPanel> rigPanels;
    OrderedSet<ToolLatch> sidePanels;
    std::optional<ModeRightPanel> rightPanel;
    RigMocapView mocapView = RigMocapView::mocap;

    AppMode workspace() const override { return shown; }
    void enterWorkspace(AppMode workspace) override { tell(shown = workspace); }
    AppTool tool() const override { return chosen; }
    void chooseTool(AppTool tool) override { tell(chosen = tool); }
    bool isRigPanelOpen(RigPanel panel) const override { return rigPanels.contains(panel); }
    void openRigPanel(RigPanel panel, bool open) override { tell(open ? rigPanels.insert(panel) : rigPanels.erase(panel)); }
    void showRightPanel(ModeRightPanel panel) override { tell(rightPanel = panel); }
    bool isSidePanelOpen(ToolLatch panel) const override { return sidePanels.contains(panel); }
    void openSidePanel(ToolLatch panel, bool open) override {
        tell(open ? sidePanels.insert(panel) : sidePanels.erase(panel));
    }
    void showMocapView(RigMocapView view) override { tell(mocapView = view); }

private:
    template <class Change>
    void tell(const Change&) {
        notifyListeners();
    }
};

/// What tests of controllers, tools and panels work on: a document with its context, without a shell, a view or files.
struct TestEditingSession {
    DocumentState document;
    LayerPixelStore pixels{document.layers};
    LayerImageCache images{pixels};
    CommandStack commands;
    EngineSessionHolder engine{builtEngine().engine};
    StillLiveRig liveRig;
    Viewport viewport;
    QuietWorkspace workspace;
    EditorContext context{document, pixels, images, commands, engine, liveRig, viewport, workspace};

    /// Opens a document without layers; add them to document.layers.
    TestEditingSession() { document.layers.setDocument(LayerDocument{.width = 400, .height = 300}); }

    template <class Layer>
    Layer& add(std::unique_ptr<Layer> layer) {
        return static_cast<Layer&>(document.layers.insertLayer(std::move(layer), std::nullopt, 0));
    }
};

}  // namespace quillo
