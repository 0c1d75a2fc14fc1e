#pragma once

#include <functional>
#include <span>

#include "app/base/change_notifier.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

/// The eye keyframes of a document, a list for each eye layer. Tells its listeners once after each
/// operation that changed something.
class EyeKeyframeStore : public ChangeNotifier {
public:
    using Lists = OrderedMap<int, std::vector<EyeKeyframe>>;

    const Lists& lists() const { return lists_; }
    const std::vector<EyeKeyframe>& keyframesOf(int layerId) const;
    const EyeKeyframe* findById(int layerId, const QString& keyframeId) const;
    /// The layers that have eye keyframes.
    std::vector<int> eyeKeyframeLayerIds() const;

    /// Rises with every change.
    qint64 generation() const { return generation_; }

    void setKeyframes(int layerId, std::vector<EyeKeyframe> keyframes);
    void add(int layerId, EyeKeyframe keyframe);
    bool remove(int layerId, const QString& keyframeId);
    /// Edits a keyframe in its place; false when it is gone. It keeps its id.
    bool update(int layerId, const QString& keyframeId, const std::function<void(EyeKeyframe&)>& edit);
    /// The layer's cage got more points: lists that fitted it before, with `count` deltas, get these too.
    void extendDeltas(int layerId, int count, std::span<const QPointF> points);

    void restore(Lists lists);
    void retainLayers(const OrderedSet<int>& layerIds);
    void clear();

    /// By ascending layer id, without empty lists.
    Json toJson() const;
    /// Replaces everything. Throws JsonError, and changes nothing, when a part can't be read.
    void replaceFromJson(const Json& list);

private:
    void tellOfChange() {
        ++generation_;
        notifyListeners();
    }

    Lists lists_;
    qint64 generation_ = 0;
};

}  // namespace quillo
