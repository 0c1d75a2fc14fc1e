/*
 * Puts a weight into words and shows, for the rig in front, whether it is trained, with what
 * weight and when.
 */
#include "app/rig/panels/model/fit_status.h"

#include <cmath>

#include "app/engine/context/editor_context.h"
#include "app/l10n/pose_messages.h"
#include "app/rig/training/kernel_trainer.h"
#include "app/ui/kit/trainer_fit_label.h"
#include "app/ui/view/boxes.h"

namespace quillo {

QString selfWeightDescription(double weight) {
    // Rounds, since cutting off would turn 0.8 into 19 instead of 20. Thus 1.45 gives 45 exact,
    // 0.8 gives 20 smooth, and 1.004 is balanced.
    const int exact = int(std::lround((weight - 1) * 100));
    if (exact < 0) return poseMessages().levelSmooth(-exact);
    return exact > 0 ? poseMessages().levelExact(exact) : poseMessages().balanced();
}

View FitStatus::build() {
    watch(documents_);
    EditorContext* const session = front_();
    if (!session) return {};
    const KernelTrainer& trainer = watch(session->part<KernelTrainer>());
    // Without a fitted weight, the weight now set stands in.
    return row({.align = Align::Center},
               {view<TrainerFitLabel>(
                   {.hasFit = trainer.isReady(),
                    .smoothing = selfWeightDescription(trainer.fittedSelfWeight().value_or(trainer.selfWeight())),
                    .fitTime = trainer.trainedAt()})});
}

}  // namespace quillo
