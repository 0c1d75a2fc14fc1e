/*
 * Shows a dialog in which key presses are gathered one after another into a hotkey. Each press
 * goes through take(), which ends the dialog or adds the key's name to keys_ and asks for a
 * rebuild; build() then shows the chord anew. Keys don't have to be held together: they stay until
 * they are cleared. The dialog starts with the keys of the hotkey it is given.
 */
#include "app/settings/panels/hotkey/hotkey_dialog.h"

#include <QKeyEvent>

#include "app/l10n/common_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/settings/keys/hotkey_text.h"
#include "app/settings/keys/key_names.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

HotkeyDialog::HotkeyDialog(const QString& hotkey)
    : keys_(parseKeyChord(hotkey)), capture_([this](const QKeyEvent& press) { take(press); }) {}

View HotkeyDialog::build() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const MotionMessages say = motionMessages();
    // Without keys there is a prompt in place of the chord, and neither Clear nor Confirm can be
    // used.
    const bool some = !keys_.isEmpty();
    return view<KSheetDialog>({
        .title = say.bindHotkeyTrigger(),
        .content = column({.gap = theme.spacing.md, .padding = {0, theme.spacing.md}},
                          {view<KText>({.text = some ? chordDisplayText(chordTextOf(keys_)) : say.pressKeys(),
                                        .style = &TextStyleSet::largeTitle,
                                        .color = some ? theme.colors.textPrimary : theme.colors.textMuted,
                                        .align = Qt::AlignCenter,
                                        .maxLines = 0}),
                           view<KText>({.text = say.eachKeyYouPressJoinsTheChord(),
                                        .style = &TextStyleSet::smallMuted,
                                        .align = Qt::AlignCenter,
                                        .maxLines = 0})}),
        .contentWidth = 320,
        .actions = {view<KButton>({.label = commonMessages().clear(),
                                   .variant = KButtonVariant::subtle,
                                   .onTap =
                                       [this] {
                                           // The view is built from keys_, so a change shows only
                                           // after a rebuild.
                                           keys_.clear();
                                           requestRebuild();
                                       }})
                        .enabled(some),
                    view<KButton>({.label = commonMessages().confirm(), .onTap = [this] { confirm(); }}).enabled(some),
                    view<KButton>({.label = commonMessages().cancel(),
                                   .variant = KButtonVariant::subtle,
                                   .onTap = [this] { cancel(); }})},
    });
}

void HotkeyDialog::take(const QKeyEvent& press) {
    const QString name = hotkeyName(keyLabel(logicalKeyOf(press)));
    // Comes before Escape and Enter are looked at, so a held Enter doesn't confirm by repeating,
    // and Ctrl+Enter does nothing.
    if (name.isEmpty() || press.isAutoRepeat() || isShortcut(press)) return;
    if (name == u"escape") return cancel();
    // As the first key Enter joins the chord; once there is a key, it confirms. Escape can't be
    // part of a hotkey typed here.
    if (name == u"enter" && !keys_.isEmpty()) return confirm();
    // Pressing k, m and k again leaves k and m.
    if (!keys_.contains(name)) keys_ << name;
    requestRebuild();
}

// The button and the Enter key both ask for at least one key before they lead here.
void HotkeyDialog::confirm() { answer(chordTextOf(keys_)); }

}  // namespace quillo
