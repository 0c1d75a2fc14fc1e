/*
 * Shows the open document's layers as rows and turns clicks, drags and typed names into selection
 * changes and undoable commands. A build first works out the search filter and the rows, then
 * hands them to a list that asks for row views by index. Folding, search text and the last clicked
 * row live in memory shared with other panels of the session, while renaming, scrolling and the
 * filter belong to this panel. Two listeners keep it current: a changed tree drops the filter, and
 * a changed selection may unfold groups and scroll to a layer.
 */
#include "app/document/panels/layers/layers_panel.h"

#include <algorithm>

#include <QScopedValueRollback>

#include "app/document/clipboard/layer_edit_service.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/commands/reorder_layer_command.h"
#include "app/document/commands/set_layer_field_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_search.h"
#include "app/document/panels/layers/layer_chips.h"
#include "app/document/panels/layers/layer_menu.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/workspace_port.h"
#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/rig/commands/rename_link_group_command.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/group_rows.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

/// 0 for the plain rectangle that every layer begins with.
int trianglesOf(const LiveMeshRecord& mesh) {
    // Six indices are the two triangles of the rectangle and count as 0, so the mesh badge stays
    // inactive; nine indices give 9 / 3 = 3.
    constexpr std::size_t plainIndices = 6;
    return mesh.indices().size() > plainIndices ? int(mesh.indices().size() / 3) : 0;
}

}  // namespace

LayersPanel::LayersPanel(EditorContext& session)
    : session_(session), document_(session.document), memory_(session.part<LayersPanelMemory>()) {
    // Also while the panel is hidden: it unfolds what is chosen on the canvas.
    listeners_.listen(document_.selection, [this] { followSelection(); });
    // The filter was made from the tree as it was, so it goes first; updateRows then searches
    // again if there is still a query.
    listeners_.listen(document_.layers, [this] {
        filter_.reset();
        followTree();
        requestRebuild();
    });
    // The tree goes before the selection: for a new document followTree clears the open layers,
    // which would undo what followSelection has just unfolded.
    followTree();
    followSelection();
    revealed_ = document_.selection.firstId();
}

LayersPanel::~LayersPanel() = default;

// ---- What it shows ----

View LayersPanel::build() {
    // Without a document it stops before updateRows, which dereferences the document when there is
    // a query. The rows must be made before list() is called, since that reads both rows_ and
    // filter_.
    const DocumentMessages say = documentMessages();
    if (!document_.layers.document())
        return view<KEmptyState>({.icon = "layers", .message = say.noDocumentOpenSentence()});
    watch(document_.meshes);
    watch(document_.part<LayerGroups>());
    watch(document_.part<PoseBindings>().changed());
    watch(memory_.search);
    watch(session_.workspace);
    updateRows();
    return column({
        view<KSegmentedChoice<LayersView>>(
            {.segments = {{.value = LayersView::psd, .label = say.psdLayers()},
                          {.value = LayersView::editorGroups, .label = say.editorGroups()}},
             .value = memory_.view,
             .onChanged =
                 [this](LayersView chosen) {
                     // The view is a plain field that nothing watches, unlike the search text, so
                     // the rebuild has to be requested here.
                     memory_.view = chosen;
                     requestRebuild();
                 }}),
        view<KSearchField>({.text = memory_.search,
                            .hint = say.searchLayers(),
                            .hairline = true,
                            .onSubmit = [this](const QString&) { selectBestMatch(); }}),
        list().expand(),
    });
}

View LayersPanel::list() {
    const DocumentMessages say = documentMessages();
    // An unset filter means that no search is on; a set but empty one means that the search found
    // nothing.
    if (filter_ && filter_->empty())
        return view<KEmptyState>({.icon = "search", .message = say.noLayersMatchQuery(memory_.search.text().trimmed())});
    if (rows_.empty() && memory_.view == LayersView::editorGroups)
        return view<KEmptyState>({.icon = "layers", .message = say.noEditorGroupsYetSelectLayersAnd()});
    std::optional<int> reveal;
    // Taking the value out makes the scroll happen once. If it stayed, each later rebuild would
    // pull the list back to this layer.
    if (const auto layer = std::exchange(revealed_, std::nullopt)) {
        // A layer can have several rows, and the first one wins. A layer without a row, such as
        // one in a folded group, leaves the scroll position alone and is not tried again.
        const auto row =
            std::find_if(rows_.begin(), rows_.end(), [&](const LayerRow& each) { return each.layer == layer; });
        if (row != rows_.end()) reveal = int(row - rows_.begin());
    }
    return view<LazyList>({.count = int(rows_.size()),
                           .rowHeight = appThemeTokensOf(this).sizes.rowCompact,
                           .row = [this](int index) { return rowView(rows_[std::size_t(index)]); },
                           .reveal = reveal})
        .key(memory_.view);
}

