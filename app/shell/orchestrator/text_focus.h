#pragma once

#include <QObject>

class QWidget;

namespace quillo {

/// Whether somebody is typing a text, to which every key belongs.
bool primaryFocusIsTextInput();
/// Lets the fields of all windows take what was typed so far, as when Tab leaves them.
void takeTypedText();
/// Does so before a press on the bar moves the focus: who leaves by its buttons and menus loses nothing.
class TypedTextKeeper final : public QObject {
public:
    /// Needs the application object.
    explicit TypedTextKeeper(QWidget& bar);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    QWidget& bar_;
};
/// Ends the typing.
void unfocusTextInput();

}  // namespace quillo
