#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/base/json_later.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

/// The pose keyframes of a document, a list for each pose layer. Tells its listeners once after each
/// operation that changed something.
///
/// Name a keyframe by its layer and its id across edits; undo puts other records under the same ids.
class PoseKeyframeStore : public ChangeNotifier {
public:
    using Lists = OrderedMap<int, std::vector<PoseKeyframe>>;

    const Lists& lists() const { return lists_; }
    const std::vector<PoseKeyframe>& keyframesOf(int poseLayerId) const;
    const PoseKeyframe* findById(int poseLayerId, const QString& keyframeId) const;
    /// The first keyframe whose direction lies nearer than the radius.
    const PoseKeyframe* findNear(int poseLayerId, QPointF direction, double radius) const;
    /// Two keyframes have to lie farther apart.
    static constexpr double kNear = 0.03;
    /// The one that keeps others from being added in this direction.
    const PoseKeyframe* findAt(int poseLayerId, QPointF direction) const { return findNear(poseLayerId, direction, kNear); }
    bool hasKeyframeNear(int poseLayerId, QPointF direction) const { return findAt(poseLayerId, direction) != nullptr; }
    /// The name for the layer's next keyframe.
    QString defaultName(int poseLayerId, const NumberedName& name) const;

    /// Rises with every change; changedAt() is the generation in which a layer's keyframes last changed.
    qint64 generation() const { return generation_; }
    qint64 changedAt(int poseLayerId) const { return changedAt_.valueOr(poseLayerId, 0); }

    void setKeyframes(int poseLayerId, std::vector<PoseKeyframe> keyframes);
    void add(int poseLayerId, PoseKeyframe keyframe);
    /// False for an index outside the list.
    bool replaceAt(int poseLayerId, int index, PoseKeyframe keyframe);
    std::optional<PoseKeyframe> removeAt(int poseLayerId, int index);
    /// Edits a keyframe in its place; false when it is gone. It keeps its id.
    bool update(int poseLayerId, const QString& keyframeId, const std::function<void(PoseKeyframe&)>& edit);
    /// Offers every keyframe to `edit`, which tells whether it changed it.
    void updateAll(const std::function<bool(int poseLayerId, PoseKeyframe&)>& edit);
    /// Sets what a child layer adds to the pose.
    bool setOverride(int poseLayerId, const QString& keyframeId, int childId, std::vector<QPointF> points);

    /// Forgets all other layers, as pose layers and as child layers.
    void retainLayers(const OrderedSet<int>& layerIds);
    void clear();

    /// By ascending layer id.
    Json toJson() const;
    LateJsonList toLateJson() const;
    /// Replaces everything. Throws JsonError, and changes nothing, when a part can't be read.
    void replaceFromJson(const Json& list);

private:
    void markChanged(const std::vector<int>& poseLayerIds);

    Lists lists_;
    qint64 generation_ = 0;
    OrderedMap<int, qint64> changedAt_;
};

/// The record of one pose layer: {"poseLayerId", "keyframes"}.
Json poseLayerKeyframesToJson(int poseLayerId, const std::vector<PoseKeyframe>& keyframes);

}  // namespace quillo
