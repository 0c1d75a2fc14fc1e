/*
 * Builds a card that shows the scale and rotation of the first selected layer, read only. It
 * watches the selection and the layers, and formats the values anew in each build.
 */
#include "app/tools/transform/transform_section.h"

#include <cmath>
#include <numbers>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/tools/settings/tool_rows.h"
#include "app/ui/kit/tool_card.h"

namespace quillo {

View TransformSection::build() {
    watch(session_.document.selection);
    watch(session_.document.layers);
    // The id may belong to no layer; then both rows keep the dash and the hint is left out.
    const std::optional<int> selected = session_.document.selection.firstId();
    const LayerNode* const layer = selected ? session_.document.layers.layerNodeById(*selected) : nullptr;
    QString size = QStringLiteral("-"), turn = size;
    if (layer) {
        size = QString::number(layer->scale * 100, 'f', 0) + u'%';
        // Rounds in tenths of a degree: half of pi gives 900, shown as 90.0°. A tiny turn to the
        // left rounds to negative zero, which the next line replaces so that no "-0.0" appears.
        const double tenths = std::round(layer->rotation * 1800 / std::numbers::pi);
        turn = QString::number(tenths == 0 ? 0 : tenths / 10, 'f', 1) + u'°';
    }
    const QString title = canvasMessages().transform();
    return view<KToolCard>(
        {.title = title,
         .key = "transform",
         .sections = {toolSection({.title = title,
                                   .width = KToolWidth::narrow,
                                   .content = column({valueRow(this, commonMessages().size(), size),
                                                      valueRow(this, canvasMessages().rotation(), turn),
                                                      when(layer, [&] {
                                                          return hintRow(this, canvasMessages().transformMovesTheLayerInEveryPose());
                                                      })}),
                                   .rows = true})}});
}

}  // namespace quillo
