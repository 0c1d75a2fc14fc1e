#pragma once

#include <functional>

#include <QPointer>

#include "app/ui/kit/container.h"

namespace quillo {

class PopoverCard;

/// A control with a card that floats beside it while `open` holds: a list of notices, details of a figure.
/// It is no menu: the window works on below it. Escape asks the panel to close it, and so does a press elsewhere
/// unless it is pinned.
class KPopover final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        View child = {};  // the control, whose tap usually opens and closes it
        bool open = false;
        std::function<View()> content = {};  // made anew with each rebuild of the panel
        double width = 260;
        double maxHeight = 480;
        bool pinned = false;
        QString label = {};  // for assistive technology
        Callback<void()> onClose = {};
    };

    explicit KPopover(QWidget* parent = nullptr);
    ~KPopover() override;
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::Grouping}; }

protected:
    void paint(QPainter&) override {}
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    friend class PopoverCard;
    void showCard();
    void place();
    bool closesWith(const QKeyEvent& key) const;

    Props props_;
    QPointer<PopoverCard> card_;
};

}  // namespace quillo
