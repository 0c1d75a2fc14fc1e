#pragma once

#include <unordered_map>
#include <unordered_set>

#include "app/base/enum_names.h"
#include "app/base/ordered_set.h"
#include "app/document/panels/layers/layer_rows.h"
#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

struct EditorContext;
class LayerNode;

QUILLO_ENUM_AS(LayersView, "_LayerView", psd, editorGroups)

/// How the artist left the layers panel. It outlives the panel, which ends when its dock is folded or shows another
/// one, and is shared by the panel in the dock and the one in a window of its own: `session.part<LayersPanelMemory>()`.
struct LayersPanelMemory {
    explicit LayersPanelMemory(EditorContext&) {}

    LayersView view = LayersView::psd;
    TextController search;
    std::unordered_set<int> openLayers;
    std::unordered_set<QString> openGroups;
    OrderedSet<int> followedSelection;  // unfolded for it
    std::size_t clickedRow = 0;         // its key; Shift selects the rows from there
    int treeRevision = -1;
};

/// Lists the layers of the open document: as its tree, or by the groups in which the artist keeps them together.
class LayersPanel final : public Panel {
public:
    explicit LayersPanel(EditorContext& session);
    ~LayersPanel() override;

protected:
    View build() override;
    void hideEvent(QHideEvent*) override { requestRebuild(); }  // the other one may fold and search meanwhile

private:
    View list();
    View rowView(const LayerRow& row);
    View layerRow(const LayerRow& row, const LayerNode& layer);
    Views badges(const LayerNode& layer);
    View groupRow(const LayerRow& row);
    void updateRows();

    // What is done to rows.
    void clickRow(std::size_t key, Qt::KeyboardModifiers held);
    void selectMembers(const std::vector<int>& members);
    void selectHere(const std::function<void()>& select);
    void toggleVisible(int layer);
    void renameLayer(int layer, const QString& name);
    void renameGroup(const QString& group, const QString& name);
    void showLayerMenu(int layer, std::size_t key, QPoint global);
    void showGroupMenu(const QString& group, bool isHighlighted, QPoint global);
    bool canMoveBeside(int layer, int sibling) const;
    void moveBeside(int layer, int sibling, KRowDrop place);

    void selectBestMatch();
    void unfoldTo(int layer);
    void followSelection();
    void followTree();

    EditorContext& session_;
    DocumentState& document_;
    LayersPanelMemory& memory_;

    std::optional<std::size_t> renamedRow_;  // its key
    std::optional<QString> renamedGroup_;

    OrderedSet<int> shownSelection_;
    LayerRows rows_;      // of the last build
    LayerFilter filter_;  // for this search, and until the tree changes
    QString filteredBy_;
    std::unordered_map<int, int> shownTriangles_;
    std::optional<int> revealed_;  // to be scrolled to by the next build
    bool selectingHere_ = false;  // the selection changes by a click on a row
    ListenerScope listeners_;
};

}  // namespace quillo
