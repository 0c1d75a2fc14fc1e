#pragma once

#include "app/ui/kit/segmented.h"

namespace quillo {

/// A knob that slides between two words. KBinaryToggle gives it values.
class KToggleSwitch : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString first = {};
        QString second = {};
        bool firstChosen = true;
        QString tooltip = {};
        Callback<void()> onFlip = {};

        bool operator==(const Props&) const = default;
    };

    explicit KToggleSwitch(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onFlip(); }

private:
    double knobAt();  // 0 at the left end, 1 at the right

    Props props_;
    QElapsedTimer slide_;
};

double toggleTrackWidth(const ThemeTokens& theme);

/// One of two values. A tap takes the other one.
template <class Value>
class KBinaryToggle final : public KToggleSwitch {
public:
    struct Props {
        KSegment<Value> first = {};
        KSegment<Value> second = {};
        Value value = {};
        Callback<void(Value)> onChanged = {};
    };

    using KToggleSwitch::KToggleSwitch;
    void setProps(Props next) {
        const bool firstChosen = next.value == next.first.value;
        const Value other = firstChosen ? next.second.value : next.first.value;
        KToggleSwitch::Props knob{.first = next.first.label,
                                  .second = next.second.label,
                                  .firstChosen = firstChosen,
                                  .tooltip = firstChosen ? next.first.tooltip : next.second.tooltip};
        if (next.onChanged) knob.onFlip = [other, changed = next.onChanged] { changed(other); };
        KToggleSwitch::setProps(std::move(knob));
    }
};

}  // namespace quillo
