#pragma once

#include "app/ui/view/callback.h"

namespace quillo {

/// What a tap calls. Takes functions with the modifier keys that were held, and those that don't care:
///   .onTap = [this, id] { choose(id); }
///   .onTap = [this, id](Qt::KeyboardModifiers held) { choose(id, held); }
class TapCallback {
public:
    TapCallback() = default;
    TapCallback(std::nullptr_t) {}
    template <class Function>
        requires std::invocable<Function&, Qt::KeyboardModifiers> TapCallback(Function function)
            : function_(std::move(function)) {}
        template <class Function>
            requires(std::invocable<Function&> && !std::invocable<Function&, Qt::KeyboardModifiers>)
        TapCallback(Function function) : function_([function](Qt::KeyboardModifiers) mutable { function(); }) {}

        explicit operator bool() const { return bool(function_); }
        void operator()(Qt::KeyboardModifiers held) const { function_(held); }
        bool operator==(const TapCallback&) const = default;

    private:
        Callback<void(Qt::KeyboardModifiers)> function_;
};

}  // namespace quillo
