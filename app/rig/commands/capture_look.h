#pragma once

#include <optional>

#include <QString>

#include "app/base/ordered_set.h"

namespace quillo {

class DocumentState;
struct ExpressionKeyframe;
struct LayerAppearance;

/// Keeps how a layer looks at this moment.
void captureLook(DocumentState& document, int layer, LayerAppearance& appearance);
/// The same with what the layer is clipped to.
void captureLook(DocumentState& document, int layer, ExpressionKeyframe& expression);
/// Tells the expressions that were made before the layer got its cage how it looks now. Otherwise the first one that
/// hides or shows it would do so for good. Gives their ids.
OrderedSet<QString> teachLook(DocumentState& document, int layer);

/// ExpressionList::ensureBase() with the looks of this moment.
std::optional<QString> ensureBase(DocumentState& document);

}  // namespace quillo
