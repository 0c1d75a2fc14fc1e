/*
 * Shows the stage's items and their layers as a foldable, searchable list and carries out what is
 * done to them there. A build flattens the items into `lines_`, plain records of ids, levels and
 * folds; the lazy list later turns a record into a row and looks the item and its layer up again.
 * Taps change the scene, the stage or a document, which the panel watches, and so lead to the next
 * build. Folding is the panel's own state and asks for a rebuild itself.
 */
#include "app/stage/panels/items/stage_items_panel.h"

#include "app/base/shell_enums.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_look_command.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_search.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/layer_view_source.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/stage/panels/items/documents_menu.h"
#include "app/stage/panels/items/scene_actions.h"
#include "app/stage/scene/stage_scene.h"
#include "app/stage/service/stage_service.h"
#include "app/ui/dialogs/file_picker.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/dialog.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

/// Of a layer, or of the item itself.
quint64 foldKey(qint64 item, std::optional<int> layer) {
    // The item takes the bits from 33 up, the layer bits 1 to 32, and bit 0 is set for a layer, so
    // that layer 0 differs from the item itself. Item 3 alone gives 25769803776 and its layer 5
    // gives 25769803787. The cast to `quint32` keeps a negative layer id from spilling into the
    // item's bits. Item ids must stay below 2^31 for the keys to remain distinct.
    return quint64(item) << 33 | (layer ? quint64(quint32(*layer)) << 1 | 1 : 0);
}

LayerLight nextLight(LayerLight light) {
    switch (light) {
        case LayerLight::lit: return LayerLight::flat;
        case LayerLight::flat: return LayerLight::off;
        case LayerLight::off: return LayerLight::lit;
    }
    // Reached by a value outside the enumerators; it starts the cycle anew.
    return LayerLight::lit;
}

}  // namespace

