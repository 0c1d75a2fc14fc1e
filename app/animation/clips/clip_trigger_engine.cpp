/*
 * Plays clips in the editor and shows a clip at a chosen moment. It mirrors the store's clips in a
 * list of its own that adds their playing state, and renews that list whenever the store reports a
 * change. Each tick moves the clock, starts clips whose time or condition has come and ends those
 * that are over. A running clip's position follows from the clock and its start, a resting one's
 * from its phase. Starts and stops go out as requests to other listeners, while stops for the
 * editor's preview alone take a separate way.
 */
#include "app/animation/clips/clip_trigger_engine.h"

#include <algorithm>
#include <cmath>

#include <QRandomGenerator>

#include "app/animation/commands/selected_clip.h"
#include "app/animation/model/clips/clip_store.h"
#include "app/animation/model/clips/clip_timing.h"
#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/looked_at.h"
#include "app/engine/live/editor_ticker.h"
#include "app/engine/live/live_drivers.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/keys/chords.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

// Two times closer than this count as the same, for finding keys as well as in isShowing().
constexpr double kSameMoment = 1;  // milliseconds

/// The two that this time lies between; the same one twice where a key is.
std::pair<QString, QString> keysAround(const AnimationClip& clip, double time) {
    std::pair<QString, QString> around;
    // The first id is overwritten up to the last key at or before the time, the second is set
    // once. With keys at 0, 500 and 1000, time 700 gives those at 500 and 1000, and time 500 gives
    // the middle one twice. A side without a key stays empty.
    for (int i = 0; i < int(clip.keys.size()); ++i) {
        const double at = keyTimelinePosition(clip, i) * clip.duration();
        if (at < time + kSameMoment) around.first = clip.keys[std::size_t(i)].id;
        if (at > time - kSameMoment && around.second.isEmpty()) around.second = clip.keys[std::size_t(i)].id;
    }
    return around;
}

}  // namespace

ClipTriggerEngine::ClipTriggerEngine(EditorContext& session)
    : session_(session),
      document_(session.document),
      store_(document_.part<ClipStore>()),
      cages_(document_.part<MeshStore>()),
      playing_(document_.part<PlayingClips>()),
      selected_(session.part<SelectedClip>()),
      natives_(session.engine.bindings()),
      shown_(session.part<ShownMoment>()),
      head_(session) {
    // This callback and the listeners hold `this`; dispose() takes them back.
    playing_.running = [this] { return running(); };
    listeners_.listen(store_, [this] { syncWithStore(); });
    listeners_.listen(selected_.id, [this] {
        endSeeking();
        notifyListeners();
    });
    listeners_.listen(shown_.ended, [this] {
        for (Clip& clip : clips_) clip.isShown = false;
        notifyListeners();
    });
    // A command, its undo or redo may change the keys around the moment shown.
    listeners_.listen(session.commands, [this] { followShownKeys(); });
    // The engine listens to itself, so each notifyListeners() also brings the lending of the rig
    // up to date. A start or stop that doesn't notify would leave it behind.
    listeners_.listen(*this, [this] { lendRunning(); });
    session.part<EditorTicker>().add(
        [this](const EditorTicker::Beat& beat) {
            tick(beat.stepMs, head_.direction());
            return hasRunningClips();
        },
        [this] { return isNeeded(); });
    // The listener hears of later changes alone, so the first list is built here.
    syncWithStore();
}

void ClipTriggerEngine::reset() {
    for (Clip& clip : clips_) clip.startedAt.reset();
    // Without the last head position the next tick computes no speed, so a jump of the head across
    // the reset doesn't count as motion. No stop requests are sent here.
    lastHead_.reset();
    headSpeed_ = 0;
    notifyListeners();
}

void ClipTriggerEngine::dispose() {
    listeners_.clear();
    playing_.running = {};
}

// ---- The clips ----

