#pragma once

#include <QWidget>

#include "app/base/subscription.h"

namespace quillo {

class CanvasHost;
class DocumentActions;
class InputMappingService;
class StatusLine;

/// The content of the main window: the document in front.
class EditorScreen final : public QWidget {
    Q_OBJECT

public:
    /// All of them outlive the screen.
    EditorScreen(DocumentActions& documents, const InputMappingService& bindings, const StatusLine& status);

private:
    void resizeEvent(QResizeEvent* event) override;

    CanvasHost* canvas_;
    Subscription documents_;
};

}  // namespace quillo
