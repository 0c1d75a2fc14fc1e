#pragma once

#include "app/ui/kit/text_field.h"

namespace quillo {

/// A text field that tells its text when the user is done with it: with Enter or by leaving it, and only when it
/// differs from `value`. Escape puts the value back.
class CommitOnLeaveField final : public KTextField {
    Q_OBJECT

public:
    struct Props {
        QString value = {};
        Callback<void(QString)> onCommit = {};
        Callback<void(QString)> onDone = {};  // after it: the text when it is left, changed or not
        QString hint = {};
        QString label = {};  // its name for assistive technology; the hint when left out
        bool framed = false;
        bool monospace = false;
    };

    explicit CommitOnLeaveField(QWidget* parent = nullptr);
    void setProps(Props next);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    bool escaped() override;
    void changeEvent(QEvent* event) override;

private:
    void finish(QString text);
    void applyFont();

    QString value_;
    Callback<void(QString)> onCommit_;
    Callback<void(QString)> onDone_;
    bool monospace_ = false;
    bool finished_ = false;  // until something else is typed
};

}  // namespace quillo