void ClipTriggerEngine::syncWithStore() {
    // Old items are matched by id and moved over, so that start, phase, latch and due time survive
    // an edit of the store. What comes from the record is then written over them.
    std::vector<Clip> before = std::exchange(clips_, {});
    for (const AnimationClip* clip : store_.allClips()) {
        const auto known = std::ranges::find(before, clip->id, &Clip::id);
        Clip& now = clips_.emplace_back(known == before.end() ? Clip{} : std::move(*known));
        now.id = clip->id;
        now.duration = clip->duration();
        now.hasKeys = !clip->keys.empty();
        now.loops = clip->loop;
        now.enabled = clip->enabled;
        now.trigger = clip->triggerSettings;
        // A due time that is already set stays, or unrelated edits would keep pushing it back.
        // clipEdited() draws a new one where the clip itself was edited.
        if (!now.enabled || now.trigger.type != AnimTrigger::timed) now.dueAt.reset();
        else if (!now.dueAt) schedule(now);
    }
    if (const auto& id = selected_.id.value(); id && !find(*id)) selected_.id.set(std::nullopt);
    // Has the native cache compare the clips with its uploads again.
    natives_.prune(store_);
    session_.part<EditorTicker>().wake();
    notifyListeners();
}

void ClipTriggerEngine::schedule(Clip& clip) {
    constexpr double kShortestRest = 100;
    // Spreads evenly to both sides: an interval of 3000 with a jitter of 500 rests between 2500
    // and 3500. The floor of 100 keeps a short interval or a large jitter from making the clip due
    // at once.
    const double spread = (2 * QRandomGenerator::global()->generateDouble() - 1) * clip.trigger.intervalJitterMs;
    clip.dueAt = clock_.value() + std::max(kShortestRest, clip.trigger.intervalMs + spread);
}

// The pointer leads into clips_ and holds until the next syncWithStore(), so callers don't use it
// after telling listeners.
ClipTriggerEngine::Clip* ClipTriggerEngine::find(const QString& clipId) {
    const auto found = std::ranges::find(clips_, clipId, &Clip::id);
    return found == clips_.end() ? nullptr : &*found;
}

const AnimationClip* ClipTriggerEngine::selectedClip() const {
    const auto& id = selected_.id.value();
    return id ? store_.findById(*id) : nullptr;
}

void ClipTriggerEngine::selectClip(std::optional<QString> clipId) { selected_.id.set(std::move(clipId)); }

// ---- Playing ----

bool ClipTriggerEngine::isRunning(const QString& clipId) const {
    const Clip* const clip = find(clipId);
    return clip && clip->startedAt;
}

bool ClipTriggerEngine::hasRunningClips() const {
    return std::ranges::any_of(clips_, [](const Clip& clip) { return clip.startedAt.has_value(); });
}

double ClipTriggerEngine::timeOf(const Clip& clip) const {
    // Also keeps fmod() from dividing by 0.
    if (clip.duration <= 0) return 0;
    if (!clip.startedAt) return std::clamp(clip.phase, 0.0, clip.duration);
    const double elapsed = clock_.value() - *clip.startedAt;
    // Started at 200 with the clock at 1450, 1250 have passed. With a duration of 500 a loop
    // stands at 250, a clip that plays once at 500.
    return clip.loops ? std::fmod(elapsed, clip.duration) : std::clamp(elapsed, 0.0, clip.duration);
}

double ClipTriggerEngine::clipTime(const QString& clipId) const {
    const Clip* const clip = find(clipId);
    return clip ? timeOf(*clip) : 0;
}

/// What a model plays that was loaded meanwhile.
std::vector<ClipRequest> ClipTriggerEngine::running() const {
    std::vector<const Clip*> started;
    for (const Clip& clip : clips_)
        if (clip.startedAt) started.push_back(&clip);
    // In order of their start; clips started at the same moment keep the order of the list.
    std::ranges::stable_sort(started, {}, [](const Clip* clip) { return *clip->startedAt; });
    std::vector<ClipRequest> requests;
    for (const Clip* clip : started) requests.push_back({ClipEventKind::play, clip->id, timeOf(*clip)});
    return requests;
}

