/*
 * Gives a model the last training if its samples match, else trains it; the lock guards only the
 * pointer, so training doesn't block other threads.
 */
#include "native/core/appearance/appearance_memory.h"

namespace Vantor::Core {

void AppearanceMemory::train(AppearanceModel& model) {
    std::shared_ptr<const AppearanceModel> last;
    {
        const std::scoped_lock lock(mutex_);
        last = last_;
    }
    if (last && model.adoptTraining(*last)) return;
    model.fit(kTrainingIterations, kTrainingRate, nullptr);
    // A copy, so later changes to the caller's model don't reach it.
    const auto trained = std::make_shared<const AppearanceModel>(model);
    const std::scoped_lock lock(mutex_);
    last_ = trained;
}

}  // namespace Vantor::Core
