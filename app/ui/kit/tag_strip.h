#pragma once

#include "app/ui/kit/container.h"

namespace quillo {

/// A tab-like word that can be taken away.
struct KTag {
    QString label = {};
    bool active = false;
    Callback<void()> onTap = {};
    Callback<void()> onRemove = {};
    QString removeLabel = {};  // the name of its closing mark
};

/// Tags in one line that scrolls sideways, with controls at its end.
class KTagStrip final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        std::vector<KTag> tags = {};
        Callback<void()> onTap = {};  // beside the tags
        QColor background = {};
        QColor tagColor = {};  // of the active tag
        Views trailing = {};
    };

    explicit KTagStrip(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override { return {.role = QAccessible::PageTabList}; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

protected:
    void paint(QPainter& painter) override;
    void tapped() override { onTap_(); }
    double focusRadius() const override { return 0; }

private:
    Callback<void()> onTap_;
    QColor background_;
};

}  // namespace quillo
