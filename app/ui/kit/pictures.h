#pragma once

#include <QPixmap>

#include "app/ui/kit/container.h"

namespace quillo {

/// A square with a picture, or empty while there is none.
class KImageTile final : public KControl {
    Q_OBJECT

public:
    struct Props {
        double side = 48;
        QPixmap image = {};
        QString label = {};
    };

    explicit KImageTile(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Graphic, .label = props_.label}; }
    QSize sizeHint() const override { return {qRound(props_.side), qRound(props_.side)}; }

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// Lets its child's tooltip show a picture and a caption.
class KPreviewTooltip final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QPixmap image = {};
        QString caption = {};
        View child = {};
    };

    using KContainer::KContainer;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}
};

/// A heading with its content below it, which fills the rest.
class KLabelledColumn final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        View header = {};
        View content = {};
    };

    using KContainer::KContainer;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}
};

}  // namespace quillo
