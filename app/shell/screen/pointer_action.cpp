/*
 * Finds the action of the first binding whose button and modifier keys are just those in use.
 */
#include "app/shell/screen/pointer_action.h"

namespace quillo {

AppAction resolveMouseAction(std::span<const PointerBinding> bindings, Qt::MouseButton button, Qt::KeyboardModifiers held) {
    OrderedSet<QString> names;
    if (held.testFlag(Qt::ControlModifier)) names.insert(QStringLiteral("ctrl"));
    if (held.testFlag(Qt::ShiftModifier)) names.insert(QStringLiteral("shift"));
    if (held.testFlag(Qt::AltModifier)) names.insert(QStringLiteral("alt"));
    for (const PointerBinding& binding : bindings) {
        // Equal sizes rule out extra keys: with Ctrl and Shift held, a binding for ctrl alone
        // fails, 1 against 2. Other modifiers, such as Meta, aren't collected and don't prevent a
        // match.
        const bool matches = binding.button == button && binding.modifiers.size() == names.size() &&
                             std::all_of(names.begin(), names.end(),
                                         [&](const QString& name) { return binding.modifiers.contains(name); });
        if (matches) return binding.action;
    }
    return AppAction::none;
}

}  // namespace quillo
