// What all solver exports have in common: a missing object is answered with the call's failure value, and nothing is
// thrown across the C boundary.
//
//     float Clip_DurationMs(uint64_t clip) {
//         return callOn(findClip(clip), 0.0f, [](ClipSampler& sampler) { return sampler.durationMs(); });
//     }
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "native/core/boundary/given_list.h"
#include "native/core/boundary/guarded.h"

namespace Vantor::Core {

template <class Answer, class Work>
Answer guardedCall(Answer failure, Work&& work) noexcept {
    return guarded([&]() -> Answer { return work(); }, [&](const char*) { return failure; });
}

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

// A span as callers read it: null with count 0 when it is empty. `count` may be null.
template <class Value>
const Value* handOut(std::span<const Value> values, std::int32_t* count, std::size_t width = 1) {
    if (count) *count = static_cast<std::int32_t>(values.size() / width);
    return values.empty() ? nullptr : values.data();
}

}  // namespace Vantor::Core