View StageItemsPanel::build() {
    // The rows come from the scene, the action that removes the video from the stage settings, the
    // shortcut hints from the keys and the filter from the search text. A source that is read in a
    // build but not watched would leave the panel showing old values.
    watch(scene_);
    watch(stage_);
    watch(keys_);
    watch(search_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const bool isEmpty = scene_.items().empty();
    return column({actions(),
                   view<KSearchField>({.text = search_,
                                       .hint = documentMessages().searchLayers(),
                                       .hairline = true,
                                       .trailing = {view<KIconButton>(
                                           {.icon = "monitor",
                                            .tooltip = stageMessages().documentsOnTheStage(),
                                            .size = KIconSize::small,
                                            .color = isEmpty ? theme.colors.textMuted : theme.colors.textPrimary,
                                            .onTap =
                                                [this] {
                                                    // Built at the tap and not with the panel, so its
                                                    // marks show the scene as it is at that moment.
                                                    pushThemedPopupRoute(this, stageDocumentsMenu(scene_, this), QCursor::pos());
                                                }})}}),
                   list().expand()});
}

View StageItemsPanel::actions() {
    const StageMessages say = stageMessages();
    const auto run = [](auto task, const char* what) { spawn(std::move(task), what); };
    std::vector<KStripAction> media{
        {.label = say.loadImage(), .onTap = [this, run] { run(addPicture(), "StageItemsPanel: picture"); }},
        {.label = say.loadVideo(), .onTap = [this, run] { run(chooseVideo(), "StageItemsPanel: video"); }}};
    // The strip has a third action while a backdrop video is set; watching `stage_` in `build`
    // brings it and takes it away.
    if (stage_.settings().backgroundVideo)
        media.push_back({.label = say.removeVideo(), .onTap = [this] { stage_.setBackdropVideo(std::nullopt); }});
    return column(
        {view<KActionStrip>(
             {.actions = {{.label = say.saveScene(),
                           .onTap = [this, run] { run(quillo::saveScene(scene_, this), "StageScene: save"); }},
                          {.label = say.loadScene(),
                           .onTap = [this, run] { run(quillo::openScene(scene_, this), "StageScene: open"); }}}}),
         view<KActionStrip>({.actions = std::move(media)})});
}

// ---- The list ----

View StageItemsPanel::list() {
    // Comes before the query is looked at: an empty stage shows its own message even with text in
    // the search field.
    if (scene_.items().empty()) return view<KEmptyState>({.icon = "monitor", .message = stageMessages().nothingOnTheScene()});
    const QString query = search_.text().trimmed();
    // A member and not a local, because the row callback below reads it by index after this method
    // has returned.
    lines_.clear();
    for (const auto& item : scene_.items()) {
        const auto* const rig = dynamic_cast<const StageSceneItem*>(item.get());
        // The layers of an open rig can change without a change to the scene, so they are watched
        // separately.
        if (rig && rig->isOpen()) watch(rig->context().document.layers);
        if (query.isEmpty()) {
            addLines(*item, nullptr);
        } else if (const LayerDocument* const tree = item->layerTree()) {
            // Searches the layers and not the item's own name. While there is a query, an item
            // without a matching layer, or without a layer tree, has no line at all.
            const std::unordered_set<int> matches = searchFilter(query, tree->rootLayers);
            if (!matches.empty()) addLines(*item, &matches);
        }
    }
    if (lines_.empty())
        return view<KEmptyState>({.icon = "search", .message = documentMessages().noLayersMatchQuery(query)});
    // The count and the callback rely on the same `lines_`. Shortening it anywhere but in a build
    // would leave the count too large and the index out of range.
    return view<LazyList>({.count = int(lines_.size()),
                           .rowHeight = appThemeTokensOf(this).sizes.rowCompact,
                           .row = [this](int index) { return lineView(lines_[std::size_t(index)]); }});
}

/// `shown` are the layers that match the search, whose groups all stand open; null shows every layer.
void StageItemsPanel::addLines(const StageItem& item, const std::unordered_set<int>* shown) {
    // `folded_` holds the exceptions: what is not in it stands open. A search opens the groups
    // without touching the set, so the earlier folds are back once the query is cleared.
    const auto foldOf = [&](std::optional<int> layer) {
        return shown || !folded_.contains(foldKey(item.id(), layer)) ? KRowFold::open : KRowFold::folded;
    };
    lines_.push_back({.item = item.id(), .fold = foldOf(std::nullopt)});
    // A lambda cannot name itself, so it is handed to itself as `self` for the descent into
    // groups.
    const auto add = [&](const auto& self, const LayerList& layers, int level) -> void {
        for (const auto& layer : layers) {
            // Skips the subtree too, so `shown` has to contain the groups above a match for that
            // match to be reached.
            if (shown && !shown->contains(layer->id)) continue;
            const auto* const group = layerAs<GroupLayer>(layer.get());
            const KRowFold fold = group ? foldOf(layer->id) : KRowFold::leaf;
            lines_.push_back({item.id(), layer->id, level, fold});
            // Only a group can be `open` here, other layers being `leaf`, so `group` is not null.
            if (fold == KRowFold::open) self(self, group->children, level + 1);
        }
    };
    const LayerDocument* const tree = item.layerTree();
    // `back()` is the item's own line, pushed at the top of this method; no line may be added
    // between the two. Root layers start at level 1, one step in from the item at level 0.
    if (tree && lines_.back().fold == KRowFold::open) add(add, tree->rootLayers, 1);
}

View StageItemsPanel::lineView(const Line& line) {
    // Line records hold ids, so an item or layer removed since the last build is simply not found
    // and gives an empty view instead of a dangling pointer.
    StageItem* const item = scene_.item(line.item);
    if (!item) return space(0);
    if (!line.layer) return itemRow(line, *item);
    const LayerViewSource* const source = item->source();
    const LayerNode* const layer = source ? source->layerById(*line.layer) : nullptr;
    return layer ? layerRow(line, *item, *layer) : space(0);
}

void StageItemsPanel::toggleFold(const Line& line) {
    const quint64 key = foldKey(line.item, line.layer);
    // `insert` reports false when the key was already there, so the same call tells folding from
    // unfolding. The set is not watched, hence the explicit rebuild.
    if (!folded_.insert(key).second) folded_.erase(key);
    requestRebuild();
}

/// What covers another item is moved behind it with them.
QString StageItemsPanel::keysOfOrder() const {
    const SettingsMessages say = settingsMessages();
    QString text;
    for (const auto& [action, title] : {std::pair(AppAction::layerUp, say.actionLayerUp()),
                                        std::pair(AppAction::layerDown, say.actionLayerDown())}) {
        // A binding of the stage mode wins over a global one; an action with neither adds no text.
        const KeyChord* chord = keys_.bindingsFor(modeName(AppMode::stage)).get(action);
        if (!chord) chord = keys_.globalBindings().get(action);
        // Begins with a line break, because `itemRow` appends the result to the item's name in the
        // tooltip.
        if (chord) text += QStringLiteral("\n%1: %2").arg(title, chord->label());
    }
    return text;
}

View StageItemsPanel::itemRow(const Line& line, StageItem& item) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const StageMessages say = stageMessages();
    const qint64 id = item.id();
    // Holds the id and not the item, which may be removed before the row is built again.
    const auto toggleVisible = [this, id] {
        StageItem* const changed = scene_.item(id);
        if (!changed) return;
        changed->visible = !changed->visible;
        scene_.notifyListeners();
    };
    const QString name = item.name.value_or(item.label());
    // The key comes from the item and not from the row's index, so the row keeps its identity when
    // lines above it fold or disappear. Its fold button and its tap are separate: one changes
    // `folded_`, the other the scene's selection.
    return view<KRow>({.title = name,
                       .fold = line.fold,
                       .leading = {view<KIconButton>({.icon = item.visible ? Icon("eye") : Icon("eye-off"),
                                                      .tooltip = item.visible ? say.shownOnStage() : say.hiddenOnStage(),
                                                      .size = KIconSize::small,
                                                      .color = theme.colors.textMuted,
                                                      .onTap = toggleVisible})},
                       .density = KRowDensity::compact,
                       .selected = scene_.selected() == &item,
                       .heading = true,
                       .faint = !item.visible,
                       .tooltip = name + keysOfOrder(),
                       .onTap = [this, id] { scene_.selectItem(id); },
                       .onContextMenu = [this, id](QPoint at) { showMenu(id, at); },
                       .onToggle = [this, line] { toggleFold(line); }})
        .key(qint64(foldKey(id, std::nullopt)));
}

