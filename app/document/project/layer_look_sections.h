#pragma once

#include "app/base/json_fwd.h"

namespace quillo {

class DocumentState;

// How the layers look at this moment, by layer id. The readers throw JsonError.

Json layerAppearanceToJson(DocumentState& document);
void applyLayerAppearance(DocumentState& document, const Json& object);

Json layerTranslationsToJson(DocumentState& document);
void applyLayerTranslations(DocumentState& document, const Json& object);

}  // namespace quillo
