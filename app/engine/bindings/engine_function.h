#pragma once

#include "platform/library/dynamic_library.h"

namespace quillo {

template <class Signature>
class EngineFunction;

/// One function of the engine library. It is looked up by its first call, which throws LibraryError when
/// the library lacks it.
template <class Result, class... Arguments>
class EngineFunction<Result(Arguments...)> {
public:
    using Pointer = Result (*)(Arguments...);

    EngineFunction(const platform::DynamicLibrary& library, const char* name) : library_(library), name_(name) {}
    EngineFunction(const EngineFunction&) = delete;
    EngineFunction& operator=(const EngineFunction&) = delete;

    Result operator()(Arguments... arguments) const { return pointer()(arguments...); }

    /// Stays good for the whole run, on any thread.
    Pointer pointer() const {
        if (!pointer_) pointer_ = library_.function<Result(Arguments...)>(name_);
        return pointer_;
    }

private:
    const platform::DynamicLibrary& library_;
    const char* name_;
    mutable Pointer pointer_ = nullptr;
};

}  // namespace quillo
