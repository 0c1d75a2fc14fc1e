/*
 * Shows the phone's actions as a column of buttons and carries them out. build() derives from the
 * link, the recorder and the open document which buttons work and what their tooltips say; the
 * handlers then change those services or the document's library, and tell() puts a line of status
 * below. Names are asked for in coroutines that wait for a dialog, so everything may have changed
 * when they go on. A take is stored first and renamed afterwards, while a snapshot is stored only
 * once it has a name.
 */
#include "app/tracker/panels/device/device_section.h"

#include <QDateTime>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/rig/model/common/numbered_name.h"
#include "app/tracker/edits/mocap_edits.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/panels/device/tracker_device_picker.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

View action(KStripAction action) {
    KActionStrip::Props strip;
    strip.actions.push_back(std::move(action));
    return view<KActionStrip>(std::move(strip));
}

// Snapshots without a label count as having an empty name. In an empty library the result is
// "Snapshot 1".
QString nextSnapshotName(const TrackerDataSet& data) {
    std::vector<QString> names;
    for (const TrackerFrame& snapshot : data.snapshots) names.push_back(snapshot.label.value_or(QString()));
    return nextNumberedName(names, QStringLiteral("Snapshot"),
                            [](qint64 number) { return trackerMessages().snapshotNumber(number); });
}

}  // namespace

DeviceSection::DeviceSection(EditorContext& session)
    : session_(session),
      link_(session.part<PhoneLinkService>()),
      tracker_(session.part<TrackerService>()),
      mocap_(session.part<MocapController>()),
      library_(session.document.part<MocapLibrary>()) {}

View DeviceSection::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Whatever is read below has to be watched, or the buttons would keep an old state. The layers
    // are among it because most actions depend on a document being open.
    watch(link_);
    watch(tracker_);
    watch(mocap_.state());
    watch(session_.document.layers);
    const bool streams = link_.isStreaming();
    const bool isLinked = link_.state() == PhoneLinkService::State::connected;
    // Wider than isLinked: a phone that is connecting, reconnecting or not responding counts too.
    // A take can thus be started while the stream button is still disabled.
    const bool hasPhone = link_.state() != PhoneLinkService::State::disconnected;  // it may send before it answers
    const bool isRecording = tracker_.isRecording();  // perhaps into another document
    const bool hasDocument = session_.document.layers.document();
    const QString noDocument = hasDocument ? QString() : documentMessages().noDocumentOpenSentence();
    // A recording waits for frames: the artist isn't to find out at its end that none came.
    const QString status = isRecording && !streams ? trackerMessages().noFrameToCapture() : status_;
    // Stopping a take is possible even with no document or phone, or a running one could not be
    // ended; starting one needs both. With neither, the tooltip names the missing document first,
    // and the missing phone only once a document is open. A snapshot needs just the document, as a
    // frame may be at hand without a stream.
    return column({
        action({.label = trackerMessages().connectPhone(),
                .onTap = [this] { spawn(connectPhone(this, link_, [this] { return &session_; }), "DeviceSection"); }}),
        action({.label = streams ? trackerMessages().stopStream() : trackerMessages().stream(),
                .tooltip = isLinked ? QString() : trackerMessages().connectPhone(),
                .enabled = isLinked && !link_.isStreamRequestPending(),
                .onTap = [this] { link_.requestStream(!link_.isStreaming()); }}),
        action({.label = isRecording ? trackerMessages().stopRecording() : trackerMessages().record(),
                .tooltip = isRecording                ? QString()
                           : hasDocument && !hasPhone ? trackerMessages().connectPhone()
                                                      : noDocument,
                .enabled = isRecording || (hasDocument && hasPhone),
                .onTap = [this] { toggleRecording(); },
                .color = isRecording ? theme.colors.error : theme.colors.textPrimary}),
        action({.label = trackerMessages().takeSnapshot(),
                .tooltip = noDocument,
                .enabled = hasDocument,
                .onTap = [this] { spawn(takeSnapshot(), "DeviceSection"); }}),
        when(mocap_.mode() != MocapSourceMode::live,
             [&] { return action({.label = trackerMessages().backToStream(), .onTap = [this] { mocap_.goLive(); }}); }),
        spring(),
        column(
            {.gap = theme.spacing.xs, .padding = {theme.spacing.sm, theme.spacing.sm}},
            {when(link_.hasStreamRequestFailed() && !streams,
                  [&] {
                      return view<KText>({.text = trackerMessages().noResponseFromPhoneTryStreamAgain(),
                                          .style = &TextStyleSet::smallMuted,
                                          .color = theme.colors.warning,
                                          .maxLines = 0});
                  }),
             when(!status.isEmpty(),
                  [&] { return view<KText>({.text = status, .style = &TextStyleSet::smallMuted, .maxLines = 0}); })}),
    });
}

