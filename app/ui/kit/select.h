#pragma once

#include <vector>

#include "app/ui/kit/choice_rows.h"

namespace quillo {

/// Shows one of several options and opens a menu of all. KSelect gives the options values.
class KSelectButton : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // what is chosen here, for assistive technology
        QStringList options = {};
        int current = -1;
        QString placeholder = {};  // while none of them is current
        Callback<void(int)> onChosen = {};
        QString tooltip = {};
        bool fills = false;  // its arrow stands at the end of the room it has, as in a form

        bool operator==(const Props&) const = default;
    };

    explicit KSelectButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override;

private:
    QString text() const { return props_.options.value(props_.current, props_.placeholder); }

    Props props_;
    FadingColor fill_{this, 100};
};

/// One value of a list too long for a strip.
template <class Value>
class KSelect final : public KSelectButton {
public:
    struct Props {
        QString label = {};
        std::vector<KOption<Value>> options = {};
        std::optional<Value> value = {};
        QString placeholder = {};
        Callback<void(Value)> onChanged = {};
        QString tooltip = {};
        bool fills = false;
    };

    using KSelectButton::KSelectButton;
    void setProps(Props next) {
        KSelectButton::Props button{.label = std::move(next.label),
                                    .placeholder = std::move(next.placeholder),
                                    .tooltip = std::move(next.tooltip),
                                    .fills = next.fills};
        std::vector<Value> values;
        for (KOption<Value>& option : next.options) {
            if (next.value == option.value) button.current = int(values.size());
            button.options << std::move(option.label);
            values.push_back(std::move(option.value));
        }
        if (next.onChanged) {
            button.onChosen = [values, changed = next.onChanged](int index) { changed(values[std::size_t(index)]); };
        }
        KSelectButton::setProps(std::move(button));
    }
};

}  // namespace quillo
