#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

class TabManager;

/// What stands in place of the canvas while no document is open: the ways to begin.
class StartPage final : public Panel {
public:
    StartPage(TabManager& documents, QWidget* parent) : Panel(parent), documents_(documents) {}

private:
    View build() override;

    TabManager& documents_;
};

}  // namespace quillo
