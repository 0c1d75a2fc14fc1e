#pragma once

#include <functional>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include <QRectF>

#include "app/animation/model/physics_model.h"
#include "app/base/change_notifier.h"
#include "app/document/model/point_refs.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class DocumentState;
class LayerSelection;
class MeshStore;
class PhysicsModelStore;
struct EditorContext;

/// What the artist works on in a soft body: a node, by its id, or a point of a cage that may carry one.
using PhysicsFocus = std::variant<int, CageHandleRef>;

/// Edits the soft body of the layer selected first: `session.part<PhysicsEditor>()`. Each edit is one undo step; live ones
/// go on until they are committed.
class PhysicsEditor final : public ChangeNotifier, public EditorPart {
public:
    explicit PhysicsEditor(EditorContext& session);

    std::optional<int> layer() const;
    /// Null for a layer without one.
    const PhysicsModel* model() const;
    PhysicsParams params() const;  // those of the model, or the usual ones

    // ---- What is selected ----

    /// The focused item as long as it is selected, else the first one that is.
    std::optional<PhysicsFocus> focus() const;
    std::optional<int> focusedNodeIndex() const;
    const PhysicsNode* focusedNode() const;
    std::optional<CageHandleRef> focusedHandle() const;
    /// Ascending; nodes that belong to a selected cage point count too.
    std::vector<int> selectedNodeIndices() const;
    bool isSelected(const PhysicsFocus& item) const;

    /// Selects it alone; with `toggle` adds it, or takes it away.
    void select(const PhysicsFocus& item, bool toggle = false);
    void focusOn(const PhysicsFocus& item);  // which is selected already
    void clearSelection();
    void selectWithin(const QRectF& document);  // adds to the selection

    // ---- Where things are ----

    std::optional<CageHandleRef> handleRefAt(const CageNodeRef& point) const;
    /// Where a cage point was put, or where the preview has it now; in the pixels of `layer`.
    std::optional<QPointF> handlePointInLayer(const CageHandleRef& handle, int layer) const;
    std::optional<QPointF> handlePosition(const CageHandleRef& handle, int layer) const;
    QPointF nodePosition(const PhysicsModel& model, int index) const;

    // ---- Edits ----

    void addNode(QPointF document);
    /// False when no node was selected.
    bool removeSelectedNodes();
    /// Puts nodes onto the selected cage points, or takes them away.
    void setPhysicsOnHandles(bool on);

    /// While it is on, cage points are bound to the focused node, or set free.
    bool isBinding() const { return isBinding_; }
    void toggleBindMode();
    void toggleBinding(const CageHandleRef& handle);

    enum class Change { live, whole };
    void applyParams(const PhysicsParams& params, Change change = Change::live);
    void applyToSelectedNodes(const std::function<void(PhysicsNode&)>& edit, Change change = Change::live);
    void setOwnSettings(bool on);

    /// Moves nodes, by their ids, to these points of the layer, and hangs them on the cage points near them now. Live.
    void moveNodes(std::span<const std::pair<int, QPointF>> places);

    // Live edits become one undo step, or none.
    void beginEdit();
    void commitEdit();
    void revertEdit();

    void reset() override;
    void dispose() override;

private:
    struct OpenEdit {
        int layer;
        std::optional<PhysicsModel> before;
        std::optional<std::vector<QPointF>> leads{};  // of dragged nodes: how far the preview had moved them
    };

    std::optional<CageNodeRef> pointOf(const CageHandleRef& handle) const;
    void pushEdit(std::function<void(PhysicsModel&)> edit);
    QPointF placeOf(const PhysicsNode& node, int layer) const;  // where it hangs, when nothing swings
    void anchor(PhysicsNode& node, int layer, QPointF place) const;
    std::vector<int> neighboursOf(const CageHandleRef& handle) const;

    EditorContext& session_;
    DocumentState& document_;
    LayerSelection& selection_;
    MeshStore& cages_;
    PhysicsModelStore& models_;

    std::optional<PhysicsFocus> focus_;
    bool isBinding_ = false;
    std::optional<OpenEdit> edit_;
    ListenerScope listeners_;
};

}  // namespace quillo
