#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model.h"
#include "app/document/commands/document_command.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/document/model/layer_tree.h"
#include "app/rig/commands/changed_entries.h"
#include "app/rig/commands/stored_deltas.h"
#include "app/rig/model/cage.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/kernel/kernel_regions.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/own_shape.h"
#include "app/rig/model/poses/pose_keyframe_store.h"

namespace quillo {

class DocumentState;
class LiveMeshRecord;

/// Takes a layer, and what a group holds, out of a document with everything that is kept for it: pixels, mesh,
/// cages, keyframes, clips, physics, joints, bindings. Keeps it all, and puts it back as it was.
///
/// Who holds something else for a layer listens to LayerChanges::removed.
class LayerRemoval {
public:
    LayerRemoval(DocumentState& document, LayerPixelStore& pixels) : document_(document), pixels_(pixels) {}

    /// False when there is no such layer.
    bool remove(int layerId);
    /// Also selects the layer.
    void putBack();

    /// Of the latest remove().
    const OrderedSet<int>& layerIds() const { return layerIds_; }

private:
    struct LayerRecords {
        LayerPixelRecordPtr pixels;
        std::shared_ptr<LiveMeshRecord> mesh;
        std::vector<Cage> cages;
        PoseLayerRegistry::Departure departure;
        std::optional<PhysicsModel> physics;
        JointRigStore::ForgottenRigs joints;
        KernelRegionSet::LayerNodes regionNodes;
    };
    LayerRecords takeRecords(int layerId);
    void putRecords(int layerId, const LayerRecords& records);
    void takeMentions();
    void putMentions();

    DocumentState& document_;
    LayerPixelStore& pixels_;

    std::unique_ptr<LayerNode> layer_;  // while it is out of the document
    std::optional<int> parentId_;
    std::size_t index_ = 0;
    OrderedSet<int> layerIds_;
    std::map<int, LayerRecords> records_;

    // What other records said about the layers.
    ChangedEntries<QString, ExpressionKeyframe> expressions_;
    ChangedEntries<int, std::vector<PoseKeyframe>> poses_;
    ChangedEntries<int, std::vector<EyeKeyframe>> eyes_;
    ChangedEntries<int, std::vector<AnimationClip>> clips_;
    ChangedEntries<int, OrderedSet<int>> bindings_;
    std::vector<int> bindingOrder_;
    KeptShapes letGo_;  // of those that rode on nothing but the layers
    ChangedEntries<QString, LayerGroups::Group> groups_;
    ChangedEntries<int, OrderedSet<int>> unifiedMembers_;
    std::map<int, std::vector<StoredDeltas>> trackedShapes_;  // by layer
};

class DeleteLayerCommand final : public DocumentCommand {
public:
    DeleteLayerCommand(DocumentState& document, LayerPixelStore& pixels, int layerId)
        : removal_(document, pixels), layerId_(layerId) {}

    void apply() override { removal_.remove(layerId_); }
    void undo() override { removal_.putBack(); }
    OrderedSet<int> affectedLayerIds() const override { return removal_.layerIds(); }

private:
    LayerRemoval removal_;
    const int layerId_;
};

}  // namespace quillo
