#pragma once

#include "app/document/clipboard/layer_edit_service.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/editor_session.h"
#include "app/engine/context/frame_timings.h"
#include "app/engine/context/viewport.h"
#include "app/engine/live/editor_ticker.h"
#include "app/engine/live/live_rig.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/commands/cage_retrofit_service.h"
#include "app/rig/ffd/engine_cage_fitter.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/mesh/layer_lifecycle.h"
#include "app/rig/mesh/mesh_layer_builder.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/rig/runtime_builder/runtime_builder.h"
#include "app/shell/editor/editor_layer_view.h"
#include "app/tools/canvas_pointer_dispatcher.h"
#include "app/tools/tool_manager.h"

namespace quillo {

class BackgroundTaskTracker;
class ProjectSections;

/// What the app gives to each of its editing sessions. All of it outlives them.
struct EditorServices {
    const CoreBindings& core;
    const EngineBindings& engine;
    const EngineWorkerService& workers;
    const ProjectSections& sections;  // the records that documents are made of
    LayerClipboard& clipboard;
    WorkspacePort& workspace;
    std::function<void(SessionParts&)> addParts = {};  // provides those that need more than the context
    std::function<void(EditorContext&)> begin = {};    // makes those that work from the start
    LiveModelBudget* budget = nullptr;  // null: a session that isn't active has no live model
    const ActiveTool* tool = nullptr;   // null: no tool is ever active
    BackgroundTaskTracker* tasks = nullptr;  // null: nobody hears what takes long
};

/// The object behind one open document: makes the parts of an editing session, and resets and ends them in order.
/// Only the shell knows it; controllers and tools take the context(), openers and savers the EditorSession.
///
/// Controllers of the domains are no members here: EditorContext::part() makes them, and they are reset and ended
/// with the session.
class EditorController final : public EditorSession {
public:
    explicit EditorController(const EditorServices& services);
    ~EditorController() override;

    EditorContext& context() override { return context_; }
    LayerViewSource& view() override { return view_; }

    /// Painters draw rig().status().source().
    LiveRig& rig() { return rig_; }
    RuntimeModelBuilder& models() { return models_; }
    FrameTimings& timings() { return timings_; }
    EditorTicker& ticker() { return ticker_; }

    LayerEditService& layerEdits() { return layerEdits_; }
    RemeshService& remesh() { return remesh_; }
    MeshLayerBuilder& meshLayers() { return meshLayers_; }
    ToolManager& tools() { return tools_; }
    CanvasPointerDispatcher& pointer() { return pointer_; }

    /// Shows the whole document.
    void fitDocumentInView();

    void resetSession() override;
    SessionRestorer putAtRest() override;
    void setActive(bool active) override;
    void dispose() override;

private:
    void onLoaded() override;
    void lendParts();
    void updateRunning();
    void stopRunning();
    void clearRecords();
    void clearFrame();
    void onCommand(const DocumentCommand& command);
    /// As whoever drives it has it now, without waiting for the next frame.
    void showRig();
    std::shared_ptr<const void> putOthersAside(const void* shown);

    const EditorServices with_;
    bool isActive_ = false;
    bool isRunning_ = false;
    bool isNewDocument_ = false;  // since the session was reset, until it is loaded
    bool isDisposed_ = false;
    OrderedSet<int> removedLayers_;  // that the engine still has vertices of

    FrameTimings timings_;
    CommandStack commands_;
    Viewport viewport_;
    DocumentState document_;
    LayerPixelStore pixels_;
    LayerImageCache images_;
    EditorLayerView view_;
    EngineSessionHolder engine_;
    FfdBasisCache bases_;
    RuntimeModelBuilder models_;
    LiveRig rig_;
    EditorTicker ticker_;
    EditorContext context_;  // of the parts above, for those below
    LayerLifecycle lifecycle_;
    EngineCageFitter cageFitter_;
    CageRetrofitService cageRetrofit_;
    RemeshService remesh_;
    MeshLayerBuilder meshLayers_;
    LayerEditService layerEdits_;
    ToolManager tools_;
    CanvasPointerDispatcher pointer_;

    ListenerScope listeners_;
};

}  // namespace quillo
