#pragma once

#include <QObject>

#include "app/ui/view/callback.h"

namespace quillo {

/// Lets a widget of any kind call for its menu: on a right click, and on the menu key.
class ContextMenuCalls final : public QObject {
public:
    explicit ContextMenuCalls(QWidget* widget);

    Callback<void(QPoint)> open;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
};

}  // namespace quillo
