#pragma once

#include <functional>
#include <memory>

#include "app/base/subscription.h"

namespace quillo {

/// Tells its listeners about something, with arguments.
///
/// Listeners may connect, disconnect, notify again or destroy the signal while it notifies. One that
/// is connected meanwhile is first called next time; one that throws is logged and the rest go on.
/// Belongs to one thread.
template <class... Args>
class Signal {
public:
    Signal() = default;
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;
    ~Signal() {
        if (list_) list_->closed = true;
    }

    /// Listening changes nothing that the owner could see, hence const.
    Subscription listen(std::function<void(Args...)> function) const {
        if (!list_) list_ = std::make_shared<detail::ListenerList>();
        auto listener = std::make_shared<TypedListener>();
        listener->function = std::move(function);
        list_->listeners.push_back(listener);
        return Subscription(list_, listener.get());
    }

    void notify(const Args&... args) const {
        if (!list_ || list_->listeners.empty()) return;
        detail::NotifyRound round(list_);
        while (auto* listener = round.next()) {
            try {
                static_cast<TypedListener*>(listener)->function(args...);
            } catch (...) {
                detail::logListenerFailure();
            }
        }
    }

    bool hasListeners() const { return list_ && !list_->listeners.empty(); }

private:
    struct TypedListener : detail::Listener {
        std::function<void(Args...)> function;
    };

    mutable std::shared_ptr<detail::ListenerList> list_;  // made by the first listener
};

}  // namespace quillo
