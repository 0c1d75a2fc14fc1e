/*
 * Folds a list of options down to the chosen one and unfolds it on a press. setProps() and every
 * press end in describe(), which lays the options out anew from props_ and folded_. The choice
 * stays with the caller: a press only reports it, and another option counts as chosen once
 * setProps() brings the new value.
 */
#pragma once

#include "app/ui/kit/container.h"
#include "app/ui/kit/segmented.h"

namespace quillo {

/// One of several values where there is little room: only the chosen one is seen until it is pressed.
template <class Value>
class KOptionList final : public KContainer {
public:
    struct Props {
        std::vector<KSegment<Value>> options = {};
        Value value = {};
        Callback<void(Value)> onChanged = {};
    };

    using KContainer::KContainer;
    void setProps(Props next) {
        props_ = std::move(next);
        describe();
    }
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}

private:
    void describe() {
        const auto chosen = [this](const KSegment<Value>& option) { return option.value == props_.value; };
        // A value that matches no option would leave nothing to press, so the list then stands
        // open whatever folded_ says.
        const bool folded = folded_ && std::any_of(props_.options.begin(), props_.options.end(), chosen);
        arrange({}, {each(props_.options, [&](const KSegment<Value>& option) {
                    if (folded && !chosen(option)) return View();
                    return view<KSegmentedToggles<Value>>(
                        {.segments = {option}, .selected = {props_.value}, .onToggle = [this, folded](Value value) {
                             // Starts from what was shown, not from folded_, as the two differ
                             // when no option is chosen. The press that unfolds reports nothing.
                             folded_ = !folded;
                             describe();
                             if (!folded) props_.onChanged(value);
                         }});
                })});
    }

    Props props_;
    bool folded_ = true;
};

}  // namespace quillo
