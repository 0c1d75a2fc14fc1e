#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/view/boxes.h"

namespace quillo {

/// A colour to choose. One that can't be seen at all shows the checkerboard.
class KColorSwatch final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QColor color = {};
        bool selected = false;
        Callback<void()> onTap = {};
        QString tooltip = {};  // the usual one when left out

        bool operator==(const Props&) const = default;
    };

    explicit KColorSwatch(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }
    void changeEvent(QEvent* event) override;

private:
    void showTooltip();

    Props props_;
};

/// Stands for a colour of one's own: the wheel of all hues.
class KHueSwatch final : public KControl {
    Q_OBJECT

public:
    struct Props {
        bool selected = false;
        Callback<void()> onTap = {};
        QString tooltip = {};  // also its name

        bool operator==(const Props&) const = default;
    };

    explicit KHueSwatch(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }

private:
    Props props_;
};

/// Swatches beside each other.
View swatchRow(const ThemeTokens& theme, Views swatches);

}  // namespace quillo
