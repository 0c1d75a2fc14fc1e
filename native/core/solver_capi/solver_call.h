// What all solver exports have in common: a missing object is answered with the call's failure value, and nothing is
// thrown across the C boundary.
//
//     float Clip_DurationMs(uint64_t clip) {
//         return callOn(findClip(clip), 0.0f, [](ClipSampler& sampler) { return sampler.durationMs(); });
//     }
#pragma once

#include "native/core/boundary/given_list.h"
#include "native/core/boundary/guarded.h"
#include "native/core/boundary/hand_out.h"

namespace Vantor::Core {

template <class Object, class Answer, class Work>
Answer callOn(Object* object, Answer failure, Work&& work) noexcept {
    if (!object) return failure;
    return guardedCall(failure, [&]() -> Answer { return work(*object); });
}

// For calls without a result.
template <class Object, class Work>
void changeOn(Object* object, Work&& work) noexcept {
    callOn(object, 0, [&](Object& found) {
        work(found);
        return 0;
    });
}

}  // namespace Vantor::Core
