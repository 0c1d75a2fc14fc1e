#pragma once

#include "app/ui/kit/choice_rows.h"
#include "app/ui/kit/menu.h"

namespace quillo {

/// A value that a press exchanges: it opens a menu below itself. KMenuChoice fills it from a list of values.
class KMenuValue : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // what the value is of, told to a screen reader
        QString text = {};
        std::vector<KMenuItem> items = {};

        bool operator==(const Props&) const = default;
    };

    explicit KMenuValue(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { showMenuBelow(this, props_.items); }
    void keyPressEvent(QKeyEvent* event) override;

private:
    Props props_;
    FadingColor fill_{this};
};

/// One of several values, of which only the chosen one is seen until it is pressed.
template <class Value>
class KMenuChoice final : public KMenuValue {
public:
    struct Props {
        QString label = {};
        std::vector<KOption<Value>> options = {};
        Value value = {};
        Callback<void(Value)> onChanged = {};
    };

    using KMenuValue::KMenuValue;
    void setProps(Props next) {
        KMenuValue::Props shown{.label = std::move(next.label)};
        for (KOption<Value>& option : next.options) {
            const bool chosen = option.value == next.value;
            if (chosen) shown.text = option.label;
            shown.items.push_back({.label = std::move(option.label),
                                   .marked = chosen,
                                   .onTap = [value = option.value, changed = next.onChanged] { changed(value); }});
        }
        KMenuValue::setProps(std::move(shown));
    }
};

}  // namespace quillo
