/*
 * Describes an imported document, or an error, as JSON text for the app. documentToJson() goes
 * through the root layers and layerToJson() calls itself for the children, so nesting and order
 * stay as they are in the records. The pixels themselves are left out.
 */
#include "native/imaging/import/metadata_text.h"

#include <nlohmann/json.hpp>

namespace Vantor::Psd {

nlohmann::json documentToJson(const PsdDocument& document) {
    nlohmann::json layers = nlohmann::json::array();
    for (const PsdLayerInfo& layer : document.rootLayers) layers.push_back(layerToJson(layer));
    return {{"width", document.width}, {"height", document.height}, {"rootLayers", std::move(layers)}};
}

nlohmann::json layerToJson(const PsdLayerInfo& layer) {
    // Made an array from the start, because a layer without children would otherwise get null
    // instead of [].
    nlohmann::json children = nlohmann::json::array();
    for (const PsdLayerInfo& child : layer.children) children.push_back(layerToJson(child));
    return {
        {"id", layer.id},
        {"name", layer.name},
        {"x", layer.x},
        {"y", layer.y},
        {"width", layer.width},
        {"height", layer.height},
        {"isVisible", layer.isVisible},
        {"opacity", layer.opacity},
        {"blendMode", layer.blendMode},
        {"hasPixelData", layer.hasPixelData},
        {"isGroup", layer.isGroup},
        {"isClipped", layer.isClipped},
        {"downsampleFactor", layer.downsampleFactor},
        {"children", std::move(children)},
    };
}

std::string documentText(const PsdDocument& document) { return documentToJson(document).dump(2); }

std::string errorText(std::string_view message) {
    const nlohmann::json error = {{"error", true}, {"message", message}};
    // The default handling would throw on invalid UTF-8, and loadPsdMetadataJson() calls this
    // while it is already handling an exception.
    return error.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

}  // namespace Vantor::Psd
