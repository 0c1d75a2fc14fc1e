#pragma once

#include "app/ui/kit/container.h"
#include "app/ui/kit/text_controller.h"

class QPlainTextEdit;

namespace quillo {

/// Several lines to type into: a message, a note. Enter begins a new line, Ctrl+Enter submits, Tab goes on.
class KTextArea final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        TextController text = {};
        QString hint = {};
        QString label = {};   // its name for assistive technology; the hint when empty
        int lines = 5;        // in sight
        int maxLength = 0;    // further characters are refused; 0: none are
        Callback<void()> onSubmit = {};
    };

    explicit KTextArea(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

    QPlainTextEdit* edit() const { return edit_; }

protected:
    void paint(QPainter& painter) override;
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void applyTheme();
    void edited();

    QPlainTextEdit* edit_;
    Props props_;
    Subscription subscription_;
};

}  // namespace quillo
