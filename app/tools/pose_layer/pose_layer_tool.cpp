#include "app/tools/pose_layer/pose_layer_tool.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/tools/gizmos/gizmo_painter.h"
#include "app/tools/tool_manager.h"

namespace quillo {

namespace {

std::vector<int> selectedImages(const DocumentState& document) {
    std::vector<int> layers;
    for (const int id : document.selection.selectedIds())
        if (layerAs<ImageLayer>(document.layers.layerNodeById(id))) layers.push_back(id);
    return layers;
}

}  // namespace

PoseLayerTool::PoseLayerTool(EditorContext& context)
    : context_(context), selection_(context.document.selection.listen([this] { followSelection(); })) {}

PoseLayerForm& PoseLayerTool::form() {
    if (!form_) {
        form_ = std::make_unique<PoseLayerForm>(context_, context_.part<MeshLayerBuilder>(),
                                                [this] { context_.workspace.chooseTool(AppTool::select); });
        formChange_ = form_->listen([this] { notifyListeners(); });
    }
    return *form_;
}

/// Other layers have other sizes; what the artist has chosen already stays.
void PoseLayerTool::followSelection() {
    if (form_ && !form_->isBusy() && form_->spacing() == form_->settings().standard) {
        formChange_.reset();
        form_.reset();
    }
    if (isActive()) notifyListeners();
}

void PoseLayerTool::press(const CanvasPointer& pointer) {
    if (!pointer.keys.testFlag(Qt::ShiftModifier)) context_.part<ToolManager>().picker().selectAt(pointer.position, 1, true);
}

void PoseLayerTool::paint(QPainter& painter) {
    if (const std::vector<int> layers = selectedImages(context_.document); layers.size() >= 2)
        paintGatheredLayers(painter, context_, layers, form().spacing().padding);
}

void paintGatheredLayers(QPainter& painter, EditorContext& context, const std::vector<int>& layers, double band) {
    GizmoPainter gizmos(painter);
    QColor fill = gizmos.tokens().hitColor;
    fill.setAlphaF(float(gizmos.tokens().fillAlpha));
    for (const int id : layers) {
        const LayerNode* const layer = context.document.layers.layerNodeById(id);
        const QPainterPath* const shown = layer ? layer->outline() : nullptr;
        if (!shown) continue;
        const QPainterPath outline = shown->translated(context.document.layers.looks().offsetOf(id).value());
        painter.fillPath(outline, fill);
        if (band > 0) painter.strokePath(outline, QPen(fill, 2 * band, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        gizmos.stroke(outline, {.color = gizmos.tokens().hitColor});
    }
}

}  // namespace quillo
