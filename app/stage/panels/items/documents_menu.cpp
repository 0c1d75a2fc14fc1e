/*
 * Builds a menu with a marked row for an open document that has layers, two switches below it when
 * it stands on the stage, then rows for the remaining items and the two scene actions. Taps run
 * after the menu was built, so the callbacks hold ids or copies and look items up again. The scene
 * itself is held by reference and must outlive the menu.
 */
#include "app/stage/panels/items/documents_menu.h"

#include <set>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/stage/panels/items/scene_actions.h"
#include "app/stage/scene/stage_scene.h"

namespace quillo {

namespace {

constexpr QPointF kStep(80, 60);  // between documents that are put on the stage

void addSwitches(std::vector<KMenuItem>& menu, StageScene& scene, const StageItem& item) {
    // The pointer to member lets one closure serve both flags. The item may have been removed
    // since the menu was built, in which case the tap does nothing.
    const auto flip = [&scene, id = item.id()](bool StageItem::*flag) {
        return [&scene, id, flag] {
            StageItem* const changed = scene.item(id);
            if (!changed) return;
            changed->*flag = !(changed->*flag);
            scene.notifyListeners();
        };
    };
    menu.push_back({.label = trackerMessages().liveMocapDrive(), .marked = item.mocap, .onTap = flip(&StageItem::mocap)});
    menu.push_back({.label = editorMessages().hotkeys(), .marked = item.hotkeys, .onTap = flip(&StageItem::hotkeys)});
}

void toggle(StageScene& scene, const StageDocument& document) {
    // Tapping a document that is already on the stage takes it off; `session` must not be null.
    if (const StageItem* const shown = scene.itemFor(*document.session)) return scene.removeItem(shown->id());
    auto item = std::make_unique<StageSceneItem>(document);
    // Counted before the item is added: with two items present, the new one stands at (160, 120).
    item->position = kStep * double(scene.items().size());
    item->scale = fitCentered(scene.size(), item->documentSize()).scale;
    // A document that comes back gets the switches it had; without an earlier state the item keeps
    // its initial ones.
    if (const StageItemState* const before = scene.lastStateOf({.session = document.session})) {
        item->mocap = before->mocap;
        item->hotkeys = before->hotkeys;
    }
    const StageItem& added = scene.addItem(std::move(item));
    scene.placeItem(added.id(), added.transform());
    scene.selectItem(added.id());
}

}  // namespace

std::vector<KMenuItem> stageDocumentsMenu(StageScene& scene, QWidget* owner) {
    std::vector<KMenuItem> menu;
    std::set<const StageItem*> listed;
    for (const StageDocument& document : scene.documents()) {
        if (!document.session->context().document.layers.document()) continue;
        const StageItem* const item = scene.itemFor(*document.session);
        menu.push_back({.label = document.name(), .marked = item != nullptr, .onTap = [&scene, document] {
                            toggle(scene, document);
                        }});
        if (!item) continue;
        // Items of documents skipped above are not noted here, so the second loop still lists
        // them.
        listed.insert(item);
        addSwitches(menu, scene, *item);
    }
    for (const auto& item : scene.items()) {
        if (listed.contains(item.get())) continue;
        // No `onTap`, as there is no listed document to toggle; the row heads its two switches.
        menu.push_back({.label = item->name.value_or(item->label())});
        addSwitches(menu, scene, *item);
    }
    menu.push_back(menuSeparator());
    // Turns null when the owner is destroyed, which the action can still check after its file
    // picker.
    const QPointer<QWidget> dialogs(owner);
    menu.push_back({.label = stageMessages().saveSceneTitleDots(), .onTap = [&scene, dialogs] {
                        spawn(saveScene(scene, dialogs), "StageScene: save");
                    }});
    menu.push_back({.label = stageMessages().loadSceneTitleDots(), .onTap = [&scene, dialogs] {
                        spawn(openScene(scene, dialogs), "StageScene: open");
                    }});
    return menu;
}

}  // namespace quillo
