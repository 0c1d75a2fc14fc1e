#pragma once

#include <variant>

#include "app/ui/kit/container.h"
#include "app/ui/kit/text_controller.h"

class QLineEdit;

namespace quillo {

class KIconButton;

/// One line to type into.
///
/// `text` is either a record's value or a panel's TextController. A value is shown whenever it becomes
/// another one; until then, what the user has typed stays, with its caret, whatever is rebuilt around it.
class KTextField : public KContainer {
    Q_OBJECT

public:
    struct Props {
        std::variant<QString, TextController> text = {};
        QString hint = {};
        QString label = {};  // its name for assistive technology; the hint when empty
        bool framed = false;
        bool hairline = false;  // along the field's lower edge
        bool dense = false;     // without room around it, and hardly any beside its text
        Qt::InputMethodHints keyboard = Qt::ImhNone;
        Views leading = {};
        Views trailing = {};
        Callback<void(QString)> onChanged = {};  // at each change by the user
        Callback<void(QString)> onSubmit = {};   // with Enter
        bool endsWithEnter = false;              // which then gives the keys back to the studio
        Callback<void()> onEscape = {};          // without it, Escape goes on to those above
    };

    explicit KTextField(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

    QLineEdit* edit() const { return edit_; }

protected:
    void paint(QPainter& painter) override;
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    /// Escape was pressed; true when it was used.
    virtual bool escaped();
    virtual void textChanged() {}

    /// Lets the user's edit of the text reach the controller and the callback.
    void edited(const QString& text);

private:
    void applyTheme();
    void showText(const QString& text);
    void submit();

    QLineEdit* edit_;
    std::variant<QString, TextController> text_;
    Subscription subscription_;
    Callback<void(QString)> onChanged_;
    Callback<void(QString)> onSubmit_;
    Callback<void()> onEscape_;
    bool endsWithEnter_ = false;
    bool framed_ = false;
    bool hairline_ = false;
    bool dense_ = false;
    bool focusShown_ = false;
};

/// A text field to search with: a button, and Escape, clear it while it holds text.
class KSearchField final : public KTextField {
    Q_OBJECT

public:
    struct Props {
        std::variant<QString, TextController> text = {};
        QString hint = {};
        bool hairline = false;
        Views trailing = {};
        Callback<void(QString)> onChanged = {};
        Callback<void(QString)> onSubmit = {};
    };

    explicit KSearchField(QWidget* parent = nullptr);
    void setProps(Props next);

protected:
    bool escaped() override;
    void textChanged() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void clear();

    KIconButton* clear_;
};

}  // namespace quillo
