/*
 * Runs a model's frames for the C interface, either at once or begun in one call and collected in
 * a later one. Failures become a status and a message for Core_LastError, which a null model reads
 * from the thread's own store.
 */
#include <string>

#include "native/core/capi/core_call.h"

using namespace Vantor::Core;

namespace {

constexpr std::string_view kThisFrameFailed = "the frame's update failed: ";

std::int32_t refuseDt(CoreModel& model) {
    return refuse(model, kCoreBadArgument, kBadArgument, ": dt must be a non-negative number");
}

}  // namespace

std::int32_t Core_ApiVersion() { return 5; }

const char* Core_LastError(const CoreModel* model) { return (model ? model->lastError : threadError()).c_str(); }

std::int32_t Core_Update(CoreModel* model, float dt) {
    return callModel<std::int32_t>(model, kCoreNullModel, kCoreFailed, [&](CoreModel& core) -> std::int32_t {
        // Written as a negation so that NaN is refused too, before any frame is touched.
        if (!(dt >= 0)) return refuseDt(core);
        core.frames.collect();
        return guarded(
            [&]() -> std::int32_t {
                core.frames.run(dt);
                return kCoreOk;
            },
            [&](const char* reason) { return refuse<std::int32_t>(core, kCoreFailed, kThisFrameFailed, reason); });
    });
}

std::int32_t Core_UpdateBegin(CoreModel* model, float dt) {
    return callModel<std::int32_t>(model, kCoreNullModel, kCoreFailed, [&](CoreModel& core) -> std::int32_t {
        if (!(dt >= 0)) return refuseDt(core);
        const std::string failure = core.frames.collect();
        // The new frame begins even when the one before it failed, so kCoreFailed here speaks of
        // the earlier frame.
        core.frames.begin(dt);
        if (failure.empty()) return kCoreOk;
        return refuse(core, kCoreFailed, "a frame's update failed: ", failure);
    });
}

std::int32_t Core_UpdateEnd(CoreModel* model, float* lastFrameMs) {
    // Cleared before the model is looked at, so a null model leaves 0 too.
    if (lastFrameMs) *lastFrameMs = 0;
    return callModel<std::int32_t>(model, kCoreNullModel, kCoreFailed, [&](CoreModel& core) -> std::int32_t {
        const std::string failure = core.frames.collect();
        if (lastFrameMs) *lastFrameMs = core.frames.lastFrameMs();
        if (failure.empty()) return kCoreOk;
        return refuse(core, kCoreFailed, kThisFrameFailed, failure);
    });
}
