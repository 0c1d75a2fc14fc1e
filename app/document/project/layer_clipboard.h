#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "app/animation/model/clips/animation_clip.h"
#include "app/base/json.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/layer_pixel_store.h"
#include "app/rig/model/cage.h"
#include "app/rig/model/expressions/expression_keyframe.h"
#include "app/rig/model/poses/pose_keyframe.h"

namespace quillo {

class CommandStack;
class DocumentState;

/// One layer with what belongs to it alone, independent of the document that it was copied from.
struct LayerSnapshot {
    struct Mesh {
        double width = 0;
        double height = 0;
        std::vector<float> vertices{};
        std::vector<float> uvs{};
        std::vector<std::uint16_t> indices{};
        std::vector<float> restVertices{};
    };

    Json node{};  // without the children of a group
    LayerLookValues look{};
    QPointF offset{};
    LayerPixelRecordPtr pixels{};  // shared: pixels never change
    std::optional<Mesh> mesh{};
    std::optional<Cage> cage{};
};

struct CopiedLayer {
    int id = 0;
    std::optional<int> parentId{};  // none for the top layer of the copy
    std::size_t index = 0;          // among its siblings
    LayerSnapshot snapshot{};
};

/// What ties the copied layers together, or belongs to none but them. Everything names layers by their old ids.
struct CopiedRig {
    std::vector<std::pair<int, int>> bindings{};  // child layer, pose layer
    LayerDeltas unkeyedShapes{};                  // of pose layers: what is in none of their keyframes
    OrderedMap<int, std::vector<PoseKeyframe>> poseKeyframes{};
    std::vector<ExpressionKeyframe> expressions{};
    std::vector<AnimationClip> clips{};
};

/// What the artist copied or cut last. One for the whole app: it goes from document to document.
struct LayerClipboard {
    /// A layer, then what it holds; or several layers side by side that the rig ties together.
    std::vector<CopiedLayer> layers{};
    bool isOneTree = true;
    CopiedRig rig{};
    /// What stays behind, in the artist's words: physics, joints, eye keyframes, and what ties the copied layers to
    /// others, such as expressions that move both.
    std::vector<QString> skipped{};

    bool isEmpty() const { return layers.empty(); }
};

/// A layer with what it holds; of a unified image or a pose layer, also the layers that depend on it. Empty when
/// there is no such layer.
LayerClipboard copyLayer(DocumentState& document, const LayerPixelStore& pixels, int layer);

/// Copies the primary selected layer with what it holds, and removes it as one undoable edit. False, and an untouched
/// clipboard, when there is none.
bool cutSelectedLayer(DocumentState& document, LayerPixelStore& pixels, CommandStack& commands,
                      LayerClipboard& clipboard);

/// Puts copies into the open document, with ids and rig records of their own, and selects the first. Each paste of one
/// clipboard is independent of the others. Gives the new layers, a group before what it holds; none without an open
/// document. PasteLayersCommand makes an undo step of it.
std::vector<int> pasteLayerClipboard(DocumentState& document, LayerPixelStore& pixels, const LayerClipboard& clipboard);

}  // namespace quillo