// Replaces the previous line; an empty text removes it. While a recording runs without a stream,
// build() shows its own message in place of this one.
void DeviceSection::tell(QString text) {
    status_ = std::move(text);
    requestRebuild();
}

/// The take is safe before it has a name.
void DeviceSection::toggleRecording() {
    // Drops the message of an earlier attempt, which would otherwise stand beside the new take.
    tell({});
    if (!tracker_.isRecording()) return tracker_.startRecording();
    // The time in milliseconds serves as a provisional name, which stays if the dialog is
    // cancelled. Without a take there is nothing to name, so only the message is shown.
    const auto take = tracker_.stopRecording(QStringLiteral("Recording %1").arg(QDateTime::currentMSecsSinceEpoch()));
    if (!take) return tell(trackerMessages().noFrameToCapture());
    spawn(nameTake(*take), "DeviceSection");
}

/// Wherever it went: another document may have been in front when the recording began.
Task<> DeviceSection::nameTake(TrackerService::KeptTake take) {
    // The suggestion is drawn from the store that holds the take, not from library_, which may
    // belong to another document.
    const std::optional<QString> name = co_await askText(this, trackerMessages().unsavedRecording(),
                                                         nextTakeName(take.store->data()), commonMessages().save());
    // Cancelling or an empty name keeps the provisional one. storeLives is tested after the wait
    // and before the store is used again, since its document may have been closed while the dialog
    // was open.
    if (!name || name->isEmpty() || !take.storeLives) co_return;
    // The take is looked up again by id, because the list may have changed during the dialog. If
    // it is gone, nothing is renamed.
    take.store->update([&](TrackerDataSet& data) {
        for (Recording& each : data.recordings)
            if (each.id() == take.id) each.rename(*name);
    });
}

Task<> DeviceSection::takeSnapshot() {
    // What is shown now, whatever the face does while its name is typed.
    const bool isShown = !mocap_.currentFrame()->points.empty() || !mocap_.currentFrame()->blendShapes.empty();
    // A frame with neither points nor shapes counts as nothing shown, and the tracker's latest one
    // is used instead. Holding the pointer keeps this sample alive across the wait, though newer
    // frames replace it elsewhere.
    const TrackerFramePtr frame = isShown ? mocap_.currentFrame() : tracker_.currentFrame();
    if (!frame) co_return tell(trackerMessages().noFrameToCapture());
    const std::optional<QString> name = co_await askText(this, trackerMessages().snapshotName(),
                                                         nextSnapshotName(library_.data()), commonMessages().save());
    if (!name || name->isEmpty()) co_return;
    // The frame is shared and const, so the label goes onto a copy.
    TrackerFrame snapshot = *frame;
    snapshot.label = *name;
    // An edit of the session, which one undo takes back, unlike the naming of a take, which writes
    // to its store directly.
    editMocapLibrary(session_, [&](TrackerDataSet& data) { data.snapshots.push_back(std::move(snapshot)); });
    tell(trackerMessages().snapshotNameSaved(*name));
}

}  // namespace quillo
