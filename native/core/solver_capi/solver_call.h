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

namespace Vantor::Core {

template <class Answer, class Work>
Answer guardedCall(Answer failure, Work&& work) noexcept {
    try {
        return work();
    } catch (...) {
        return failure;
    }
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

// `count` items of `width` values each, as a caller gives them: null is as good as any other pointer when there are
// none. Look at `valid` before using it as a span.
template <class Value>
struct GivenList {
    const Value* data;
    std::int32_t count;
    std::int32_t width = 1;

    bool valid() const { return count == 0 || (count > 0 && data); }
    operator std::span<const Value>() const {
        return count == 0 ? std::span<const Value>() : std::span(data, std::size_t(count) * std::size_t(width));
    }
};

// A span as callers read it: null with count 0 when it is empty. `count` may be null.
template <class Value>
const Value* handOut(std::span<const Value> values, std::int32_t* count, std::size_t width = 1) {
    if (count) *count = static_cast<std::int32_t>(values.size() / width);
    return values.empty() ? nullptr : values.data();
}

}  // namespace Vantor::Core
