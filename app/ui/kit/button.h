#pragma once

#include "app/base/kit_enums.h"
#include "app/ui/kit/control.h"
#include "app/ui/kit/icon.h"

namespace quillo {

/// A text button. Without `onTap`, or while busy, it is disabled.
class KButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        Icon icon = {};
        KButtonVariant variant = KButtonVariant::primary;
        bool busy = false;
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return theme().modal.cornerRadius; }

private:
    double padding() const { return props_.variant == KButtonVariant::subtle ? 10 : 12; }
    double leadingWidth() const;  // of the icon or the busy sign, with its gap

    Props props_;
    FadingColor fill_{this, 100};
};

}  // namespace quillo
