#pragma once

#include "app/ui/kit/container.h"
#include "app/ui/kit/icon.h"

namespace quillo {

/// A surface whose fill and content depend on whether the pointer is over it. Without `onTap` it never
/// is. Both functions are also called between rebuilds: let them capture what outlives the rebuild.
class KHoverCell final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // for assistive technology
        bool selected = false;
        std::function<QColor(bool hovered)> fillFor = {};
        std::function<View(bool hovered)> contentFor = {};
        Callback<void()> onTap = {};
        double radius = 0;  // of its corners
    };

    using KContainer::KContainer;
    void setProps(Props next);
    ControlInfo info() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    void hoverChanged() override;

private:
    bool reacts() const { return isTappable() && hovered(); }
    void describe();

    Props props_;
    FadingColor fill_{this};
};

/// The icon of a tab: no box, brighter under the pointer.
class KTabIconButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Icon icon = {};
        QString tooltip = {};  // also its name
        std::optional<double> width = {};
        std::optional<double> height = {};
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KTabIconButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Button, .label = props_.tooltip}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }

private:
    Props props_;
};

/// A button of the window's title bar: minimise, maximise, close.
class KCaptionButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        Icon icon = {};
        QString label = {};  // for assistive technology
        QColor hoverFill = {};
        QColor iconColor = {};
        QColor hoverIconColor = {};  // the icon's own when left out
        double height = 32;
        Callback<void()> onTap = {};

        bool operator==(const Props&) const = default;
    };

    explicit KCaptionButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Button, .label = props_.label}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    double focusRadius() const override { return 0; }

private:
    Props props_;
    FadingColor fill_{this, 100};
};

/// The title bar's button of the main menu.
class KMenuIconButton final : public KControl {
    Q_OBJECT

public:
    struct Props {
        QString label = {};  // for assistive technology
        Callback<void()> onTap = {};
        Callback<void()> onHoverEnter = {};
        Callback<void()> onHoverLeave = {};
        Callback<void()> onKey = {};  // Enter, Space or Down: the keys go on into the menu
        bool open = false;            // its menu is to be seen

        bool operator==(const Props&) const = default;
    };

    explicit KMenuIconButton(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::ButtonMenu, .label = props_.label}; }
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { props_.onTap(); }
    void hoverChanged() override;
    bool needsKey(const QKeyEvent& key) const override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    Props props_;
    FadingColor fill_{this, 100};
};

}  // namespace quillo
