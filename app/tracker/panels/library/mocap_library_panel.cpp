/*
 * Shows either the takes or the snapshots of the library, filtered by the search text. Each build
 * fills rows_ with places in the library's list, and the lazy list turns them into rows when it
 * needs them. A click makes the row the delete target and hands its take or snapshot to
 * MocapController, whose watched state then rebuilds the panel with the new selection. Takes are
 * known by their id, snapshots by their index.
 */
#include "app/tracker/panels/library/mocap_library_panel.h"

#include <cmath>
#include <numeric>

#include "app/document/model/document_state.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/row.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/kit/text_field.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/lazy_list.h"

namespace quillo {

namespace {

// Indices start at 0 but titles at 1, so an unlabelled snapshot at index 1 is called frame 2.
QString snapshotTitle(const TrackerFrame& snapshot, std::size_t index) {
    return snapshot.label ? *snapshot.label : motionMessages().frameIndex(qint64(index) + 1);
}

}  // namespace

MocapLibraryPanel::MocapLibraryPanel(EditorContext& session)
    : session_(session), library_(session.document.part<MocapLibrary>()), mocap_(session.part<MocapController>()) {}

View MocapLibraryPanel::build() {
    watch(library_);
    watch(session_.document.layers);
    watch(mocap_.state());
    watch(search_);
    const bool showsClips = view_ == MocapLibraryView::clips;
    return column({
        view<KSegmentedChoice<MocapLibraryView>>(
            {.segments = {{.value = MocapLibraryView::snapshots, .label = trackerMessages().snapshots()},
                          {.value = MocapLibraryView::clips, .label = motionMessages().clips()}},
             .value = view_,
             .onChanged =
                 [this](MocapLibraryView chosen) {
                     // The old query was meant for the other list and would filter this one, so it
                     // goes. view_ is not watched, hence the request.
                     view_ = chosen;
                     search_.clear();
                     requestRebuild();
                 }}),
        view<KSearchField>({.text = search_,
                            .hint = showsClips ? motionMessages().searchClips() : trackerMessages().searchSnapshots()}),
        list().expand(),
    });
}

View MocapLibraryPanel::list() {
    const TrackerDataSet& data = library_.data();
    const bool showsClips = view_ == MocapLibraryView::clips;
    // Starts with the places 0, 1, 2 and so on, then drops those whose title does not match. With
    // takes "Warm-up" and "Talk", the query "tal" leaves just place 1, which still points at the
    // right take in the library.
    rows_.resize(showsClips ? data.recordings.size() : data.snapshots.size());
    std::iota(rows_.begin(), rows_.end(), 0);
    // Noted before filtering, to tell a library without entries from a search without matches.
    const bool isEmpty = rows_.empty();
    if (const QString query = search_.text().trimmed(); !query.isEmpty())
        std::erase_if(rows_, [&](std::size_t row) {
            const QString title = showsClips ? data.recordings[row].name() : snapshotTitle(data.snapshots[row], row);
            return !title.contains(query, Qt::CaseInsensitive);
        });
    if (rows_.empty())
        return view<KEmptyState>({.icon = showsClips ? Icon("film") : Icon("camera"),
                                  .message = !isEmpty     ? commonMessages().noMatches()
                                             : showsClips ? wayToTakes(session_)
                                                          : trackerMessages().noSnapshots()});
    // The key differs between the two views, so their lists are not taken for one and the same.
    return view<LazyList>({.count = int(rows_.size()),
                           .rowHeight = appThemeTokensOf(this).sizes.row,
                           .row =
                               [this, showsClips](int row) {
                                   return showsClips ? takeRow(rows_[std::size_t(row)])
                                                     : snapshotRow(rows_[std::size_t(row)]);
                               }})
        .key(view_);
}

View MocapLibraryPanel::takeRow(std::size_t index) {
    const Recording& take = library_.data().recordings[index];
    // The callbacks outlive this build and the reference to the take, so they get a copy of the
    // id.
    const QString id = take.id();
    const auto remove = [&session = session_, id] { deleteRecording(session, id); };
    // Asked anew at each use: for the selection, for the menu's shortcuts and by the delete
    // target. The mode counts too, so a take is not highlighted while a snapshot is shown.
    const auto isPlayed = [&mocap = mocap_, id] {
        return mocap.mode() == MocapSourceMode::recorded && mocap.recording() && mocap.recording()->id() == id;
    };
    const auto play = [this, id, isPlayed, remove] {
        session_.part<DeleteTargetService>().choose(
            {.list = listWithFocus(this), .isHighlighted = isPlayed, .remove = remove}, [&] {
                // The take is searched by id at this moment; if it has gone meanwhile, nothing is
                // played.
                for (const Recording& each : library_.data().recordings)
                    if (each.id() == id) mocap_.playRecording(each);
            });
    };
    // The duration is in milliseconds and rounded to whole seconds: 1499 shows as 1 and 1500 as 2.
    return view<KRow>({.title = take.name(),
                       .trailing = {view<KText>({.text = commonMessages().secondsShort(std::lround(double(take.duration()) / 1000)),
                                                 .style = &TextStyleSet::smallMuted})},
                       .selected = isPlayed(),
                       .onTap = play,
                       .onContextMenu = [this, id, isPlayed, remove](QPoint at) { showMenu(at, id, isPlayed(), remove); },
                       .renaming = renamed_ == id,
                       .onRenameStart = [this, id] { rename(id); },
                       .onRenamed =
                           [this, id](const QString& name) {
                               rename(std::nullopt);
                               if (!name.trimmed().isEmpty()) renameRecording(session_, id, name.trimmed());
                           }})
        .key(id);
}

View MocapLibraryPanel::snapshotRow(std::size_t index) {
    const TrackerFrame& snapshot = library_.data().snapshots[index];
    // Snapshots have no id, so the index as text serves as the row's name in renamed_, where takes
    // put their id.
    const QString row = QString::number(index);
    const auto remove = [&session = session_, index] { deleteSnapshot(session, index); };
    const auto isShown = [this, index] {
        const auto& snapshots = library_.data().snapshots;
        // The index tells equal snapshots apart, and comparing the frames notices when another
        // snapshot has moved to that index after a deletion. The size is checked before the list
        // is read, since the remembered index may lie past its end by then.
        return mocap_.mode() == MocapSourceMode::manual && shownSnapshot_ == index && index < snapshots.size() &&
               *mocap_.currentFrame() == snapshots[index];
    };
    const auto show = [this, index, isShown, remove] {
        session_.part<DeleteTargetService>().choose(
            {.list = listWithFocus(this), .isHighlighted = isShown, .remove = remove}, [&] {
                // Set before the frame, so that whatever the controller's change sets off already
                // finds the new index.
                shownSnapshot_ = index;
                mocap_.setManualFrame(library_.data().snapshots[index]);
            });
    };
    return view<KRow>({.title = snapshotTitle(snapshot, index),
                       .selected = isShown(),
                       .onTap = show,
                       .onContextMenu = [this, row, isShown, remove](QPoint at) { showMenu(at, row, isShown(), remove); },
                       .renaming = renamed_ == row,
                       .onRenameStart = [this, row] { rename(row); },
                       .onRenamed =
                           [this, index](const QString& name) {
                               // Closes the field even if the name turns out blank, in which case
                               // the snapshot keeps its label.
                               rename(std::nullopt);
                               if (!name.trimmed().isEmpty()) renameSnapshot(session_, index, name.trimmed());
                           }})
        .key(index);
}

/// Keys mean the highlighted row.
void MocapLibraryPanel::showMenu(QPoint at, const QString& row, bool isHighlighted, std::function<void()> remove) {
    // The highlight was looked up when the menu opened; for another row both shortcuts stay empty.
    const auto shortcut = [&](const char* key) { return isHighlighted ? QString(key) : QString(); };
    pushThemedPopupRoute(
        this,
        {{.label = commonMessages().rename(), .shortcut = shortcut("F2"), .onTap = [this, row] { rename(row); }},
         {.label = commonMessages().remove(),
          .shortcut = shortcut("Del"),
          .tone = KRowActionTone::danger,
          .onTap = std::move(remove)}},
        at);
}

// Takes the row's name to start renaming, or no value to stop. A single field holds it, so
// starting on one row ends it on another.
void MocapLibraryPanel::rename(std::optional<QString> row) {
    renamed_ = std::move(row);
    requestRebuild();
}

}  // namespace quillo
