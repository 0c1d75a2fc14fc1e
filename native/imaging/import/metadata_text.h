#pragma once

#include <string>
#include <string_view>

#include <nlohmann/json_fwd.hpp>

#include "native/imaging/import/psd_document.h"

namespace Vantor::Psd {

// The app reads these texts; their keys are written in alphabetical order.
nlohmann::json documentToJson(const PsdDocument& document);
nlohmann::json layerToJson(const PsdLayerInfo& layer);

// Indented by two spaces.
std::string documentText(const PsdDocument& document);
// One line. Invalid UTF-8 in the message is replaced.
std::string errorText(std::string_view message);

}  // namespace Vantor::Psd
