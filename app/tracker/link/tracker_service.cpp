/*
 * Turns the phone's stream into recordings. Each datagram is answered with whether a take is
 * running, and its flag can start or end one; decoded frames arrive separately and are appended to
 * the open take. Both ways of recording share the single take_, while phoneRecords_ remembers what
 * the phone said last.
 */
#include "app/tracker/link/tracker_service.h"

#include <utility>

#include "app/base/log.h"
#include "app/l10n/tracker_messages.h"
#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_messages.h"

namespace quillo {

namespace {

void addTo(MocapLibrary& store, Recording recording) {
    store.update([&](TrackerDataSet& data) { data.recordings.push_back(std::move(recording)); });
}

}  // namespace

TrackerService::TrackerService(PhoneLinkService& link, MocapStoreService& stores, std::chrono::milliseconds stale)
    : link_(link), stores_(stores), silence_("TrackerService: silence", stale, [this] { onSilence(); }) {
    listeners_.listen(link.datagrams, [this](const QNetworkDatagram& datagram) { onDatagram(datagram); });
    listeners_.listen(link.allFrames, [this](const TrackerFramePtr& frame) { onFrame(frame); });
}

void TrackerService::startRecording() {
    MocapLibrary* const store = stores_.currentStore();
    if (!store) return;
    // A take that is still running is replaced, and its frames are lost.
    take_ = Take{store, store->watch()};
    notifyListeners();
}

std::optional<TrackerService::KeptTake> TrackerService::stopRecording(const QString& name) {
    // Emptied first, so that listeners told below already find isRecording() false.
    auto take = std::exchange(take_, std::nullopt);
    if (!take) return std::nullopt;
    std::optional<KeptTake> kept;
    if (take->frames.frameCount() > 0) {
        Recording recording(name, take->frames.finish());
        if (MocapLibrary* const store = take->storeLives ? take->store : stores_.currentStore()) {
            // The id is read before the recording is moved away.
            kept = {recording.id(), store, store->watch()};
            addTo(*store, std::move(recording));
            recordingKept.notify(store);
        } else {
            logLine("TrackerService", "no document is open any more to take the recording");
        }
    }
    notifyListeners();
    return kept;
}

void TrackerService::dropRecording() {
    take_.reset();
    notifyListeners();
}

bool TrackerService::addRecording(Recording recording) {
    MocapLibrary* const store = stores_.currentStore();
    if (!store) return false;
    addTo(*store, std::move(recording));
    notifyListeners();
    return true;
}

void TrackerService::onDatagram(const QNetworkDatagram& datagram) {
    // Answered before the flag is followed, so a take that this datagram starts is first told in
    // the next answer.
    link_.answer(datagram, statusDatagram(isRecording()));
    const QByteArray bytes = datagram.data();
    if (!isFrameChunk(bytes)) return;
    silence_.request();
    // Only a change counts. If the take is stopped here while the phone goes on recording, its
    // next frames don't start another.
    if (const bool records = tellsRecording(bytes); std::exchange(phoneRecords_, records) != records)
        followPhone(records);
}

void TrackerService::followPhone(bool isRecording) {
    // A take begun here isn't restarted by the phone, but the phone's stop ends it too.
    if (isRecording && !take_) startRecording();
    else if (!isRecording) stopRecording(trackerMessages().phoneIndex(QDateTime::currentMSecsSinceEpoch()));
}

void TrackerService::onFrame(const TrackerFramePtr& frame) {
    currentFrame_ = frame;
    if (!take_) return;
    // The first frame sets the zero of the take's time.
    if (take_->frames.frameCount() == 0) take_->start = frame->time;
    take_->frames.append(*frame, take_->start);
}

void TrackerService::onSilence() {
    // A take that only the studio started outlasts the silence.
    if (!std::exchange(phoneRecords_, false)) return;
    logLine("TrackerService", "phone stream went stale mid-recording — auto-stopping.");
    stopRecording(trackerMessages().phoneIndexConnectionLost(QDateTime::currentMSecsSinceEpoch()));
}

}  // namespace quillo
