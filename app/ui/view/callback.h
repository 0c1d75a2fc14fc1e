#pragma once

#include <concepts>
#include <functional>
#include <type_traits>
#include <utility>

#include "app/base/guarded.h"

namespace quillo {

/// What a control calls when something is done to it: a std::function<void(Args...)> that
///  - logs what it throws, since Qt's event handlers must not throw,
///  - may replace or destroy the control, and itself, while it runs,
///  - equals another when both are there or both are missing: only that can be seen.
template <class Signature>
class Callback;

template <class... Args>
class Callback<void(Args...)> {
public:
    Callback() = default;
    Callback(std::nullptr_t) {}
    template <class Function>
        requires(!std::same_as<std::remove_cvref_t<Function>, Callback> && std::invocable<Function&, Args...>)
    Callback(Function&& function) : function_(std::forward<Function>(function)) {}

    explicit operator bool() const { return static_cast<bool>(function_); }

    void operator()(Args... args) const {
        if (!function_) return;
        const auto function = function_;
        runGuarded("callback", [&] { function(std::forward<Args>(args)...); });
    }

    friend bool operator==(const Callback& a, const Callback& b) { return bool(a) == bool(b); }

private:
    std::function<void(Args...)> function_;
};

}  // namespace quillo
