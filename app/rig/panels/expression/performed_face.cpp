/*
 * Shows the captured face as a point cloud and lays over it the expressions that the trained
 * kernel answers with, each with its weight. The overlay's entries are a live value tied to
 * MocapController, and answer() works them out from the trainer's last answer and the document's
 * list.
 */
#include "app/rig/panels/expression/performed_face.h"

#include <map>

#include "app/document/model/document_state.h"
#include "app/engine/context/editor_context.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/tracker/drive/tracker_drive_settings.h"
#include "app/ui/view/boxes.h"

namespace quillo {

View PerformedFace::build() {
    return view<WeightOverlayList>(
               {.child = widget<MocapPointCloudView>(
                             [this] { return std::make_unique<MocapPointCloudView>(session_, shows_); })
                             .expand(),
                .entries = live(session_.part<MocapController>(), [this] { return answer(); })})
        .expand();
}

// Gives an empty list unless a face is live or playing, the trainer is ready, expressions are
// driven and an answer exists. The loops below rely on these checks when they dereference the
// answer and the fit.
std::vector<WeightEntry> PerformedFace::answer() const {
    constexpr double kLeast = 0.05;  // less can't be seen in the face
    const auto& mocap = session_.part<MocapController>();
    const auto& trainer = session_.part<KernelTrainer>();
    const bool isLive = mocap.mode() == MocapSourceMode::live && !mocap.currentFrame()->points.empty();
    if (!isLive && !mocap.isPlaying()) return {};
    if (!trainer.isReady() || !session_.part<TrackerDriveSettings>().drivesExpressions()) return {};
    if (!trainer.lastAnswer()) return {};
    // Several faces may ask for one expression; where it counts most is what is seen.
    std::map<QString, double> weights;
    // Within a region the keyframes of one expression add up; between regions the largest sum
    // wins. With 0.3 and 0.4 in one region and 0.5 in another, the expression gets 0.7, not 1.2.
    for (const std::vector<float>& region : trainer.lastAnswer()->regionWeights) {
        std::map<QString, double> here;
        // Both bounds are needed in case the answer and the present fit differ in length.
        for (std::size_t i = 0; i < region.size() && i < trainer.fit()->keyframes.size(); ++i)
            here[trainer.fit()->keyframes[i].expressionId] += region[i];
        for (const auto& [id, weight] : here) weights[id] = std::max(weights[id], weight);
    }
    std::vector<WeightEntry> fired;
    // Entries follow the order of the document's list, not their weight. An expression without an
    // answer reads as 0 and drops out, and so does an id that the document no longer has.
    for (const ExpressionKeyframe& expression : session_.document.part<ExpressionList>().expressions())
        if (const double weight = weights[expression.id]; weight >= kLeast) fired.push_back({expression.name, weight});
    return fired;
}

}  // namespace quillo
