// What moves a loaded model. Values are checked before names are looked up; the effect shows in the next frame.
#include <algorithm>
#include <cmath>
#include <string>

#include "native/core/boundary/given_list.h"
#include "native/core/capi/driver_lookup.h"
#include "native/core/mix/key_sample_weights.h"
#include "native/core/pose/eye_pose_weights.h"

using namespace Vantor::Core;

namespace {

template <class... Numbers>
bool anyNan(Numbers... numbers) {
    // True as soon as one value is NaN. Infinities are not NaN and go on to the runtime.
    return (std::isnan(numbers) || ...);
}

// The detail brings its own separator: ": NaN value" makes "bad argument: NaN value". The answer
// is a plain `std::int32_t`, the same as `driveByName` returns, so a lambda that uses both needs
// no written return type.
std::int32_t refuseArgument(CoreModel& core, std::string_view detail = {}) {
    return refuse<std::int32_t>(core, kCoreBadArgument, kBadArgument, detail);
}

// `drive(index)` for the driver with that id.
template <class Drive>
std::int32_t driveByName(CoreModel& core, const DriverKind& kind, const char* id, Drive&& drive) {
    // A null or unknown id ends in `kCoreUnknownName` and `drive` isn't called. Otherwise the
    // answer is `kCoreOk`, as `drive` has no result that is looked at. A runtime call that can
    // refuse needs its own check, as in `Core_SetPoseDirection`.
    return withDriver<std::int32_t>(core, kind, id, kCoreUnknownName, [&](std::int32_t index) -> std::int32_t {
        drive(index);
        return kCoreOk;
    });
}

// `push(error)` hands the data to the model.
template <class Push>
std::int32_t pushKernel(CoreModel& core, Push&& push) {
    // The model writes its reason here. A mismatch gets a prefix, while `noFit` leaves the switch
    // and its text is handed on as it stands.
    std::string error;
    switch (push(error)) {
        case KernelPush::stored: return kCoreOk;
        case KernelPush::mismatch: return refuse(core, kCoreSchemaMismatch, "kernel schema mismatch: ", error);
        case KernelPush::noFit: break;
    }
    return refuse(core, kCoreKernelRefused, error);
}

}  // namespace

// --- Parameters, expressions, clips ---------------------------------------------------------------

std::int32_t Core_SetParameter(CoreModel* model, const char* id, float value, std::int32_t ease) {
    // A null model is answered with `kCoreNullModel`, even when the value or the id is bad too.
    return driveModel(model, [&](CoreModel& core) {
        if (anyNan(value)) return refuseArgument(core, ": NaN value");
        // `ease` is a flag. With 0 the value can be read back at once; otherwise it moves there
        // during the coming updates, at a pace set by the parameter's `easeMs`.
        return driveByName(core, kParameters, id,
                           [&](std::int32_t index) { core.runtime.setParameter(index, value, ease != 0); });
    });
}

std::int32_t Core_SetParameterDirection(CoreModel* model, const char* id, float x, float y) {
    return driveModel(model, [&](CoreModel& core) {
        if (anyNan(x, y)) return refuseArgument(core, ": NaN direction");
        return driveByName(core, kParameters, id,
                           [&](std::int32_t index) { core.runtime.setParameterDirection(index, x, y); });
    });
}

std::int32_t Core_SetExpression(CoreModel* model, const char* id, float value, const std::int32_t* regions,
                                std::int32_t regionCount) {
    return driveModel(model, [&](CoreModel& core) {
        // A null pointer is accepted with a count of 0 but not with 1, and a negative count is
        // refused with or without a pointer.
        const GivenList<std::int32_t> limits{regions, regionCount};
        if (anyNan(value) || !limits.valid()) return refuseArgument(core);
        return driveByName(core, kExpressions, id,
                           [&](std::int32_t index) { core.runtime.setExpression(index, value, limits, false); });
    });
}

std::int32_t Core_SetExpressionWhole(CoreModel* model, const char* id, float value) {
    return driveModel(model, [&](CoreModel& core) {
        if (anyNan(value)) return refuseArgument(core);
        // No region list, and `true` at the end: that flag sets this call apart from
        // `Core_SetExpression`, which passes `false` even when its list is empty.
        return driveByName(core, kExpressions, id,
                           [&](std::int32_t index) { core.runtime.setExpression(index, value, {}, true); });
    });
}

std::int32_t Core_PlayClip(CoreModel* model, const char* id, float weight, float fadeInMs, float fadeOutMs,
                           std::int32_t loops, const std::int32_t* regions, std::int32_t regionCount) {
    return driveModel(model, [&](CoreModel& core) {
        const GivenList<std::int32_t> limits{regions, regionCount};
        if (anyNan(weight, fadeInMs, fadeOutMs) || !limits.valid()) return refuseArgument(core);
        // The clip comes in over `fadeInMs`: with weight 1 and 1000 ms, a frame of 0.5 s shows it
        // at half strength. `fadeOutMs` matters once the clip is stopped.
        return driveByName(core, kClips, id, [&](std::int32_t index) {
            core.runtime.playClip(index, weight, fadeInMs, fadeOutMs, loops != 0, limits);
        });
    });
}

std::int32_t Core_StopClip(CoreModel* model, const char* id) {
    return driveModel(model, [&](CoreModel& core) {
        // Stopping starts the fade-out that was given to `Core_PlayClip`. With 200 ms, the clip
        // still counts as playing 100 ms later, and no longer does after 250 ms.
        return driveByName(core, kClips, id, [&](std::int32_t index) { core.runtime.stopClip(index); });
    });
}

