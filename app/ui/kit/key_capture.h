#pragma once

#include <QObject>
#include <functional>

class QKeyEvent;

namespace quillo {

/// Takes every key that is pressed in the app, before shortcuts and text fields see it, for as long as it lives: to ask
/// for a key. Keys that are let go of still reach everybody.
class KeyCapture final : public QObject {
public:
    /// `pressed` may end the capture.
    explicit KeyCapture(std::function<void(const QKeyEvent&)> pressed);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    std::function<void(const QKeyEvent&)> pressed_;
};

/// Whether a key press is Control, Shift, Alt or the like alone.
bool isModifierKey(const QKeyEvent& press);

}  // namespace quillo
