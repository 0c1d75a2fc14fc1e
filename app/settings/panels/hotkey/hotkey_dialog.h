#pragma once

#include <QStringList>

#include "app/ui/kit/dialog.h"
#include "app/ui/kit/key_capture.h"

namespace quillo {

/// Asks for the keys that fire an animation when they are held together: each press adds one. Gives them as
/// hotkey_text.h tells, never none.
class HotkeyDialog final : public AnswerPanel<QString> {
public:
    explicit HotkeyDialog(const QString& hotkey);

protected:
    View build() override;

private:
    void take(const QKeyEvent& press);
    void confirm();

    QStringList keys_;
    KeyCapture capture_;
};

}  // namespace quillo
