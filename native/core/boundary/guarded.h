#pragma once

#include <exception>
#include <new>

namespace Vantor::Core {

// Runs `work` and returns its result; `failed(reason)` gives the result when it throws.
template <class Work, class Failed>
auto guarded(Work&& work, Failed&& failed) noexcept -> decltype(work()) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return failed("out of memory");
    } catch (const std::exception& exception) {
        return failed(exception.what());
    } catch (...) {
        return failed("unknown error");
    }
}

// The same for callers that are told by the result alone.
template <class Answer, class Work>
Answer guardedCall(Answer failure, Work&& work) noexcept {
    return guarded([&]() -> Answer { return work(); }, [&](const char*) { return failure; });
}

}  // namespace Vantor::Core