// Brings filter_ and rows_ up to date with the query, the view and the open groups. The search
// runs again only when the trimmed query differs from filteredBy_ or the filter was dropped, so a
// rebuild for another reason, or a space typed after the word, reuses the last result.
void LayersPanel::updateRows() {
    const QString query = memory_.search.text().trimmed();
    const bool hasEnded = query.isEmpty() && !filteredBy_.isEmpty();
    // When a search is cleared the full list returns and the selected layer may be far off, so it
    // is scrolled to. Going from "lock" to an empty field with layer 3 selected sets revealed_ to
    // 3; a rebuild with no search before it sets nothing.
    if (hasEnded && !document_.selection.selectedIds().empty()) revealed_ = document_.selection.selectedIds().front();
    if (query.isEmpty()) filter_.reset();
    else if (!filter_ || filteredBy_ != query) filter_ = searchFilter(query, document_.layers.document()->rootLayers);
    filteredBy_ = query;
    rows_ = memory_.view == LayersView::psd ? treeRows(document_, memory_.openLayers, filter_)
                                     : editorGroupRows(document_, memory_.openGroups, filter_);
}

View LayersPanel::rowView(const LayerRow& row) {
    if (row.kind == LayerRow::Kind::heading)
        return view<KGroupHeaderRow>({.title = row.title, .count = int(row.members.size())});
    if (row.kind == LayerRow::Kind::editorGroup) return groupRow(row);
    // The row holds just an id, so the layer is looked up afresh; one that is gone leaves an empty
    // space instead of a null dereference.
    const LayerNode* layer = document_.layers.layerNodeById(row.layer);
    return layer ? layerRow(row, *layer) : space(0);
}

// Two identities are in use here. The id names the layer, and what is done with it (hiding,
// renaming, folding) shows in all the layer's rows; the key names this one row, so that a click or
// an open name field belongs to a single place even when the layer is listed several times.
View LayersPanel::layerRow(const LayerRow& row, const LayerNode& layer) {
    const DocumentMessages say = documentMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const int id = row.layer;
    const std::size_t key = row.key;
    // The look's flag decides, with the layer's own isVisible as the fallback, and watching it
    // lets the eye follow an undo too.
    const bool visible = watch(document_.layers.looks().flagOf(id, layer.isVisible)).value();
    const bool folds = row.fold == KRowFold::open || row.fold == KRowFold::folded;
    const bool isGroup = layer.kind() == LayerKind::group;
    return view<KRow>({
                          .title = layer.name,
                          .level = row.level,
                          .fold = row.fold,
                          .leading = {view<KIconButton>({.icon = visible ? Icon("eye") : Icon("eye-off"),
                                                         .tooltip = visible ? commonMessages().visible() : say.hidden(),
                                                         .size = KIconSize::small,
                                                         .color = theme.colors.textMuted,
                                                         .onTap = [this, id] { toggleVisible(id); }})},
                          .trailing = badges(layer),
                          .density = KRowDensity::compact,
                          .selected = document_.selection.contains(id),
                          .heading = folds,
                          .faint = !visible,
                          .onTap = [this, key](Qt::KeyboardModifiers held) { clickRow(key, held); },
                          .onContextMenu = isGroup ? Callback<void(QPoint)>()
                                                   : [this, id, key](QPoint global) { showLayerMenu(id, key, global); },
                          .onToggle = !folds ? Callback<void()>()
                                             : [this, id] {
                                                   auto& open = memory_.openLayers;
                                                   // insert reports false when the id was already
                                                   // there, which means the row was open and has to be
                                                   // folded.
                                                   if (!open.insert(id).second) open.erase(id);
                                                   requestRebuild();
                                               },
                          .renaming = renamedRow_ == key,
                          .onRenameStart =
                              [this, key] {
                                  renamedRow_ = key;
                                  requestRebuild();
                              },
                          .keepsF2 = !renameKey(session_).isEmpty(),
                          .onRenamed = [this, id](const QString& name) { renameLayer(id, name); },
                          .dragging = {.id = memory_.view == LayersView::psd ? std::optional<std::int64_t>(id)
                                                                            : std::nullopt,
                                       .kind = "layer",
                                       .accepts =
                                           [this, id](std::int64_t dragged, KRowDrop place) {
                                               // Dropping into a row is refused, so a drag can
                                               // reorder siblings but not put a layer in another
                                               // group.
                                               return place != KRowDrop::into && canMoveBeside(int(dragged), id);
                                           },
                                       .onDrop =
                                           [this, id](std::int64_t dragged, KRowDrop place) {
                                               moveBeside(int(dragged), id, place);
                                           }},
                      })
        .key(key);
}

