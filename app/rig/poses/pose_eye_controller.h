#pragma once

#include "app/base/subscription.h"
#include "app/document/commands/list_edit_controller.h"
#include "app/engine/context/editor_part.h"
#include "app/rig/commands/list_snapshots.h"
#include "app/rig/model/poses/looks_by_hand.h"
#include "app/rig/poses/rig_turn.h"
#include "app/rig/relax/relax_slider.h"

namespace quillo {

class CommandStack;
class LiveRigPort;

/// What became of putting a keyframe onto its cage.
struct KeyframeApplyStatus {
    bool applied = false;
    /// The points that the keyframe was made for and those of the cage, where that is why it was not applied.
    struct Mismatch {
        int keyframePoints = 0;
        int cagePoints = 0;
    };
    std::optional<Mismatch> mismatch{};
};

/// The head poses and eye keyframes of a session: turns the rig being edited, keeps what the artist works on, and
/// edits the keyframes. Head directions are yaw and pitch in units of 60 degrees, rolls are in degrees.
///
/// An operation that refuses gives false, changes nothing and records no undo step.
class PoseEyeController final : public ListEditController<PoseEyeSnapshot>, public EditorPart {
public:
    explicit PoseEyeController(EditorContext& session);

    // ---- What the artist works on ----

    /// The selected pose layer, else the one worked on last, else the first of the document.
    std::optional<int> currentPoseLayer() const;
    /// The first selected layer when it can have eye keyframes.
    std::optional<int> currentEyeLayer() const;
    /// Works on this pose layer; on another one no keyframe is selected yet.
    void select(std::optional<int> poseLayer);
    /// Its place among the keyframes of the pose layer worked on.
    std::optional<int> selectedPoseKeyframe() const;
    void clearSelectedPoseKeyframe();
    const std::optional<QString>& selectedEyeKeyframe() const { return selectedEyeKeyframe_; }
    void clearSelectedEyeKeyframe();

    // ---- Turning the rig ----
    // Where a turn takes back what was shaped and is in no keyframe, it is an undo step, and the artist is told.

    /// What happens between these two is one turn, such as a drag.
    void beginTurn();
    void endTurn();
    /// Runs what turns head or eyes as one.
    void turn(const std::function<void()>& turn);

    /// Refused for a layer without a keyframe that fits its cage, which turns to where the pads stand when it gets one.
    bool driveHeadDirection(int poseLayer, QPointF head, double roll);
    /// For all layers with eye keyframes.
    void setHeadAndGaze(QPointF head, QPointF gaze);
    /// Turns the head to the front; the gaze stays.
    void resetHeadPose();
    /// Somebody else has turned the rig, and the pads go along. No keyframe is what it shows; only while a phone turns
    /// it, the chosen one stays so, to take what is shown.
    void followHead(std::optional<QPointF> head, double roll, std::optional<QPointF> gaze);

    // Where the layer stands there already, choosing another keyframe leaves what was shaped for it to take.

    /// Turns the head to a keyframe, selects it and puts it onto the cage. It is selected in any case; the artist is
    /// told when it was made for another cage.
    KeyframeApplyStatus applyPoseKeyframe(int poseLayer, int index);
    /// Head and gaze turn to the keyframe in any case. False when it doesn't fit the cage.
    bool applyEyeKeyframe(int layer, const QString& keyframeId);

    // ---- Keyframes ----

    /// With the shape that the cage has now and the looks of the bound layers. Refused beside another keyframe.
    /// Without a name it gets the default one.
    bool addPoseKeyframe(int poseLayer, QPointF head, std::optional<QString> name, double roll);
    /// Takes the selected keyframe anew. Refused where another one is.
    bool updatePoseKeyframe(int poseLayer, QPointF head, double roll);
    /// Adds what the selected keyframe is on the other side: up and down when it looks more up or down, else left
    /// and right.
    bool mirrorPoseKeyframe(int poseLayer);
    bool renamePoseKeyframe(int poseLayer, int index, const QString& name);
    void deletePoseKeyframe(int poseLayer, int index);
    /// Whether another keyframe keeps the selected one from being moved there.
    bool isPlaceTaken(int poseLayer, QPointF head) const;
    bool isPlaceTaken(int layer, QPointF head, QPointF gaze) const;

