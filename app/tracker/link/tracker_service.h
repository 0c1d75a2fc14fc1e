#pragma once

#include <memory>
#include <optional>

#include "app/base/change_notifier.h"
#include "app/base/timers.h"
#include "app/files/tracker/frame_file.h"
#include "app/files/tracker/recording.h"
#include "app/tracker/library/mocap_store_service.h"

class QNetworkDatagram;

namespace quillo {

class PhoneLinkService;

/// Records takes of the linked phone: when the artist says so here, and when the performer does on the phone.
class TrackerService : public ChangeNotifier {
public:
    /// `stale`: a phone that is silent for so long no longer records.
    TrackerService(PhoneLinkService& link, MocapStoreService& stores,
                   std::chrono::milliseconds stale = std::chrono::seconds(5));

    bool isRecording() const { return take_.has_value(); }
    /// Nothing while no document is open to take it.
    void startRecording();
    bool recordsInto(const MocapLibrary& store) const { return take_ && take_->storeLives && take_->store == &store; }
    struct KeptTake {
        QString id{};
        MocapLibrary* store = nullptr;
        WeakGuard storeLives{};
    };
    /// The take goes to the document in which it was begun; if that was closed, to the one in front. None for a take
    /// without frames.
    std::optional<KeptTake> stopRecording(const QString& name);
    /// Ends it, and nobody gets the take.
    void dropRecording();
    /// Tells where a recording went.
    Signal<const MocapLibrary*> recordingKept;
    /// False when no document is open.
    bool addRecording(Recording recording);

    /// The phone's latest frame; null before the first.
    const TrackerFramePtr& currentFrame() const { return currentFrame_; }

private:
    struct Take {
        MocapLibrary* store;
        WeakGuard storeLives;
        FrameFileWriter frames{};
        qint64 start = 0;
    };
    void onDatagram(const QNetworkDatagram& datagram);
    void onFrame(const TrackerFramePtr& frame);
    void onSilence();
    void followPhone(bool isRecording);

    PhoneLinkService& link_;
    MocapStoreService& stores_;
    bool phoneRecords_ = false;
    std::optional<Take> take_;
    TrackerFramePtr currentFrame_;
    Debouncer silence_;
    ListenerScope listeners_;
};

}  // namespace quillo
