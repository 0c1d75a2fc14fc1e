/*
 * Lists the bindings of the input mapping service in rows and lets a key be replaced by pressing
 * another one. A tap on an assignable row goes to askForKey(), which marks the row in asked_ and
 * starts a KeyCapture; the next press that isn't a lone modifier makes take() end the capture and,
 * unless it is Escape, hand the chord to the service. asked_ and capture_ are set together and
 * cleared together. What the service refuses or fails at ends up in message_, shown beside the
 * reset button.
 */
#include "app/settings/panels/settings_page/key_bindings_section.h"

#include <QKeyEvent>

#include "app/base/guarded.h"
#include "app/base/shell_enums.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/settings_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/panels/settings_page/action_titles.h"
#include "app/ui/kit/button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

QString workspaceTitle(const QString& mode) {
    switch (modeOfName(mode).value_or(AppMode::image)) {
        case AppMode::physical:
            return trackerMessages().mocap();
        case AppMode::image:
            return documentMessages().image();
        case AppMode::rig:
            return editorMessages().rig();
        case AppMode::stage:
            return stageMessages().stage();
        case AppMode::cloud:
            return hubMessages().cloud();
    }
    return mode;
}

}  // namespace

View KeyBindingsSection::build() {
    watch(keys_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    Views rows;
    // The empty mode marks a binding that holds everywhere: its row names no workspace, and
    // assign() gets it as it is.
    for (const auto& [action, chord] : keys_.globalBindings()) rows.add(keyRow({{}, action}, chord.label()));
    for (const auto& [mode, chords] : keys_.modeBindings())
        for (const auto& [action, chord] : chords) rows.add(keyRow({mode, action}, chord.label()));
    // Gestures get no onTap, so they are listed but can't be changed here.
    for (const PointerBinding& binding : keys_.pointerBindings())
        rows.add(bindingRow({}, {.text = gestureText(binding), .label = actionTitle(binding.action)}));

    return column({
        scrolling(column({.gap = theme.spacing.xs, .padding = {theme.spacing.sm, 0}}, std::move(rows))).expand(),
        row({.gap = theme.spacing.sm, .padding = {theme.spacing.sm, theme.spacing.sm, 0, 0}},
            {view<KText>({.text = message_, .style = &TextStyleSet::smallMuted}).expand(),
             view<KButton>({.label = settingsMessages().resetToDefaults(),
                            .variant = KButtonVariant::subtle,
                            .onTap = [this] { reset(); }})}),
    });
}

View KeyBindingsSection::keyRow(const Binding& binding, const QString& chord) {
    KKeyCaptureBox::Props box{.text = chord, .listening = asked_ == binding, .label = actionTitle(binding.action)};
    // The service says which bindings may get another key; the others are listed without a tap
    // handler.
    if (keys_.canAssign(binding.mode, binding.action)) box.onTap = [this, binding] { askForKey(binding); };
    return bindingRow(binding.mode, std::move(box));
}

View KeyBindingsSection::bindingRow(const QString& mode, KKeyCaptureBox::Props box) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row({.gap = theme.spacing.sm},
               {view<KText>({.text = box.label}).expand(),
                when(!mode.isEmpty(),
                     [&] { return view<KText>({.text = workspaceTitle(mode), .style = &TextStyleSet::smallMuted}); }),
                view<KKeyCaptureBox>(std::move(box))})
        .height(theme.sizes.buttonHeight);
}

void KeyBindingsSection::askForKey(const Binding& binding) {
    asked_ = binding;
    message_.clear();
    capture_ = std::make_unique<KeyCapture>([this](const QKeyEvent& press) { take(press); });
    requestRebuild();
}

void KeyBindingsSection::take(const QKeyEvent& press) {
    // A lone Shift or Ctrl keeps the question open, since it may be the start of Ctrl+Shift+K.
    if (isModifierKey(press)) return;
    capture_.reset();
    // asked_ is set for as long as capture_ lives, which makes the dereference valid. Emptying it
    // here closes the question even when the chord is refused below.
    const Binding binding = *std::exchange(asked_, std::nullopt);
    requestRebuild();
    // Escape gives up without a message, so it can't be bound here. The rebuild is asked for
    // before this, so that the row stops listening on this path too.
    if (press.key() == Qt::Key_Escape) return;
    try {
        const KeyChord chord = chordOf(press);
        const KeyAssignment assignment = keys_.assign(binding.mode, binding.action, chord);
        // A success sets no message, and askForKey() has already cleared the old one. A fixed
        // chord is reported by its own label, as in "In use: Ctrl+S", a taken one by the title of
        // the action that holds it.
        if (assignment.outcome == KeyAssignment::Outcome::unsupportedKey) message_ = poseMessages().keyNotSupported();
        if (assignment.outcome == KeyAssignment::Outcome::fixed) message_ = poseMessages().inUseName(chord.label());
        if (assignment.outcome == KeyAssignment::Outcome::taken)
            message_ = poseMessages().inUseName(actionTitle(assignment.takenBy));
    } catch (...) {
        message_ = currentErrorText();
    }
}

void KeyBindingsSection::reset() {
    message_.clear();
    try {
        keys_.resetToDefaults();
    } catch (...) {
        message_ = currentErrorText();
    }
    requestRebuild();
}

void KeyBindingsSection::hideEvent(QHideEvent* event) {
    // Ends an open question, so that a hidden panel doesn't take a key press meant for something
    // else.
    capture_.reset();
    asked_.reset();
    Panel::hideEvent(event);
}

}  // namespace quillo
