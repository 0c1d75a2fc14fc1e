#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

/// Hands what lies in it the room that there is: the grid of tools is another one in another width.
class ToolPickerFrame final : public Panel {
public:
    struct Props {
        std::function<View(QSize room)> grid = {};
    };

    explicit ToolPickerFrame(QWidget* parent = nullptr) : Panel(parent) {}
    void setProps(Props next) {
        grid_ = std::move(next.grid);
        requestRebuild();
    }

protected:
    View build() override { return grid_ ? grid_(size()) : View(); }
    void resizeEvent(QResizeEvent* event) override {
        Panel::resizeEvent(event);
        requestRebuild();
    }

private:
    std::function<View(QSize)> grid_;
};

}  // namespace quillo