std::int32_t Core_SeekClip(CoreModel* model, const char* id, float timeMs) {
    return driveModel(model, [&](CoreModel& core) {
        if (anyNan(timeMs)) return refuseArgument(core);
        // The playhead moves at once, so `Core_ClipPlayheadMs` tells the new time before the next
        // update.
        return driveByName(core, kClips, id, [&](std::int32_t index) { core.runtime.seekClip(index, timeMs); });
    });
}

// --- Directions -----------------------------------------------------------------------------------

std::int32_t Core_SetGaze(CoreModel* model, float x, float y) {
    // The return type is written out because the lambda returns both a status constant and the
    // `std::int32_t` of a refusal, and deduction would demand the same type from both.
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (anyNan(x, y)) return refuseArgument(core, ": NaN gaze");
        core.runtime.setGaze(x, y);
        return kCoreOk;
    });
}

std::int32_t Core_SetHeadDirection(CoreModel* model, float yaw, float pitch, float roll) {
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (anyNan(yaw, pitch, roll)) return refuseArgument(core, ": NaN direction");
        core.runtime.setHeadDirection(yaw, pitch, roll);
        return kCoreOk;
    });
}

std::int32_t Core_SetPoseDirection(CoreModel* model, std::int32_t layer, float yaw, float pitch, float roll) {
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (anyNan(yaw, pitch, roll)) return refuseArgument(core, ": NaN direction");
        // The runtime judges the layer number. False means that it has no pose keyframes there,
        // and the caller gets the same status as for an unknown id.
        if (!core.runtime.setPoseDirection(layer, yaw, pitch, roll))
            return refuse(core, kCoreUnknownName, "no pose keyframes on that layer");
        return kCoreOk;
    });
}

// --- Physics --------------------------------------------------------------------------------------

std::int32_t Core_SetPhysicsEnabled(CoreModel* model, std::int32_t enabled) {
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        core.runtime.setPhysicsEnabled(enabled != 0);
        return kCoreOk;
    });
}

std::int32_t Core_SetPhysicsStrength(CoreModel* model, std::int32_t layer, float strength) {
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (anyNan(strength)) return refuseArgument(core, ": NaN strength");
        // A layer of -1 is accepted even by a rig without physics, whereas a real layer without a
        // cage is refused.
        if (!core.runtime.setPhysicsStrength(layer, strength))
            return refuse(core, kCoreUnknownName, "no physics cage on that layer");
        return kCoreOk;
    });
}

std::int32_t Core_SetPhysicsWind(CoreModel* model, float x, float y) {
    return driveModel(model, [&](CoreModel& core) -> std::int32_t {
        if (anyNan(x, y)) return refuseArgument(core, ": NaN wind");
        core.runtime.setPhysicsWind(x, y);
        return kCoreOk;
    });
}

std::int32_t Core_ResetToRest(CoreModel* model) {
    return driveModel(model, [](CoreModel& core) -> std::int32_t {
        core.runtime.resetToRest();
        return kCoreOk;
    });
}

// --- Tracked faces --------------------------------------------------------------------------------

std::int32_t Core_PushKernelSample(CoreModel* model, const char* schemaId, const float* features,
                                   std::int32_t featureCount, const float* cloud, std::int32_t cloudFloatCount) {
    return driveModel(model, [&](CoreModel& core) {
        // `cloudFloatCount` counts floats, three to a point: 6 make 2 points, while 5 hold just 1
        // whole point. `schemaId` isn't checked here; the runtime reports a null one as a
        // mismatch.
        const GivenList<float> values{features, featureCount}, points{cloud, cloudFloatCount};
        if (!values.valid() || !points.valid()) return refuseArgument(core);
        return pushKernel(
            core, [&](std::string& error) { return core.runtime.pushKernelSample(schemaId, values, points, error); });
    });
}

std::int32_t Core_PushKernelWeights(CoreModel* model, const char* schemaId, const float* features,
                                    std::int32_t featureCount, const float* weights, std::int32_t regionCount,
                                    std::int32_t sampleCount) {
    return driveModel(model, [&](CoreModel& core) {
        // The product is taken in 64 bits: 70000 regions by 70000 samples are 4,900,000,000, more
        // than 32 bits hold.
        const GivenList<float> values{features, featureCount}, rows{weights, std::int64_t{regionCount} * sampleCount};
        // The signs are tested on their own because -1 regions by -2 samples multiply to 2, which
        // would pass as a count.
        if (regionCount < 0 || sampleCount < 0 || !values.valid() || !rows.valid()) return refuseArgument(core);
        return pushKernel(core, [&](std::string& error) {
            return core.runtime.pushKernelWeights(schemaId, values, rows, regionCount, sampleCount, error);
        });
    });
}

std::int32_t Core_ClearKernelSample(CoreModel* model) {
    return driveModel(model, [](CoreModel& core) -> std::int32_t {
        core.runtime.clearKernelSample();
        return kCoreOk;
    });
}

std::int32_t Core_KeySampleWeights(const float* points, std::int32_t count, float x, float y, float* weights) {
    // No model is needed. `count` is in points of two floats, so {0, 0, 1, 0} has 2. The answer is
    // the number of weights, and 0 stands for a failure.
    return guardedCall(0, [&] { return computeKeySampleWeights(points, count, x, y, weights); });
}

std::int32_t Core_EyePoseWeights(const float* headPoints, const float* gazePoints, std::int32_t count, float headX,
                                 float headY, float gazeX, float gazeY, float* weights) {
    // Head and gaze points are two lists that share one `count`, so both must hold that many
    // pairs. A null `weights` gives 0.
    return guardedCall(
        0, [&] { return computeEyePoseWeights(headPoints, gazePoints, count, headX, headY, gazeX, gazeY, weights); });
}
