#pragma once

#include <QElapsedTimer>

#include "app/shell/menus/main_menus.h"
#include "app/ui/kit/menu_bar.h"
#include "app/ui/view/panel.h"

namespace quillo {

class TabManager;

/// Menus, the tabs of the open documents and the window's buttons. Where nothing else lies the window can be dragged
/// by it; a double click maximises it.
class TitleBar final : public Panel {
public:
    struct Parts {
        platform::WindowControl& window;
        TabManager& documents;
        /// Called whenever the menus are shown; the bar itself owns their dialogs.
        std::function<std::vector<MainMenu>(QWidget* owner)> menus;
        /// What domains show before the window's buttons: the linked phone.
        std::function<Views()> status = {};
        std::function<std::vector<KMenuItem>(QWidget* owner)> accountMenu = {};
    };

    explicit TitleBar(Parts parts);

protected:
    View build() override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    Views menuBar();
    View accountButton();
    Views windowButtons();
    void toggleMaximized();
    void toggleFullScreen();

    Parts parts_;
    KMenuBarController menus_;
    KMenuBarController account_;
    QElapsedTimer pointed_;  // since the pointer opened the menus
    std::optional<QPoint> pressed_;
};

}  // namespace quillo
