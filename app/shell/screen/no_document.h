#pragma once

#include "app/ui/view/panel.h"

namespace quillo {

/// Stands in the middle of the canvas while no document is open.
class NoDocument final : public Panel {
public:
    explicit NoDocument(QWidget* parent);

protected:
    View build() override;
};

}  // namespace quillo
