#pragma once

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"

namespace quillo {

/// An icon that does something. Without `onTap` it is disabled. Its tooltip is also its name.
class KIconButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Icon icon = {};
        QString tooltip = {};
        KIconSize size = KIconSize::regular;
        QColor color = {};  // in place of the heading's or the theme's
        bool active = false;
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KIconButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }

private:
    QColor color() const;

    Props props_;
    FadingColor fill_{this, 100};
};

/// An icon that only shows something.
class KSizedIcon final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Icon icon = {};
        KIconSize size = KIconSize::regular;
        QColor color = {};

        bool operator==(const Props&) const = default;
    };

    explicit KSizedIcon(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Graphic}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

}  // namespace quillo
