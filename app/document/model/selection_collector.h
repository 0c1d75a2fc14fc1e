#pragma once

#include <memory>
#include <optional>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/ordered_set.h"

namespace quillo {

class DocumentState;

/// Gathers layers in several steps while a key is held: `document.part<SelectionCollector>()`. Each collect() adds what
/// is selected; in the end all that was gathered is selected, or what was before when nothing was.
class SelectionCollector : public ChangeNotifier {
public:
    explicit SelectionCollector(DocumentState& document) : document_(document) {}

    bool isActive() const { return active_; }
    void setActive(bool active);
    /// Is active until the result is gone; nothing where it is already.
    [[nodiscard]] std::shared_ptr<const void> hold();
    void collect();
    const OrderedSet<int>& collected() const { return collected_; }

private:
    DocumentState& document_;
    bool active_ = false;
    OrderedSet<int> collected_;
    std::optional<OrderedSet<int>> before_;
    LifetimeGuard guard_;
};

}  // namespace quillo
