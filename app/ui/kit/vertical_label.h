#pragma once

#include "app/ui/kit/control.h"
#include "app/ui/kit/text.h"

namespace quillo {

/// A title along a narrow strip. It reads from bottom to top; in languages that stack their characters
/// it stands one below the other.
class KVerticalLabel final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString text = {};
        NamedStyle style = &TextStyleSet::labelMutedStrong;
        QColor color = {};
        double gap = 8;  // before the text
        bool centred = false;

        bool operator==(const Props&) const = default;
    };

    explicit KVerticalLabel(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::StaticText, .label = props_.text}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {sizeHint().width(), 0}; }

protected:
    void paint(QPainter& painter) override;

private:
    Props props_;
};

/// What is left of a folded dock: a strip with its title that brings it back.
class KVerticalTab final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString title = {};
        QColor color = {};
        bool centred = false;  // the title, which else begins at the top
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KVerticalTab(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Button, .label = props_.title}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {sizeHint().width(), 0}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }

private:
    Props props_;
};

}  // namespace quillo
