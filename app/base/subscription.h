#pragma once

#include <memory>
#include <vector>

namespace quillo {

namespace detail {

struct Listener {
    bool connected = true;
    virtual ~Listener() = default;
};

/// The listeners of one signal; outlives the signal while a notification runs.
struct ListenerList {
    std::vector<std::shared_ptr<Listener>> listeners;
    int running = 0;
    bool closed = false;

    void remove(const Listener* listener);
    void dropRemoved();
};

/// One walk over the listeners that were there when it began.
class NotifyRound {
public:
    explicit NotifyRound(std::shared_ptr<ListenerList> list);
    ~NotifyRound();
    NotifyRound(const NotifyRound&) = delete;
    NotifyRound& operator=(const NotifyRound&) = delete;

    Listener* next();

private:
    std::shared_ptr<ListenerList> list_;
    std::shared_ptr<Listener> current_;
    std::size_t index_ = 0;
    std::size_t end_ = 0;
};

void logListenerFailure() noexcept;

}  // namespace detail

/// Keeps a listener connected for as long as it lives. May outlive what it listens to.
class [[nodiscard]] Subscription {
public:
    Subscription() = default;
    Subscription(std::weak_ptr<detail::ListenerList> list, const detail::Listener* listener)
        : list_(std::move(list)), listener_(listener) {}
    Subscription(Subscription&& other) noexcept { swap(other); }
    Subscription& operator=(Subscription&& other) noexcept {
        Subscription(std::move(other)).swap(*this);
        return *this;
    }
    ~Subscription() { reset(); }

    /// Disconnects: the listener is not called again, not even by a notification under way.
    void reset();
    explicit operator bool() const { return !list_.expired(); }

private:
    void swap(Subscription& other) noexcept {
        list_.swap(other.list_);
        std::swap(listener_, other.listener_);
    }

    std::weak_ptr<detail::ListenerList> list_;
    const detail::Listener* listener_ = nullptr;
};

/// Everything that one screen, panel or service listens to; all of it ends with the scope.
/// Declare it as the last member, so that it is released first.
class ListenerScope {
public:
    /// `notifier` is anything with a `listen` function: ChangeNotifier, ValueNotifier, Signal.
    template <class Notifier, class Function>
    void listen(const Notifier& notifier, Function function) {
        add(notifier.listen(std::move(function)));
    }
    void add(Subscription subscription) { subscriptions_.push_back(std::move(subscription)); }
    void clear() { subscriptions_.clear(); }

private:
    std::vector<Subscription> subscriptions_;
};

}  // namespace quillo
