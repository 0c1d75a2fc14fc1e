#pragma once

#include <functional>
#include <memory>

#include <QWidget>

#include "app/base/app_action.h"
#include "app/base/subscription.h"
#include "app/shell/docks/dock_panels.h"

namespace quillo {

class CanvasHost;
class InputMappingService;
class PopOutWindows;
class StartPage;
class ToolRack;
class WorkspaceDockFrame;

/// The content of the main window: title bar, tool rack, the docks around the document, and the status bar.
class EditorScreen final : public QWidget {
public:
    struct Parts {
        DockServices docks;
        const InputMappingService& bindings;
        PopOutWindows& windows;
        std::unique_ptr<QWidget> titleBar = {};
        std::unique_ptr<QWidget> statusBar = {};
        std::function<void()> onFirstFrame = {};
    };
    /// Everything but the two bars outlives the screen.
    explicit EditorScreen(Parts parts);
    ~EditorScreen() override;

private:
    void resizeEvent(QResizeEvent*) override { place(); }
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void place();
    void showCurrent();
    void slideRacks(AppAction action);

    TabManager& documents_;
    PopOutWindows& windows_;
    QWidget* titleBar_;
    QWidget* statusBar_;
    ToolRack* rack_;
    CanvasHost* canvas_;
    StartPage* start_;
    WorkspaceDockFrame* docks_;
    int sessions_ = 0;
    std::function<void()> onFirstFrame_;  // none once it was called
    std::weak_ptr<DocumentTab> shown_;
    Subscription tab_;
    Subscription actions_;
};

}  // namespace quillo
