/*
 * Ties the shell's enums to the texts that layouts and key bindings use, and to the actions behind
 * panels and tool toggles. Texts live in arrays indexed by the enum's value, and one shared search
 * turns a text back into its member. Actions are chosen by switches.
 */
#include "app/base/shell_enums.h"

namespace quillo {

namespace {

constexpr std::array kModeNames{QLatin1StringView("Physical"), QLatin1StringView("Image"), QLatin1StringView("Rig"),
                                QLatin1StringView("Stage"), QLatin1StringView("Cloud")};
// Catches a missing or surplus name, but not a wrong order: the names must follow the members of
// AppMode by hand.
static_assert(kModeNames.size() == kEnumCount<AppMode>);

// Layouts store these texts, so a changed one is no longer found in a layout saved before.
constexpr std::array kPanelIds{QLatin1StringView("Keyframes"), QLatin1StringView("Pose angles"),
                               QLatin1StringView("Mocap"), QLatin1StringView("Key pairs"), QLatin1StringView("Light")};
static_assert(kPanelIds.size() == kEnumCount<ModeRightPanel>);

// The index of the matching text becomes the member: "Rig" is at 2 and gives AppMode::rig. The
// comparison minds case, so "rig" gives nullopt.
template <NamedEnum E, std::size_t Count>
std::optional<E> memberOfText(const std::array<QLatin1StringView, Count>& texts, QAnyStringView text) {
    for (std::size_t i = 0; i < Count; ++i)
        if (text == QAnyStringView(texts[i])) return E(i);
    return std::nullopt;
}

}  // namespace

QLatin1StringView modeName(AppMode mode) {
    return kModeNames[std::size_t(mode)];
}

std::optional<AppMode> modeOfName(QAnyStringView name) {
    return memberOfText<AppMode>(kModeNames, name);
}

QLatin1StringView panelId(ModeRightPanel panel) {
    return kPanelIds[std::size_t(panel)];
}

std::optional<ModeRightPanel> rightPanelOfId(QAnyStringView id) {
    return memberOfText<ModeRightPanel>(kPanelIds, id);
}

AppAction panelAction(RigPanel panel) {
    switch (panel) {
        case RigPanel::pose: return AppAction::rigPanelPose;
        case RigPanel::expression: return AppAction::rigPanelExpression;
        case RigPanel::transition: return AppAction::rigPanelTransition;
        case RigPanel::animation: return AppAction::rigPanelAnimation;
        case RigPanel::key: return AppAction::rigPanelKey;
    }
    // Reached only by a value that is no member of the enum; with no default case, compilers can
    // warn of a member left out.
    return AppAction::none;
}

AppAction latchAction(ToolLatch latch) {
    switch (latch) {
        case ToolLatch::mirror: return AppAction::toolMirror;
        case ToolLatch::rigModel: return AppAction::rigModel;
        case ToolLatch::stageLight: return AppAction::stageLight;
        case ToolLatch::stageModel: return AppAction::stageModel;
        case ToolLatch::stageCollab: return AppAction::stageCollab;
        case ToolLatch::device: return AppAction::mocapDevice;
    }
    return AppAction::none;
}

}  // namespace quillo
