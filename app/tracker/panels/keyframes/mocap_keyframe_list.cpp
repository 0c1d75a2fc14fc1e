/*
 * Turns the library's groups and keyframes into a flat list of rows and draws those through a lazy
 * list. The library and the id of the shown keyframe are watched, so a change to either builds the
 * panel again, while folding and renaming are the panel's own state and ask for a rebuild
 * themselves. A click goes through DeleteTargetService, which learns how to remove the keyframe
 * and calls back to show it. Callbacks hold ids and look the keyframe up again, because the
 * library may have changed since the row was built.
 */
#include "app/tracker/panels/keyframes/mocap_keyframe_list.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/expressions/mocap_keyframes.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/keyframes/shown_mocap_keyframe.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/row.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

MocapKeyframeList::MocapKeyframeList(EditorContext& session)
    : session_(session),
      library_(session.document.part<MocapLibrary>()),
      shown_(session.part<ShownMocapKeyframe>()) {}

/// Groups in their order with their members; then the keyframes that no group has.
std::vector<MocapKeyframeList::Row> MocapKeyframeList::rows() const {
    const TrackerDataSet& data = library_.data();
    std::vector<Row> rows;
    std::set<QString> grouped;
    // Members count as grouped before the fold is looked at; otherwise the keyframes of a folded
    // group would turn up again at the end. With keyframes a, b, c and a group g of b, the rows
    // are g, b, a, c, and with g folded g, a, c.
    for (const KeyframeGroup& group : data.groups) {
        rows.push_back({.group = group.id});
        grouped.insert(group.members.begin(), group.members.end());
        if (folded_.contains(group.id)) continue;
        for (const QString& member : group.members)
            if (findMocapKeyframe(library_, member)) rows.push_back({.keyframe = member, .level = 1});
    }
    for (const TrackedKeyframe& keyframe : data.keyframes)
        if (!grouped.contains(keyframe.id)) rows.push_back({.keyframe = keyframe.id});
    return rows;
}

View MocapKeyframeList::build() {
    watch(library_);
    watch(shown_.id);
    // The lazy list fetches rows by index after this method has returned, so rows_ has to stay as
    // it was when the count was given. The delete target reads it too.
    rows_ = rows();
    if (rows_.empty()) return view<KEmptyState>({.icon = "camera", .message = trackerMessages().nothingCapturedYet()});
    return view<LazyList>({.count = int(rows_.size()),
                           .rowHeight = appThemeTokensOf(this).sizes.row,
                           .row = [this](int row) { return rowView(rows_[std::size_t(row)]); }});
}

View MocapKeyframeList::rowView(const Row& row) {
    if (const KeyframeGroup* group = findKeyframeGroup(library_, row.group)) return groupRow(*group);
    const TrackedKeyframe* const keyframe = findMocapKeyframe(library_, row.keyframe);
    // A keyframe that has gone since the build gives an empty view.
    return keyframe ? keyframeRow(*keyframe, row.level) : View();
}

View MocapKeyframeList::groupRow(const KeyframeGroup& group) {
    const QString id = group.id;
    const auto toggle = [this, id] {
        // erase() gives the number of ids removed, so zero means that the group was open and is to
        // be folded now.
        if (!folded_.erase(id)) folded_.insert(id);
        requestRebuild();
    };
    return view<KRow>({.title = group.name,
                       .fold = folded_.contains(id) ? KRowFold::folded : KRowFold::open,
                       .trailing = {view<KCountBadge>({.count = int(group.members.size())})},
                       .heading = true,
                       .onTap = toggle,
                       .onContextMenu =
                           [this, id](QPoint at) {
                               // The empty row leaves renaming out of the menu. The remover holds
                               // the session and the id but not the panel, so it does not depend
                               // on the panel's life.
                               showMenu(at, {}, [&session = session_, id] { deleteKeyframeGroup(session, id); });
                           },
                       .onToggle = toggle})
        .key(id);
}

View MocapKeyframeList::keyframeRow(const TrackedKeyframe& keyframe, int level) {
    const QString id = keyframe.id;
    return view<KRow>({.title = keyframe.tracking.name,
                       .level = level,
                       .fold = level > 0 ? KRowFold::leaf : KRowFold::none,
                       .selected = shown_.id.value() == id,
                       .onTap = [this, id] { show(id); },
                       .onContextMenu =
                           [this, id](QPoint at) {
                               showMenu(at, id, [&session = session_, id] { deleteMocapKeyframe(session, id); });
                           },
                       .renaming = renamed_ == id,
                       .onRenameStart = [this, id] { rename(id); },
                       .onRenamed =
                           [this, id](const QString& name) {
                               // Editing ends first, whatever was typed; a blank name then leaves
                               // the old one in place.
                               rename(std::nullopt);
                               if (!name.trimmed().isEmpty()) renameMocapKeyframe(session_, id, name.trimmed());
                           }})
        .key(QStringLiteral("%1 %2").arg(level).arg(id));
}

void MocapKeyframeList::show(const QString& id) {
    const TrackedKeyframe* const keyframe = findMocapKeyframe(library_, id);
    if (!keyframe) return;
    // The target counts as highlighted while its keyframe is shown and has a row, so a folded
    // group shields its members from deletion. The last lambda refers to locals, so it may run
    // only during this call.
    session_.part<DeleteTargetService>().choose(
        {.list = listWithFocus(this),
         .isHighlighted =
             [this, id] {
                 return shown_.id.value() == id && std::ranges::find(rows_, id, &Row::keyframe) != rows_.end();
             },
         .remove = [&session = session_, id] { deleteMocapKeyframe(session, id); }},
        [&] { shown_.show(*keyframe); });
}

void MocapKeyframeList::showMenu(QPoint at, const QString& row, std::function<void()> remove) {
    std::vector<KMenuItem> items;
    if (!row.isEmpty())
        items.push_back({.label = commonMessages().rename(),
                         .shortcut = shown_.id.value() == row ? QStringLiteral("F2") : QString(),
                         .onTap = [this, row] { rename(row); }});
    items.push_back({.label = commonMessages().remove(), .tone = KRowActionTone::danger, .onTap = std::move(remove)});
    pushThemedPopupRoute(this, std::move(items), at);
}

// No value ends the renaming. Since renamed_ is not watched, the rebuild has to be requested.
void MocapKeyframeList::rename(std::optional<QString> row) {
    renamed_ = std::move(row);
    requestRebuild();
}

}  // namespace quillo
