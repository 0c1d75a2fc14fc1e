#pragma once

#include "app/ui/kit/control.h"

namespace quillo {

class StatusLine;

/// The status line's message, in the lower left corner of its parent; hidden while there is none.
class StatusMessage final : public KControl {
    Q_OBJECT

public:
    StatusMessage(const StatusLine& line, QWidget& parent);

    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void show();
    void place();

    const StatusLine& line_;
    Subscription subscription_;
};

}  // namespace quillo