/// The letters at the end of a layer's row: its kind, and whether it has a mesh and is clipped.
Views LayersPanel::badges(const LayerNode& layer) {
    if (layer.kind() == LayerKind::group) return {};
    const DocumentMessages say = documentMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    const int id = layer.id;

    int triangles = 0;
    if (const auto mesh = document_.meshes.of(id)) {
        // The count is kept so that the watcher below can tell a new mesh from moved vertices:
        // only a different count changes the badge and is worth a rebuild.
        triangles = shownTriangles_[id] = trianglesOf(*mesh);
        // Its vertices move with every frame of a live model.
        watch(*mesh, [this, id, mesh = mesh.get()] {
            if (shownTriangles_[id] != trianglesOf(*mesh)) requestRebuild();
        });
    }
    // Clip targets are read for image layers alone; a target stored for another kind leaves its
    // badge at "not clipped".
    const std::vector<int> targets = layer.kind() == LayerKind::image
                                         ? watch(document_.layers.looks().clipTargetsOf(id)).value()
                                         : std::vector<int>();
    return {layerKindChip(layer, theme),
            view<KLetterBadge>({.label = QStringLiteral("M"),
                                .color = theme.colors.layerMesh,
                                .active = triangles > 0,
                                .tooltip = triangles > 0 ? canvasMessages().adaptiveMeshTrianglesTris(triangles)
                                                         : canvasMessages().defaultMesh4PointRectangleRightClick()}),
            view<KLetterBadge>(
                {.label = QStringLiteral("C"),
                 .color = theme.colors.layerClip,
                 .active = !targets.empty(),
                 .tooltip = targets.empty() ? say.notClipped() : say.clippedToLayer(layerNames(document_, targets))})};
}

View LayersPanel::groupRow(const LayerRow& row) {
    const QString group = row.group;
    // all_of is true for an empty range, so without the first test a group with no members would
    // look selected.
    const bool selected =
        !row.members.empty() && std::all_of(row.members.begin(), row.members.end(),
                                            [this](int layer) { return document_.selection.contains(layer); });
    return view<KRow>({
                          .title = row.title,
                          .fold = row.fold,
                          .trailing = {view<KCountBadge>({.count = int(row.members.size())})},
                          .density = KRowDensity::compact,
                          .selected = selected,
                          .heading = true,
                          .onTap = [this, members = row.members] { selectMembers(members); },
                          .onContextMenu =
                              [this, group, selected](QPoint global) { showGroupMenu(group, selected, global); },
                          .onToggle =
                              [this, group] {
                                  if (!memory_.openGroups.insert(group).second) memory_.openGroups.erase(group);
                                  requestRebuild();
                              },
                          .renaming = renamedGroup_ == group,
                          .onRenameStart =
                              [this, group] {
                                  renamedGroup_ = group;
                                  requestRebuild();
                              },
                          .keepsF2 = !renameKey(session_).isEmpty(),
                          .onRenamed = [this, group](const QString& name) { renameGroup(group, name); },
                      })
        .key(group);
}