    bool addEyeKeyframe(int layer, QPointF gaze, QPointF head, std::optional<QString> name, double roll);
    bool updateEyeKeyframe(int layer, QPointF gaze, QPointF head, double roll);
    bool mirrorEyeKeyframe(int layer);
    bool renameEyeKeyframe(int layer, const QString& keyframeId, const QString& name);
    bool deleteEyeKeyframe(int layer, const QString& keyframeId);

    /// The name of the layer's next keyframe.
    QString nextPoseName(int poseLayer) const;
    QString nextEyeName(int layer) const;

    /// Head and eyes are where the pads stand, as after somebody else had them and in a project that was opened. Or the
    /// eyes alone: heads that the artist has turned may stand elsewhere.
    void shapeAhead(bool withHeads = true);

    /// Takes all pose layers that others ride on to their rest.
    RelaxSlider relax;

    void reset() override;

private:
    PoseEyeSnapshot snapshot() const override;
    void restore(const PoseEyeSnapshot& snapshot) override;
    void onRestored() override;

    /// Runs an edit of this layer's keyframes: undo gives them back.
    bool editPoses(int poseLayer, const std::function<bool()>& edit);
    /// The same for one that takes the rig as it stands into a pose for this head, to which the layer then turns.
    bool takePose(int poseLayer, QPointF head, const std::function<bool()>& edit);
    void selectPose(int index);
    void selectEyeKeyframe(std::optional<QString> keyframeId);
    bool setDirection(int poseLayer, PoseDirection direction);
    void bringUp(int poseLayer, PoseDirection direction);
    void turnLatecomers();
    void turnCage(int poseLayer, PoseDirection direction);
    PoseDirection padsDirection() const;
    struct Turned {
        RigTurn rig;
        std::optional<int> poseLayer;
        std::optional<QString> pose, eyeKeyframe;
        LooksByHand::Known looks;
    };
    Turned turned() const;
    void turnPads(QPointF head, double roll);
    bool isTurnedEye(int layer) const;
    std::vector<int> turnedEyes() const;
    void capture(int poseLayer, PoseKeyframe& keyframe);
    void takeEyes(int layer, const std::function<QString(std::vector<QPointF>)>& key);
    void lookAs(int layer, const EyeKeyframe& keyframe);
    void turnEyesWithHead(QPointF head);
    void forgetDepartures(int poseLayer);
    bool appendMirrored(int poseLayer, int index);
    std::vector<int> riddenPoseLayers() const;

    EditorContext& session_;
    DocumentState& document_;
    ManualHeadPose& head_;

    std::optional<int> poseLayer_;
    std::optional<int> editedPoseLayer_;  // while an edit of its keyframes runs
    std::optional<QString> selectedPose_;  // may be gone, and come back
    std::optional<QString> selectedEyeKeyframe_;
    std::optional<Turned> beforeTurn_;  // while one is under way
    /// Layers that were deleted, with padsDirection() then, or turned without a pose that fits, and new heads.
    OrderedMap<int, std::optional<PoseDirection>> latecomers_;
    OrderedMap<int, QString> latestPoses_;  // that each pose layer stood in
    Subscription turnEnds_, removals_;
    ListenerScope poseChanges_;
};

/// The name under which people see a keyframe: those without one are numbered.
QString poseKeyframeName(const PoseKeyframe& keyframe, int index);
QString eyeKeyframeName(const EyeKeyframe& keyframe, int index);

/// Whether the layer has an eye keyframe for nearly this head and gaze.
bool hasEyeKeyframeNear(const EyeKeyframeStore& keyframes, int layer, QPointF head, QPointF gaze);

}  // namespace quillo
