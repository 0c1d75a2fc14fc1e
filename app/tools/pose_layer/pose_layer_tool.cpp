/*
 * Keeps the form for a new pose layer in step with the selection, and paints the layers that would
 * be gathered. The form is made on first demand and dropped when the selection changes, unless it
 * is busy or its spacing differs from the standard; the next call of form() makes a fresh one.
 * Form changes are passed on to the tool's listeners, so whoever watches the tool needn't know
 * that the form was replaced.
 */
#include "app/tools/pose_layer/pose_layer_tool.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/tools/gizmos/gizmo_painter.h"
#include "app/tools/tool_manager.h"

namespace quillo {

namespace {

// Keeps the order of the selection and leaves out everything that is not an image layer.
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
    // A spacing set back to the standard counts as untouched. If the standard padding is 8, a form
    // at 8 is dropped, provided the other values are standard too, while one at 12 stays.
    if (form_ && !form_->isBusy() && form_->spacing() == form_->settings().standard) {
        // The subscription goes first, while the form it listens to still exists.
        formChange_.reset();
        form_.reset();
    }
    if (isActive()) notifyListeners();
}

// Presses with Shift are left out here because alsoSelects() lets those through to the usual
// selection; handling them twice could undo the choice.
void PoseLayerTool::press(const CanvasPointer& pointer) {
    if (!pointer.keys.testFlag(Qt::ShiftModifier)) context_.part<ToolManager>().picker().selectAt(pointer.position, 1, true);
}

// Nothing is painted for fewer than two images. The form's padding is the band, so the wash grows
// as that slider is moved.
void PoseLayerTool::paint(QPainter& painter) {
    if (const std::vector<int> layers = selectedImages(context_.document); layers.size() >= 2)
        paintGatheredLayers(painter, context_, layers, form().spacing().padding);
}

void paintGatheredLayers(QPainter& painter, EditorContext& context, const std::vector<int>& layers, double band) {
    GizmoPainter gizmos(painter);
    const QColor& color = gizmos.tokens().hitColor;
    std::vector<QPainterPath> outlines;
    for (const int id : layers) {
        const LayerNode* const layer = context.document.layers.layerNodeById(id);
        const QPainterPath* const shown = layer ? layer->outline() : nullptr;
        if (shown) outlines.push_back(shown->translated(context.document.layers.looks().offsetOf(id).value()));
    }

    // One wash for all: where many layers overlap, the drawing stays in sight.
    constexpr double kCoarse = 0.5;  // its edges lie under the outlines
    const QTransform view = painter.worldTransform();
    const QSize window = painter.window().size();
    QImage wash(window * kCoarse, QImage::Format_ARGB32_Premultiplied);
    wash.fill(Qt::transparent);
    QPainter on(&wash);
    // The view applies first and the halving second, so a point at (800, 600) in the window falls
    // on (400, 300) in the wash.
    on.setWorldTransform(view * QTransform::fromScale(kCoarse, kCoarse));
    for (const QPainterPath& outline : outlines) {
        on.fillPath(outline, color);
        // A pen is centred on its path, so it takes twice the band to reach that far outwards: a
        // band of 8 needs a width of 16. The inner half falls on the filled area.
        if (band > 0) on.strokePath(outline, QPen(color, 2 * band, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    // Painting on the image has to be finished before it is drawn from.
    on.end();
    {
        // Held for this block only, so the wash is faint and the outlines below are not. Drawing
        // the collected shapes once applies the opacity once, however many overlap. The wash is
        // already in window coordinates, hence the identity transform, and the view must be back
        // before the outlines are stroked.
        const auto faint = gizmos.faint(gizmos.tokens().fillAlpha);
        painter.setWorldTransform(QTransform());
        painter.drawImage(QRectF(QPointF(), window), wash);
        painter.setWorldTransform(view);
    }
    for (const QPainterPath& outline : outlines) gizmos.stroke(outline, {.color = color});
}

}  // namespace quillo
