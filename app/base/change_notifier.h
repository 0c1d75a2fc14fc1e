#pragma once

#include "app/base/signal.h"

namespace quillo {

/// Something that tells its listeners, without arguments, that it changed. Models derive from it and
/// call notifyListeners() once at the end of each operation that changed something.
class ChangeNotifier {
public:
    Subscription listen(std::function<void()> function) const { return changed_.listen(std::move(function)); }
    void notifyListeners() const { changed_.notify(); }
    bool hasListeners() const { return changed_.hasListeners(); }

private:
    Signal<> changed_;
};

/// One value that tells its listeners when it becomes another.
template <class T>
class ValueNotifier : public ChangeNotifier {
public:
    ValueNotifier() = default;
    explicit ValueNotifier(T value) : value_(std::move(value)) {}

    const T& value() const { return value_; }

    /// Notifies when the value differs from the present one.
    void set(T value) {
        if (value_ == value) return;
        value_ = std::move(value);
        notifyListeners();
    }

private:
    T value_{};
};

}  // namespace quillo