/// Whoever takes the rig as the artist has it meets no clip there; they go on where they are by then.
void ClipTriggerEngine::lendRunning() {
    auto& lookedAt = session_.part<LookedAt>();
    if (!hasRunningClips()) return lookedAt.end(this);
    // Giving the rig back stops the preview but leaves startedAt alone. The clock therefore goes
    // on for these clips, and showing them again sends their position of that moment.
    lookedAt.begin(this, {.show = [this] { session_.liveRig.forwardLiveDrive({.clips = running()}); },
                          .giveBack =
                              [this] {
                                  for (const ClipRequest& clip : running()) stopInPreview(clip.clipId);
                              },
                          .isDriven = true});
}

void ClipTriggerEngine::playClip(const QString& clipId) {
    Clip* const clip = find(clipId);
    if (!clip || !clip->hasKeys || clip->startedAt) return;
    // Goes on from where the clip rests, or from the beginning if it rests at its end. With a
    // phase of 300 the start is set 300 before now, so timeOf() gives 300 at once.
    const double from = clip->phase < clip->duration ? clip->phase : 0;
    clip->start(clock_.value() - from);
    clip->phase = 0;
    playing_.requested.notify({ClipEventKind::play, clipId, from});
    session_.part<EditorTicker>().wake();
    notifyListeners();
}

void ClipTriggerEngine::stopClip(const QString& clipId) {
    Clip* const clip = find(clipId);
    if (!clip || !clip->startedAt) return;
    // Must come before the reset, since timeOf() needs the start to tell the position. playClip()
    // goes on from here.
    clip->phase = timeOf(*clip);
    clip->startedAt.reset();
    playing_.requested.notify({ClipEventKind::stop, clipId});
    notifyListeners();
}

/// For the editor's own preview alone: nobody else is told.
void ClipTriggerEngine::stopInPreview(const QString& clipId) {
    session_.liveRig.forwardLiveDrive({.clips = {{ClipEventKind::stop, clipId}}});
}

void ClipTriggerEngine::stopPreviewsOnLayer(int layer) {
    bool hasStopped = false;
    for (Clip& clip : clips_) {
        // The dereference relies on clips_ holding no clip that the store lacks, which
        // syncWithStore() sees to.
        if (!clip.startedAt || !store_.findById(clip.id)->touchedLayers().contains(layer)) continue;
        clip.startedAt.reset();
        stopInPreview(clip.id);
        hasStopped = true;
    }
    if (hasStopped) notifyListeners();
}

// ---- Seeking ----

void ClipTriggerEngine::seekTo(const QString& clipId, double time) {
    Clip* const clip = find(clipId);
    const AnimationClip* const record = store_.findById(clipId);
    if (!clip || !record || record->keys.empty()) return;
    clip->phase = std::clamp(time, 0.0, record->duration());
    clip->isShown = true;
    // Kept so that followShownKeys() can tell later whether other keys have taken their place.
    clip->shownKeys = keysAround(*record, clip->phase);
    // The start is cleared so that timeOf() reads the phase. The preview is stopped before the
    // moment is applied, or it would go on playing over it.
    if (std::exchange(clip->startedAt, std::nullopt)) stopInPreview(clipId);
    applyClipAt(*record, clip->phase);
    notifyListeners();
}

bool ClipTriggerEngine::isShowing(const QString& clipId, double time) const {
    const Clip* const clip = find(clipId);
    // A running clip doesn't count, even as it passes this very time.
    return clip && clip->isShown && !clip->startedAt && std::abs(timeOf(*clip) - time) < kSameMoment;
}

