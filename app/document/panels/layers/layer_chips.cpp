/*
 * Gives layers their short texts for lists and panels: the name of a kind, a letter badge in the
 * kind's colour, and the joined names of several layers.
 */
#include "app/document/panels/layers/layer_chips.h"

#include "app/document/model/document_state.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/ui/kit/badges.h"

namespace quillo {

QString layerKindName(LayerKind kind) {
    const DocumentMessages say = documentMessages();
    switch (kind) {
        case LayerKind::image: return say.imageLayer();
        case LayerKind::group: return commonMessages().group();
        case LayerKind::unifiedImage: return say.unifiedLayer();
        case LayerKind::pose: return say.poseLayer();
    }
    // Reached only by a value that is none of the enumerators; a new kind needs a case here and in
    // layerKindChip.
    return {};
}

View layerKindChip(const LayerNode& layer, const ThemeTokens& theme) {
    const auto chip = [&](const char* letter, const QColor& color) {
        return view<KLetterBadge>(
            {.label = QLatin1String(letter), .color = color, .active = true, .tooltip = layerKindName(layer.kind())});
    };
    switch (layer.kind()) {
        case LayerKind::group: return {};
        case LayerKind::pose: return chip("P", theme.colors.layerPose);
        case LayerKind::unifiedImage: return chip("U", theme.colors.layerUnified);
        // Images leave the switch for the return below, which also serves as the fallback.
        case LayerKind::image: break;
    }
    return chip("I", theme.colors.layerImage);
}

QString layerNames(const DocumentState& document, const std::vector<int>& layers) {
    QStringList names;
    for (const int id : layers) {
        const LayerNode* layer = document.layers.layerNodeById(id);
        // An id without a node still shows, as "#7" for 7, so the count of entries matches the
        // ids.
        names << (layer ? layer->name : QStringLiteral("#%1").arg(id));
    }
    return names.join(QStringLiteral(", "));
}

}  // namespace quillo
