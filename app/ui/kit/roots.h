#pragma once

#include <memory>

#include <QWidget>

#include "app/base/subscription.h"

namespace quillo {

class LocaleService;

/// The outermost widget of a window, around what it shows: the ground that everything lies on. A press
/// on the bare ground ends typing.
class PanelWindowRoot : public QWidget {
    Q_OBJECT

public:
    explicit PanelWindowRoot(std::unique_ptr<QWidget> content);

    QSize sizeHint() const override { return content_->sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    QWidget* content_;
};

/// The root of the main window, around the editor shell. It also brings every window into the language
/// that the user chooses; what the panels hold stays.
class AppRoot final : public PanelWindowRoot {
    Q_OBJECT

public:
    AppRoot(const LocaleService& locale, std::unique_ptr<QWidget> shell);

private:
    Subscription language_;
};

}  // namespace quillo
