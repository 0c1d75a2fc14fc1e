/*
 * Turns the picked rigs into a source of snapshots, each a LiveDriveRequest with the tracked face,
 * key values and clip events. Each rig keeps state between calls: clip events not yet sent, a copy
 * of the training it was lent with and, once it has been trained again, the older kernel. A call
 * first decides whether there is anything to send, then builds the drive from the tracked frame,
 * sets the main rig's kernel weights and lets the live rigs add their values and clips.
 */
#include "app/collab/stage/live_state.h"

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/live/live_drivers.h"
#include "app/engine/live/live_rig.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/live/key_values.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"

namespace quillo {

namespace {

/// The face as a model asks for it that has only these regions.
KernelWeightsRequest withRegions(KernelWeightsRequest face, const std::vector<int>& regions) {
    if (regions.empty()) return face;
    auto all = std::exchange(face.regionWeights, {});
    // Regions {0, 2} of weights [a, b, c] leave [a, c]. An index out of range is skipped, a
    // negative one too, as the cast makes it huge. Weights are moved out, so a region should be
    // listed once.
    for (const int region : regions)
        if (std::size_t(region) < all.size()) face.regionWeights.push_back(std::move(all[std::size_t(region)]));
    return face;
}

/// One rig, and the clips that started or stopped since the last snapshot; before the first, all that run.
struct BroughtRig {
    explicit BroughtRig(EditorSession& of) : session(of), alive(of.watch()) {}

    // Has to be true before session is used, which may refer to a closed session otherwise.
    bool isLive() const { return alive && session.context().part<LiveRig>().model(); }
    void addTo(LiveDriveRequest& drive) {
        DocumentState& document = session.context().document;
        const auto& values = document.part<KeyValues>();
        for (const KeyPackage& package : document.part<KeyPackageList>().packages()) {
            drive.parameters.set(package.id, values.valueOf(package.id));
            if (package.useDirection) drive.parameterDirections.set(package.id, values.directionOf(package.id));
        }
        const auto& playing = document.part<PlayingClips>();
        if (!starts) {
            // The listener holds this, so the rig must stay at one address.
            starts = playing.requested.listen([this](const ClipRequest& clip) { clips.push_back(clip); });
            if (playing.running) clips = playing.running();
        }
        for (const ClipRequest& clip : std::exchange(clips, {})) drive.clips.push_back(clip);
    }

    /// The face that the rig wears, as the model asks for it that was lent: it may have been trained anew since.
    std::optional<KernelWeightsRequest> face(const TrackerFrame& performed) {
        EditorContext& context = session.context();
        const auto& worn = context.part<LiveRig>().trackedFace();
        if (!lent) lent = context.part<LentTraining>();
        // Without a noted kernel there is no lent training to adapt to, and the worn face goes out
        // as it is.
        if (!worn || !lent->kernel) return worn;
        if (*lent->kernel == context.part<KernelTrainer>().fit()) return withRegions(*worn, lent->regions);
        // The rig was lent without a fit and has one now, which the lent model does not know, so
        // no weights are sent.
        if (!*lent->kernel) return std::nullopt;
        // Trained again since: the lent kernel is kept, built once, and works out its own weights
        // from the performed frame.
        if (!kept) kept = std::make_unique<KeptKernel>(context, *lent->kernel);
        auto answer = kept->weightsFor(kernelSampleFromFrame(performed, kept->kernel().schema));
        return answer ? std::optional(withRegions(std::move(*answer), lent->regions)) : std::nullopt;
    }

    EditorSession& session;
    const WeakGuard alive;
    std::optional<LentTraining> lent;  // since the first snapshot: who is lent the rig later gets another model
    std::unique_ptr<KeptKernel> kept;
    std::vector<ClipRequest> clips;
    // Declared after clips and so destroyed before it, as its listener writes there.
    Subscription starts;
};

}  // namespace

RigFrameSource liveStateOf(const CollabPick& pick, std::function<TrackerFramePtr()> tracked,
                           std::function<bool()> hasFront) {
    // Shared, so copies of the returned source use the same rigs and a clip event goes out once
    // among them.
    std::vector<std::shared_ptr<BroughtRig>> rigs{std::make_shared<BroughtRig>(*pick.main)};
    for (EditorSession* prop : pick.props) rigs.push_back(std::make_shared<BroughtRig>(*prop));
    return [rigs, tracked, hasFront]() -> std::optional<LiveDriveRequest> {
        const bool hasMain = rigs.front()->isLive();
        // If the main rig has closed, snapshots go on while some document is in front, but without
        // kernel weights.
        if (!hasMain && !hasFront()) return std::nullopt;
        const TrackerFramePtr performed = tracked();
        // When the main rig does not track the head, an empty frame feeds the drive, while the
        // kernel weights still come from the performed one.
        const bool movesHead = !hasMain || trackedParts(rigs.front()->session.context()).head;
        LiveDriveRequest drive = liveDriveFromFrame(movesHead ? *performed : TrackerFrame());
        if (hasMain) drive.kernelWeights = rigs.front()->face(*performed);
        for (const auto& rig : rigs)
            if (rig->isLive()) rig->addTo(drive);
        return drive;
    };
}

}  // namespace quillo
