#pragma once

#include <memory>

#include "app/base/change_notifier.h"

namespace quillo {

/// A text that belongs to a panel and that a field lets the user edit: a search, a new name. Copies
/// speak of the same text. A panel that shows something else for another text calls `watch(text_)`.
class TextController {
public:
    TextController() = default;
    explicit TextController(QString text) { setText(std::move(text)); }

    const QString& text() const { return state_->value(); }
    void setText(QString text) { state_->set(std::move(text)); }
    void clear() { setText(QString()); }
    Subscription listen(std::function<void()> function) const { return state_->listen(std::move(function)); }

    friend bool operator==(const TextController& a, const TextController& b) { return a.state_ == b.state_; }

private:
    std::shared_ptr<ValueNotifier<QString>> state_ = std::make_shared<ValueNotifier<QString>>();
};

}  // namespace quillo
