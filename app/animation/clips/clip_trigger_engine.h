#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include "app/animation/clips/clip_native_cache.h"
#include "app/animation/clips/head_now.h"
#include "app/animation/clips/shown_moment.h"
#include "app/base/change_notifier.h"
#include "app/engine/context/editor_part.h"
#include "app/engine/session/live_drive_request.h"

namespace quillo {

class ClipStore;
class DocumentState;
class MeshStore;
struct EditorContext;
struct PlayingClips;
struct SelectedClip;

/// Plays the clips of a session: `session.part<ClipTriggerEngine>()`. What it knows of a clip goes with the clip's id,
/// through undo and redo. The rig itself moves in the live preview, which follows PlayingClips.
///
/// Listeners hear when clips start, stop or change; clock() tells of every frame in between. Times are milliseconds of
/// the clip.
class ClipTriggerEngine final : public ChangeNotifier, public EditorPart {
public:
    explicit ClipTriggerEngine(EditorContext& session);

    /// The clip that the artist works on; null for none.
    const AnimationClip* selectedClip() const;
    void selectClip(std::optional<QString> clipId);

    // ---- By hand ----

    bool isRunning(const QString& clipId) const;
    bool hasRunningClips() const;
    double clipTime(const QString& clipId) const;

    /// From where it was stopped, or from the beginning when it had come to its end.
    void playClip(const QString& clipId);
    void stopClip(const QString& clipId);
    /// Stops the clip there, and gives the document the clip's shape at that time, until endSeeking().
    void seekTo(const QString& clipId, double time);
    /// The same where the clip is: after an edit of it.
    void refresh(const QString& clipId) { seekTo(clipId, clipTime(clipId)); }
    /// Whether the document has the clip's shape at this time. A clip that has played leaves the document as it was.
    bool isShowing(const QString& clipId, double time) const;
    /// Part of the step by which a key of a clip takes these layers as they are.
    std::unique_ptr<DocumentCommand> takeShown(OrderedSet<int> layers) { return shown_.take(std::move(layers)); }
    /// The rig is as the artist has it again, with what was edited meanwhile and taken into no key.
    void endSeeking() { shown_.end(); }
    /// Ends what plays on the layer, so that its own shape can be seen and taken.
    void stopPreviewsOnLayer(int layer);

    // ---- By triggers ----

    /// Starts the clips of a hotkey anew, or stops those that loop. `held` are the labels of all keys that are down.
    /// False when no clip answers.
    bool hotkeyDown(const QString& key, const std::vector<QString>& held);
    /// What somebody else asks for who drives this rig.
    void applyClipRequest(const ClipRequest& request);
    /// Its trigger begins anew.
    void clipEdited(const QString& clipId);
    bool hasConditionTriggers() const;

    /// How much the face resembles an expression; none for one that it was not compared with. Without this no
    /// expression starts a clip.
    std::function<std::optional<double>(const QString& expressionId)> resemblance;

    /// One frame. The session's ticker calls it.
    void tick(double stepMs, QPointF head);
    const ValueNotifier<double>& clock() const { return clock_; }
    /// The head as motion triggers see it.
    QPointF headDirection() { return head_.direction(); }

    void reset() override;
    void dispose() override;

private:
    struct Clip {
        QString id;
        double duration = 0;
        bool hasKeys = false;
        bool loops = false;
        bool enabled = false;
        ClipTriggerSettings trigger;

        std::optional<double> startedAt;  // on the clock, like the rest
        std::optional<double> dueAt;
        double phase = 0;        // where it rests
        bool isShown = false;    // there, by the document
        bool isLatched = false;  // its condition has fired it, and holds still
        std::pair<QString, QString> shownKeys{};

        void start(double at) {
            startedAt = at;
            isShown = false;
        }
    };

    Clip* find(const QString& clipId);
    const Clip* find(const QString& clipId) const { return const_cast<ClipTriggerEngine*>(this)->find(clipId); }
    double timeOf(const Clip& clip) const;
    void syncWithStore();
    void schedule(Clip& clip);
    bool isNeeded() const;

    void evaluateConditions(QPointF head);
    void fire(Clip& clip);
    void tellFired();
    void restart(const QString& clipId);
    void stopInPreview(const QString& clipId);
    std::vector<ClipRequest> running() const;
    void lendRunning();

    void applyClipAt(const AnimationClip& clip, double time);
    void followShownKeys();

    EditorContext& session_;
    DocumentState& document_;
    ClipStore& store_;
    MeshStore& cages_;
    PlayingClips& playing_;
    SelectedClip& selected_;
    ClipNativeCache natives_;
    ShownMoment& shown_;
    HeadNow head_;

    std::vector<Clip> clips_;  // in the order of the store
    std::vector<QString> fired_;  // in this frame, to be told of
    ValueNotifier<double> clock_{0};
    std::optional<QPointF> lastHead_;
    double headSpeed_ = 0;  // per second
    ListenerScope listeners_;
};

}  // namespace quillo
