#pragma once

#include <memory>
#include <optional>

#include <QPointer>

class QWidget;

namespace quillo {

/// A handle on the keyboard focus of one control. A panel keeps it as a member and gives it to the
/// control's description with `.focus(node)`; copies speak of the same control.
class FocusNode {
public:
    /// Gives the control the focus; when it does not exist yet, as soon as it does. A text field that
    /// gets it for Qt::TabFocusReason selects its text.
    void request(Qt::FocusReason reason = Qt::OtherFocusReason);
    bool hasFocus() const;

private:
    friend class ChildViews;
    struct State {
        QPointer<QWidget> widget;
        std::optional<Qt::FocusReason> wanted;
    };
    std::shared_ptr<State> state_ = std::make_shared<State>();
};

/// Moves the focus to the next or previous control in the order in which the window shows them.
/// False when there is no other.
bool moveFocusInOrder(QWidget* window, bool forward);

}  // namespace quillo
