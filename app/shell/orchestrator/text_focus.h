#pragma once

#include <QObject>

class QWidget;
class QWindow;

namespace quillo {

/// Whether somebody is typing a text, to which every key belongs.
bool primaryFocusIsTextInput();
/// Lets the fields of all windows but `present` take what was typed so far, as when Tab leaves them.
void takeTypedText(const QWindow* present = nullptr);
/// Does so before a press on the bar moves the focus: who leaves by its buttons and menus loses nothing. Nor does who
/// goes on in another window: a choice there could give the field another meaning before it is read.
class TypedTextKeeper final : public QObject {
public:
    /// Needs the application object.
    explicit TypedTextKeeper(QWidget& bar);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    static void goOnIn(QWindow* window);

    QWidget& bar_;
};
/// Ends the typing.
void unfocusTextInput();

}  // namespace quillo
