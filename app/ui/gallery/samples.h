#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// The same control at rest, under the pointer, pressed and with the keyboard focus.
template <class Control>
Views inAllStates(const std::function<typename Control::Props()>& props);

View held(View control, KControl::PointerState state);

/// A line of samples with what they show.
View sample(const ThemeTokens& theme, QString caption, Views controls);

template <class Control>
Views inAllStates(const std::function<typename Control::Props()>& props) {
    Views views;
    views.add(view<Control>(props()));
    views.add(held(view<Control>(props()), {.hovered = true}));
    views.add(held(view<Control>(props()), {.hovered = true, .pressed = true}));
    views.add(held(view<Control>(props()), {.focused = true}));
    return views;
}

}  // namespace quillo
