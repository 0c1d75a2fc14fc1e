#pragma once

#include "app/ui/kit/text_controller.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// Chooses a colour: saturation and brightness in a square, the hue in a bar below it, or typed as #RRGGBB
/// (#AARRGGBB where it is transparent). The colour keeps its opacity.
class KColorPicker final : public Panel {
    Q_OBJECT

public:
    struct Props {
        QColor color = {};
        Callback<void(QColor)> onChanged = {};  // for each step of a drag too
        Callback<void()> onEnd = {};            // of each change
    };

    explicit KColorPicker(QWidget* parent = nullptr) : Panel(parent) {}
    void setProps(Props next);

protected:
    View build() override;

private:
    QColor color() const;
    void take(const QColor& color);
    void change();
    void typed(const QString& text);

    double hue_ = 0;  // degrees
    double saturation_ = 0;
    double value_ = 0;
    int alpha_ = 255;
    TextController hex_;
    Callback<void(QColor)> onChanged_;
    Callback<void()> onEnd_;
};

/// Opens a picker at a place on the screen, as a menu opens. It closes with a press beside it and Escape.
void showColorPopup(QWidget* context, QPoint anchor, const QColor& color, Callback<void(QColor)> onChanged,
                     Callback<void()> onEnd = {});

}  // namespace quillo
