#pragma once

namespace quillo {

class DocumentState;
struct AnimationClip;
struct ClipKey;

/// Gives the key the rig's present state, with the moment that is shown: the shape and the looks of the clip's own
/// layer, and of all layers that the artist has deformed. Head poses take no part.
void captureKeyState(DocumentState& document, ClipKey& key, const AnimationClip& clip);

}  // namespace quillo
