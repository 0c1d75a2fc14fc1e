#pragma once

#include <functional>

#include "app/animation/model/clips/animation_clip.h"
#include "app/base/change_notifier.h"
#include "app/base/json_later.h"

namespace quillo {

/// The clips of a document, each with its layer. Tells its listeners once after each operation that
/// changed something.
///
/// Hold the ids of clips and keys across edits, not the pointers given here: undo puts other clips
/// under the same ids.
class ClipStore : public ChangeNotifier {
public:
    using ClipsByLayer = OrderedMap<int, std::vector<AnimationClip>>;

    const ClipsByLayer& clipsByLayer() const { return clips_; }
    const std::vector<AnimationClip>& clipsOfLayer(int layerId) const;
    /// Layer after layer.
    std::vector<const AnimationClip*> allClips() const;
    std::vector<const AnimationClip*> clipsTouchingLayer(int layerId) const;
    const AnimationClip* findById(const QString& clipId) const;

    void add(AnimationClip clip);
    bool remove(const QString& clipId);
    /// Edits a clip in its place; false when it is gone. It stays with its layer and its id.
    bool update(const QString& clipId, const std::function<void(AnimationClip&)>& edit);
    /// Offers every key to `edit`, which tells whether it changed it.
    void updateKeys(const std::function<bool(AnimationClip&, ClipKey&)>& edit);

    /// For undo: `store.restore(saved)` after `const auto saved = store.clipsByLayer()`.
    void restore(ClipsByLayer clips);
    void clear() { restore({}); }

    /// Drops the clips of all other layers, and what the remaining clips do to such.
    void pruneLayers(const OrderedSet<int>& layerIds);

    /// By ascending layer id, in the order of each layer's clips.
    Json toJson() const;
    LateJsonList toLateJson() const;
    /// Replaces every clip. Throws JsonError, and changes nothing, when one can't be read.
    void replaceFromJson(const Json& list);

private:
    ClipsByLayer clips_;
};

}  // namespace quillo