View StageItemsPanel::layerRow(const Line& line, StageItem& item, const LayerNode& layer) {
    const qint64 key = qint64(foldKey(line.item, line.layer));
    // Groups get a fold and no light button, so light is set layer by layer.
    if (line.fold != KRowFold::leaf)
        return view<KRow>({.title = layer.name,
                           .level = line.level,
                           .fold = line.fold,
                           .density = KRowDensity::compact,
                           .heading = true,
                           .onToggle = [this, line] { toggleFold(line); }})
            .key(key);
    // `source()` is not null here, since `lineView` found the layer through it. Watching the mode
    // itself builds the panel again when it changes.
    const LayerLight light = watch(item.source()->layerLightingMode(layer.id)).value();
    return view<KRow>({.title = layer.name,
                       .level = line.level,
                       .fold = line.fold,
                       .leading = {lightButton(item, layer.id, light)},
                       .density = KRowDensity::compact,
                       .faint = light == LayerLight::off})
        .key(key);
}

View StageItemsPanel::lightButton(StageItem& item, int layer, LayerLight light) {
    const StageMessages say = stageMessages();
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Two flags settle three cases: what is neither lit nor off is flat.
    const bool isLit = light == LayerLight::lit, isOff = light == LayerLight::off;
    return view<KIconButton>({.icon = isLit ? Icon("sun") : isOff ? Icon("circle-slash") : Icon("circle"),
                              .tooltip = isLit   ? say.litWithItsDepth()
                                         : isOff ? say.outOfTheLight()
                                                 : say.litFlatTheLightWithoutTheNormals(),
                              .size = KIconSize::small,
                              .color = isLit ? theme.colors.warning : theme.colors.textMuted,
                              .onTap = [this, id = item.id(), layer] { changeLight(id, layer); }});
}

