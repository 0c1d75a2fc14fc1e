#pragma once

#include <QWidget>

#include "app/base/subscription.h"
#include "app/shell/screen/status_message.h"

namespace quillo {

class CanvasHost;
class InputMappingService;
class NoDocument;

/// The content of the main window: the document in front.
class EditorScreen final : public QWidget {
    Q_OBJECT

public:
    /// All of them outlive the screen.
    EditorScreen(TabManager& documents, const InputMappingService& bindings, const StatusMessage::Sources& status);

private:
    void resizeEvent(QResizeEvent* event) override;
    void showCurrent();
    void showWhetherEmpty();

    TabManager& documents_;
    CanvasHost* canvas_;
    NoDocument* noDocument_;
    Debouncer emptiness_;
    Subscription tab_;
    Subscription tasks_;
    Subscription document_;
};

}  // namespace quillo