/// Where the key that is looked at has gone, or another one has come, the document shows what is there now.
void ClipTriggerEngine::followShownKeys() {
    const auto shown = std::ranges::find_if(clips_, &Clip::isShown);
    const AnimationClip* const record = shown == clips_.end() ? nullptr : store_.findById(shown->id);
    // Ids are compared, so a change elsewhere in the clip does nothing. If the middle one of three
    // keys is shown and removed, the pair turns from that key twice into its two neighbours, and
    // the clip is shown again.
    if (!record || keysAround(*record, timeOf(*shown)) == shown->shownKeys) return;
    // A clip without keys has no moment left to show.
    if (record->keys.empty()) endSeeking();
    else refresh(QString(record->id));
}

void ClipTriggerEngine::applyClipAt(const AnimationClip& clip, double time) {
    const std::set<int> touched = clip.touchedLayers();
    shown_.show({touched.begin(), touched.end()}, [&](int layer, LayerMoment& moment) {
        const std::span<const float> sampled = natives_.sampleDeltas(clip, layer, time);
        // The samples are x, y pairs, so 12 points need 24 floats. On a mismatch the layer keeps
        // the shape it came with, and its look is still applied.
        if (!sampled.empty() && sampled.size() != 2 * moment.shape.size()) {
            cages_.logDeltaMismatch(*cages_.firstCageOfLayer(layer), sampled.size() / 2);
        } else if (!sampled.empty()) {
            for (std::size_t i = 0; i < moment.shape.size(); ++i)
                moment.shape[i] = {sampled[2 * i], sampled[2 * i + 1]};
        }
        const ClipNativeCache::Appearance look = natives_.sampleAppearance(clip, layer, time);
        // What the clip doesn't say stays as the moment had it.
        moment.looks = {.opacity = std::clamp(look.opacity.value_or(moment.looks.opacity), 0.0, 1.0),
                        .isVisible = look.visible.value_or(moment.looks.isVisible),
                        .blendMode = look.blend.value_or(moment.looks.blendMode)};
    });
}

// ---- Keys and others ----

void ClipTriggerEngine::restart(const QString& clipId) {
    Clip* const clip = find(clipId);
    if (!clip || !clip->hasKeys) return;
    // For a loop that is running, the same key or request works as a switch and stops it. A clip
    // that plays once begins again from 0.
    if (clip->startedAt && clip->loops) return stopClip(clipId);
    clip->phase = 0;
    clip->start(clock_.value());
    playing_.requested.notify({ClipEventKind::play, clipId});
    session_.part<EditorTicker>().wake();
    notifyListeners();
}

bool ClipTriggerEngine::hotkeyDown(const QString& key, const std::vector<QString>& held) {
    const std::vector<QString> clips = clipsForHotkey(store_, key, {held.begin(), held.end()});
    for (const QString& clip : clips) restart(clip);
    // True as soon as a clip belongs to the chord, even if it has no keys and nothing starts.
    return !clips.empty();
}

void ClipTriggerEngine::applyClipRequest(const ClipRequest& request) {
    // A play request goes through restart() and not playClip(), so it ignores the phase where the
    // clip rests.
    if (request.kind == ClipEventKind::stop) stopClip(request.clipId);
    else restart(request.clipId);
}

void ClipTriggerEngine::clipEdited(const QString& clipId) {
    Clip* const clip = find(clipId);
    if (!clip) return;
    // With the latch open, a condition that already holds can fire again under the new settings. A
    // waiting timer is drawn anew, as syncWithStore() keeps the old due time.
    clip->isLatched = false;
    if (clip->dueAt) schedule(*clip);
}

// ---- Frames ----

bool ClipTriggerEngine::hasConditionTriggers() const {
    // These kinds must look at the head or the expression on each frame. Timed clips are left out,
    // since isNeeded() counts them by their due time.
    return std::ranges::any_of(clips_, [](const Clip& clip) {
        const AnimTrigger type = clip.trigger.type;
        return clip.enabled && (type == AnimTrigger::expression || type == AnimTrigger::motion || type == AnimTrigger::velocity);
    });
}

