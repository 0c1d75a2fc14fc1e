/*
 * Writes a layer's present look into expressions. teachLook() does so for expressions that don't
 * know the layer yet and gives back their ids, by which an undo can take the entries out again;
 * ensureBase() lends captureLook() to the list that makes the base expression.
 */
#include "app/rig/commands/capture_look.h"

#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

void captureLook(DocumentState& document, int layer, LayerAppearance& appearance) {
    const LayerLookValues look = lookOfLayer(document, layer);
    // Missing values are stored as full opacity, visible and normal, so the layer has an entry in
    // each of the three.
    appearance.opacity.set(layer, look.opacity.value_or(1));
    appearance.visibility.set(layer, look.visible.value_or(true));
    appearance.blendMode.set(layer, look.blendMode.value_or(LayerBlendMode::normal));
}

void captureLook(DocumentState& document, int layer, ExpressionKeyframe& expression) {
    captureLook(document, layer, expression.appearance);
    expression.clipTargets.set(layer, lookOfLayer(document, layer).clipTargets.value_or(std::vector<int>()));
}

OrderedSet<QString> teachLook(DocumentState& document, int layer) {
    OrderedSet<QString> taught;
    auto& expressions = document.part<ExpressionList>();
    for (const QString& id : expressions.ids()) {
        // An entry for visibility tells that the expression knows the layer, as captureLook()
        // always sets one. Such an expression keeps its look.
        if (expressions.findById(id)->appearance.visibility.get(layer)) continue;
        taught.insert(id);
        expressions.update(id, [&](ExpressionKeyframe& expression) { captureLook(document, layer, expression); });
    }
    expressions.ensureBaseDeltas(document.part<MeshStore>(), document.layers);  // transitions begin at them
    return taught;
}

std::optional<QString> ensureBase(DocumentState& document) {
    return document.part<ExpressionList>().ensureBase(
        document.part<MeshStore>(), document.layers,
        [&](int layer, ExpressionKeyframe& base) { captureLook(document, layer, base); });
}

}  // namespace quillo
