#pragma once

#include <optional>

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"

namespace quillo {

/// The first letter of a kind of thing, lit while the thing is there.
class KLetterBadge final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        QColor color = {};
        bool active = false;
        QString tooltip = {};

        bool operator==(const Props&) const = default;
    };

    explicit KLetterBadge(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// How many there are.
class KCountBadge final : public KControl {
    Q_OBJECT

public:
    struct Props {
        int count = 0;
        bool emphasised = false;

        bool operator==(const Props&) const = default;
    };

    explicit KCountBadge(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override {
        return {.role = QAccessible::StaticText, .label = QString::number(props_.count)};
    }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// The same for controls that paint a count within themselves.
QSize countBadgeSize(const ThemeTokens& theme, int count);
void paintCountBadge(QPainter& painter, const QRectF& rect, const ThemeTokens& theme, int count, bool emphasised,
                     bool isOnSelected = false);

/// A word that describes something.
class KTagChip final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString text = {};
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KTagChip(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {std::min(sizeHint().width(), 40), sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 4; }

private:
    Props props_;
    FadingColor fill_{this, 100};
};

}  // namespace quillo