bool ClipTriggerEngine::isNeeded() const {
    return hasConditionTriggers() ||
           std::ranges::any_of(clips_, [](const Clip& clip) { return clip.startedAt || clip.dueAt; });
}

void ClipTriggerEngine::tick(double stepMs, QPointF head) {
    const double now = clock_.value() + stepMs;
    // Smooths the speed over frames and turns milliseconds into seconds. From rest, a move of 0.1
    // within 20 ms is 5 per second and gives 1.5; a still frame after it leaves 1.05.
    if (lastHead_ && stepMs > 0) headSpeed_ = 0.7 * headSpeed_ + 0.3 * distance(head, *lastHead_) / (stepMs / 1000);
    lastHead_ = head;
    // Set before anything fires, because fire() and schedule() count from the clock.
    clock_.set(now);

    for (Clip& clip : clips_) {
        // A clip that is still running keeps its passed due time, so it fires at the first tick
        // after its end.
        if (!clip.dueAt || clip.startedAt || now < *clip.dueAt) continue;
        fire(clip);
        schedule(clip);
    }
    evaluateConditions(head);

    bool hasEnded = false;
    for (Clip& clip : clips_) {
        // Goes on while it loops or has time left. A clip without length ends in the very tick
        // that started it, even if it is set to loop.
        if (!clip.startedAt || (clip.duration > 0 && (clip.loops || now - *clip.startedAt < clip.duration))) continue;
        clip.startedAt.reset();  // the preview ends it by itself
        // Rests at its end, from where playClip() begins at 0 again.
        clip.phase = clip.duration;
        hasEnded = true;
    }
    // Read before tellFired(), which empties the list.
    const bool hasFired = !fired_.empty();
    tellFired();
    if (hasEnded || hasFired) notifyListeners();
}

void ClipTriggerEngine::evaluateConditions(QPointF head) {
    // The gap keeps a value that trembles around the threshold from firing again and again: at 0.8
    // the clip fires, and it must fall below 0.75 before it can do so again.
    constexpr double kRelease = 0.05;  // below the threshold
    for (Clip& clip : clips_) {
        // The latch of a running clip isn't looked at, so a condition that held throughout doesn't
        // fire again when the clip ends.
        if (!clip.enabled || clip.startedAt) continue;
        const ClipTriggerSettings& trigger = clip.trigger;
        bool holds = false, hasLetGo = false;
        switch (trigger.type) {
            case AnimTrigger::expression: {
                const auto value = resemblance ? resemblance(trigger.exprId) : std::nullopt;
                // Without a value the latch stays as it is.
                if (!value) continue;
                holds = *value >= trigger.threshold;
                hasLetGo = *value < trigger.threshold - kRelease;
                break;
            }
            case AnimTrigger::motion:
                holds = distance(head, trigger.dir) <= trigger.radius;
                hasLetGo = !holds;
                break;
            case AnimTrigger::velocity:
                holds = headSpeed_ >= trigger.speed;
                // With a speed of 4 the clip fires at 4 and is ready again below 2.
                hasLetGo = headSpeed_ < trigger.speed / 2;
                break;
            default: continue;
        }
        if (hasLetGo) clip.isLatched = false;
        if (!holds || clip.isLatched) continue;
        // Closed at the first frame where the condition holds, so that the clip starts once and
        // not on each frame after it.
        clip.isLatched = true;
        fire(clip);
    }
}

void ClipTriggerEngine::fire(Clip& clip) {
    if (!clip.hasKeys) return;
    clip.start(clock_.value());
    // Ids are collected, not pointers, since a listener's edit may renew clips_ before the last
    // one is told.
    fired_.push_back(clip.id);
}

/// After the frame, since listeners may edit the clips.
void ClipTriggerEngine::tellFired() {
    for (std::size_t i = 0; i < fired_.size(); ++i) playing_.requested.notify({ClipEventKind::play, fired_[i]});
    fired_.clear();
}

}  // namespace quillo
