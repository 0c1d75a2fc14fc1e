/*
 * Decides whether the phone, a face set by hand or a recorded take supplies the current frame, and
 * moves the take along in time. Each source sets the mode and the frame first and notifies
 * afterwards, so listeners find both in accord. Frames that merely follow each other reach only
 * the general listeners; other changes reach those of state() as well. Playing doesn't run by
 * itself: togglePlay() asks for ticks, and advance() has to be called with the time that passed.
 */
#include "app/tracker/playback/mocap_controller.h"

#include <algorithm>
#include <utility>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/files/tracker/frame_index.h"
#include "app/tracker/library/mocap_library.h"

namespace quillo {

namespace {

constexpr std::size_t kMostDecodedFrames = 90;
constexpr double kLongestStepMs = 100;  // a stall doesn't make the take jump

}  // namespace

MocapController::MocapController(Inputs inputs) : with_(std::move(inputs)) {
    if (with_.phone) phone_ = with_.phone->listen([this](const TrackerFramePtr& frame) { setLiveFrame(frame); });
}

// Mode and frame are cleared before dropTake(), which notifies; listeners would otherwise still
// find the old face. The loop setting survives.
void MocapController::reset() {
    mode_ = MocapSourceMode::manual;
    currentFrame_ = std::make_shared<const TrackerFrame>();
    dropTake();
}

// Leaves mode and current frame alone, so a live or captured face stays when only the take behind
// it goes.
void MocapController::dropTake() {
    resetPlayback();
    isTakeChosen_ = false;
    recording_.reset();
    take_.reset();
    decoded_.clear();
    bumpRevision();
    tellState();
}

void MocapController::tellState() {
    state_.notifyListeners();
    notifyListeners();
}

void MocapController::resetPlayback() {
    isPlaying_ = false;
    playhead_ = 0;
    index_ = 0;
}

// ---- Sources ----

void MocapController::choose(MocapSourceMode mode) {
    mode_ = mode;
    // A face set by hand doesn't change this: after a take, the phone still has to be chosen, even
    // if a captured face was shown in between.
    if (mode != MocapSourceMode::manual) isTakeChosen_ = mode == MocapSourceMode::recorded;
    chosen.notify();
}

void MocapController::setLiveFrame(const TrackerFramePtr& frame) {
    // The frame isn't shown, but listeners are told because faceToCapture() may now give another
    // face.
    if (!awaitsPhone()) return notifyListeners();
    currentFrame_ = frame;
    // Sets the mode without choose(): nobody picked the phone, so `chosen` stays silent and what
    // the artist's hand holds isn't released by it.
    const bool wasLive = std::exchange(mode_, MocapSourceMode::live) == MocapSourceMode::live;
    wasLive ? notifyListeners() : tellState();
}

TrackerFramePtr MocapController::faceToCapture() const {
    const TrackerFramePtr phone =
        mode_ == MocapSourceMode::manual && with_.phoneFace ? with_.phoneFace() : TrackerFramePtr();
    return phone ? phone : currentFrame_;
}

bool MocapController::awaitsPhone() const {
    return mode_ == MocapSourceMode::live || (!isTakeChosen_ && showsNothing() && with_.mayFollowPhone());
}

// The former face stays current until the phone's next frame arrives.
void MocapController::goLive() {
    resetPlayback();
    choose(MocapSourceMode::live);
    tellState();
}

void MocapController::setManualFrame(TrackerFrame frame) {
    resetPlayback();
    choose(MocapSourceMode::manual);
    currentFrame_ = std::make_shared<const TrackerFrame>(std::move(frame));
    bumpRevision();
    tellState();
}

void MocapController::playRecording(const Recording& recording) {
    // Both answers are needed from before the change, as the next steps overwrite what they look
    // at.
    const bool isShown = mode_ == MocapSourceMode::recorded && !showsNothing();
    const bool isLoaded = take_ && recording_->id() == recording.id();
    recording_ = recording;
    // A loaded take that isn't shown returns at its place. One that is already shown is loaded
    // anew and starts at frame 0.
    if (isLoaded && !isShown) return showTakeAgain();
    resetPlayback();
    choose(MocapSourceMode::recorded);
    // Emptied before loading: if that fails, no take is left instead of the previous one under the
    // new name. The decoded frames are keyed by number only and would pass for those of the new
    // take.
    take_.reset();
    decoded_.clear();
    try {
        take_ = recording.index();
        if (frameCount() > 0) currentFrame_ = frameAt(0);
    } catch (...) {
        stopFor(currentErrorText());
    }
    bumpRevision();
    tellState();
}

void MocapController::selectRecordedSource(const MocapLibrary& library) {
    if (!recording_) {
        if (!library.data().recordings.empty()) playRecording(library.data().recordings.front());
        return;
    }
    showTakeAgain();
}

void MocapController::showTakeAgain() {
    choose(MocapSourceMode::recorded);
    showFaceAgain();
}

// Index and playhead are kept, so showFaceAgain() finds the place again. `chosen` isn't notified,
// as no source was picked.
void MocapController::letGoOfFace() {
    if (!take_) return reset();
    isPlaying_ = false;
    mode_ = MocapSourceMode::recorded;
    currentFrame_ = std::make_shared<const TrackerFrame>();
    tellState();
}

void MocapController::showFaceAgain() {
    if (frameCount() > 0) showFrame(index_);
    tellState();
}

void MocapController::followLibrary(const MocapLibrary& library) {
    if (!recording_) return;
    const std::vector<Recording>& takes = library.data().recordings;
    if (const auto take = std::ranges::find(takes, recording_->id(), &Recording::id); take != takes.end()) {
        recording_ = *take;
    } else {
        // If the deleted take was the source, its face goes too; otherwise the face of the other
        // source stays.
        mode_ == MocapSourceMode::recorded ? reset() : dropTake();
    }
}

// ---- Playing ----

int MocapController::frameCount() const { return take_ ? take_->frameCount() : 0; }

// Holds at most 90 frames. When full, the one decoded longest ago goes, even if it was used since.
// Decoding comes before the removal, so a damaged frame leaves the store as it was.
TrackerFramePtr MocapController::frameAt(int frame) {
    if (const TrackerFramePtr* known = decoded_.get(frame)) return *known;
    auto decoded = std::make_shared<const TrackerFrame>(take_->frameAt(frame));
    if (decoded_.size() >= kMostDecodedFrames) decoded_.erase(decoded_.begin()->first);
    return decoded_.set(frame, std::move(decoded));
}

void MocapController::showFrame(int frame) {
    try {
        // If this throws, frame and index both keep their last good values.
        currentFrame_ = frameAt(frame);
        index_ = frame;
    } catch (...) {
        stopFor(currentErrorText());
    }
}

// Tells only the listeners of state(); the callers notify the others once they are done.
void MocapController::stopFor(const QString& failure) {
    isPlaying_ = false;
    logLine("MocapController", failure);
    if (with_.tellFailure) with_.tellFailure(failure);
    state_.notifyListeners();
}

void MocapController::togglePlay() {
    isPlaying_ = !isPlaying_;
    if (isPlaying_) {
        choose(MocapSourceMode::recorded);
        // Play at the last frame starts over from the beginning.
        if (frameCount() > 0 && index_ >= frameCount() - 1) {
            playhead_ = 0;
            index_ = 0;
        }
        if (with_.requestTick) with_.requestTick();
    }
    tellState();
}

void MocapController::setLoop(bool loops) {
    if (std::exchange(loops_, loops) != loops) tellState();
}

void MocapController::seekToFrame(int frame) {
    if (frameCount() == 0) return;
    frame = std::clamp(frame, 0, frameCount() - 1);
    const bool wasSource = mode_ == MocapSourceMode::recorded;
    choose(MocapSourceMode::recorded);
    showFrame(frame);
    // Goes by `index_` rather than the wanted frame: if that one was damaged, the playhead stays
    // with the frame still shown.
    playhead_ = double(take_->timeOf(index_));
    wasSource ? notifyListeners() : tellState();
}

void MocapController::advance(double milliseconds) {
    if (!isPlaying_) return;
    // Play can be pressed without a take; the first tick then ends it.
    if (frameCount() == 0) {
        isPlaying_ = false;
        return tellState();
    }
    const double end = double(take_->duration());
    // A step of 250 ms counts as 100, a negative one as 0.
    playhead_ += std::clamp(milliseconds, 0.0, kLongestStepMs);
    // With an end at 2000, a step of 20 from 1990 goes past it. A loop goes on from 0, dropping
    // the 10 too many; otherwise the playhead rests at 2000 and playing ends.
    if (playhead_ >= end) {
        playhead_ = loops_ ? 0 : end;
        isPlaying_ = loops_;
    }
    showFrame(playhead_ >= end ? frameCount() - 1 : take_->frameAtTime(playhead_));
    // Asked after showFrame(), which may have stopped the take at a damaged frame.
    isPlaying_ ? notifyListeners() : tellState();
}

}  // namespace quillo