// ---- What is done to items ----

/// The artist's documents remember it, and undo it; a runtime model only shows it.
void StageItemsPanel::changeLight(qint64 id, int layer) {
    StageItem* const item = scene_.item(id);
    // The row may be older than the scene, so the item, its source and the layer are checked again
    // before anything is changed.
    if (!item || !item->source() || !item->source()->layerById(layer)) return;
    // Follows from the current mode and not from the one drawn, so two quick taps on a lit layer
    // lead to flat and then off.
    const LayerLight next = nextLight(item->source()->layerLightingMode(layer).value());
    if (const auto* const rig = dynamic_cast<StageSceneItem*>(item)) {
        EditorContext& session = rig->context();
        // Goes through the document's command stack instead of setting the mode directly; without
        // a command the change could not be undone.
        session.commands.push(std::make_unique<LayerLookCommand>(session.document, layer, LayerLookValues{.lightMode = next}));
    } else {
        item->source()->layerLightingMode(layer).set(next);
    }
}

void StageItemsPanel::showMenu(qint64 id, QPoint at) {
    std::vector<KMenuItem> menu{
        {.label = commonMessages().renameDots(), .onTap = [this, id] { spawn(rename(id), "StageItemsPanel: rename"); }},
        {.label = stageMessages().removeFromScene(), .onTap = [this, id] { scene_.removeItem(id); }}};
    pushThemedPopupRoute(this, std::move(menu), at);
}

Task<> StageItemsPanel::rename(qint64 id) {
    // Valid up to the wait below. The item may be removed while the dialog is open, so it is
    // looked up again by id afterwards.
    const StageItem* const item = scene_.item(id);
    if (!item) co_return;
    const QString title = stageMessages().sceneItem(), before = item->name.value_or(item->label());
    const std::optional<QString> name = co_await askText(this, title, before);
    StageItem* const renamed = name ? scene_.item(id) : nullptr;
    // A cancelled dialog, a removed item and an empty text leave everything as it was.
    if (!renamed || name->isEmpty()) co_return;
    renamed->name = *name;
    scene_.notifyListeners();
}

// ---- Pictures and films ----

Task<> StageItemsPanel::addPicture() {
    const QStringList extensions{QStringLiteral("png"), QStringLiteral("jpg"), QStringLiteral("jpeg"), QStringLiteral("webp")};
    // Taken from the panel before the first wait, since the panel may be destroyed while the
    // picker is open; nothing after that point may touch `this`. The scene has to outlive the
    // coroutine.
    StageScene& scene = scene_;
    const OpenFiles open = openFiles_;
    const QString title = stageMessages().loadImage();
    const QString path = co_await pickFile(extensions, title);
    if (path.isEmpty()) co_return;
    const QStringList paths{path};
    co_await open(paths);
    for (const StageDocument& document : scene.documents()) {
        // Being the current document is not enough: if the picture did not open, that is still the
        // earlier document, and the path tells them apart. In that case nothing is put on the
        // stage.
        if (document.session != scene.currentDocument() ||
            document.session->context().document.part<DocumentFileState>().artworkPath != path)
            continue;
        scene.addDocument(document);
        // Done after the item exists; the lights panels take the selected item as their target.
        if (const StageItem* const picture = scene.itemFor(*document.session)) scene.selectItem(picture->id());
    }
}

Task<> StageItemsPanel::chooseVideo() {
    const QStringList extensions{QStringLiteral("mp4"), QStringLiteral("mov"), QStringLiteral("webm"),
                                 QStringLiteral("mkv"), QStringLiteral("avi"), QStringLiteral("m4v")};
    // Taken before the wait as in `addPicture`, so the panel may go meanwhile. An empty path
    // leaves the present video in place.
    StageService& stage = stage_;
    const QString title = stageMessages().loadVideo();
    const QString path = co_await pickFile(extensions, title);
    if (!path.isEmpty()) stage.setBackdropVideo(path);
}

}  // namespace quillo
