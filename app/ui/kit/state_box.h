#pragma once

#include <optional>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"

namespace quillo {

/// A small square that is off, on or on in part.
class KStateBox final : public KControl {
    Q_OBJECT

public:
    struct Props {
        bool on = false;
        bool mixed = false;  // some of several are on; counts while `on`
        QColor color = {};
        KIconSize size = KIconSize::small;
        std::optional<double> side = {};  // in place of the size
        QString tooltip = {};             // also its name
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KStateBox(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    void paintFocused(QPainter& painter) override;

private:
    Props props_;
};

/// The square of a check box, ticked or not.
void paintCheckBox(QPainter& painter, const QRectF& box, const ThemeTokens& theme, bool checked, bool hovered);

/// A check box with its label.
class KCheckLabel final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        bool checked = false;
        Callback<void(bool)> onChanged = {};

        bool operator==(const Props&) const = default;
    };

    explicit KCheckLabel(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {std::min(sizeHint().width(), 40), sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onChanged(!props_.checked); }
    void paintFocused(QPainter& painter) override;

private:
    QRectF box() const;
    double gap() const { return props_.label.isEmpty() ? 0 : theme().spacing.xs + 2; }

    Props props_;
};

}  // namespace quillo
