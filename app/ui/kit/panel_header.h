#pragma once

#include "app/ui/kit/container.h"

namespace quillo {

/// The bar over a panel: its title and what can be done with it. Icon buttons in it take its colour.
class KPanelHeader final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        Views actions = {};
        QColor fill = {};
        Qt::Alignment align = Qt::AlignLeft;
        bool hairline = false;
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KPanelHeader(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }
    void changeEvent(QEvent* event) override;

private:
    void provideForeground();
    double barHeight() const { return theme().panel.headingHeight; }

    Props props_;
    HeaderForegroundScope foreground_;
};

}  // namespace quillo
