// What an appearance model learned, for the next one with the same samples: a model under edit is loaded again and
// again, and training takes long.
#pragma once

#include <memory>
#include <mutex>

#include "native/core/appearance/appearance_model.h"

namespace Vantor::Core {

// Any thread may ask.
class AppearanceMemory {
public:
    // Trains the model, or gives it what the last one learned from the same samples.
    void train(AppearanceModel& model);

private:
    std::mutex mutex_;
    std::shared_ptr<const AppearanceModel> last_;
};

}  // namespace Vantor::Core
