#pragma once

#include <memory>

#include "app/base/app_action.h"
#include "app/ui/kit/key_capture.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/view/panel.h"

namespace quillo {

class InputMappingService;

/// All keys and mouse gestures of the studio. A click on a key asks for another one.
class KeyBindingsSection final : public Panel {
public:
    explicit KeyBindingsSection(InputMappingService& keys) : keys_(keys) {}

protected:
    View build() override;
    void hideEvent(QHideEvent* event) override;

private:
    struct Binding {
        QString mode;  // of a workspace; empty for those that hold everywhere
        AppAction action;
        bool operator==(const Binding&) const = default;
    };

    View keyRow(const Binding& binding, const QString& chord);
    View bindingRow(const QString& mode, KKeyCaptureBox::Props box);
    void askForKey(const Binding& binding);
    void take(const QKeyEvent& press);
    void reset();

    InputMappingService& keys_;
    std::optional<Binding> asked_;
    std::unique_ptr<KeyCapture> capture_;
    QString message_;
};

}  // namespace quillo
