#pragma once

#include <functional>
#include <utility>

#include "app/base/change_notifier.h"

namespace quillo {

/// A value that a control shows: fixed, or read anew whenever its notifier tells. What moves with
/// every frame is shown this way: the control repaints itself and nothing is rebuilt.
///   {.text = title}                                        fixed
///   {.fraction = player.progress}                          a ValueNotifier<double>
///   {.text = live(clock, [&clock] { return clock.text(); })}
template <class T>
class Live {
public:
    Live() = default;
    template <class Value>
        requires std::convertible_to<Value, T>
    Live(Value&& value) : value_(std::forward<Value>(value)) {}
    Live(const ValueNotifier<T>& notifier) : Live(notifier, [&notifier] { return notifier.value(); }) {}
    Live(const ChangeNotifier& source, std::function<T()> read)
        : value_(read()), source_(&source), read_(std::move(read)) {}

    /// The same source seen through a function of its value.
    template <class Map>
    auto mapped(Map map) const {
        using Result = std::invoke_result_t<Map&, const T&>;
        if (!source_) return Live<Result>(map(value_));
        return Live<Result>(*source_, [read = read_, map] { return map(read()); });
    }

private:
    template <class>
    friend class LiveValue;

    T value_{};
    const ChangeNotifier* source_ = nullptr;
    std::function<T()> read_;
};

template <class Read>
auto live(const ChangeNotifier& source, Read read) -> Live<std::invoke_result_t<Read&>> {
    return {source, std::move(read)};
}

/// A control's hold on a Live value.
template <class T>
class LiveValue {
public:
    /// `changed` is called when the notifier brought another value.
    explicit LiveValue(std::function<void()> changed) : changed_(std::move(changed)) {}

    const T& get() const { return value_; }

    /// True when the value differs from the one shown until now.
    bool set(Live<T> next) {
        read_ = std::move(next.read_);
        if (next.source_ != source_ || (source_ && !subscription_)) {
            source_ = next.source_;
            subscription_ = source_ ? source_->listen([this] {
                if (take(read_())) changed_();
            })
                                    : Subscription();
        }
        return take(std::move(next.value_));
    }

private:
    bool take(T value) {
        if (value_ == value) return false;
        value_ = std::move(value);
        return true;
    }

    std::function<void()> changed_;
    T value_{};
    std::function<T()> read_;
    const ChangeNotifier* source_ = nullptr;
    Subscription subscription_;
};

}  // namespace quillo
