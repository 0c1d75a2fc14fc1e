/*
 * Turns the present looks and offsets of the layers into JSON objects keyed by layer id, and puts
 * such objects back into an open document. Writing walks the layer tree and leaves out what has
 * its default; reading changes just the values that an entry holds and passes over layers that the
 * document lacks. The layers must therefore be in place before either reader runs.
 */
#include "app/document/project/layer_look_sections.h"

#include "app/base/json_points.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/rig/model/common/layer_values.h"

namespace quillo {

namespace {

/// Groups are only written when something about them was changed.
bool hasOwnLook(const LayerNode& layer, const LayerLookValues& look) {
    // Compares the present look with the node's own fields. Light and clip targets have no such
    // field here, so they are held against lit and an empty list.
    return look.visible != layer.isVisible || look.opacity != layer.opacity || look.blendMode != layer.blendMode() ||
           look.lightMode != LayerLight::lit || !look.clipTargets->empty();
}

// A known name gives its mode and an unknown one gives lit. False means off, while other values,
// such as true, keep the present mode.
LayerLight lightModeFromJson(const Json& value, LayerLight present) {
    if (value.is_string())
        return enumFromName<LayerLight>(value.get_ref<const std::string&>()).value_or(LayerLight::lit);
    return value == Json(false) ? LayerLight::off : present;
}

void applyTransform(DocumentState& document, LayerNode& layer, const JsonRecord& entry) {
    const auto numberOf = [&](const char* key) -> std::optional<double> {
        const Json* value = entry.value(key);
        return value && value->is_number() ? std::optional(value->get<double>()) : std::nullopt;
    };
    const auto scale = numberOf("s"), scaleY = numberOf("sy"), rotation = numberOf("rot");
    // Without a number to apply, the vertices needn't be worked out again.
    if (!scale && !scaleY && !rotation) return;
    if (scale) layer.scale = *scale;
    if (scaleY) layer.scaleY = *scaleY;
    if (rotation) layer.rotation = *rotation;
    applyVertexList(document, layer.id);
}

void applyEntry(DocumentState& document, LayerNode& layer, const Json& json) {
    const JsonRecord entry(json);
    LayerLookValues look;
    if (const Json* opacity = entry.value("o"); opacity && opacity->is_number()) look.opacity = opacity->get<double>();
    if (const Json* visible = entry.value("v"); visible && visible->is_boolean()) look.visible = visible->get<bool>();
    // A name that isn't known becomes normal, but a value that isn't text leaves the blend mode as
    // it is.
    if (const Json* blend = entry.value("b"); blend && blend->is_string())
        look.blendMode = entry.choice("b", LayerBlendMode::normal);
    if (const Json* light = entry.value("l"))
        look.lightMode = lightModeFromJson(*light, document.layers.looks().lightModeOf(layer.id).value());
    if (const Json* clip = entry.value("c")) {
        // One target may be written as a bare number: 7 reads as a list holding 7. An empty array
        // clears the targets, and other kinds of value change nothing.
        if (clip->is_number_integer()) look.clipTargets = {readJson<int>(*clip)};
        if (clip->is_array()) look.clipTargets = readJson<std::vector<int>>(*clip);
    }
    setLayerLook(document, layer.id, look);
    applyTransform(document, layer, entry);
}

}  // namespace

Json layerAppearanceToJson(DocumentState& document) {
    Json object = Json::object();
    if (!document.layers.document()) return object;
    forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) {
        const LayerLookValues look = lookOfLayer(document, layer.id);
        // Other kinds of layer are written even when nothing was changed. The test document's eye
        // gets "o" 0.7, "v" false and "c" with 2 and 7, but no "l", because its light is lit.
        if (layer.kind() == LayerKind::group && !hasOwnLook(layer, look)) return;
        Json& entry = object[std::to_string(layer.id)];
        entry["o"] = *look.opacity;
        entry["v"] = *look.visible;
        entry["b"] = *look.blendMode;
        if (!look.clipTargets->empty()) entry["c"] = *look.clipTargets;
        if (look.lightMode != LayerLight::lit) entry["l"] = *look.lightMode;
    });
    return object;
}

void applyLayerAppearance(DocumentState& document, const Json& object) {
    if (!object.is_object()) throwJsonType("an object", object);
    for (const auto& [key, value] : object.items()) {
        const auto id = idFromKey(key);
        // A key that is no id, or the id of a layer that isn't there, is skipped before its value
        // is looked at.
        if (LayerNode* layer = id ? document.layers.layerNodeById(*id) : nullptr) applyEntry(document, *layer, value);
    }
}

Json layerTranslationsToJson(DocumentState& document) {
    Json object = Json::object();
    if (!document.layers.document()) return object;
    forEachLayer(document.layers.document()->rootLayers, [&](const LayerNode& layer) {
        if (layer.kind() == LayerKind::group) return;  // it moves nothing
        const QPointF offset = document.layers.looks().offsetOf(layer.id).value();
        if (offset.x() != 0 || offset.y() != 0) object[std::to_string(layer.id)] = pointToJson(offset);
    });
    return object;
}

void applyLayerTranslations(DocumentState& document, const Json& object) {
    if (!object.is_object()) throwJsonType("an object", object);
    for (const auto& [key, value] : object.items()) {
        // Read before the layer is looked up, so a malformed point throws even when its layer is
        // missing.
        const auto offset = readJson<QPointF>(value);
        if (const int id = layerIdFromKey(key); document.layers.layerNodeById(id))
            document.layers.looks().offsetOf(id).set(offset);
    }
}

}  // namespace quillo
