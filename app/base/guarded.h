#pragma once

#include <concepts>
#include <exception>
#include <functional>
#include <type_traits>
#include <utility>

#include <QByteArray>
#include <QString>

namespace quillo {

/// What an exception says, whatever its type.
QString errorText(const std::exception_ptr& error);

/// The same for the exception being handled; call it inside a catch block.
QString currentErrorText();

/// Logs the exception being handled as "<what>: <text>".
void logCurrentError(const QByteArray& what) noexcept;

/// The same for a failure that nobody expected: who collects error reports hears of it, too.
void reportUnhandledError(const QByteArray& what) noexcept;

/// Gets each of these on the thread where it happened; an empty sink ends that. One at a time.
using UnhandledErrorSink = std::function<void(const std::exception_ptr& error, const QByteArray& what)>;
void setUnhandledErrorSink(UnhandledErrorSink sink);

/// Runs a function now; false when it threw, which is logged.
template <class Function>
bool runGuarded(const char* what, Function&& function) {
    try {
        std::invoke(std::forward<Function>(function));
        return true;
    } catch (...) {
        logCurrentError(what);
        return false;
    }
}

/// A function for a slot, tick or callback that catches and logs everything:
///   connect(timer, &QTimer::timeout, this, guarded("StageView: tick", [this] { tick(); }));
template <class Function>
class Guarded {
public:
    Guarded(QByteArray what, Function function) : what_(std::move(what)), function_(std::move(function)) {}

    template <class... Args>
        requires std::invocable<Function&, Args...>
    void operator()(Args&&... args) {
        try {
            std::invoke(function_, std::forward<Args>(args)...);
        } catch (...) {
            reportUnhandledError(what_);
        }
    }

private:
    QByteArray what_;
    Function function_;
};

template <class Function>
Guarded<std::decay_t<Function>> guarded(QByteArray what, Function&& function) {
    return {std::move(what), std::forward<Function>(function)};
}

}  // namespace quillo