// ---- What is done to rows ----

void LayersPanel::clickRow(std::size_t key, Qt::KeyboardModifiers held) {
    std::vector<int> layers;
    std::vector<std::size_t> keys;
    for (const LayerRow& row : rows_) {
        if (row.kind != LayerRow::Kind::layer) continue;
        layers.push_back(row.layer);
        keys.push_back(row.key);
    }
    // Gives keys.size() for a key that is not listed. For the clicked row that ends the click; for
    // the remembered one, whose row may have been folded away since, it is passed on to selectRow
    // as it is.
    const auto indexOf = [&](std::size_t key) { return std::size_t(std::ranges::find(keys, key) - keys.begin()); };
    const std::size_t clicked = indexOf(key);
    if (clicked == keys.size()) return;
    // A search can show a layer whose group is folded. Unfolding the group now keeps the row in
    // sight once the search is cleared.
    if (!memory_.search.text().trimmed().isEmpty()) unfoldTo(layers[clicked]);
    const SelectionKeys how{.range = held.testFlag(Qt::ShiftModifier),
                            .toggle = bool(held & (Qt::ControlModifier | Qt::MetaModifier))};
    selectHere([&] { selectRow(document_.selection, layers, clicked, indexOf(memory_.clickedRow), how); });
    // A Shift click leaves the starting row alone, so the next Shift click measures its range from
    // the same place.
    if (!how.range) memory_.clickedRow = key;
}

/// From now on the Delete key means layers, or what a tool has selected.
void LayersPanel::selectHere(const std::function<void()>& select) {
    // While this is set followSelection redraws but neither scrolls nor unfolds, so the list does
    // not jump under the pointer. The flag falls back when the function returns, and callers pass
    // lambdas that capture locals by reference, so the selecting has to happen within this call.
    const QScopedValueRollback here(selectingHere_, true);
    session_.part<DeleteTargetService>().choose(
        {.list = listWithFocus(this),
         .isHighlighted = [&selection = document_.selection] { return !selection.selectedIds().empty(); },
         .remove = [&session = session_] { session.part<LayerEditService>().deleteSelection(); }},
        select);
}

// A group without members skips the first step and hands over an empty set.
void LayersPanel::selectMembers(const std::vector<int>& members) {
    selectHere([&] {
        if (!members.empty()) document_.selection.select(members.front());
        document_.selection.setAll(OrderedSet<int>(members.begin(), members.end()));
    });
}

void LayersPanel::toggleVisible(int layer) {
    // A look with no value for visibility counts as visible, so the first click hides the layer.
    const bool visible = lookOfLayer(document_, layer).visible.value_or(true);
    session_.commands.push(std::make_unique<LayerLookCommand>(document_, layer, LayerLookValues{.visible = !visible}));
}

// The name field is closed first, whatever comes of the name. A blank name, an unchanged one or a
// layer that is gone then pushes no command, which keeps empty steps out of the undo list.
void LayersPanel::renameLayer(int layer, const QString& name) {
    renamedRow_.reset();
    requestRebuild();
    const LayerNode* node = document_.layers.layerNodeById(layer);
    if (!node || name.trimmed().isEmpty() || name == node->name) return;
    session_.commands.push(std::make_unique<RenameLayerCommand>(document_, layer, name));
}

// A blank name brings the group's usual one back.
void LayersPanel::renameGroup(const QString& group, const QString& name) {
    renamedGroup_.reset();
    requestRebuild();
    // The name is compared with the title in the row, which may be the usual one, so leaving the
    // field untouched does not store that title as a name.
    if (name == editorGroupTitle(document_, group)) return;
    session_.commands.push(std::make_unique<RenameLinkGroupCommand>(document_, group, name));
}

bool LayersPanel::canMoveBeside(int layer, int sibling) const {
    LayerDocument* tree = document_.layers.document();
    // Two layers count as neighbours when the lookup gives the same list of siblings for both,
    // that is, when they share a parent.
    return tree && layer != sibling && findLayer(*tree, layer).siblings == findLayer(*tree, sibling).siblings;
}

