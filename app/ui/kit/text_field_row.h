#pragma once

#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// A text and the button that applies it, as the last row of a section: the name of something new, an address.
/// Without anything typed the value applies; afterwards the field shows the value again. Where the value wouldn't be seen
/// whole, the button stands below it.
class KTextFieldRow final : public Panel {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        QString value = {};
        QString hint = {};
        QString button = {};         // "Apply" when left out
        QString buttonTooltip = {};  // on a disabled one: why
        bool busy = false;
        bool enabled = true;
        Callback<void(QString)> onSubmit = {};  // without the blanks around it

        bool operator==(const Props&) const = default;
    };

    explicit KTextFieldRow(QWidget* parent = nullptr) : Panel(parent) {}
    void setProps(Props next);

protected:
    View build() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void apply();
    QString button() const;
    bool isTight() const;

    Props props_;
    TextController text_;
    bool isStacked_ = false;
};

}  // namespace quillo
