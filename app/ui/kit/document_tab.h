#pragma once

#include "app/ui/kit/container.h"

namespace quillo {

/// The tab of an open document. A middle click closes it too.
class KDocumentTab final : public KContainer {
    Q_OBJECT

public:
    struct Props {
        QString label = {};
        bool selected = false;
        double height = 28;
        bool quiet = false;  // a line of text, in a panel's heading
        Callback<void()> onTap = {};
        Callback<void()> onClose = {};  // without it there is no closing button
    };

    explicit KDocumentTab(QWidget* parent = nullptr);
    void setProps(Props next);
    ControlInfo info() const override;
    QSize sizeHint() const override;

protected:
    void paint(QPainter& painter) override;
    void tapped() override { onTap_(); }
    void hoverChanged() override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void describe();

    QString label_;
    bool selected_ = false;
    double height_ = 28;
    bool quiet_ = false;
    Callback<void()> onTap_;
    Callback<void()> onClose_;
};

}  // namespace quillo