// Turns "before or after that row" into an index for the command. Checking again first also
// guarantees that there is a document to dereference.
void LayersPanel::moveBeside(int layer, int sibling, KRowDrop place) {
    if (!canMoveBeside(layer, sibling)) return;
    LayerDocument& tree = *document_.layers.document();
    const int from = int(findLayer(tree, layer).index);
    int to = int(findLayer(tree, sibling).index) + (place == KRowDrop::after ? 1 : 0);
    // Moving index 0 to after index 2 gives 3, then 2, as the others have shifted down by one.
    // Moving index 0 to before index 1 gives 1, then 0, which is where it was, so nothing is
    // pushed.
    if (from < to) --to;  // the layer leaves its old place first
    if (from != to) session_.commands.push(std::make_unique<ReorderLayerCommand>(document_, layer, from, to));
}

void LayersPanel::showLayerMenu(int layer, std::size_t key, QPoint global) {
    // What the menu does is done to what is selected.
    if (!document_.selection.contains(layer)) clickRow(key, {});
    const auto rename = [this, key] {
        renamedRow_ = key;
        requestRebuild();
    };
    pushThemedPopupRoute(this, layerMenu(session_, layer, rename), global);
}

void LayersPanel::showGroupMenu(const QString& group, bool isHighlighted, QPoint global) {
    const auto rename = [this, group] {
        renamedGroup_ = group;
        requestRebuild();
    };
    // The key is shown just for a highlighted group, since pressing it would not rename any other.
    const QString shortcut = isHighlighted ? renameKey(session_) : QString();  // it means the highlighted row
    pushThemedPopupRoute(this, {{.label = commonMessages().rename(), .shortcut = shortcut, .onTap = rename}}, global);
}

// ---- What it unfolds ----

void LayersPanel::selectBestMatch() {
    if (!document_.layers.document()) return;
    const auto matches =
        searchLayers(memory_.search.text().trimmed(), searchEntries(document_.layers.document()->rootLayers));
    if (matches.empty()) return;
    const int layer = matches.front().entry.id;
    unfoldTo(layer);
    revealed_ = layer;
    selectHere([&] { document_.selection.select(layer); });
}

void LayersPanel::unfoldTo(int layer) {
    // Groups are only added, so what the artist has open stays open.
    for (const int group : groupsAbove(document_, layer)) memory_.openLayers.insert(group);
}

// Keeps two records of the selection. The shared one tells whether some panel has already unfolded
// for it, the panel's own whether this one has drawn it. A second panel therefore still redraws
// and scrolls, but does not reopen a group folded since.
void LayersPanel::followSelection() {
    const OrderedSet<int>& selected = document_.selection.selectedIds();
    // This comes before the early return below, so the shared record is current even when this
    // panel has nothing new to draw.
    const bool isFollowed = std::exchange(memory_.followedSelection, selected) == selected;
    if (std::exchange(shownSelection_, selected) == selected) return;  // points of a layer are selected in it too
    requestRebuild();
    if (selectingHere_ || selected.empty()) return;
    revealed_ = selected.front();
    if (isFollowed) return;
    for (const int layer : selected) {
        // A selected group is opened itself, besides the groups above it.
        if (layerAs<GroupLayer>(document_.layers.layerNodeById(layer))) memory_.openLayers.insert(layer);
        unfoldTo(layer);
    }
}

// Another document shows all its groups unfolded.
void LayersPanel::followTree() {
    // The revision is shared, so of two panels the first to notice a new document resets the
    // folding and the other leaves it as it is. Edits that keep the revision keep the folding too.
    if (std::exchange(memory_.treeRevision, document_.layers.documentRevision()) == document_.layers.documentRevision())
        return;
    memory_.openLayers.clear();
    memory_.openGroups.clear();
    renamedRow_.reset();
    renamedGroup_.reset();
    if (const LayerDocument* tree = document_.layers.document()) {
        forEachLayer(tree->rootLayers, [this](const LayerNode& layer) {
            // Groups start open; other layers that can unfold, such as pose layers, start folded.
            if (layer.kind() == LayerKind::group) memory_.openLayers.insert(layer.id);
        });
    }
}

}  // namespace quillo
