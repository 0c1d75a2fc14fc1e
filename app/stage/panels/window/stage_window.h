#pragma once

#include <functional>
#include <optional>

#include "app/ui/view/panel.h"

namespace quillo {

class BackdropVideo;
class StageScene;
class StageService;
class StageView;

/// A title that only shows while the pointer is at the top of the window; there the window can be moved and closed.
class StageWindowTitleBar final : public Panel {
public:
    StageWindowTitleBar(std::function<void()> drag, std::function<void()> close, QWidget* parent);

protected:
    View build() override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    const std::function<void()> drag_;
    const std::function<void()> close_;
    bool isHovered_ = false;
    std::optional<QPointF> pressedAt_;
};

/// The stage from edge to edge, with the title bar over it.
class StageWindowContent final : public QWidget {
public:
    StageWindowContent(StageService& stage, StageScene& scene, BackdropVideo& video, std::function<void()> drag,
                       std::function<void()> close);

protected:
    // Others see the window: what the artist handles shows while the pointer is there.
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    StageView* view_;
    StageWindowTitleBar* title_;
};

}  // namespace quillo
