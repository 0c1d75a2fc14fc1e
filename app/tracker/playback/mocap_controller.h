#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/base/signal.h"
#include "app/engine/context/editor_part.h"
#include "app/files/tracker/recording.h"

namespace quillo {

struct EditorContext;
class FrameIndex;
class MocapLibrary;

enum class MocapSourceMode { live, manual, recorded };

/// Says which tracker frame drives the session at this moment, and plays takes: `context.part<MocapController>()`.
/// Listeners are told of every change, also of each frame; panels rather listen to state().
class MocapController final : public ChangeNotifier, public EditorPart {
public:
    struct Inputs {
        const Signal<TrackerFramePtr>* phone = nullptr;  // null: nothing ever comes live
        std::function<void()> requestTick{};             // a take begins to play: advance() is needed
        std::function<void(const QString&)> tellFailure{};
        std::function<TrackerFramePtr()> phoneFace{};            // as it is now; null while no phone streams
        std::function<bool()> mayFollowPhone = [] { return false; };  // by itself, while it shows nothing else
    };
    explicit MocapController(EditorContext&) : MocapController(Inputs{}) {}
    explicit MocapController(Inputs inputs);

    MocapSourceMode mode() const { return mode_; }
    const TrackerFramePtr& currentFrame() const { return currentFrame_; }
    /// The shown face, or the performer's present one while a captured face is looked at and a phone streams.
    TrackerFramePtr faceToCapture() const;
    /// Whether the phone's next frame drives the session. Once a take was chosen, the phone waits to be chosen, too.
    bool awaitsPhone() const;
    /// Tells of everything but the frames that follow each other.
    const ChangeNotifier& state() const { return state_; }
    /// Somebody wants to see a source: picks it, has it play or seeks in it.
    Signal<> chosen;

    /// Follows the phone.
    void goLive();
    /// Shows one frame, such as a captured one.
    void setManualFrame(TrackerFrame frame);
    /// Makes a take the source, at its first frame; the loaded one, when it isn't shown, at its place.
    void playRecording(const Recording& recording);
    /// Back to the take that was played last, or to the library's first. Nothing when there is none.
    void selectRecordedSource(const MocapLibrary& library);
    /// Nothing drives the session any more, until another frame comes. The take stays chosen, at its place.
    void letGoOfFace();
    /// Shows the chosen take again, which was let go of. Nobody asked for it: a head that the artist has turned stays.
    void showFaceAgain();
    /// After the library changed: the take goes by its new name, and is gone when it was deleted.
    void followLibrary(const MocapLibrary& library);

    // The take. It stays loaded while another source drives.

    /// Null before the first one.
    const Recording* recording() const { return recording_ ? &*recording_ : nullptr; }
    /// Null when there is none, or when it is damaged.
    const std::shared_ptr<const FrameIndex>& take() const { return take_; }
    int frameCount() const;
    int frameIndex() const { return index_; }
    double playhead() const { return playhead_; }  // milliseconds
    bool isPlaying() const { return isPlaying_; }
    bool loops() const { return loops_; }

    /// Throws FrameFileError for a damaged frame.
    TrackerFramePtr frameAt(int frame);

    // Whoever plays or seeks wants to see the take: it becomes the source.
    void togglePlay();
    void setLoop(bool loops);
    /// The nearest frame that there is.
    void seekToFrame(int frame);
    /// Plays on for that time, as far as it plays; at most 100 ms.
    void advance(double milliseconds);

    /// Rises when another take is loaded or a frame is set by hand.
    const ValueNotifier<int>& revision() const { return revision_; }

    void reset() override;
    void dispose() override { phone_.reset(); }

private:
    void setLiveFrame(const TrackerFramePtr& frame);
    bool showsNothing() const { return *currentFrame_ == TrackerFrame(); }
    void showTakeAgain();
    void dropTake();
    void resetPlayback();
    void choose(MocapSourceMode mode);
    void bumpRevision() { revision_.set(revision_.value() + 1); }
    void showFrame(int frame);
    void tellState();
    void stopFor(const QString& failure);

    const Inputs with_;
    MocapSourceMode mode_ = MocapSourceMode::manual;
    TrackerFramePtr currentFrame_ = std::make_shared<const TrackerFrame>();
    std::optional<Recording> recording_;
    std::shared_ptr<const FrameIndex> take_;
    OrderedMap<int, TrackerFramePtr> decoded_;  // the latest frames of the take, in the order of their decoding
    int index_ = 0;
    double playhead_ = 0;
    bool isPlaying_ = false;
    bool loops_ = false;
    bool isTakeChosen_ = false;  // and the phone wasn't since; faces set by hand come and go
    ValueNotifier<int> revision_{0};
    ChangeNotifier state_;
    Subscription phone_;
};

}  // namespace quillo
