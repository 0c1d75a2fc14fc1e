#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QPointF>

namespace quillo {

class DocumentCommand;
class DocumentState;
struct EditorContext;

// Keys take layers as they look. What was sculpted on a turned head is only a departure from the pose until then.

/// Makes it part of the layer's shape, which is given. Only within the two below can it be undone.
std::vector<QPointF> takeDeparture(EditorContext& session, int layer);

using KeyEdit = std::function<std::unique_ptr<DocumentCommand>()>;
/// The edit that `key` makes with what it does to the shapes of these layers, to be pushed. Null for no edit.
std::unique_ptr<DocumentCommand> keyShapes(EditorContext& session, const std::vector<int>& layers, const KeyEdit& key);
/// The same for a key that takes the whole rig.
std::unique_ptr<DocumentCommand> keyRig(EditorContext& session, const KeyEdit& key);

/// The edit that `key` makes, to be pushed, with what it does to the departures of all layers. Null for no edit.
std::unique_ptr<DocumentCommand> withDepartures(DocumentState& document, const KeyEdit& key);

}  // namespace quillo
