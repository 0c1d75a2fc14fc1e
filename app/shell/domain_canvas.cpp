#include "app/engine/context/editor_context.h"
#include "app/shell/docks/panel_table.h"
#include "app/shell/domains.h"
#include "app/shell/service_locator.h"
#include "app/tools/brush/brush_section.h"
#include "app/tools/brush/ffd_brush_tool.h"
#include "app/tools/cage/cage_builder_tool.h"
#include "app/tools/cage/cage_section.h"
#include "app/tools/joints/joint_chain_tool.h"
#include "app/tools/joints/joint_section.h"
#include "app/tools/lattice/lattice_section.h"
#include "app/tools/lattice/lattice_warp_tool.h"
#include "app/tools/mesh/mesh_section.h"
#include "app/tools/mesh/mesh_tool.h"
#include "app/tools/pose_layer/pose_layer_section.h"
#include "app/tools/pose_layer/pose_layer_tool.h"
#include "app/tools/select/layer_move_tool.h"
#include "app/tools/select/marquee_select_tool.h"
#include "app/tools/tool_manager.h"
#include "app/tools/transform/transform_section.h"
#include "app/tools/transform/transform_tool.h"

namespace quillo {

namespace {

/// The tool's settings find it as `session.part<Tool>()`.
template <class Tool>
void addTool(EditorContext& session, AppTool name, bool isOverlay = false) {
    auto tool = std::make_unique<Tool>(session);
    session.parts.lend(*tool);
    auto& tools = session.part<ToolManager>();
    isOverlay ? tools.addOverlay(name, std::move(tool)) : tools.add(name, std::move(tool));
}

void addCanvasTools(EditorContext& session) {
    auto& tools = session.part<ToolManager>();
    tools.setRestingTools(std::make_unique<LayerMoveTool>(session, tools.picker()),
                          std::make_unique<MarqueeSelectTool>(session, tools.picker()));
    constexpr bool kOverlay = true;  // its points can be dragged while no tool is chosen
    addTool<CageBuilderTool>(session, AppTool::ffd, kOverlay);
    addTool<JointChainTool>(session, AppTool::rotation, kOverlay);
    addTool<FfdBrushTool>(session, AppTool::inverseBrush);
    addTool<LatticeWarpTool>(session, AppTool::lattice);
    addTool<PoseLayerTool>(session, AppTool::poseSelect);
    addTool<TransformTool>(session, AppTool::move);
    addTool<MeshTool>(session, AppTool::mesh);
}

void addCanvasPanels(ServiceLocator&, PanelTable& panels) {
    panels.addToolSettings<CageSection>(AppTool::ffd);
    panels.addToolSettings<BrushSection>(AppTool::inverseBrush);
    panels.addToolSettings<LatticeSection>(AppTool::lattice);
    panels.addToolSettings<JointSection>(AppTool::rotation);
    panels.addToolSettings<PoseLayerSection>(AppTool::poseSelect);
    panels.addToolSettings<TransformSection>(AppTool::move);
    panels.addToolSettings<MeshSection>(AppTool::mesh);
}

}  // namespace

const Domain kCanvasDomain{.addPanels = addCanvasPanels, .beginSession = addCanvasTools};

}  // namespace quillo
