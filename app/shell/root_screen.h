#pragma once

#include <QWidget>

#include "app/base/subscription.h"

namespace quillo {

/// The content of the main window.
class RootScreen : public QWidget {
    Q_OBJECT

public:
    RootScreen();

private:
    void paintEvent(QPaintEvent* event) override;

    bool painted_ = false;
    Subscription theme_;
};

}  // namespace quillo
