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

/// From now on Tab goes round among the controls in a widget, such as a dialog inside its window.
void keepFocusInside(QWidget* widget);

/// Makes the children of a widget one stop for Tab, whatever their number: Tab enters at the one that is current, or at
/// the first, and from there only reaches what lies in it. The arrow keys go from child to child, as their owner
/// arranges.
class FocusGroup {
public:
    explicit FocusGroup(QWidget* owner);
    ~FocusGroup();
    FocusGroup(const FocusGroup&) = delete;
    FocusGroup& operator=(const FocusGroup&) = delete;

    static bool isAt(const QWidget* widget);
    /// Names the child at which Tab enters, or a control in that child: what is chosen.
    static void setCurrent(QWidget* child, bool current);

private:
    QWidget* owner_;
};

/// Moves the focus to the next or previous control in the order in which the window shows them. False when there is no
/// other.
bool moveFocusInOrder(QWidget* window, bool forward);

}  // namespace quillo
