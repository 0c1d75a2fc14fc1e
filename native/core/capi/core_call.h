// What all functions on a `CoreModel` have in common: no model is answered with the failure value, a frame
// that runs in the background is waited for, and nothing is thrown across the C boundary.
//
//     int32_t Core_SetGaze(CoreModel* model, float x, float y) {
//         return driveModel(model, [&](CoreModel& core) -> std::int32_t {
//             if (std::isnan(x) || std::isnan(y)) return refuse(core, kCoreBadArgument, kBadArgument, ": NaN gaze");
//             core.runtime.setGaze(x, y);
//             return kCoreOk;
//         });
//     }
//
// Out parameters are cleared before the call.
#pragma once

#include <cstdint>
#include <string_view>

#include "native/core/boundary/guarded.h"
#include "native/core/capi/core_model.h"

namespace Vantor::Core {

inline constexpr std::string_view kBadArgument = "bad argument";

// Any call on a model, without the wait.
template <class Answer, class Work>
Answer callModel(CoreModel* model, Answer withoutModel, Answer onFailure, Work&& work) noexcept {
    if (!model) {
        threadError().set("invalid model handle (null or unloaded)");
        return withoutModel;
    }
    return guarded([&]() -> Answer { return work(*model); },
                   [&](const char* reason) {
                       model->lastError.set(reason);
                       return onFailure;
                   });
}

// A question: `noAnswer` also stands for a failure.
template <class Answer, class Work>
Answer queryModel(CoreModel* model, Answer noAnswer, Work&& work) noexcept {
    return callModel(model, noAnswer, noAnswer, [&](CoreModel& core) -> Answer {
        core.frames.waitIdle();
        return work(core);
    });
}

// An action that returns a `CoreStatus`.
template <class Work>
std::int32_t driveModel(CoreModel* model, Work&& work) noexcept {
    return callModel<std::int32_t>(model, kCoreNullModel, kCoreFailed, [&](CoreModel& core) -> std::int32_t {
        core.frames.waitIdle();
        return work(core);
    });
}

// Live authoring: failures are told by the result alone.
template <class Answer, class Work>
Answer callLiveModel(CoreModel* model, Answer noAnswer, Work&& work) noexcept {
    if (!model) return noAnswer;
    return guardedCall(noAnswer, [&]() -> Answer {
        model->frames.waitIdle();
        return work(model->runtime);
    });
}

// Keeps the reason and returns the failure value.
template <class Answer>
Answer refuse(CoreModel& model, Answer noAnswer, std::string_view reason, std::string_view detail = {}) noexcept {
    model.lastError.set(reason, detail);
    return noAnswer;
}

}  // namespace Vantor::Core
