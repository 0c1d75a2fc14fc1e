#pragma once

#include <functional>
#include <utility>

#include "app/document/commands/document_command.h"

namespace quillo {

template <class T>
struct ValueChange {
    T before;
    T after;
    std::function<void(const T&)> setValue;
    std::function<void()> onChanged{};  // called after each undo and redo
    bool notifyOnFirstApply = false;    // and at the push too
};

/// A change that is in the document already when it is pushed, as after a drag:
///   commands.push(std::make_unique<ValueChangeCommand<Curve>>(ValueChange<Curve>{.before = …, .after = …, …}));
template <class T>
class ValueChangeCommand final : public DocumentCommand {
public:
    explicit ValueChangeCommand(ValueChange<T> change) : change_(std::move(change)) {}

    void apply() override {
        const bool isFirst = !std::exchange(hasApplied_, true);
        if (!isFirst) change_.setValue(change_.after);
        if (!isFirst || change_.notifyOnFirstApply) notify();
    }
    void undo() override {
        change_.setValue(change_.before);
        notify();
    }

private:
    void notify() const {
        if (change_.onChanged) change_.onChanged();
    }

    const ValueChange<T> change_;
    bool hasApplied_ = false;
};

}  // namespace quillo
